#include "common/controls/dialogs/notes_editor.h"

#include "common/foundation/values/clock.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"

#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <gtest/gtest.h>

namespace
{

void type(CDlgComments &dialog, const char *edit, const QString &text)
{
    dialog.findChild<QPlainTextEdit *>(edit)->textCursor().insertText(text);
}

} // namespace

TEST(NotesEditor, LookingAtNotesChangesNothing)
{
    for (const char *oximetry : {"hd\r\n2$*$conclusion$*$analyst", "no separator", "a$*$b", "", "$*$$*$"}) {
        const CDlgComments::Notes notes{"free\r\nnotes", "line\nonly", oximetry};
        for (const bool showHdNotes : {true, false})
            EXPECT_EQ(CDlgComments(notes, showHdNotes).GetNotes(), notes) << oximetry;
    }
}

TEST(NotesEditor, EditedNotesKeepTheirPlaces)
{
    CDlgComments dialog({"a\r\nb", "", "hd$*$old$*$analyst"}, true);
    EXPECT_EQ(dialog.findChild<QTabWidget *>()->count(), 3) << "no tab without technical notes";
    type(dialog, "free", "1\n");
    type(dialog, "hd", "x$$*$*$y$*");
    type(dialog, "conclusion", "$*$");
    const CDlgComments::Notes notes = dialog.GetNotes();
    EXPECT_EQ(notes.free, "a\r\nb1\r\n");
    EXPECT_EQ(notes.oximetry, "xy$*hd$*$old$*$analyst");
    type(dialog, "analyst", "the ");
    dialog.findChild<QPlainTextEdit *>("hd")->setPlainText("ends with $*");
    dialog.findChild<QPlainTextEdit *>("hd")->document()->setModified();
    EXPECT_EQ(dialog.GetNotes().oximetry, "ends with $*$old$*$the analyst");
}

TEST(NotesEditor, OpensAtTheLatestNote)
{
    CDlgComments dialog({QString("sleeps well ").repeated(10).append("\r\n").repeated(20), "", ""}, false);
    dialog.show();
    QTest::qWait(0);
    const auto *edit = dialog.findChild<QPlainTextEdit *>("free");
    EXPECT_TRUE(edit->viewport()->rect().contains(edit->cursorRect()));
}

TEST(NotesEditor, InsertsTheDate)
{
    Clock::set(CMyOleDateTime(2023, 3, 5, 10, 0, 0));
    const struct {
        const char *before;
        QTextCursor::MoveOperation cursor;
        const char *after;
    } cases[] = {{"", QTextCursor::End, "Su 05/03/2023"},
                 {"Seen.", QTextCursor::End, "Seen. Su 05/03/2023"},
                 {"Seen ", QTextCursor::End, "Seen Su 05/03/2023"},
                 {"Seen\r\n", QTextCursor::End, "Seen\r\nSu 05/03/2023"},
                 {"Seen", QTextCursor::Start, "Su 05/03/2023 Seen"}};
    for (const auto &[before, cursor, after] : cases) {
        CDlgComments dialog({before, "", ""}, false);
        dialog.findChild<QPlainTextEdit *>("free")->moveCursor(cursor);
        dialog.findChild<QPushButton *>("insertDate")->click();
        EXPECT_EQ(dialog.GetNotes().free, after);
    }
    Clock::reset();
}

TEST(NotesEditor, AsksBeforeItGivesUpAChangedText)
{
    for (const bool areStored : {true, false}) {
        CDlgComments dialog({"a", "", ""}, true, nullptr, areStored);
        dialog.show();
        if (areStored)
            type(dialog, "free", "b");
        for (const QString answer : {"cancel", "ok"}) {
            pressInNextBox(answer);
            QTest::keyClick(&dialog, Qt::Key_Escape);
            EXPECT_EQ(dialog.isVisible(), answer == "cancel");
        }
    }
}
