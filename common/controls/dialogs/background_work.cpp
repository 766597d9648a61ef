#include "common/controls/dialogs/background_work.h"

#include "common/controls/dialogs/waiting_box.h"
#include "common/foundation/texts/held_messages.h"

#include <QApplication>
#include <QEventLoop>
#include <QPointer>
#include <QScopeGuard>
#include <QTimer>

#include <algorithm>
#include <atomic>
#include <exception>
#include <thread>
#include <utility>

using namespace std::chrono_literals;

namespace
{

int underWay = 0;

/// Until the box is seen, which then holds the windows off itself: clicks and keys are lost, and not saved
/// up. (A modal box that is never seen would leave the program without an active window when it goes.)
class LostInput : public QObject
{
public:
    explicit LostInput(QPointer<CWaitingDlg> box) : m_box(std::move(box))
    {
        qApp->installEventFilter(this);
        ++underWay;
    }
    ~LostInput() override { --underWay; }

    bool eventFilter(QObject *, QEvent *event) override
    {
        static constexpr QEvent::Type input[] = {QEvent::MouseButtonPress,
                                                 QEvent::MouseButtonRelease,
                                                 QEvent::MouseButtonDblClick,
                                                 QEvent::Wheel,
                                                 QEvent::KeyPress,
                                                 QEvent::KeyRelease,
                                                 QEvent::Shortcut,
                                                 QEvent::TouchBegin,
                                                 QEvent::Close};
        if (std::ranges::count(input, event->type()) == 0 || (m_box && m_box->isVisible()))
            return false;
        event->ignore();
        return true;
    }

private:
    const QPointer<CWaitingDlg> m_box; ///< goes with its window
};

/// Seen only when the work takes longer.
CWaitingDlg *makeBox(QWidget *window, const std::function<void()> &cancel)
{
    auto *box = new CWaitingDlg(window);
    box->setMessage(text(Txt::PleaseWait));
    box->setWaitingTimeSec(0);
    if (!cancel)
        box->showMessageOnly();
    box->setWindowModality(Qt::ApplicationModal);
    QTimer::singleShot(300ms, box, &QWidget::show);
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
    std::exception_ptr failure;
    {
        const HeldMessages messages; // the work's are shown when the box has gone
        const QPointer<CWaitingDlg> box = makeBox(window, cancel);
        const auto closeBox = qScopeGuard([&box] { delete box; });
        const LostInput lost(box);
        QEventLoop loop;
        std::atomic_bool isDone = false;
        std::thread thread([&] {
            try {
                work();
            } catch (...) {
                failure = std::current_exception();
            }
            isDone = true;
            QMetaObject::invokeMethod(&loop, "quit", Qt::QueuedConnection);
        });
        loop.exec();
        if (!isDone && cancel) // the loop also ends when the program does
            cancel();
        thread.join();
    }
    if (!alive) // the window can go while a message stands, too
        throw WindowGone();
    if (failure)
        std::rethrow_exception(failure);
}

bool isWorkingAside()
{
    return underWay > 0;
}
