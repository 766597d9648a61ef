#include "app/patients/forms/search_panel.h"

#include "app/patients/forms/practitioner_choice.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/controls/widgets/text_fields.h"

#include <QHBoxLayout>

CSearchPanelCtrl::CSearchPanelCtrl(QWidget *parent) : QWidget(parent), m_field(new CBlueEdit)
{
    m_field->setObjectName("search");
    m_field->setPlaceholderText(text(Txt::EnterAPatientNameOrID));
    m_field->setAccessibleName(text(Txt::Search_2143));
    m_field->setClearButtonEnabled(true);
    m_field->setFixedWidth(300);
    auto *start = new MyButton;
    start->LoadButImage("search", {look::icon, look::icon});
    start->setObjectName("startSearch");
    start->setToolTip(text(Txt::Search_2143));
    auto *practitioner = new CSmartGfxButtonCtrl(text(Txt::Practitioner), "choose-practitioner");
    practitioner->setObjectName("choosePractitioner");
    practitioner->setToolTip(text(Txt::ChooseInList));

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(4);
    layout->addWidget(m_field);
    layout->addWidget(start);
    layout->addSpacing(look::gap);
    layout->addWidget(practitioner);
    setFocusProxy(m_field);

    connect(m_field, &QLineEdit::textEdited, this, &CSearchPanelCtrl::searchTyped);
    connect(m_field, &CBlueEdit::keyMoved, this, &CSearchPanelCtrl::handleKey);
    connect(start, &QAbstractButton::clicked, this, [this] { emit searchRequested(m_field->text()); });
    connect(practitioner, &CSmartGfxButtonCtrl::clicked, this, &CSearchPanelCtrl::choosePractitioner);
}

void CSearchPanelCtrl::clear()
{
    m_field->clear();
}

void CSearchPanelCtrl::handleKey(int key)
{
    if (key == Qt::Key_Return)
        emit searchRequested(m_field->text());
    else if (key == Qt::Key_Down)
        emit listWanted();
}

void CSearchPanelCtrl::choosePractitioner()
{
    if (const auto practitioner = ChoosePractitioner(this))
        emit practitionerChosen(*practitioner);
}
