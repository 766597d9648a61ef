#pragma once

struct CommandContext;

/// Shows what is plugged into the device; for a WiFi module or a communication box it sets up the network.
void OnAccessorySetup(CommandContext &context);
