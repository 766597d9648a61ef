#pragma once

#include <functional>

struct CommandContext;

/// Asks for the developers' access code; true when it was right.
bool unlockHiddenOptions(CommandContext &context);

/// What the view is to begin when the options have closed.
enum class AfterOptions { Nothing, Download, Sampling };
/// The developers' menu; `returnToPanel` as for OnMaintenance().
AfterOptions OnHiddenOptions(CommandContext &context, const std::function<void()> &returnToPanel);
