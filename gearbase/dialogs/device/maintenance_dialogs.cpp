#include "gearbase/dialogs/device/maintenance_dialogs.h"

#include "common/controls/dialogs/text_check.h"
#include "common/controls/style/look.h"
#include "gearbase/dialogs/fields/choice_box.h"
#include "gearbase/dialogs/fields/number_field.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QRadioButton>

namespace
{

QLabel *newHeading(Txt heading, double points = 10)
{
    auto *label = new QLabel(text(heading));
    label->setFont(look::font(points, true));
    label->setMinimumHeight(look::icon); // level with the choice beside it
    return label;
}

} // namespace

// Technical support

CBDDSAV::CBDDSAV(QWidget *parent) : CQDVDialog(parent), m_choices(new ChoiceBox(text(Txt::SupportOptions)))
{
    m_choices->add(Txt::SupportStacks, "stacks", int(Choice::Stacks));
    m_choices->add(Txt::SupportCalibrations, "calibration", int(Choice::Calibration));
    m_choices->add(Txt::SupportSerialNumber, "serialNumber", int(Choice::SerialNumber));
    m_choices->add(Txt::SupportDeviceSetup, "setup", int(Choice::Setup));
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_choices, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(360);
}

CBDDSAV::Choice CBDDSAV::choice() const
{
    return static_cast<Choice>(m_choices->chosen());
}

// Hidden options

CDlgHiddenOptions::CDlgHiddenOptions(QWidget *parent)
    : CQDVDialog(parent), m_options(new ChoiceBox(text(Txt::HiddenOptionsTitle)))
{
    m_options->add(Txt::HiddenShipping, "shipping", int(Option::Shipping));
    m_options->add(Txt::HiddenStacks, "stacks", int(Option::Stacks));
    m_options->add(Txt::HiddenDownload, "download", int(Option::Download));
    m_options->add(Txt::HiddenAdvanced, "advanced", int(Option::Advanced));
    m_options->add(Txt::HiddenSampling, "sampling", int(Option::Sampling));
    m_options->add(Txt::HiddenConsole, "console", int(Option::Console));
    m_options->add(Txt::HiddenNoWait, "noWait", int(Option::NoWait));
    m_options->add(Txt::HiddenMotor, "motor", int(Option::Motor));
    m_options->add(Txt::HiddenLastSettings, "lastSettings", int(Option::LastSettings));
    m_options->add(Txt::HiddenRamCopy, "ramCopy", int(Option::RamCopy));
    m_options->choose(int(Option::Shipping));
    auto *recordCommands = new QCheckBox(text(Txt::HiddenRecordCommands)); // nobody reads it
    recordCommands->setObjectName("recordCommands");
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_options, 1);
    layout->addWidget(recordCommands);
    layout->addWidget(addButtons());
    setMinimumWidth(320);
}

CDlgHiddenOptions::Option CDlgHiddenOptions::option() const
{
    return static_cast<Option>(m_options->chosen());
}

// Erasing

CDeviceDataConfigurationDlg::CDeviceDataConfigurationDlg(QWidget *parent)
    : CQDVDialog(parent), m_modes(new QButtonGroup(this))
{
    auto *box = new QGroupBox;
    auto *grid = new QGridLayout(box);
    grid->setHorizontalSpacing(2 * look::margin);
    grid->setVerticalSpacing(look::margin);
    grid->setColumnStretch(1, 1);
    grid->addWidget(newHeading(Txt::SamePatient), 0, 0, Qt::AlignTop);
    grid->addLayout(buildChoice(Erase::Sessions, "sessions", Txt::ErasingSessionsOnly,
                                Txt::AllDetailedComplianceSessionsWillBeErased),
                    0, 1);
    grid->addLayout(buildChoice(Erase::SessionsAndGlobalData, "sessionsAndGlobalData",
                                Txt::ErasingSessionsAndGlobalData,
                                Txt::AllDetailedComplianceSessionsAndGlobalData),
                    1, 1);
    grid->addWidget(newHeading(Txt::NewPatient), 2, 0, Qt::AlignTop);
    grid->addLayout(
        buildChoice(Erase::NewPatient, "newPatient", Txt::NewPatientAndCompleteReconfigurationOfThe, Txt{}),
        2, 1);
    m_modes->button(int(Erase::Sessions))->setChecked(true);

    auto *layout = columnWithMargins(this);
    layout->addWidget(newHeading(Txt::ErasingData, look::headingText));
    layout->addWidget(box, 1);
    layout->addWidget(addButtons());
}

QLayout *CDeviceDataConfigurationDlg::buildChoice(Erase mode, const QString &name, Txt caption,
                                                  Txt explanation)
{
    auto *choice = new QRadioButton(text(caption));
    choice->setObjectName(name);
    m_modes->addButton(choice, int(mode));
    auto *layout = new QVBoxLayout;
    layout->setSpacing(look::gap / 2);
    layout->addWidget(choice);
    if (explanation != Txt{}) {
        auto *note = new QLabel(text(explanation));
        note->setWordWrap(true);
        note->setMinimumWidth(500);
        note->setIndent(look::icon); // below the caption, not below its circle
        layout->addWidget(note);
    }
    return layout;
}

