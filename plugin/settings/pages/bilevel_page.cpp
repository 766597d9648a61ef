#include "plugin/settings/pages/bilevel_page.h"

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/group_check.h"
#include "plugin/settings/pages/value_bar.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>

using Settings = CKestoAutoSettings;

CKestoDLGPairoParameters::CKestoDLGPairoParameters(SettingsEdit &edit, QWidget *parent)
    : PressurePage(edit, parent)
{
    const Box pressure = box(Txt::Pressure, "pressureGroup", Group::Pressures);
    auto *halves = new QHBoxLayout;
    halves->setSpacing(2 * look::margin);
    pressure.rows->addLayout(halves);
    halves->addWidget(pressuresAndRamp({Mode::Bpap,
                                        {text(Txt::BPAP), int(Mode::Bpap), "bpap"},
                                        bar(Value::Epap, text(Txt::EPAP) + Settings::sEPAP, "epap"),
                                        bar(Value::Ipap, text(Txt::IPAP) + Settings::sIPAP, "ipap")}),
                      8);
    halves->addWidget(bilevelParameters(), 9);

    QVBoxLayout *column = columnWithMargins(this);
    column->setSpacing(look::gap);
    column->addWidget(pressure.frame, 1);
    column->addWidget(pressoStart());
}

QWidget *CKestoDLGPairoParameters::bilevelParameters()
{
    auto *area = new QWidget;
    area->setObjectName("bilevelParameters");
    auto *rows = new QVBoxLayout(area);
    rows->setContentsMargins({});
    rows->setSpacing(look::gap);
    rows->addWidget(heading(Txt::BilevelParameters));
    if (m_edit.record().IsBilevelST())
        addBackup(*rows);
    rows->addWidget(bar(Value::RiseTime, text(Txt::PressureRiseTime) + Settings::sRT, "riseTime"));
    rows->addWidget(bar(Value::InspiratoryTrigger, text(Txt::InspiratorySensitivity) + Settings::sSI,
                        "inspiratoryTrigger"));
    rows->addWidget(
        bar(Value::ExpiratoryTrigger, text(Txt::ExpiratorySensitivity) + Settings::sSE, "expiratoryTrigger"));
    rows->addWidget(slopeHint());
    rows->addStretch();
    alignCaptions(*area);
    keepRoomFor(area);
    whenShown([this, area] { area->setVisible(m_edit.mode() == Mode::Bpap); });
    return area;
}

void CKestoDLGPairoParameters::addBackup(QBoxLayout &rows)
{
    const QString caption = text(Txt::BackupFrequency) + Settings::sR_R;
    QCheckBox *backup =
        checkBox(caption, "backup",
                 {[this] { return m_edit.isBackupOn(); }, [this](int on) { m_edit.setBackup(on); }});
    // The box stands in place of the bar's caption.
    ValueBar *frequency = bar(Value::Frequency, caption, "frequency");
    frequency->dropCaption();
    auto *line = new QHBoxLayout;
    line->setSpacing(look::gap);
    rows.addLayout(line);
    line->addWidget(backup);
    line->addWidget(frequency, 1);
    countAsCaption(*backup);

    ValueBar *ratio = bar(Value::Ratio, text(Txt::IERatio) + Settings::sR_IE, "ratio");
    ratio->setBackwards(true);
    rows.addWidget(ratio);
    for (ValueBar *timed : {frequency, ratio}) {
        keepRoomFor(timed);
        whenShown([this, timed] { timed->setVisible(m_edit.isBackupOn()); });
    }
}

QWidget *CKestoDLGPairoParameters::slopeHint()
{
    auto *hint = new QLabel;
    hint->setObjectName("slopeHint");
    hint->setTextFormat(Qt::PlainText);
    hint->setFont(look::font(10, true));
    hint->setMinimumHeight(look::controlHeight);
    hint->setAlignment(Qt::AlignCenter);
    hint->setStyleSheet(QString("color: %1; border: 1px solid %1; border-radius: %2px")
                            .arg(look::bad.name())
                            .arg(look::radius));
    keepRoomFor(hint);
    whenShown([this, hint] {
        QString message = text(m_edit.slopeHint());
        WrapLabelText(message);
        hint->setText(message);
        hint->setVisible(!message.isEmpty());
    });
    return hint;
}
