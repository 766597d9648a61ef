#pragma once

#include "gearbase/data/card/settings_card.h"

#include <array>
#include <functional>
#include <optional>

class CKestoAutoSettings;

/// Last and first name of the patient, then two physicians.
using CardTexts = std::array<QString, 4>;

/// The settings file of a memory card before it is scrambled. Nothing for a device of another family and when
/// a setting does not fit its byte.
std::optional<QByteArray> buildCardFile(CKestoAutoSettings &settings, SDCARD_CARD_TYPE type,
                                        std::uint16_t groups, const CardTexts &texts);

/// The memory card with which a device is programmed without a link. Its file follows the family of the
/// settings, so one class serves both.
class CKestoAutoSDCard : public CDeviceSDcard
{
public:
    enum Item { TargetDevice, NewPatient, Settings, Bluetooth, Modem, TimeShift };

    CKestoAutoSDCard(SDCARD_CARD_TYPE type, bool editsInDialog);
    /// Where settings are edited when not in a dialog.
    void setSettingsView(std::function<void()> open) { m_openSettingsView = std::move(open); }

    int SaveUploadFile(const QByteArray &content) override;
    /// The number of items when the card has no such item.
    int getItemPosition(int item) const override;
    /// The value stays as it is where the card will not change anything.
    void UpdateDisplayItem(int position, CPPCSettings *settings, QString &label, QString &value) override;
    void ModifyItem(int position, CPPCSettings *settings) override;
    /// 1 when the file is on the card.
    int UploadData(CPPCSettings *settings, const QString &lastName, const QString &firstName,
                   const QString &physician, const QString &practitioner) override;

private:
    std::optional<Item> itemAt(int position) const;
    bool programs(std::uint32_t group) const { return (GetMask() & group) != 0; }
    void editSettings(CKestoAutoSettings &settings);
    /// Answers whether to switch it on; a cancelled question takes it out of the programmed groups.
    bool askSwitch(const QString &title, const QString &question, std::uint16_t group);

    bool m_editsInDialog;
    std::function<void()> m_openSettingsView;
};

using CBrivoBilevelSDCard = CKestoAutoSDCard;