CDeviceDataConfigurationDlg::Erase CDeviceDataConfigurationDlg::eraseMode() const
{
    return static_cast<Erase>(m_modes->checkedId());
}

// Serial number and hour counter

CDlgSNandCounterChange::CDlgSNandCounterChange(const QString &serialNumber, std::uint32_t hours,
                                               QWidget *parent)
    : CQDVDialog(parent), m_serialNumber(new QLineEdit(serialNumber)),
      m_hours(new NumberField("hours", hours, 5))
{
    setWindowTitle(text(Txt::SupportSerialNumber));
    m_serialNumber->setObjectName("serialNumber");
    m_serialNumber->setMinimumWidth(240);
    auto *grid = new QGridLayout;
    grid->setSpacing(look::gap);
    grid->setColumnStretch(2, 1);
    grid->addWidget(new QLabel(text(Txt::SerialNumberField)), 0, 0);
    grid->addWidget(m_serialNumber, 0, 1, 1, 2);
    grid->addWidget(new QLabel(text(Txt::HourCounterField)), 1, 0);
    grid->addWidget(m_hours, 1, 1);
    grid->addWidget(new QLabel(text(Txt::HourCounterUnit)), 1, 2);
    auto *layout = columnWithMargins(this);
    layout->addLayout(grid, 1);
    layout->addWidget(addButtons());
}

QString CDlgSNandCounterChange::GetSerialNumber() const
{
    return m_serialNumber->text().trimmed();
}

std::uint32_t CDlgSNandCounterChange::GetCounterH() const
{
    return static_cast<std::uint32_t>(m_hours->value().value_or(0));
}

bool CDlgSNandCounterChange::takeBack()
{
    constexpr int longestSerialNumber = 20;
    if (GetSerialNumber().isEmpty())
        return refuseText(*m_serialNumber, text(Txt::SerialNumberMissing));
    return checkText(*m_serialNumber, {.longest = longestSerialNumber, .isForDevice = true}) &&
           checkRange(*m_hours, 0, 65535);
}

// Streaming

CDlgSetStreamingMode::CDlgSetStreamingMode(bool showFrequency, QWidget *parent)
    : CQDVDialog(parent), m_streaming(new QCheckBox(text(Txt::StreamingSelect))),
      m_slow(new QRadioButton(text(Txt::Streaming10Hz)))
{
    auto *fast = new QRadioButton(text(Txt::Streaming25Hz));
    m_streaming->setObjectName("streaming");
    m_slow->setObjectName("tenHertz");
    fast->setObjectName("twentyFiveHertz");
    auto *frequencies = new QWidget;
    auto *row = new QHBoxLayout(frequencies);
    row->setContentsMargins(look::icon, 0, 0, 0);
    row->addWidget(m_slow);
    row->addWidget(fast, 1);
    fast->setChecked(true);
    frequencies->setEnabled(false);
    connect(m_streaming, &QCheckBox::toggled, frequencies, &QWidget::setEnabled);

    auto *layout = columnWithMargins(this);
    layout->addWidget(m_streaming);
    layout->addWidget(frequencies);
    layout->addWidget(addButtons());
    frequencies->setVisible(showFrequency);
    setMinimumWidth(300);
}

bool CDlgSetStreamingMode::IsStreamingMode() const
{
    return m_streaming->isChecked();
}

int CDlgSetStreamingMode::GetStreamingFrequency() const
{
    if (!IsStreamingMode())
        return -1;
    return m_slow->isChecked() ? 10 : 25;
}

// Channels

CBDDChannelDisplaySelect::CBDDChannelDisplaySelect(std::uint8_t channels, QWidget *parent)
    : CQDVDialog(parent)
{
    constexpr int rows = 4;
    auto *box = new QGroupBox(text(Txt::ChannelSelectionTitle));
    auto *grid = new QGridLayout(box);
    grid->setSpacing(look::gap);
    for (int i = 0; i < int(m_channels.size()); ++i) {
        m_channels[i] = new QCheckBox(formatText(Txt::ChannelSelectionCheck, i + 1));
        m_channels[i]->setObjectName(QString("channel%1").arg(i + 1));
        m_channels[i]->setChecked(channels >> i & 1);
        auto *frame = new QFrame;
        frame->setStyleSheet(
            QString(".QFrame { border: 2px solid %1; border-radius: 4px; }").arg(colours[i].name()));
        auto *inside = new QHBoxLayout(frame);
        inside->setContentsMargins(look::gap, look::gap / 2, look::gap, look::gap / 2);
        inside->addWidget(m_channels[i]);
        grid->addWidget(frame, i % rows, i / rows);
    }
    auto *layout = columnWithMargins(this);
    layout->addWidget(box, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(340);
}

std::uint8_t CBDDChannelDisplaySelect::channels() const
{
    unsigned bits = 0;
    for (std::size_t i = 0; i < m_channels.size(); ++i)
        bits |= unsigned{m_channels[i]->isChecked()} << i;
    return static_cast<std::uint8_t>(bits);
}
