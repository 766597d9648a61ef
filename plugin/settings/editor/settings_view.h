#pragma once

#include "gearbase/main_pane.h"

#include <QWidget>

class CKestoDlgSet;

/// The view through which the application opens the settings dialog on its document's record. It shows
/// nothing itself and asks to be replaced when the dialog has finished.
class CKestoViewDLGSet : public QWidget, public MainPaneView
{
    Q_OBJECT
public:
    explicit CKestoViewDLGSet(Shell &shell, QWidget *parent = nullptr);

    QWidget *pane() override { return this; }
    void setSettings(std::shared_ptr<CKestoBaseSettings> settings) override
    {
        m_settings = std::move(settings);
    }
    void setMemoryCard(std::shared_ptr<CDeviceSDcard> card) override { m_card = std::move(card); }
    void firstShown() override;
    void runExpertKey(ExpertKey key) override;

private:
    Shell &m_shell;
    std::shared_ptr<CKestoBaseSettings> m_settings;
    std::shared_ptr<CDeviceSDcard> m_card;
    CKestoDlgSet *m_dialog = nullptr;
};
