#pragma once

/// Lets memory cards and records ask their questions in windows. The application calls it at its start: cards
/// exist before any view of a device.
void installDeviceHooks();
