#include "plugin/live/service/accessory_dialog.h"

#include "common/controls/style/look.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/values/device_values.h"
#include "plugin/device/download/accessory_record.h"

#include <QFormLayout>
#include <QLabel>

namespace
{

ReportedRows rowsOf(const AccessoryConfig &accessory)
{
    if (accessory.type == AccessoryConfig::Type::Modem)
        return {{Txt::AccessoryVersionLabel, accessory.modem.version},
                {Txt::SerialNumber, accessory.modem.serialNumber},
                {Txt::LabelImei, accessory.modem.imei},
                {Txt::NetworkQuality, accessory.modem.networkQuality},
                {Txt::NetworkError, accessory.modem.errorRate}};
    if (accessory.type != AccessoryConfig::Type::Ble)
        return {};
    const auto unit = [](const QString &address, const QString &state) {
        return macAddress(address) + " ==== " + AccessoryConfig::GetConnectionStatusText(state);
    };
    const auto &ble = accessory.ble;
    ReportedRows rows{{Txt::AccessoryVersionLabel, ble.version},
                      {Txt::LabelQorm, macAddress(ble.qorm)},
                      {Txt::LabelQbx, unit(ble.qbx, ble.connection)}};
    if (CDM::GetVersionFormatDouble(ble.version) >= 2.0)
        rows.insert(rows.begin() + 2,
                    {Txt::LabelOximeterMac, unit(ble.secondOximeterMac, ble.secondConnection)});
    return rows;
}

} // namespace

void showReported(QFormLayout &form, const ReportedRows &rows)
{
    form.setHorizontalSpacing(look::margin);
    for (int row = 0; const auto &[caption, value] : rows) {
        if (row == form.rowCount()) {
            auto *label = new QLabel;
            label->setTextFormat(Qt::PlainText);
            label->setFont(look::font(10, true));
            label->setMinimumWidth(150);
            form.addRow(text(caption), label);
        }
        static_cast<QLabel *>(form.itemAt(row++, QFormLayout::FieldRole)->widget())
            ->setText(value.trimmed().isEmpty() ? g_NoValueText : value);
    }
}

CAccessoryCFG::CAccessoryCFG(const AccessoryConfig &accessory, QWidget *parent) : CQDVDialog(parent)
{
    setWindowTitle(text(Txt::Accessory));
    auto *title = new QLabel(accessory.name);
    title->setFont(look::font(look::headingText, true));
    auto *form = new QFormLayout;
    showReported(*form, rowsOf(accessory));
    QVBoxLayout *column = columnWithMargins(this);
    column->addWidget(title);
    column->addLayout(form, 1);
    column->addWidget(addButtons(Txt{}, Txt::Close));
    setMinimumWidth(400);
}
