#include "app/patients/forms/card_form.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"

#include <QLabel>
#include <QPainter>
#include <QVBoxLayout>

CMgrFormSDCard::CMgrFormSDCard(QWidget *parent) : QWidget(parent)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 24, 24, 24);
    layout->setSpacing(12);
    layout->addStretch(2);
    auto *picture = new QLabel;
    picture->setPixmap(icon("memory-card-page").pixmap(QSize(550, 160), devicePixelRatio()));
    layout->addWidget(picture, 0, Qt::AlignHCenter);
    layout->addSpacing(24);

    const auto add = [&](Txt caption, const QString &pictureName, const char *name,
                         void (CMgrFormSDCard::*request)()) {
        auto *button = new MyButton(BUTTON_WIDTH::W348, text(caption), pictureName);
        button->setObjectName(name);
        connect(button, &MyButton::clicked, this, request, Qt::QueuedConnection);
        layout->addWidget(button, 0, Qt::AlignHCenter);
    };
    add(Txt::DownloadDataFromSDCard, "download-card", "import", &CMgrFormSDCard::importRequested);
    layout->addSpacing(16);
    add(Txt::PatientCard, "patient-card", "patientCard", &CMgrFormSDCard::patientCardRequested);
    add(Txt::MaintenanceCard, "maintenance-card", "maintenanceCard",
        &CMgrFormSDCard::maintenanceCardRequested);
    layout->addStretch(3);
    setMinimumSize(600, 440);
}

void CMgrFormSDCard::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    look::paintPanel(painter, rect());
}
