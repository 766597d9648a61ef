#include "gearbase/analysis/recording/channel_dialog.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/number_box.h"
#include "common/foundation/texts/notifier.h"
#include "common/graphs/canvas/color.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QPainter>

#include <array>

namespace
{

struct Column {
    const char *name;
    Txt title;
};
constexpr std::array<Column, 8> columns{{{"shown", Txt::ShowChannel},
                                         {"inWholeNight", Txt::ShowInTheWholeNight},
                                         {"colour", Txt::ChannelColour},
                                         {"height", Txt::ChannelRowHeight},
                                         {"gain", Txt::ChannelGain},
                                         {"offset", Txt::ChannelOffset},
                                         {"minimum", Txt::Min_2509},
                                         {"maximum", Txt::Max}}};

QWidget *tick(bool ticked, const std::function<void(bool)> &take)
{
    auto *box = new QCheckBox;
    box->setChecked(ticked);
    QObject::connect(box, &QCheckBox::toggled, box, take);
    return box;
}

/// The index that leaves the channel its own colour shows that.
QWidget *colourList(std::int32_t &chosen, QRgb own)
{
    constexpr int colourCount = 25;
    constexpr QSize patchSize(36, 14);
    auto *list = new QComboBox;
    list->setIconSize(patchSize);
    list->setMaxVisibleItems(colourCount);
    for (int index = 0; index < colourCount; ++index) {
        const QRgb colour = CColor(CColor::GetRGB(index)).rgb();
        QPixmap patch(patchSize);
        patch.fill(look::border);
        QPainter(&patch).fillRect(patch.rect().adjusted(1, 1, -1, -1),
                                  QColor(colour == ChannelSpec::noFixedColor ? own : colour));
        QIcon icon(patch);
        icon.addPixmap(patch, QIcon::Selected);
        list->addItem(icon, {});
    }
    list->setCurrentIndex(chosen);
    QObject::connect(list, &QComboBox::currentIndexChanged, list, [&chosen](int index) { chosen = index; });
    return list;
}

QWidget *heightList(std::uint8_t &height)
{
    auto *list = new QComboBox;
    list->addItems({"1", "2", "3"});
    list->setCurrentIndex(height - 1);
    QObject::connect(list, &QComboBox::currentIndexChanged, list,
                     [&height](int index) { height = static_cast<std::uint8_t>(index + 1); });
    return list;
}

struct Range {
    double lowest, highest, step;
    int decimals;
};

QDoubleSpinBox *number(double value, const Range &range, const std::function<void(double)> &take)
{
    auto *field = new NumberBox;
    field->setDecimals(range.decimals);
    field->setRange(range.lowest, range.highest);
    field->setSingleStep(range.step);
    field->setValue(value);
    QObject::connect(field, &QDoubleSpinBox::valueChanged, field, take);
    return field;
}

/// In the channel's unit; one step below its range stands for no bound.
QWidget *boundField(std::int32_t &bound, const ChannelSpec &channel)
{
    const double unit = channel.type == PressureType ? 0.1 : channel.type == VolumeType ? 10 : 1;
    const int none = channel.minimum - 1;
    const int shown = bound == CDisplayConfig::noBound ? none : std::max(bound, channel.minimum);
    QDoubleSpinBox *field =
        number(shown * unit, {none * unit, channel.maximum * unit, unit, unit < 1 ? 1 : 0},
               [&bound, unit, none](double value) {
                   const int chosen = qRound(value / unit);
                   bound = chosen <= none ? CDisplayConfig::noBound : chosen;
               });
    field->setSpecialValueText(text(Txt::AutomaticBound));
    return field;
}

} // namespace

ChannelDialog::ChannelDialog(const CChannelSpecManager::Channels &channels,
                             const CDisplayPresentation &presentation, QWidget *parent)
    : CQDVDialog(parent), m_presentation(presentation)
{
    setWindowTitle(text(Txt::SignalChannels));
    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(look::margin * 3 / 4);
    grid->setVerticalSpacing(look::gap / 2);
    for (int place = 1; const Column &column : columns) {
        auto *title = new QLabel(text(column.title));
        title->setFont(look::font(look::smallText, true));
        grid->addWidget(title, 0, place++, Qt::AlignHCenter);
    }
    for (int slot = 0; slot < CDisplayConfig::byteNBMAX_CHANNEL; ++slot) {
        const int place = presentation.GetChannelIndex(slot);
        if (place < 0)
            continue;
        // Channels without a name hold the device's marks, from which events are made.
        const ChannelSpec &channel = channels.at(place);
        if (channel.GetDisplayName() != channel.GetName() || presentation.first.settings[slot].shown ||
            presentation.inProfile[slot])
            addRow(*grid, channel, slot);
    }
    QVBoxLayout *column = columnWithMargins(this);
    column->addLayout(grid);
    column->addWidget(addButtons());
    column->setSizeConstraint(QLayout::SetFixedSize);
}

void ChannelDialog::addRow(QGridLayout &grid, const ChannelSpec &channel, int slot)
{
    CDisplayConfig::Slot &values = m_presentation.first.settings[slot];
    std::vector<QWidget *> fields{
        tick(values.shown,
             [this, slot](bool on) {
                 on ? m_presentation.ShowChannel(slot) : m_presentation.HideChannel(slot);
             }),
        tick(m_presentation.inProfile[slot], [this, slot](bool on) { m_presentation.inProfile[slot] = on; }),
        colourList(values.colour, channel.GetColor()), heightList(values.height)};
    if (!channel.IsCH_POS() && !channel.IsCH_DevEvt()) { // these have no curve
        fields.push_back(number(values.gain, {0.1, 20, 0.1, 1},
                                [&values](double gain) { values.gain = static_cast<float>(gain); }));
        QDoubleSpinBox *offset = number(values.offset, {-100, 100, 5, 0}, [&values](double share) {
            values.offset = static_cast<float>(share);
        });
        offset->setSuffix(' ' + text(Txt::PercentSign));
        fields.push_back(offset);
    }
    if (channel.DisplayMinMax()) {
        fields.push_back(boundField(values.displayMinimum, channel));
        m_bounded.push_back({slot, channel.GetDisplayName(), fields.back()});
        fields.push_back(boundField(values.displayMaximum, channel));
    }

    const int row = grid.rowCount();
    grid.addWidget(new QLabel(channel.GetDisplayNameAndUnit()), row, 0);
    for (int i = 0; QWidget * field : fields) {
        field->setObjectName(columns[i].name + channel.GetName());
        field->setAccessibleName(channel.GetDisplayName() + ' ' + text(columns[i].title));
        grid.addWidget(field, row, ++i,
                       qobject_cast<QCheckBox *>(field) ? Qt::AlignHCenter : Qt::Alignment());
    }
}

bool ChannelDialog::takeBack()
{
    for (const Bounded &row : m_bounded) {
        const CDisplayConfig::Slot &values = m_presentation.first.settings[row.slot];
        if (values.displayMinimum != CDisplayConfig::noBound &&
            values.displayMinimum >= values.displayMaximum) {
            Notifier::current().tell(formatText(Txt::BoundsOfChannelAreCrossed, row.name));
            row.minimum->setFocus();
            return false;
        }
    }
    return true;
}
