#pragma once

struct CommandContext;

/// Shows the settings that a device will apply by itself at their dates, and writes the edited ones back.
void OnProgrammedSettings(CommandContext &context);
