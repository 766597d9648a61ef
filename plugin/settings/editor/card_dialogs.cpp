#include "plugin/settings/editor/card_dialogs.h"

#include "common/controls/dialogs/box_owner.h"
#include "common/controls/dialogs/message_boxes.h"
#include "gearbase/dialogs/preferences/preference_dialogs.h"
#include "plugin/device/settings/device_dialogs.h"
#include "plugin/device/settings/settings_record.h"
#include "plugin/settings/editor/settings_dialog.h"

#include <QFileDialog>

namespace
{

/// Every box opens over the window in which the user is working.
class DeviceWindows : public DeviceDialogs
{
public:
    bool confirm(const QString &first, const QString &second) override
    {
        return CDlgConfirmation(owner()).ShowConfirmationDlg(first, second, "automatic-analysis", true,
                                                             Txt::Yes_2073, Txt::No_2332) == BoxResult::Ok;
    }

    Answer ask(const QString &title, const QString &question) override
    {
        switch (MsgDlg(owner()).DoModal(Txt::Confirmation, title, question, {}, Buttons::YesNoCancel)) {
        case BoxResult::Yes:
            return Answer::Yes;
        case BoxResult::No:
            return Answer::No;
        default:
            return Answer::Cancel;
        }
    }

    std::optional<QString> chooseFolder(const QString &title, const QString &start) override
    {
        const QString folder = QFileDialog::getExistingDirectory(owner(), title, start);
        return folder.isEmpty() ? std::nullopt : std::optional(folder);
    }

    std::optional<QString> editReference(const QString &reference) override
    {
        CSetReferenceDlg dialog(reference, owner());
        return dialog.exec() == QDialog::Accepted ? std::optional(dialog.GetReference()) : std::nullopt;
    }

    std::optional<std::int8_t> editTimeShift(std::int8_t shift) override
    {
        CSetTimeShiftDlg dialog(shift, owner());
        return dialog.exec() == QDialog::Accepted ? std::optional(dialog.GetTimeShift()) : std::nullopt;
    }

    bool editSettings(CKestoAutoSettings &settings, CDeviceSDcard &card) override
    {
        // No device tells its defaults here: they are those of a new record of the same type.
        CKestoDlgSet dialog(settings, CKestoAutoSettings(settings.GetDeviceType()), &card, owner());
        if (dialog.exec() != QDialog::Accepted)
            return false;
        settings = dialog.GetNewSettings();
        return true;
    }

private:
    static QWidget *owner() { return boxOwner(); }
};

} // namespace

void installDeviceHooks()
{
    DeviceDialogs::install(std::make_unique<DeviceWindows>());
}
