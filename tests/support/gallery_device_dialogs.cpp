#include "gearbase/dialogs/patient_block_dialog.h"
#include "gearbase/dialogs/patient_matching.h"
#include "tests/support/gallery.h"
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

} // namespace

std::vector<Box> deviceDialogs()
{
    return {
        {"bluetooth-devices", bluetoothDevices},
        {"names-on-device", namesOnDevice},
        {"download-owner", downloadOwner, false},
        {"new-patient", newPatient},
    };
}

} // namespace gallery
