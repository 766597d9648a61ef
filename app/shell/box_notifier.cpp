#include "app/shell/box_notifier.h"

#include "common/controls/dialogs/box_owner.h"
#include "common/controls/dialogs/message_boxes.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QThread>
#include <QUrl>

#include <utility>

void BoxNotifier::tell(const QString &message)
{
    if (!message.isEmpty() && !postpone([message] { current().tell(message); }))
        MsgDlg(boxOwner()).DoModal(Txt::Warning, message, {}, {});
}

void BoxNotifier::confirm(const QString &message)
{
    if (!postpone([message] { current().confirm(message); }))
        MsgDlg(boxOwner()).DoModal(Txt::Successful, message, {}, {});
}

void BoxNotifier::tell(const std::vector<CError> &errors)
{
    if (errors.empty() || postpone([errors] { current().tell(errors); }))
        return;
    CMultiMsgListDlg list(text(Txt::ErrorsAndWarnings), boxOwner());
    list.AddErrorTab(errors);
    list.DoModal();
}

void BoxNotifier::open(const QString &path)
{
    if (!postpone([path] { current().open(path); }) && !QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
        tell(formatText(QFileInfo::exists(path) ? Txt::NoProgramOpensFile : Txt::UnableToOpenFile, path));
}

bool BoxNotifier::postpone(std::function<void()> call)
{
    if (QThread::currentThread() == thread())
        return false;
    QMetaObject::invokeMethod(this, std::move(call), Qt::QueuedConnection);
    return true;
}
