#include "common/controls/labels.h"
#include "common/foundation/profile_file.h"
#include "gearbase/data/after_download.h"
#include "tests/app/patients/shown_pages.h"

#include <QAbstractButton>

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
    EXPECT_EQ(profile.text("CONNECTION", "Type"), "USB");
    edit("connection", {"bluetooth", "ok"});
    EXPECT_EQ(profile.text("CONNECTION", "Type"), "BT");
    EXPECT_EQ(profile.text("CONNECTION", "RS232Port"), "ttyS1");
    edit("units", {"imperial", "ok"});
    EXPECT_EQ(profile.text("UI", "Units"), "US");
    edit("units", {"standard", "cancel"});
    EXPECT_EQ(profile.text("UI", "Units"), "US");

    profile.setNumber("UI", "Lang", 1034);
    click("language");
    EXPECT_EQ(find<CTitleCtrl>("title").title(), "Language : Spanish");
    EXPECT_FALSE(find<QWidget>("language1036").isEnabled()) << "no texts";
    click("language2057");
    EXPECT_EQ(shell.languageId, 2057);
    EXPECT_EQ(shell.pages().current, Page::Language);
    EXPECT_EQ(shell.asked, QStringList({"connectionTypeChanged", "connectionTypeChanged", "setLanguage"}));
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
