#pragma once

#include <QString>

class CKestoAutoData;
class CPDFDocument;
struct CommandContext;

/// The identity and the current settings of a device, from the top of the current page on. Answers where
/// they end.
double DrawSettingsSheet(CPDFDocument &document, const CKestoAutoData &data);
/// False, after the user has been told, when there is no file.
bool WriteSettingsPDF(const CKestoAutoData &data, const QString &path, quint16 language);
/// Opens the sheet in the viewer; the device is not asked.
void OnPrintSettings(CommandContext &context);
