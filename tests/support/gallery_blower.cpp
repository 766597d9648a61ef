#include "plugin/live/calibration_dialog.h"
#include "plugin/live/motor_dialog.h"
#include "plugin/live/programme_dialog.h"
#include "tests/support/gallery.h"

namespace gallery
{

std::vector<Box> blowerDialogs()
{
    return {{"calibration", [](QWidget *parent) { CDlgCalibration(parent).exec(); }, false},
            {"motor",
             [](QWidget *parent) {
                 CKestoAutoDlgMotorParam(CKestoAutoSettings(), CKestoAutoSettings(), parent).exec();
             }},
            {"set-point-programme", [](QWidget *parent) {
                 CDlgSpeedProg dialog(parent);
                 dialog.SetParameters(true, 40, 200, 5);
                 dialog.exec();
             }}};
}

} // namespace gallery
