#pragma once

#include <QLatin1StringView>

using namespace Qt::Literals::StringLiterals;

// Names that several folders must spell alike: stored files, separators and oximetry sources.
inline constexpr QLatin1StringView g_ExtPatientFile(".kv1");
inline constexpr QLatin1StringView g_ExtDeviceDataFile(".kv2");
inline constexpr QLatin1StringView g_ExtPatientXml(".kv3");
inline constexpr QLatin1StringView g_ExtAlgoParams(".alg");
inline constexpr QLatin1StringView g_ExtManualEvents(".evts");
inline constexpr QLatin1StringView g_PatientFolderSuffix("_KV");
inline constexpr QLatin1StringView g_RecordingsFolderSuffix("_SDCard Data");
inline constexpr QLatin1StringView g_DeletedPatientPrefix("####");
inline constexpr QLatin1StringView g_ReportTemplateFile("KVO_rep_template.dat");
inline constexpr QLatin1StringView g_ReportTemplateFilter("KVO dat files (*.dat)");
inline constexpr QLatin1StringView g_SettingsCardFile("upload.dat");
inline constexpr QLatin1StringView g_NotesSeparator("$*$");
inline constexpr QLatin1StringView g_NoValueText("--");
inline constexpr QLatin1StringView g_LabelSeparator(" : ");
inline constexpr QLatin1StringView g_UnitMl("ml");

inline constexpr QLatin1StringView g_SourceSpO2("SPO2");
inline constexpr QLatin1StringView g_SourceCordix("CDX");
inline constexpr QLatin1StringView g_SourceBoth("SPO2+CDX");
inline constexpr QLatin1StringView g_SourceNone("NO_SP_CDX");
