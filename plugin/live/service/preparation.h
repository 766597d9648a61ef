#pragma once

struct CommandContext;

// Sequences that put a device into a defined state. Cancel in one of their dialogs undoes nothing that was
// sent. Afterwards the data set holds what the device holds.

/// True when the sequence has come to its end.
bool PrepareForShipping(CommandContext &context);
/// Erases everything. True when the sequence has come to its end.
bool DeviceSetup(CommandContext &context);
void EditSerialNumberAndCounter(CommandContext &context);
