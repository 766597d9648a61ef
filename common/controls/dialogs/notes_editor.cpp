#include "common/controls/dialogs/notes_editor.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/icons.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_info.h"
#include "common/foundation/values/clock.h"
#include "common/foundation/values/device_values.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

namespace
{

QString storedText(const QPlainTextEdit &edit)
{
    return edit.toPlainText().replace('\n', "\r\n");
}

/// HD notes, conclusion and analyst's notes; a text of any other form is all HD notes.
std::vector<QString> oximetryParts(const QString &joined)
{
    std::vector<QString> parts = CDM::SplitString(joined, g_NotesSeparator);
    return parts.size() == 3 ? parts : std::vector<QString>{joined, {}, {}};
}

/// Nothing in it is taken for the separator, nor becomes one when the separator follows.
QString withoutSeparator(QString text)
{
    while (text.contains(g_NotesSeparator))
        text.remove(g_NotesSeparator);
    if (text.endsWith("$*"))
        text.chop(2);
    return text;
}

} // namespace

CDlgComments::CDlgComments(const Notes &notes, bool showHdNotes, QWidget *parent, bool areStored)
    : CQDVDialog(parent), m_notes(notes), m_areStored(areStored), m_pages(new QTabWidget)
{
    setWindowTitle(text(Txt::Notes));
    const std::vector<QString> parts = oximetryParts(notes.oximetry);
    m_free = addPage(text(Txt::FreeNotes), "free", notes.free);
    m_technical = notes.technical.isEmpty()
                      ? nullptr
                      : addPage(text(Txt::TechnicalNotes), "technical", notes.technical);
    m_hd = showHdNotes ? addPage(text(Txt::HDDataNotes), "hd", parts[0]) : nullptr;
    addPolygraphyPage(parts[1], parts[2]);

    auto *date = new QPushButton(icon("date-time"), {});
    date->setObjectName("insertDate");
    date->setAutoDefault(false); // OK stays the default button
    date->setToolTip(text(Txt::InsertCurrentDate));
    date->setAccessibleName(date->toolTip());
    connect(date, &QPushButton::clicked, this, &CDlgComments::insertDate);
    connect(m_pages, &QTabWidget::currentChanged, this, [this, date](int) {
        QWidget *page = m_pages->currentWidget();
        date->setVisible(page->isAncestorOf(m_free) || (m_hd && page->isAncestorOf(m_hd)));
    });

    auto *lastRow = new QHBoxLayout;
    lastRow->addWidget(date);
    lastRow->addStretch();
    lastRow->addWidget(addButtons());
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_pages, 1);
    layout->addLayout(lastRow);
    m_pages->setUsesScrollButtons(false);
    resize(560, 600);
    m_free->setFocus();
    m_free->moveCursor(QTextCursor::End);
    // Where the end stands is known only when the window has broken the lines.
    QMetaObject::invokeMethod(m_free, &QPlainTextEdit::ensureCursorVisible, Qt::QueuedConnection);
}

QPlainTextEdit *CDlgComments::newEdit(const QString &name, const QString &text)
{
    auto *edit = new QPlainTextEdit(text);
    edit->setObjectName(name);
    edit->setTabChangesFocus(true);
    return edit;
}

QPlainTextEdit *CDlgComments::addPage(const QString &title, const QString &name, const QString &text)
{
    QPlainTextEdit *edit = newEdit(name, text);
    auto *page = new QWidget;
    (new QVBoxLayout(page))->addWidget(edit);
    m_pages->addTab(page, title);
    return edit;
}

void CDlgComments::addPolygraphyPage(const QString &conclusion, const QString &analyst)
{
    m_conclusion = newEdit("conclusion", conclusion);
    m_analyst = newEdit("analyst", analyst);
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(new QLabel(text(Txt::Conclusion)));
    layout->addWidget(m_conclusion, 5);
    layout->addWidget(new QLabel(text(Txt::AnalystDoctor)));
    layout->addWidget(m_analyst, 2);
    m_pages->addTab(page, text(Txt::CORDIXPolygraphy));
}

void CDlgComments::insertDate()
{
    constexpr Txt days[] = {Txt::Su, Txt::Mo, Txt::Tu, Txt::We, Txt::Th, Txt::Fr, Txt::Sa};
    const CMyOleDateTime now = Clock::now();
    auto *edit = m_pages->currentWidget()->findChild<QPlainTextEdit *>();
    QString date = text(days[now.GetDayOfWeek() - 1]) + ' ' + now.Format(text(Txt::DatePattern));
    // Apart from the words between which it comes.
    const QTextCursor cursor = edit->textCursor();
    const QChar before = edit->document()->characterAt(cursor.selectionStart() - 1),
                after = edit->document()->characterAt(cursor.selectionEnd());
    if (!before.isNull() && !before.isSpace())
        date.prepend(' ');
    if (after.isLetterOrNumber())
        date.append(' ');
    edit->insertPlainText(date);
    edit->setFocus();
}

CDlgComments::Notes CDlgComments::GetNotes() const
{
    const auto isChanged = [](const QPlainTextEdit *edit) { return edit && edit->document()->isModified(); };
    Notes notes = m_notes;
    if (isChanged(m_free))
        notes.free = storedText(*m_free);
    if (isChanged(m_technical))
        notes.technical = storedText(*m_technical);
    if (!isChanged(m_hd) && !isChanged(m_conclusion) && !isChanged(m_analyst))
        return notes;
    std::vector<QString> parts = oximetryParts(m_notes.oximetry);
    const QPlainTextEdit *edits[] = {m_hd, m_conclusion, m_analyst};
    for (int i = 0; i < 3; ++i)
        parts[i] = withoutSeparator(isChanged(edits[i]) ? storedText(*edits[i]) : parts[i]);
    notes.oximetry = CSLDataPatientInfo::BuildOXY_CDXnotes(parts[0], parts[1], parts[2]);
    return notes;
}

void CDlgComments::reject()
{
    if ((m_areStored && GetNotes() == m_notes) || mayLoseChanges(this))
        CQDVDialog::reject();
}
