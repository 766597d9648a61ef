#pragma once

#include "gearbase/main_pane.h"

#include <QScrollArea>

class QLabel;

/// The base of a settings form in the main pane: it keeps the memory card whose groups are being chosen, if
/// there is one, and has the form built when it is first shown.
class CKestoBaseSettingsView : public QScrollArea, public MainPaneView
{
    Q_OBJECT
public:
    explicit CKestoBaseSettingsView(QWidget *parent = nullptr);

    QWidget *pane() override { return this; }
    void setMemoryCard(std::shared_ptr<CDeviceSDcard> card) override { m_card = std::move(card); }
    void firstShown() override;

protected:
    /// Null when the settings are edited for a device.
    CDeviceSDcard *card() const { return m_card.get(); }
    /// The form takes the label in.
    virtual QWidget *buildForm(QLabel *cardLabel) = 0;

private:
    std::shared_ptr<CDeviceSDcard> m_card;
};

/// Names the kind of card; without a card it stays hidden.
QLabel *makeCardLabel(const CDeviceSDcard *card);
