#include "gearbase/dialogs/analysis/event_keys_dialog.h"

#include "common/controls/style/look.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

CDlgEvtCreation::CDlgEvtCreation(QWidget *parent) : CQDVDialog(parent)
{
    auto *layout = columnWithMargins(this);
    auto *grid = new QGridLayout;
    layout->addLayout(grid, 1);
    grid->setHorizontalSpacing(look::margin);
    grid->setVerticalSpacing(look::gap);
    grid->setColumnMinimumWidth(2, 180);
    grid->setColumnStretch(2, 1);
    grid->addWidget(new QLabel(text(Txt::EventKeyLetter)), 0, 1);
    grid->addWidget(new QLabel(text(Txt::EventKeySignal)), 0, 2);
    int row = 1;
    for (const Txt kind : {Txt::OBSApnoeas, Txt::CNTApnoeas, Txt::EventKeyMixedApnoea, Txt::OBSHypopnoeas,
                           Txt::CNTHypopnoeas, Txt::OpenMouth, Txt::OtherEvent}) {
        auto *key = new QLineEdit;
        key->setObjectName(QString("key%1").arg(row));
        key->setFixedWidth(64);
        auto *signal = new QComboBox;
        signal->setObjectName(QString("signal%1").arg(row));
        signal->setEditable(true);
        grid->addWidget(new QLabel(text(kind)), row, 0);
        grid->addWidget(key, row, 1);
        grid->addWidget(signal, row++, 2);
    }
    grid->addWidget(new QLabel(text(Txt::EventSuppress)), row, 0);
    grid->setRowMinimumHeight(row, look::controlHeight);
    layout->addWidget(addButtons());
}
