#pragma once

#include <functional>

struct CommandContext;

/// The menu of technical support, behind its access code. `returnToPanel` runs before an action that talks
/// to the device; it throws LinkHold::Cancelled when the page on show refuses.
void OnMaintenance(CommandContext &context, const std::function<void()> &returnToPanel);

/// Reads the information and error stacks and shows them.
void showStacks(CommandContext &context);
