#include "common/foundation/patient/oximetry_index.h"
#include "gearbase/dialogs/analysis/recording_periods_dialog.h"
#include "gearbase/dialogs/card/patient_matching.h"
#include "gearbase/dialogs/device/patient_block_dialog.h"
#include "gearbase/dialogs/preferences/general_values_sheet.h"
#include "gearbase/dialogs/preferences/link_setup_dialog.h"
#include "gearbase/dialogs/preferences/preference_dialogs.h"
#include "gearbase/dialogs/preferences/provider_dialog.h"
#include "tests/support/gallery/gallery.h"
#include "wirelink/bluetooth_device_dialog.h"
#include "wirelink/bluetooth_finder.h"

namespace gallery
{

namespace
{

void bluetoothDevices(QWidget *parent)
{
    CBTFindThread finder;
    CDevConList(finder, parent).exec();
}

void namesOnDevice(QWidget *parent)
{
    PatientInformationsDlg({"Martin", "Sophie", "Dr. Dupont", "Dr. Leroy"}, parent).exec();
}

void downloadOwner(QWidget *parent)
{
    CMgrComplianceDlg dialog(parent);
    for (const char *name : {"Martin Sophie", "Martin Paul", "Müller Anna"})
        dialog.AddPuid({name, name});
    dialog.exec();
}

void newPatient(QWidget *parent)
{
    CNewPatientFastDlg dialog(parent);
    dialog.SetPatientID("2023-0331");
    dialog.exec();
}

void linkSetUp(QWidget *parent)
{
    CDlgRSLinkSetup(parent).exec();
}

void generalValues(QWidget *parent)
{
    CSetGeneralValuesPSh({}, parent).exec();
}

void units(QWidget *parent)
{
    CSetSizeAndWeightUnitsDlg(true, parent).exec();
}

void patientReference(QWidget *parent)
{
    CSetReferenceDlg("R0000123", parent).exec();
}

void timeShift(QWidget *parent)
{
    CSetTimeShiftDlg(-6, parent).exec();
}

void targetDevice(QWidget *parent)
{
    CTargetDlg(DeviceType::Bilevel2720, parent).exec();
}

void provider(QWidget *parent)
{
    CSetProviderDataDlg({{}, "Sleep Care", "S. Martin", "1 Main Street"}, {}, parent).exec();
}

void recordingPeriods(QWidget *parent)
{
    CSLDataOxyIndex index;
    COxChanProperties saturation;
    saturation.name = "SPO";
    saturation.duration = CMyOleDateTimeSpan(0, 8, 0, 0);
    saturation.status = 0;
    for (const char *night : {"240301", "240302", "240303"})
        index.AddData(night, "223000", saturation, true, false);
    CDlgAnalysisPeriodForOxy dialog(parent);
    dialog.SetParameters(&index, {{"240302", "223000", true}}, 10);
    dialog.exec();
}

} // namespace

std::vector<Box> deviceDialogs()
{
    return {
        {"bluetooth-devices", bluetoothDevices},
        {"names-on-device", namesOnDevice},
        {"download-owner", downloadOwner, false},
        {"new-patient", newPatient},
        {"link-set-up", linkSetUp},
        {"general-values", generalValues},
        {"units", units},
        {"patient-reference", patientReference},
        {"time-shift", timeShift},
        {"target-device", targetDevice},
        {"provider", provider},
        {"recording-periods", recordingPeriods},
    };
}

} // namespace gallery
