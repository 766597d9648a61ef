#include "gearbase/dialogs/card/recording_selection.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/storage/file_tools.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/test_home.h"

#include <QAbstractButton>
#include <QDir>
#include <QLineEdit>
#include <QTreeWidget>
#include <gtest/gtest.h>

namespace
{

/// In a folder "full": one recording with three sets of curves, one without.
class TwoRecordings : public CGridSourceEngine
{
public:
    bool GetCellText(int column, int row, QString &out) const override
    {
        if (column == PatientName)
            return false;
        out = column == RecordingCount ? (row == 0 ? "3" : "0") : QString("%1.%2").arg(row).arg(column);
        return true;
    }
    void SetParameter(const QString &value, Parameter parameter) override
    {
        if (parameter == Parameter::Folder)
            m_folder = value;
    }
    void Clear() override { m_rows = 0; }
    bool Scan(const std::function<bool()> &) override
    {
        m_rows = m_folder.endsWith("full") ? 2 : 0;
        return m_rows > 0;
    }
    int GetRowCount() const override { return m_rows; }

private:
    QString m_folder;
    int m_rows = 0;
};

class RecordingSelection : public testing::Test
{
protected:
    RecordingSelection()
    {
        QDir().mkdir(home.file("full"));
        QDir().mkdir(home.file("bare"));
    }

    void open(const QString &folder)
    {
        appProfile().setText("Dovozeraro", "SDSourceDir", home.file(folder));
        dialog = std::make_unique<CDlgOxyFileSelect>(std::make_unique<TwoRecordings>());
        dialog->show();
        QCoreApplication::processEvents();
    }
    QTreeWidget &list() { return *dialog->findChild<QTreeWidget *>("recordings"); }
    void clickRow(int row)
    {
        const QPoint place = list().visualItemRect(list().topLevelItem(row)).center();
        QTest::mouseClick(list().viewport(), Qt::LeftButton, {}, place);
    }
    void click(const char *button) { dialog->findChild<QAbstractButton *>(button)->click(); }
    bool offersSessions() { return dialog->findChild<QWidget *>("complianceOnly")->isEnabled(); }
    bool offersCurves() { return dialog->findChild<QWidget *>("withCurves")->isEnabled(); }

    const TestHome home;
    std::unique_ptr<CDlgOxyFileSelect> dialog;
};

} // namespace

TEST_F(RecordingSelection, AnswersTheTickedRecordingAndWhatToImport)
{
    open("full");
    ASSERT_EQ(list().topLevelItemCount(), 2);
    EXPECT_EQ(list().topLevelItem(1)->text(CGridSourceEngine::PatientName), "-");
    EXPECT_EQ(list().columnCount(), 7);
    clickRow(1);
    EXPECT_FALSE(offersCurves());
    clickRow(0);
    EXPECT_TRUE(offersCurves());
    EXPECT_EQ(list().topLevelItem(1)->checkState(0), Qt::Unchecked);
    click("withCurves");
    EXPECT_EQ(dialog->choice(), CDlgOxyFileSelect::Choice::ComplianceAndCurves);
    EXPECT_EQ(dialog->GetPathName(), "0.7");

    appProfile().setText("Dovozeraro", "DisplayPath", " true ");
    open("full");
    EXPECT_EQ(list().columnCount(), 8);
    EXPECT_FALSE(offersSessions()) << "nothing is ticked";
    clickRow(1);
    EXPECT_TRUE(offersSessions());
    clickRow(1);
    EXPECT_FALSE(offersSessions());
    QTest::keyClick(&list(), Qt::Key_Space);
    QTest::simulateEvent(&list(), true, Qt::Key_Space, {}, " ", true); // it is held
    click("complianceOnly");
    EXPECT_EQ(dialog->choice(), CDlgOxyFileSelect::Choice::ComplianceOnly);
    EXPECT_EQ(dialog->GetPathName(), "1.7");

    open("full");
    clickRow(0);
    click("cancel");
    EXPECT_EQ(dialog->choice(), CDlgOxyFileSelect::Choice::None);
}

TEST_F(RecordingSelection, AsksForAFolderUntilItHoldsRecordings)
{
    const auto choose = [](const QString &folder) {
        return [folder](QDialog &box) {
            box.findChild<QLineEdit *>("fileNameEdit")->setText(folder);
            box.accept();
        };
    };
    onNextBox([&](QDialog &box) {
        choose(home.file("bare"))(box);
        onNextBox([&](QDialog &message) {
            message.accept();
            onNextBox(choose(home.file("full")));
        });
    });
    open("gone");
    EXPECT_EQ(list().topLevelItemCount(), 2);
    EXPECT_EQ(appProfile().text("Dovozeraro", "SDSourceDir"), home.file("full"));

    // A tick does not survive the rows that it belongs to.
    clickRow(1);
    onNextBox(choose(home.file("full")));
    click("changeFolder");
    EXPECT_FALSE(offersSessions());
}

TEST_F(RecordingSelection, BeginsWithACardThatIsFound)
{
    CToolsFiles::setVolumes([this] { return std::vector<Volume>{{home.file("full"), "CORVANE"}}; });
    open("bare");
    CToolsFiles::setVolumes({});
    EXPECT_EQ(list().topLevelItemCount(), 2);
}

TEST_F(RecordingSelection, OffersNothingAfterACancelledChoiceOfFolder)
{
    onNextBox([](QDialog &box) { box.reject(); });
    open("gone");
    EXPECT_FALSE(offersSessions() || offersCurves());
}
