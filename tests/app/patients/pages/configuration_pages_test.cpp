#include "common/controls/widgets/labels.h"
#include "common/foundation/files/profile_file.h"
#include "common/pdf_report/reports/report_models.h"
#include "gearbase/data/download/after_download.h"
#include "tests/app/patients/shown_pages.h"

#include <QAbstractButton>
#include <QFileDialog>
#include <QLineEdit>

namespace
{

class ConfigurationPages : public ShownPages
{
protected:
    ConfigurationPages() { view.showPage(Page::Configuration); }

    /// Presses these buttons in the dialog that the page opens.
    void edit(const QString &button, const QStringList &presses)
    {
        onNextBox([&](QDialog &box) {
            for (const QString &press : presses)
                box.findChild<QAbstractButton *>(press)->click();
        });
        click(button);
    }
};

} // namespace

TEST_F(ConfigurationPages, StoreWhatIsErasedAfterADownload)
{
    const struct {
        const char *before; ///< after a device download
        QStringList presses;
        const char *after;
        AfterDownload meaning;
    } cases[] = {
        {"", {"ok"}, "2", AfterDownload::Keep},
        {"0", {"ok"}, "0", AfterDownload::Ask},
        {"1", {"ok"}, "1", AfterDownload::Erase}, // cannot be chosen here, but stays
        {"2", {"ok"}, "2", AfterDownload::Keep},
        {"7", {"cancel"}, "7", AfterDownload::Keep},
        {"2", {"askSessions", "ok"}, "0", AfterDownload::Ask},
        {"1", {"keepSessions", "ok"}, "2", AfterDownload::Keep},
        {"1", {"keepSessions", "cancel"}, "1", AfterDownload::Erase},
    };
    ProfileFile &profile = appProfile();
    for (const auto &expected : cases) {
        profile.setText("General", "ActionAfterDeviceDownload", expected.before);
        edit("general", expected.presses);
        EXPECT_EQ(profile.text("General", "ActionAfterDeviceDownload"), expected.after) << expected.before;
        EXPECT_EQ(afterDeviceDownload(), expected.meaning) << expected.before;
    }

    profile.setNumber("GeneralDovozeraro", "ActionAfterSDCardDownload", 2);
    edit("general", {"cancel"});
    EXPECT_EQ(profile.number("GeneralDovozeraro", "ActionAfterSDCardDownload"), 1);
    edit("general", {"keepCard", "proposePrinting", "ok"});
    EXPECT_EQ(profile.text("GeneralDovozeraro", "ActionAfterSDCardDownload"), "0");
    EXPECT_EQ(profile.text("General", "PrintOption"), "1");
}

TEST_F(ConfigurationPages, StoreConnectionUnitsAndLanguage)
{
    ProfileFile &profile = appProfile();
    profile.setText("CONNECTION", "Type", "RS232");
    profile.setText("CONNECTION", "RS232Port", "ttyS1");
    edit("connection", {"ok"});
    EXPECT_EQ(profile.text("CONNECTION", "Type"), "RS232") << "nobody has changed it";
    edit("connection", {"bluetooth", "ok"});
    edit("connection", {"ok"}); // opens on what is stored
    EXPECT_EQ(profile.text("CONNECTION", "Type"), "BT");
    EXPECT_EQ(profile.text("CONNECTION", "RS232Port"), "ttyS1");
    edit("units", {"imperial", "ok"});
    EXPECT_EQ(profile.text("UI", "Units"), "US");
    edit("units", {"standard", "cancel"});
    EXPECT_EQ(profile.text("UI", "Units"), "US");

    profile.setNumber("UI", "Lang", 1034);
    click("language");
    EXPECT_EQ(find<CTitleCtrl>("title").title(), "Language : Spanish");
    for (const char *withoutTexts : {"language1036", "language1028"})
        EXPECT_FALSE(find<QWidget>(withoutTexts).isEnabled()) << withoutTexts;
    click("language2057");
    EXPECT_EQ(shell.languageId, 2057);
    EXPECT_EQ(shell.pages().current, Page::Language);
    EXPECT_EQ(shell.asked, QStringList({"connectionTypeChanged", "connectionTypeChanged",
                                        "connectionTypeChanged", "setLanguage"}));
}

TEST_F(ConfigurationPages, StoreTheThresholdsOfTheAnalysisWhenTheyWereChanged)
{
    ProfileFile &profile = appProfile();
    edit("analysisParameters", {"ok"});
    edit("analysisParameters", {"excludeRamp", "cancel"});
    EXPECT_FALSE(profile.contains("Compliance", "ActionTypeVisuRampe"));
    edit("analysisParameters", {"excludeRamp", "ok"});
    profile.reload();
    EXPECT_EQ(profile.number("Compliance", "ActionTypeVisuRampe"), 1);
}

TEST_F(ConfigurationPages, ExportAndImportReportTemplates)
{
    // Each answer is the name of a button, or of the file to choose.
    const std::function<void(QStringList)> answer = [&](QStringList answers) {
        onNextBox([&, answers](QDialog &box) {
            if (answers.size() > 1)
                answer(answers.mid(1));
            if (auto *chooser = qobject_cast<QFileDialog *>(&box)) {
                chooser->findChild<QLineEdit *>("fileNameEdit")->setText(home.file(answers[0]));
                box.accept();
            } else {
                box.findChild<QAbstractButton *>(answers[0])->click();
            }
        });
    };
    answer({"no", "ok"}); // nothing to export
    click("reportTemplates");

    CReportTemplateManager templates;
    const ReportModel model = templates.currentModel("Bil_");
    answer({"no", "ok", "mine", "ok"});
    click("reportTemplates");
    appProfile().removeSection("Bil_ListModel");
    answer({"yes", "mine.dat"});
    click("reportTemplates");
    EXPECT_EQ(templates.models("Bil_"), std::vector{model});
    EXPECT_TRUE(told->messages().empty());
}
