#include "app/shell/application.h"

#include "app/shell/box_notifier.h"
#include "app/shell/device_plugins.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/texts.h"
#include "common/pdf_report/document/pdf_options.h"
#include "tests/support/full_disk.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/patience.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QAbstractButton>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <gtest/gtest.h>

#include <thread>

namespace
{

TEST(Application, StartsAsTheCommandLineSays)
{
    const TestHome elsewhere;
    const QString other = elsewhere.path();
    const auto notifier = RecordingNotifier::install();
    const struct {
        QStringList arguments;
        std::optional<int> exitCode;
        int language; ///< in the profile
        QString root; ///< empty: the usual one
    } cases[] = {
        {{}, {}, 0, {}},
        {{"1033"}, 0, 2057, {}},
        {{"2057", "XYZ"}, 0, 2057, {}},
        {{"1036", "anything", "else"}, {}, 0, {}},
        {{"init_dir_pat", other}, {}, 0, other},
        {{"INIT_DIR_PAT", other + '/'}, {}, 0, other},
        {{"INIT_DIR_PAT", other + "/missing"}, 888, 0, {}},
    };
    for (const auto &[arguments, exitCode, language, root] : cases) {
        SCOPED_TRACE(arguments.join(' ').toStdString());
        const TestHome home;
        CKVOMainApp program;
        EXPECT_EQ(program.start(QStringList("KVOMain") + arguments), exitCode);
        EXPECT_EQ(appProfile().number("UI", "Lang"), language);
        EXPECT_EQ(program.patientRoot(), root.isEmpty() ? home.file("Patient") : root);
        EXPECT_FALSE(appProfile().contains("Patient", "file path")) << "a copy of the folder has its own";
    }
    EXPECT_EQ(notifier->messages().size(), 1U);
    RecordingNotifier::restore();
}

TEST(Application, TakesOnlyTheUsualFolderOutOfTheProfile)
{
    const TestHome home;
    const auto notifier = RecordingNotifier::install();
    for (const QString &usual : {home.file("Patient"), home.path() + "//Patient/PRT/../"}) {
        appProfile().setText("Patient", "file path", usual);
        CKVOMainApp().start({"KVOMain"});
        EXPECT_FALSE(appProfile().contains("Patient", "file path")) << usual.toStdString();
    }
    appProfile().setText("Patient", "file path", home.file("Patient"));
    {
        const FullDisk disk(100);
        CKVOMainApp().start({"KVOMain"});
    }
    ProfileFile(appProfile().path()).setText("Patient", "file path", home.path()); // by another window
    appProfile().setText("UI", "Lang", "1036");
    EXPECT_EQ(appProfile().text("Patient", "file path"), home.path()) << "what has failed is not done later";
    EXPECT_TRUE(notifier->messages().empty());
    RecordingNotifier::restore();
}

TEST(Application, AsksForTheUnitsAndTellsWhatItCannotStore)
{
    const auto chooseImperial = [](const QString &button) {
        onNextBox([&](QDialog &box) {
            box.findChild<QAbstractButton *>("imperial")->click();
            box.findChild<QAbstractButton *>(button)->click();
        });
        EXPECT_EQ(CKVOMainApp().start({"KVOMain", "2057", "UNITS"}), 0);
    };
    const auto notifier = RecordingNotifier::install();
    {
        const TestHome home;
        chooseImperial("cancel");
        EXPECT_TRUE(CKVOMainApp::IsStandardUnits());
        chooseImperial("ok");
        EXPECT_FALSE(CKVOMainApp::IsStandardUnits());
        EXPECT_TRUE(notifier->messages().empty());
    }
    const TestHome home;
    QDir().mkdir(home.file("kvomain.ini"));
    chooseImperial("ok");
    const QString denied = formatText(Txt::AccessToFileIsDenied, home.file("kvomain.ini"));
    EXPECT_EQ(notifier->messages(), std::vector(2, denied)) << "the language, then the units";
    RecordingNotifier::restore();
}

TEST(Application, EditsTheThresholdsAndEndsWhenStartedForThat)
{
    const TestHome home;
    onNextBox([](QDialog &sheet) {
        sheet.findChild<QLineEdit *>("hours")->setText("6");
        sheet.accept();
    });
    EXPECT_EQ(CKVOMainApp().start({"KVOMain", "2057", "COMPVALUES"}), 0);
    EXPECT_EQ(appProfile().number("Compliance", "HoursNumber"), 6);
}

TEST(Application, EditsThePdfOptionsAndEndsWhenStartedForThat)
{
    const TestHome home;
    CPDFOptions before;
    before.WF_SCALE = 48; // more than the dialog offers
    before.ONLY_WF = true;
    ASSERT_TRUE(before.save());
    onNextBox([](QDialog &box) {
        box.findChild<QAbstractButton *>("greyCalendar")->click();
        box.findChild<QLineEdit *>("password")->setText("sesame");
        box.accept();
    });
    EXPECT_EQ(CKVOMainApp().start({"KVOMain", "2057", "PDF"}), 0);
    const CPDFOptions after;
    EXPECT_TRUE(after.NC_BW && after.ONLY_WF && !after.PageBreak && !after.WF_ORIENT);
    EXPECT_EQ(after.WF_SCALE, 48);
    EXPECT_EQ(after.password, "sesame");
    EXPECT_EQ(QCoreApplication::applicationVersion(), CKVOMainApp::version());
}

TEST(Application, TakesOverAnOldProfile)
{
    const TestHome home;
    writeWholeFile(home.file("oldmain.ini"),
                   "[Patient]\r\nfile path=/no/such/folder\r\n[UI]\r\nUnits=st\r\nLang=1036\r\n"
                   "[Compliance]\r\nTimePercent=80\r\n");
    const auto notifier = RecordingNotifier::install();
    CKVOMainApp program;
    EXPECT_FALSE(program.start({"KVOMain"}).has_value());
    RecordingNotifier::restore();
    ASSERT_EQ(notifier->messages().size(), 1U);
    EXPECT_TRUE(notifier->messages()[0].contains("/no/such/folder"));
    EXPECT_FALSE(QFile::exists(home.file("oldmain.ini")));
    EXPECT_EQ(program.patientRoot(), home.file("Patient"));
    const struct {
        const char *section, *key, *value;
    } expected[] = {{"Patient", "file path", "/no/such/folder"},
                    {"UI", "Lang", "1036"},
                    {"UI", "Units", "ST"},
                    {"UI", "PresUnits", "CMH2O"},
                    {"General", "ActionAfterDeviceDownload", "2"},
                    {"Compliance", "PrTimePercent", "80"},
                    {"Compliance", "LkTimePercent", "90"}};
    for (const auto &[section, key, value] : expected)
        EXPECT_EQ(appProfile().text(section, key), value) << key;
}

TEST(Application, FindsTheViewsOfItsPlugin)
{
    using View = DevicePlugins::View;
    const auto notifier = RecordingNotifier::install();
    const DevicePlugins plugins;
    EXPECT_NE(plugins.load(DeviceType::Auto2700, View::Device, 2057), nullptr);
    EXPECT_NE(plugins.load(DeviceType::Bilevel2720, View::Analysis, 2057), nullptr);
    EXPECT_TRUE(notifier->messages().empty());
    RecordingNotifier::restore();
}

TEST(Application, TellsFromAnyThreadWithoutHoldingItUp)
{
    Notifier::install(std::make_shared<BoxNotifier>());
    std::thread([] { Notifier::current().tell("From a worker"); }).join();
    QString told;
    onNextBox([&](QDialog &box) {
        told = box.findChild<QLabel *>("line1")->text();
        box.accept();
    });
    EXPECT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty(); }, patience));
    EXPECT_EQ(told, "From a worker");
    Notifier::install(nullptr);
}

TEST(Application, SaysWhyAFileDoesNotOpen)
{
    const TestHome home;
    const QString report = home.file("report.pdf");
    writeWholeFile(report, "%PDF");
    BoxNotifier notifier; // without a screen no viewer can be found
    for (const auto &[path, expected] :
         {std::pair(report, Txt::NoProgramOpensFile), {home.file("missing.pdf"), Txt::UnableToOpenFile}}) {
        QString told;
        onNextBox([&](QDialog &box) {
            told = box.findChild<QLabel *>("line1")->text().remove(QChar(0x200B));
            box.accept();
        });
        notifier.open(path);
        EXPECT_EQ(told, formatText(expected, path));
    }
}

} // namespace
