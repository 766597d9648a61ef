#include "plugin/live/service/accessory_dialog.h"
#include "plugin/live/service/box_dialog.h"
#include "plugin/live/service/calibration_dialog.h"
#include "plugin/live/service/listing_box.h"
#include "plugin/live/service/motor_dialog.h"
#include "plugin/live/service/programme_dialog.h"
#include "plugin/live/service/wifi_dialog.h"
#include "tests/support/gallery/gallery.h"
#include "tests/support/simulation/device_description.h"

namespace gallery
{
namespace
{

AccessoryConfig reported(const Accessory &accessory)
{
    AccessoryConfig record;
    std::vector<Accessory> sections = accessory.sectionsBefore;
    sections.push_back(accessory);
    for (const Accessory &section : sections) {
        QByteArray lines = QByteArray("A1B2C3\n0013431A2B3C\n0013431A2B3D\n") + section.kind;
        for (const QByteArray &field : section.fields)
            lines += '\n' + (field.size() > 2 ? sample(field).toLatin1() : field);
        record.Parse(lines);
    }
    sample(record.name);
    for (const QString &address :
         {record.ble.qorm, record.ble.qbx, record.ble.secondOximeterMac, record.wifi.mac})
        sample(macAddress(address));
    return record;
}

void communicationBoxDialog(QWidget *parent)
{
    const AccessoryConfig box = reported(communicationBox());
    DlgTelvaCFG([&box] { return &box; }, parent).exec();
}

} // namespace

std::vector<Box> serviceDialogs()
{
    return {{"accessory",
             [](QWidget *parent) {
                 CAccessoryCFG(reported(communicationBox().sectionsBefore[0]), parent).exec();
             }},
            {"communication-box", communicationBoxDialog},
            {"wifi", [](QWidget *parent) { DlgWIFICFG(reported(wifiModule()), parent).exec(); }},
            {"calibration", [](QWidget *parent) { CDlgCalibration(parent).exec(); }, false},
            {"motor",
             [](QWidget *parent) {
                 CKestoAutoDlgMotorParam(CKestoAutoSettings(), CKestoAutoSettings(), parent).exec();
             }},
            {"listing", [](QWidget *parent) { ListingBox("1\t5A\t00\n10\tC8\t3C", parent).exec(); }},
            {"set-point-programme", [](QWidget *parent) {
                 CDlgSpeedProg dialog(parent);
                 dialog.SetParameters(true, 40, 200, 5);
                 dialog.exec();
             }}};
}

} // namespace gallery
