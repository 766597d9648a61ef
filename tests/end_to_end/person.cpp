#include "tests/end_to_end/person.h"

#include "common/controls/dialogs/background_work.h"
#include "common/controls/dialogs/waiting_box.h"

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressDialog>
#include <QPushButton>
#include <QTreeWidget>

#include <algorithm>

namespace
{

QString textOf(const QDialog &box)
{
    QStringList lines;
    for (const QLabel *label : box.findChildren<QLabel *>())
        if (label->isVisible() && !label->text().isEmpty())
            lines += label->text();
    if (const auto *messages = box.findChild<QPlainTextEdit *>("messages"))
        lines += messages->toPlainText();
    return lines.join('\n').remove(QChar(0x200B)); // where a long path may wrap
}

bool asksNothing(const QDialog &box)
{
    const auto buttons = box.findChildren<QPushButton *>();
    return std::ranges::count_if(buttons, &QWidget::isVisible) == 1;
}

QString enterName(QDialog &box)
{
    box.findChild<QLineEdit *>("lastName")->setText("Dupont");
    box.findChild<QLineEdit *>("firstName")->setText("Marie");
    return "ok";
}

QString chooseRecording(QDialog &box)
{
    auto *recordings = box.findChild<QTreeWidget *>("recordings");
    if (recordings->topLevelItemCount() == 0)
        return "cancel";
    emit recordings->itemClicked(recordings->topLevelItem(0), 0);
    return box.findChild<QWidget *>("withCurves")->isEnabled() ? "withCurves" : "complianceOnly";
}

} // namespace

Person::Person()
    : answers{
          {"lastName", enterName},
          {"recordings", chooseRecording},
          {"yes", [](QDialog &box) { return box.findChild<QWidget *>("yes")->isVisible() ? "yes" : "ok"; }}}
{
    QObject::connect(&m_eyes, &QTimer::timeout, [this] { look(); });
    m_eyes.start(200); // a box that opens has the keyboard before anybody answers it
}

/// A box is answered at the second look, when it has filled itself.
void Person::look()
{
    auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget());
    if (!box || isWorkingAside() || box == m_answered || qobject_cast<CWaitingDlg *>(box) ||
        qobject_cast<QProgressDialog *>(box))
        return;
    if (box != m_seen) {
        m_seen = box;
        return;
    }
    const auto answer = std::ranges::find_if(
        answers, [&](const auto &entry) { return box->findChild<QWidget *>(entry.first) != nullptr; });
    const QString button = answer == answers.end() ? "ok" : answer->second(*box);
    if (button.isEmpty())
        return;
    if (asksNothing(*box))
        told.push_back(textOf(*box));
    m_answered = box;
    // Not from here: what it opens must be seen, too.
    QMetaObject::invokeMethod(box->findChild<QPushButton *>(button), "click", Qt::QueuedConnection);
}
