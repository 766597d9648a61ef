#pragma once

struct CommandContext;

/// Sends one typed command to the device and shows its answer, but never the key of a network.
void OnSendRSCommand(CommandContext &context);
