#include "gearbase/analysis/pages/background_work.h"

#include "common/controls/dialogs/waiting_box.h"

#include <QEventLoop>
#include <QPointer>
#include <QScopeGuard>
#include <QTimer>

#include <exception>
#include <thread>

using namespace std::chrono_literals;

namespace
{

/// Modal from the start, so that clicks are lost and not saved up, but seen only when it takes longer.
CWaitingDlg *openBox(QWidget *window, const std::function<void()> &cancel)
{
    auto *box = new CWaitingDlg(window);
    box->setMessage(text(Txt::PleaseWait));
    box->setWaitingTimeSec(0);
    if (!cancel)
        box->showMessageOnly();
    box->setWindowModality(Qt::ApplicationModal);
    box->setAttribute(Qt::WA_DontShowOnScreen);
    box->show();
    QTimer::singleShot(300ms, box, [box] {
        box->hide();
        box->setAttribute(Qt::WA_DontShowOnScreen, false);
        box->show();
    });
    // Without `cancel` the box cannot be rejected.
    QObject::connect(box, &QDialog::rejected, box, [box, cancel] {
        cancel();
        box->showMessageOnly(); // until the command under way has ended
        box->show();
    });
    return box;
}

} // namespace

void workAside(QWidget *window, const std::function<void()> &work, const std::function<void()> &cancel)
{
    const QPointer<QWidget> alive(window);
    const QPointer<CWaitingDlg> box = openBox(window, cancel);
    const auto closeBox = qScopeGuard([&box] { delete box; });
    QEventLoop loop;
    std::exception_ptr failure;
    std::thread thread([&] {
        try {
            work();
        } catch (...) {
            failure = std::current_exception();
        }
        QMetaObject::invokeMethod(&loop, "quit", Qt::QueuedConnection);
    });
    loop.exec();
    thread.join(); // the loop also ends when the program does
    if (!alive)
        throw WindowGone();
    if (failure)
        std::rethrow_exception(failure);
}
