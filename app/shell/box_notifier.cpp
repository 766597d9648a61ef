#include "app/shell/box_notifier.h"

#include "common/controls/dialogs/message_boxes.h"

#include <QApplication>
#include <QDesktopServices>
#include <QThread>
#include <QUrl>

#include <algorithm>
#include <utility>

namespace
{

/// The window that a box belongs to, also when the user is at another program: it must not open behind ours.
QWidget *owner()
{
    if (QWidget *box = QApplication::activeModalWidget())
        return box;
    if (QWidget *active = QApplication::activeWindow())
        return active;
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto shown = std::ranges::find_if(windows, &QWidget::isVisible);
    return shown == windows.end() ? nullptr : *shown;
}

/// Whatever else is told is a warning.
Txt titleOf(const QString &message)
{
    constexpr Txt successes[] = {Txt::OperationDone, Txt::ProgrammingChangeOfSettingsDone,
                                 Txt::BlowerWritten};
    const auto isMessage = [&](Txt success) { return message == text(success); };
    return std::ranges::any_of(successes, isMessage) ? Txt::Successful : Txt::Warning;
}

} // namespace

void BoxNotifier::tell(const QString &message)
{
    if (!message.isEmpty())
        show([message] { MsgDlg(owner()).DoModal(titleOf(message), message, {}, {}); });
}

void BoxNotifier::tell(const std::vector<CError> &errors)
{
    if (errors.empty())
        return;
    show([errors] {
        CMultiMsgListDlg list(text(Txt::ErrorsAndWarnings), owner());
        list.AddErrorTab(errors);
        list.DoModal();
    });
}

void BoxNotifier::open(const QString &path)
{
    show([this, path] {
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
            tell(formatText(Txt::UnableToOpenFile, path));
    });
}

void BoxNotifier::show(std::function<void()> box)
{
    if (QThread::currentThread() == thread())
        box();
    else
        QMetaObject::invokeMethod(this, std::move(box), Qt::QueuedConnection);
}
