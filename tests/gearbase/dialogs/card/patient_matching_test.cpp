#include "gearbase/dialogs/card/patient_matching.h"

#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <gtest/gtest.h>

namespace
{

class PatientMatching : public testing::Test
{
protected:
    PatientMatching()
    {
        for (const auto &[puid, name] :
             {std::pair("P1", "Martin , Anne"), std::pair("P2", "Dupont , Marie"),
              std::pair("P3", "martinez , Luc"), std::pair("P4", "Dupont , Marie")})
            dialog.AddPuid({puid, name});
        dialog.show();
    }
    QString listed() const
    {
        QStringList names;
        for (int i = 0; i < list.count(); ++i)
            names += list.itemText(i);
        return names.join('|');
    }
    void type(const QString &text)
    {
        list.lineEdit()->selectAll();
        QTest::keyClicks(list.lineEdit(), text);
    }
    void choose(int index)
    {
        list.setCurrentIndex(index);
        emit list.activated(index);
    }

    CMgrComplianceDlg dialog;
    QComboBox &list = *dialog.findChild<QComboBox *>("patients");
    QPushButton &ok = *dialog.findChild<QPushButton *>("ok");
    QRadioButton &existing = *dialog.findChild<QRadioButton *>("existingPatient");
};

} // namespace

TEST_F(PatientMatching, TheKeyboardBeginsAtTheChoice)
{
    dialog.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_EQ(dialog.focusWidget()->objectName(), "newPatient");
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Down);
    EXPECT_TRUE(existing.isChecked());
    EXPECT_TRUE(list.isEnabled());
    EXPECT_FALSE(ok.isEnabled());
}

TEST_F(PatientMatching, FindsAPatientByTheBeginningOfHisName)
{
    EXPECT_TRUE(ok.isEnabled());
    EXPECT_FALSE(list.isEnabled());
    existing.click();
    EXPECT_FALSE(ok.isEnabled());
    EXPECT_EQ(listed(), "Martin , Anne|Dupont , Marie (P2)|martinez , Luc|Dupont , Marie (P4)");

    QTest::mouseClick(list.lineEdit(), Qt::LeftButton);
    QTest::keyClicks(list.lineEdit(), "mart");
    EXPECT_EQ(listed(), "Martin , Anne|martinez , Luc");
    EXPECT_EQ(list.currentText(), "mart");
    EXPECT_FALSE(ok.isEnabled());
    choose(1);
    EXPECT_TRUE(ok.isEnabled());
    type("DUP");
    EXPECT_EQ(listed(), "Dupont , Marie (P2)|Dupont , Marie (P4)|martinez , Luc");
    EXPECT_FALSE(ok.isEnabled());
    choose(1);
    ok.click();
    EXPECT_EQ(dialog.GetMode(), CMgrComplianceDlg::Mode::ExistingPatient);
    EXPECT_EQ(dialog.GetExistingPuid(), "P4");
}

TEST_F(PatientMatching, ChoosesNobodyUnseen)
{
    existing.click();
    type("dupont marie");
    QTest::keyClick(list.lineEdit(), Qt::Key_Down);
    EXPECT_TRUE(list.view()->isVisible());
    EXPECT_TRUE(list.view()->selectionModel()->isRowSelected(0));
    EXPECT_FALSE(ok.isEnabled());
    QTest::keyClick(list.view(), Qt::Key_Down);
    QTest::keyClick(list.view(), Qt::Key_Return);
    EXPECT_EQ(list.currentText(), "Dupont , Marie (P4)");
    ok.click();
    EXPECT_EQ(dialog.GetExistingPuid(), "P4");
}

TEST_F(PatientMatching, EndsOnlyByItsButtons)
{
    QTest::keyClick(&dialog, Qt::Key_Escape);
    dialog.close();
    EXPECT_TRUE(dialog.isVisible());
    dialog.findChild<QPushButton *>("cancel")->click();
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(dialog.GetMode(), CMgrComplianceDlg::Mode::Cancelled);
}

TEST(NewPatientForm, OffersTheIdentifierInPlaceOfAMissingName)
{
    CNewPatientFastDlg dialog;
    dialog.SetPatientID("PAT00000042");
    dialog.goToPatientID();
    dialog.show();
    QTest::keyClicks(dialog.focusWidget(), "P7");
    const auto pressOk = [&](const char *answer) {
        pressInNextBox(answer);
        dialog.findChild<QPushButton *>("ok")->click();
    };
    pressOk("cancel");
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(dialog.GetLastName(), "");
    EXPECT_EQ(dialog.focusWidget()->objectName(), "lastName");
    pressOk("ok");
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(dialog.GetLastName(), "P7");
    EXPECT_EQ(dialog.GetPatientID(), "P7");
}
