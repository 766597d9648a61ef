#pragma once

#include "gearbase/main_pane.h"
#include "plugin/analysis/card_reader.h"

#include <QWidget>

class CMyCListCtrl;
class QLabel;
class QPushButton;
class QStackedWidget;

/// Shows the sessions of a download, and reads memory cards into new ones.
class CKestoAutoAnalysis : public QWidget, public MainPaneView
{
    Q_OBJECT
public:
    CKestoAutoAnalysis(Shell &shell, QWidget *parent);

    QWidget *pane() override { return this; }
    void showData(std::shared_ptr<CKestoBaseData> data, std::shared_ptr<CSLDataPatient> patient) override;
    void openDataFile() override;
    void readMemoryCard(CardReading reading) override;
    bool holdBack(Request request) override;
    Back goBack() override;
    bool mayCloseWindow() override { return !isReading(); }
    void aboutToBeReplaced() override { m_reader.reset(); }

private:
    QWidget *buildSessions();
    QWidget *buildNoData();
    QWidget *buildReading();
    void fillSessions();
    void showWhatThereIs();
    bool isReading() const { return m_reader != nullptr; }
    void stopReading();
    void endReading();

    Shell &m_shell;
    std::shared_ptr<CKestoBaseData> m_data;
    std::shared_ptr<CSLDataPatient> m_patient;
    std::unique_ptr<CardReader> m_reader; ///< while a card is read
    Request m_heldBack = Request::None;

    QLabel *m_device;
    CMyCListCtrl *m_sessions;
    QPushButton *m_cancel;
    QWidget *m_sessionsPage, *m_noDataPage, *m_readingPage;
    QStackedWidget *m_pages;
};
