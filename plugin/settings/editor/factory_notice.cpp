#include "plugin/settings/editor/factory_notice.h"

#include "common/controls/style/look.h"
#include "gearbase/dialogs/card/settings_table.h"
#include "plugin/device/settings/settings_record.h"

#include <QLabel>

namespace
{

using Settings = CKestoAutoSettings;

/// An accessory that the device lacks is not offered, so its level misleads nobody. What a bilevel device
/// has is not known.
QStringList factoryValueNames(const Settings &settings)
{
    QStringList names;
    const auto add = [&](Settings::Group group, Txt name, bool isOffered = true) {
        if (isOffered && settings.holdsFactoryValues(group))
            names += text(name);
    };
    add(Settings::AutoStart, Txt::PressoStart);
    add(Settings::PressureUnitGroup, Txt::PressureUnit);
    add(Settings::Brightness, Txt::DisplayBrightness);
    add(Settings::Humidifier, Txt::Humidifier, settings.IsHumidifierPCB() || settings.IsBilevel());
    add(Settings::HeatedTubeGroup, Txt::HeatedTube, settings.GetHeatedTubePlugged() || settings.IsBilevel());
    return names;
}

QLabel *newNotice(const QString &message, const QColor &colour)
{
    auto *notice = new QLabel(message);
    notice->setObjectName("factoryValues");
    notice->setFont(look::font(10, true));
    notice->setStyleSheet("color: " + colour.name());
    notice->setAlignment(Qt::AlignCenter);
    return notice;
}

} // namespace

QLabel *makeFactoryValuesNotice(const CKestoBaseSettings &settings)
{
    const auto &record = dynamic_cast<const Settings &>(settings);
    if (record.holdsFactoryValues(Settings::Pressures))
        return newNotice(text(Txt::CardStartsFromFactoryValues), look::bad);
    const QString read = readingNote(settings);
    const QStringList names = factoryValueNames(record);
    if (names.isEmpty())
        return read.isEmpty() ? nullptr : newNotice(read, look::text);
    const QString some = formatText(Txt::SomeSettingsStartFromFactoryValues, names.join(", "));
    return newNotice(read.isEmpty() ? some : read + '\n' + some, look::caution);
}
