#pragma once

struct CommandContext;

// The commands that program a device, set its clock and erase it.

/// `hiddenOptions`: the technician has unlocked them.
void OnProgramSettings(CommandContext &context, bool hiddenOptions);
/// For both families. True: the device holds new settings.
bool EditAdvancedSettings(CommandContext &context);
void OnToggleOnline(CommandContext &context);
void OnToggleRampActivated(CommandContext &context);
void OnDeviceClock(CommandContext &context);
/// Erases sessions or global data, or prepares the device for a new patient.
void OnDataConfiguration(CommandContext &context);
