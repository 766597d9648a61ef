#include "common/controls/dialogs/text_dialogs.h"

#include "tests/support/worked_dialog.h"

#include <QClipboard>
#include <gtest/gtest.h>

TEST(TextDialogs, TakeATextWholeOrRefuseIt)
{
    const auto tooLong = formatText(Txt::TextTooLong, 8);
    const auto cannotHold = [](const char *character) {
        return formatText(Txt::CharacterNotPossible, QString(character));
    };
    const struct {
        bool isForDevice;
        const char *typed;
        QString refusal;
    } cases[] = {{true, "R0000123", {}},
                 {true, " Zoë  \n", {}},
                 {true, "R00001234", tooLong},
                 {true, "R_123", cannotHold("_")},
                 {true, "Łukasz", cannotHold("Ł")},
                 {true, "Cœur", cannotHold("œ")},
                 {true, "a\U0001F600", cannotHold("\U0001F600")},
                 {false, "Łukasz", {}}};
    for (const auto &[isForDevice, typed, refusal] : cases) {
        CDlgEdit dialog("Reference", {}, {8, "_[]", isForDevice});
        dialog.show();
        auto &field = control<QLineEdit>(dialog, "text");
        field.setText(typed);
        const QString shown = field.text();
        EXPECT_EQ(refusalOf(dialog), refusal) << typed;
        EXPECT_EQ(dialog.text(), shown);
    }
}

TEST(TextDialogs, DropTheLineEndPastedBehindAPassword)
{
    for (const char *pasted : {"c0de ", "c0de \n", "c0de \r\n"}) {
        CEditPassWord dialog;
        QApplication::clipboard()->setText(pasted);
        control<QLineEdit>(dialog, "text").paste();
        EXPECT_EQ(dialog.takeText(), "c0de ");
    }
}
