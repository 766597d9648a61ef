#pragma once

#include <QString>

#include <optional>

struct CommandContext;

// The commands that change what a device keeps beside its therapy: numbers, names, the speed of its link.

/// The text dialogs, which begin with the device's text; none after Cancel.
std::optional<QString> askPatientReference(CommandContext &context);
std::optional<QString> askInventoryNumber(CommandContext &context);

void OnInventoryNumber(CommandContext &context);
void OnSerialPortSetup(CommandContext &context);
void OnPatientInformation(CommandContext &context);
