#include "gearbase/dialogs/card/settings_view_base.h"

#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"
#include "gearbase/data/card/settings_card.h"

#include <QLabel>

CKestoBaseSettingsView::CKestoBaseSettingsView(QWidget *parent) : QScrollArea(parent)
{
    setFrameShape(NoFrame);
    setWidgetResizable(true);
}

void CKestoBaseSettingsView::firstShown()
{
    if (!widget())
        setWidget(buildForm(makeCardLabel(card())));
}

QLabel *makeCardLabel(const CDeviceSDcard *card)
{
    auto *label = new QLabel;
    label->setObjectName("cardLabel");
    label->setFont(look::font(look::headingText, true));
    label->setForegroundRole(QPalette::Link);
    if (card)
        label->setText(
            text(card->GetCardType() == SDCARD_CARD_TYPE::Patient ? Txt::PatientCard : Txt::MaintenanceCard));
    else
        label->hide();
    return label;
}
