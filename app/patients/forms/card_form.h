#pragma once

#include <QWidget>

/// What can be done with a device's memory card: a picture and three large buttons.
class CMgrFormSDCard : public QWidget
{
    Q_OBJECT
public:
    explicit CMgrFormSDCard(QWidget *parent = nullptr);

signals:
    // Each comes after the click has been handled, so that the form may go.
    void importRequested();
    void patientCardRequested();
    void maintenanceCardRequested();

protected:
    void paintEvent(QPaintEvent *event) override;
};
