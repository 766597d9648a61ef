#include "plugin/settings/sets/set_dialogs.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"
#include "gearbase/dialogs/device/clock_dialog.h"
#include "plugin/settings/editor/command_row.h"
#include "plugin/settings/editor/settings_dialog.h"

#include <QBoxLayout>
#include <QFrame>
#include <QLabel>
#include <QPushButton>

#include <algorithm>

/// One of the device's places: a title with the date, the set in three lines, perhaps a button beside them.
class SetRow : public QFrame
{
public:
    SetRow(int number, bool isInForce) : m_number(number)
    {
        constexpr QColor inForce{137, 171, 227};
        setObjectName(QString("set%1").arg(number));
        setStyleSheet(
            QString(
                "#%1 { background: %2; border: 1px solid %3 } #title { background: %4; padding: 4px %5px }")
                .arg(objectName(), look::panel.name(), look::border.name(),
                     (isInForce ? inForce : look::headerRow).name())
                .arg(look::gap));
        m_title->setObjectName("title");
        m_title->setFont(look::font(10, true));
        m_title->setIndent(0);
        m_lines->setObjectName("lines");
        m_lines->setMinimumHeight(3 * m_lines->fontMetrics().lineSpacing());

        auto *column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->setSpacing(0);
        column->addStrut(leastWidth);
        column->addWidget(m_title);
        column->addLayout(m_body, 1);
        m_body->setContentsMargins(look::gap, look::gap, look::gap, look::gap);
        m_body->setSpacing(look::margin);
        m_body->addWidget(m_lines, 1);
    }

    void addButton(QPushButton *button)
    {
        m_body->addWidget(button);
        button->ensurePolished(); // the style sheet has a least width of its own
        button->setMinimumWidth(button->sizeHint().width());
    }

    /// A place without a set is greyed, with its button.
    void showSet(const std::vector<ConfigSet> &sets)
    {
        const bool isTaken = m_number < std::ssize(sets);
        setEnabled(isTaken);
        m_title->setText(m_number == 0 ? text(Txt::CurrentSettings)
                                       : formatText(Txt::ModificationOfSettingsNo, m_number));
        m_lines->clear();
        if (!isTaken)
            return;
        const CKestoAutoSettings &settings = sets[static_cast<std::size_t>(m_number)].settings;
        if (m_number > 0)
            m_title->setText(formatText(Txt::ModificationOfSettingsNoOn, m_number,
                                        settings.GetConfigDateTime().Format(text(Txt::DateHourPattern))));
        const auto [mode, pressure, ramp] = describeSet(settings);
        m_lines->setText((mode + '\n' + pressure.trimmed() + '\n' + ramp).trimmed());
    }

private:
    static constexpr int leastWidth = 720;

    const int m_number;
    QLabel *m_title = new QLabel, *m_lines = new QLabel;
    QHBoxLayout *m_body = new QHBoxLayout;
};

namespace
{

std::vector<SetRow *> addRows(QVBoxLayout &dialog, int places, int inForce)
{
    auto *column = new QVBoxLayout;
    column->setSpacing(look::gap);
    dialog.addLayout(column, 1);
    std::vector<SetRow *> rows;
    for (int number = 0; number < std::clamp(places, 1, SetList::mostPlaces); ++number) {
        rows.push_back(new SetRow(number, number > 0 && number == inForce));
        column->addWidget(rows.back());
    }
    return rows;
}

} // namespace

ConfigSetVisuDlg::ConfigSetVisuDlg(const CKestoAutoSettings &current, const CKestoAutoSettings &defaults,
                                   std::vector<ConfigSet> sets, int places, int inForce, QWidget *parent)
    : CQDVDialog(parent), m_current(current), m_defaults(defaults), m_sets(std::move(sets)), m_places(places)
{
    setWindowTitle(text(Txt::DisplayOfProgrammedSettings));
    QVBoxLayout *column = columnWithMargins(this);
    for (SetRow *row : addRows(*column, places, inForce))
        row->showSet(m_sets);
    QPushButton *modification = makeCommand(Txt::Modification, "modify", this);
    addCommandRow(*column, {modification}, addButtons(Txt{}));
    connect(modification, &QPushButton::clicked, this, &ConfigSetVisuDlg::modify);
}

void ConfigSetVisuDlg::modify()
{
    ConfigSettingsDlg dialog(m_current, m_defaults, m_sets, m_places, this);
    const std::vector<ConfigSet> opening = dialog.sets(); // those of the past are left out
    if (dialog.exec() != Accepted)
        return;
    if (dialog.sets() == opening)
        return reject();
    m_sets = dialog.sets();
    accept();
}

ConfigSettingsDlg::ConfigSettingsDlg(const CKestoAutoSettings &current, const CKestoAutoSettings &defaults,
                                     const std::vector<ConfigSet> &sets, int places, QWidget *parent)
    : CQDVDialog(parent), m_list(current, sets, places), m_defaults(defaults)
{
    setWindowTitle(text(Txt::ProgrammedSettingsModification));
    QVBoxLayout *column = columnWithMargins(this);
    m_rows = addRows(*column, places, 0);
    for (int number = 1; number < std::ssize(m_rows); ++number) {
        auto *button = new QPushButton(formatText(Txt::ModificationOfSettingsNo, number));
        button->setObjectName(QString("change%1").arg(number));
        connect(button, &QPushButton::clicked, this, [this, number] { ModifySettingsSet(number); });
        m_rows[static_cast<std::size_t>(number)]->addButton(button);
    }

    QPushButton *add = makeCommand(Txt::NewSetting, "newSet", this);
    m_delete = makeCommand(Txt::DeleteSet, "deleteSet", this);
    addCommandRow(*column, {add, m_delete}, addButtons());
    add->setEnabled(m_list.hasPlaceForChanges());
    connect(add, &QPushButton::clicked, this, &ConfigSettingsDlg::addSet);
    connect(m_delete, &QPushButton::clicked, this, [this] {
        m_list.removeLatest();
        UpdateSetsDisplay();
    });
    UpdateSetsDisplay();
}

void ConfigSettingsDlg::addSet()
{
    SetHourDlg clock(sets().back().settings.GetConfigDateTime(), false, this);
    if (clock.exec() != Accepted)
        return;
    if (const Txt refusal = m_list.refusal(clock.dateTime()); refusal != Txt{}) {
        MsgDlg(this).DoModal(Txt::Warning, refusal);
        return;
    }
    CKestoDlgSet dialog(m_list.draft(clock.dateTime()), m_defaults, nullptr, this);
    if (dialog.exec() != Accepted)
        return;
    m_list.add(dialog.GetNewSettings());
    UpdateSetsDisplay();
}

void ConfigSettingsDlg::ModifySettingsSet(int number)
{
    CKestoDlgSet dialog(sets().at(static_cast<std::size_t>(number)).settings, m_defaults, nullptr, this);
    if (dialog.exec() != Accepted)
        return;
    m_list.change(number, dialog.GetNewSettings());
    UpdateSetsDisplay();
}

void ConfigSettingsDlg::UpdateSetsDisplay()
{
    for (SetRow *row : m_rows)
        row->showSet(sets());
    m_delete->setEnabled(sets().size() > 1);
}
