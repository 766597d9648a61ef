#include "plugin/live/commands/real_curve_settings.h"

#include "common/controls/style/look.h"
#include "common/foundation/values/clock.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/settings/pages/setting_bar.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

using Value = SettingsEdit::Value;

CBrivoBilevelRealCurvesSettings::CBrivoBilevelRealCurvesSettings(const CKestoAutoSettings &settings,
                                                                 const CKestoAutoSettings &limits,
                                                                 QWidget *parent)
    : CQDVDialog(parent), m_edit(settings, limits), m_backup(new QCheckBox(text(Txt::BackupFrequency), this)),
      m_warning(new QLabel(this))
{
    setWindowTitle(text(Txt::Settings));
    QVBoxLayout *column = columnWithMargins(this);
    column->addWidget(addBar(Value::Epap, "epap", Txt::EPAP));
    column->addWidget(addBar(Value::Ipap, "ipap", Txt::IPAP));
    column->addLayout(backupRow());
    column->addWidget(addBar(Value::Ratio, "ratio", Txt::IERatio));
    column->addWidget(addBar(Value::RiseTime, "riseTime", Txt::PressureRiseTime));
    column->addWidget(addBar(Value::InspiratoryTrigger, "inspiratoryTrigger", Txt::InspiratorySensitivity));
    column->addWidget(addBar(Value::ExpiratoryTrigger, "expiratoryTrigger", Txt::ExpiratorySensitivity));
    m_bars[Value::Ratio]->setBackwards(true);
    setTabOrder(m_bars[Value::Ipap], m_backup);
    alignCaptions(*this);

    m_warning->setObjectName("slopeHint");
    m_warning->setFont(look::font(10, true));
    m_warning->setAlignment(Qt::AlignCenter);
    m_warning->setMinimumHeight(look::controlHeight);
    m_warning->setStyleSheet("color: " + look::bad.name());
    column->addWidget(m_warning);

    QDialogButtonBox *buttons = addButtons(Txt{}, Txt::Close);
    QPushButton *apply = buttons->addButton(text(Txt::Apply), QDialogButtonBox::ApplyRole);
    apply->setObjectName("apply");
    column->addWidget(buttons);
    apply->setDefault(true);
    connect(apply, &QPushButton::clicked, this, &CBrivoBilevelRealCurvesSettings::applyRequested);
    showValues();
}

SettingBar *CBrivoBilevelRealCurvesSettings::addBar(Value value, const char *name, Txt caption)
{
    auto *bar = new SettingBar(text(caption), m_edit, value, this);
    bar->setObjectName(name);
    connect(bar, &SettingBar::edited, this, &CBrivoBilevelRealCurvesSettings::showValues);
    return m_bars[value] = bar;
}

/// A device without a backup frequency has no box to switch it on, and its bar is dead.
QLayout *CBrivoBilevelRealCurvesSettings::backupRow()
{
    auto *row = new QHBoxLayout;
    row->setSpacing(look::gap);
    SettingBar *bar = addBar(Value::Frequency, "frequency", Txt::BackupFrequency);
    m_backup->setObjectName("backup");
    if (m_edit.record().IsBilevelST()) {
        bar->dropCaption();
        countAsCaption(*m_backup);
        row->addWidget(m_backup);
    } else {
        m_backup->hide();
        bar->setEnabled(false);
    }
    row->addWidget(bar, 1);
    connect(m_backup, &QCheckBox::clicked, this, [this](bool isOn) {
        m_edit.setBackup(isOn);
        showValues();
    });
    return row;
}

void CBrivoBilevelRealCurvesSettings::showValues()
{
    for (const auto &[value, bar] : m_bars)
        bar->showSetting();
    m_bars[Value::Ratio]->setEnabled(m_edit.isBackupOn()); // without it the patient breathes by himself
    m_backup->setChecked(m_edit.isBackupOn());
    QString warning = text(m_edit.slopeHint());
    WrapLabelText(warning);
    m_warning->setText(warning);
}

void OnRealCurveSettings(CommandContext &context, const QPoint &corner)
{
    context.readSettings();
    CBrivoBilevelRealCurvesSettings dialog(context.data.currentSettings(), context.data.defaultSettings(),
                                           context.dialogParent());
    dialog.move(corner - QPoint(dialog.sizeHint().width(), 0));
    const CKestoAutoSettings opening = dialog.settings(); // what it settles unasked is no change
    CKestoAutoSettings applied = opening;
    std::exception_ptr failure;
    QObject::connect(&dialog, &CBrivoBilevelRealCurvesSettings::applyRequested, &dialog, [&] {
        QWidget *focus = dialog.focusWidget();
        dialog.setEnabled(false); // no second Apply and no Close under a write
        try {
            context.requireWindow();
            context.writeSettings(applied, dialog.settings());
            applied = dialog.settings();
            context.oweNothing();
            context.hold.resume();
        } catch (...) {
            failure = std::current_exception(); // thrown again when the dialog's event loop has ended
            dialog.reject();
        }
        dialog.setEnabled(true);
        if (focus)
            focus->setFocus();
    });
    // After the end of the link the curves behind it stand still, and would pass for the patient's breathing.
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, &dialog, [&] {
        if (context.hold.hasEnded() && dialog.isEnabled())
            dialog.reject();
    });
    watch.start(std::chrono::milliseconds(200));
    context.accepts(dialog);
    watch.stop();
    if (failure)
        std::rethrow_exception(failure);

    const CKestoAutoSettings closing = dialog.settings();
    if (closing.IsSameBilevelSettings(opening) && closing.IsSameBilevelSettings(applied))
        return;
    context.readSettings(); // no panel has been read meanwhile
    context.hold.resume();
    const CKestoAutoSettings &wanted = context.confirmSettings(applied, closing, opening) ? closing : opening;
    if (wanted.IsSameBilevelSettings(applied))
        return;
    context.writeSettings(applied, wanted);
    context.hold.run([](CKestoAutoProtocol &) { Clock::sleep(std::chrono::milliseconds(500)); });
}
