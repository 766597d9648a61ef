#pragma once

#include "app/shell/main_window.h"

#include <QWidget>

#include <functional>
#include <stdexcept>

/// What the main window did with its views, in order: "device: shown".
inline QStringList journal;

/// A view that writes down every call and answers as it is told.
class ScriptedView : public QWidget, public MainPaneView
{
public:
    /// For all views of that kind, until the next test.
    struct Script {
        bool staysOnPage = false, isBusy = false, cannotBeMade = false;
        Back back = Back::Stepped;
        std::function<void(Shell &)> onFirstShown;
    };
    static inline std::map<QString, Script> scripts;

    ScriptedView(const QString &kind, Shell &shell, QWidget *parent)
        : QWidget(parent), m_kind(kind), m_shell(shell)
    {
        hide();
    }

    QWidget *pane() override { return this; }
    void setLinkWorker(ProtocolRSThread *worker) override
    {
        if (worker || m_hasWorker)
            note(worker ? "gets the link" : "gives the link back");
        m_hasWorker = worker;
    }
    void firstShown() override
    {
        note(isHidden() ? "hidden" : "shown");
        if (script().onFirstShown)
            script().onFirstShown(m_shell);
    }
    bool holdBack(Request) override { return script().isBusy; }
    bool mayCloseWindow() override { return !script().isBusy && !script().staysOnPage; }
    void aboutToBeReplaced() override { note("replaced"); }
    bool showPage(Page page) override
    {
        if (script().staysOnPage)
            return false;
        note("page " + QString::number(static_cast<int>(page)));
        return true;
    }
    Back goBack() override { return script().back; }
    void showData(std::shared_ptr<CKestoBaseData>, std::shared_ptr<CSLDataPatient>) override { note("data"); }
    void openDataFile() override
    {
        note("file");
        m_shell.loadSelectedDownload(CKVOMainDoc::CreateDeviceData(DeviceType::Auto2700));
    }
    void readMemoryCard(CardReading) override { note("card"); }
    void runReport(ReportCommand command) override
    {
        note("report " + QString::number(static_cast<int>(command)));
    }

private:
    void note(const QString &what) { journal += m_kind + ": " + what; }
    Script &script() { return scripts[m_kind]; }

    const QString m_kind;
    Shell &m_shell;
    bool m_hasWorker = false;
};

/// Hands out scripted views as the plug-in does; it has no settings view.
inline QFunctionPointer findScripted(const QString &, const char *function)
{
    const QByteArray name = function;
    int (*entry)(CreateView *) = nullptr;
    if (name == "InitDll")
        entry = [](CreateView *create) {
            *create = [](Shell &shell, QWidget *parent) -> MainPaneView * {
                return ScriptedView::scripts["device"].cannotBeMade
                           ? nullptr
                           : new ScriptedView("device", shell, parent);
            };
            return 0;
        };
    if (name == "InitDllAnalysis")
        entry = [](CreateView *create) {
            *create = [](Shell &shell, QWidget *parent) -> MainPaneView * {
                return new ScriptedView("analysis", shell, parent);
            };
            return 0;
        };
    return reinterpret_cast<QFunctionPointer>(entry);
}
