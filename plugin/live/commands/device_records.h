#pragma once

#include <QString>

#include <optional>

struct CommandContext;

// The commands that change what a device keeps beside its therapy: numbers, names, the speed of its link.

/// The text dialogs; none after Cancel.
std::optional<QString> askPatientReference(CommandContext &context);
std::optional<QString> askInventoryNumber(CommandContext &context, const QString &proposed);

/// With a new reference the device erases itself and goes back to its default settings, but would keep the
/// changes that were planned for the former patient.
void prepareForNewPatient(CommandContext &context, const QString &reference);

void OnInventoryNumber(CommandContext &context);
void OnSerialPortSetup(CommandContext &context);
void OnPatientInformation(CommandContext &context);
