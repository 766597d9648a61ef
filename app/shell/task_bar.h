#pragma once

#include "gearbase/main_pane.h"

#include <QWidget>

#include <map>
#include <optional>
#include <vector>

class AppShell;
class MyButton;
class QLabel;

/// The column of buttons at the left of the main window: where to go, what to connect, and beside an analysis
/// its reports with their tools.
class CTaskWnd : public QWidget
{
    Q_OBJECT
public:
    CTaskWnd(AppShell &shell, QWidget *parent);

    /// As if its button had been pressed; also for a request that a view had held back.
    void request(Request task);
    /// The one that shows as pressed; None: no task at all.
    void select(Request task);
    /// The picture follows the kind of link in the profile.
    void UpdateConnectionButton();
    void languageChanged();
    /// Takes effect when the reports are shown next.
    void allowUpload(bool allowed) { m_uploadAllowed = allowed; }

    /// The reports take the place of the connection and the memory card. `open` runs as if pressed.
    void ShowReportButtons(std::optional<ReportCommand> open);
    void HideReportButtons();
    void setOximetryReports(bool available) { m_oximetry = available; }
    /// The tools of a report that has opened.
    void ShowTools(ReportCommand report);
    /// After a tool has done its work.
    void restoreReportSelection();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void addTask(Request task, const char *name, const QString &picture);
    MyButton *addPicture(const char *name, const QString &picture, int size);
    void addReports();
    void goBack();
    void run(ReportCommand command);
    void selectReport(ReportCommand command);
    void openToolMenu();
    bool isAvailable(ReportCommand command) const;
    void describeReports();
    void arrange();
    enum class Room { Ample, ToolsInMenu, TwoColumns, MenuAmongReports };
    int place(Room room);

    AppShell &m_shell;
    MyButton *m_back, *m_settings, *m_help;
    std::map<Request, MyButton *> m_tasks; ///< the settings button among them
    QLabel *m_reportsLabel, *m_toolsLabel;
    std::map<ReportCommand, MyButton *> m_reports; ///< and their tools
    MyButton *m_toolMenu;

    bool m_reportsShown = false;
    bool m_oximetry = false;
    bool m_uploadAllowed = false;
    ReportCommand m_report = ReportCommand::Synthesis; ///< the open one
    std::vector<int> m_separators;                     ///< heights of the lines between groups
};
