#include "app/shell/main_window.h"

#include "app/shell/application.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/texts/interface_language.h"
#include "gearbase/data/card/card_import.h"
#include "plugin/device/settings/settings_record.h"
#include "tests/app/patients/downloads.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/app/shell/scripted_views.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/patience.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/simulation/simulated_device.h"
#include "tests/support/test_home.h"

#include <QEventLoop>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTimer>
#include <QTreeWidget>
#include <gtest/gtest.h>

namespace
{

using Fault = SimulatedDevice::Fault;

/// The main window with scripted views, and a device at the end of its cable.
class MainWindow : public testing::Test
{
protected:
    MainWindow()
    {
        journal.clear();
        ScriptedView::scripts.clear();
        program.start({"KVOMain"});
        connectTo(device.port());
        open();
    }
    ~MainWindow() override
    {
        window.reset();
        RecordingNotifier::restore();
    }

    static void connectTo(const QString &port)
    {
        appProfile().setText("CONNECTION", "Type", "EXT");
        appProfile().setText("CONNECTION", "EXTPort", port);
    }
    void open()
    {
        const auto manager = [](AppShell &shell, QWidget *parent) -> MainPaneView * {
            return new ScriptedView("manager", shell, parent);
        };
        window = std::make_unique<CMainFrame>(program, CMainFrame::Parts{manager, findScripted});
        window->showAsBefore();
        settle();
        journal.clear();
    }
    /// Until what has been asked for is done.
    static void settle()
    {
        for (int pass = 0; pass < 5; ++pass) // each does what is due, however slowly
            QTest::qWait(10);
    }
    static bool comes(const QString &entry)
    {
        return QTest::qWaitFor([&] { return journal.contains(entry); }, patience);
    }
    void press(const char *button) { window->findChild<MyButton *>(button)->click(); }
    bool isSelected(const char *button) { return window->findChild<MyButton *>(button)->IsSelected(); }
    void connectDevice()
    {
        press("connection");
        ASSERT_TRUE(comes("device: shown"));
    }
    static std::shared_ptr<CKestoBaseData> someData() { return readDevice(usedDevice(2)); }

    const TestHome home;
    const std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
    SimulatedDevice device;
    CKVOMainApp program;
    std::unique_ptr<CMainFrame> window;
};

TEST_F(MainWindow, ReplacesAViewOnlyAfterTheViewThatAskedForItHasReturned)
{
    window->analyse(someData());
    EXPECT_TRUE(journal.isEmpty());
    settle();
    EXPECT_EQ(journal, QStringList({"manager: replaced", "analysis: shown", "analysis: data"}));

    // A view that this program does not have leaves the present one alone.
    journal.clear();
    window->document().setCardObjects(std::make_shared<CKestoAutoSettings>(), nullptr);
    window->editCardSettings();
    settle();
    EXPECT_TRUE(journal.isEmpty());
    EXPECT_EQ(notifier->messages(), std::vector<QString>{text(Txt::FunctionNotFoundInDLL)});
}

TEST_F(MainWindow, SpeaksEnglishWhereTheStoredLanguageHasNoTexts)
{
    constexpr int italian = 1040;
    std::vector<quint16> atFirst;
    ScriptedView::scripts["manager"].onFirstShown = [&](Shell &shell) {
        atFirst.push_back(shell.language());
    };
    for (const int stored : {0, italian}) {
        window.reset();
        appProfile().setNumber("UI", "Lang", stored);
        open();
        EXPECT_EQ(window->language(), InterfaceLanguage::English);
    }
    EXPECT_EQ(atFirst, (std::vector<quint16>{0, InterfaceLanguage::English})) << "0: the user is asked";
}

TEST_F(MainWindow, RunsRequestsInOrderAndNotBehindABox)
{
    onNextBox([&](QDialog &box) {
        window->settingsEditorClosed();
        window->analyse(someData());
        QTest::qWait(200);
        EXPECT_TRUE(journal.isEmpty());
        box.reject();
    });
    window->showAbout();
    ASSERT_TRUE(comes("analysis: data"));
    EXPECT_EQ(journal.first(), "manager: page 0");
}

TEST_F(MainWindow, KeepsItsViewUntilTheAnswerOfAClosedBoxHasArrived)
{
    const QWidget *button = window->findChild<QWidget *>("patients");
    onNextBox([&](QDialog &box) {
        window->analyse(someData());
        box.reject();
        QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {},
                          button->mapTo(window.get(), button->rect().center()));
        QTest::qWait(200);
    });
    QEventLoop running; // as in the program
    QTimer::singleShot(0, [&] {
        window->showAbout();
        EXPECT_EQ(journal, QStringList());
        running.quit();
    });
    running.exec();
    EXPECT_TRUE(comes("analysis: data"));
}

TEST_F(MainWindow, CarriesOutWhatABusyViewHeldBack)
{
    window->analyse(someData());
    settle();
    ScriptedView::scripts["analysis"].isBusy = true;
    press("patients");
    EXPECT_FALSE(window->close());
    journal.clear();

    ScriptedView::scripts["analysis"].isBusy = false;
    window->cardReadingEnded(Request::PatientManager);
    settle();
    EXPECT_EQ(journal,
              QStringList({"analysis: replaced", "manager: shown", "manager: page 31", "manager: page 1"}));
    EXPECT_TRUE(isSelected("patients"));
    EXPECT_FALSE(isSelected("memoryCard"));
}

TEST_F(MainWindow, LeavesAViewOnlyWhenItsPageAgrees)
{
    ScriptedView::scripts["manager"].staysOnPage = true;
    for (const char *button : {"settings", "patients", "connection", "memoryCard"}) {
        press(button);
        EXPECT_FALSE(isSelected(button)) << button;
    }
    EXPECT_TRUE(journal.isEmpty());
    EXPECT_TRUE(device.frames().isEmpty());

    ScriptedView::scripts.clear();
    connectDevice();
    journal.clear();
    ScriptedView::scripts["device"].staysOnPage = true;
    for (const char *button : {"settings", "patients", "connection", "memoryCard"}) {
        press(button);
        EXPECT_TRUE(isSelected("connection")) << button;
    }
    EXPECT_FALSE(window->close());
    EXPECT_TRUE(journal.isEmpty());
    window->endDeviceSession(); // asks nothing
    EXPECT_TRUE(comes("device: replaced"));
}

// The connection

TEST_F(MainWindow, LendsTheLinkToTheDeviceViewUntilThePressThatEndsIt)
{
    connectDevice();
    EXPECT_TRUE(isSelected("connection"));
    EXPECT_EQ(journal, QStringList({"manager: page 0", "manager: replaced", "device: gets the link",
                                    "device: shown"}));
    journal.clear();
    press("connection");
    EXPECT_EQ(journal, QStringList({"device: gives the link back", "device: replaced", "manager: shown",
                                    "manager: page 0"}));
    EXPECT_FALSE(isSelected("connection"));

    journal.clear();
    connectDevice(); // the port is free again
    ScriptedView::scripts["device"].back = Back::DevicePanel;
    press("back");
    EXPECT_EQ(journal.last(), "manager: page 0");
}

TEST_F(MainWindow, EndsAFailedConnectionWithOneSentenceOnTheStartPage)
{
    const struct {
        const char *what;
        std::function<void()> spoil;
        Txt message;
    } cases[] = {
        {"silent device", [&] { device.fail(Fault::Silence, SimulatedDevice::always); },
         Txt::NoConnectionPleaseVerifyTheCableConnection},
        {"cable pulled during the search", [&] { device.fail(Fault::Closed); },
         Txt::NoConnectionPleaseVerifyTheCableConnection},
        {"no such port", [&] { connectTo("/dev/no-such-port"); }, Txt::SerialPortDoesNotExist},
        {"no radio", [] { appProfile().setText("CONNECTION", "Type", "BT"); },
         Txt::BeforeBeingAbleToConnectADevice},
    };
    for (const auto &[what, spoil, message] : cases) {
        SCOPED_TRACE(what);
        const std::size_t before = notifier->messages().size();
        journal.clear();
        spoil();
        press("connection");
        ASSERT_TRUE(QTest::qWaitFor([&] { return notifier->messages().size() > before; }, patience));
        EXPECT_EQ(notifier->messages().size(), before + 1);
        EXPECT_EQ(notifier->messages().back(), text(message));
        EXPECT_EQ(journal.last(), "manager: page 0");
        EXPECT_FALSE(isSelected("connection"));
        device.recover();
    }
}

TEST_F(MainWindow, RefusesADeviceThatItDoesNotManage)
{
    const std::function<void()> causes[] = {
        [] { ScriptedView::scripts["device"].cannotBeMade = true; },
        [&] { device.setAnswer('g', [](const QByteArray &) { return QByteArray("@g*"); }); }};
    for (const auto &cause : causes) {
        ScriptedView::scripts.clear();
        cause();
        QString told;
        onNextBox([&](QDialog &box) {
            told = box.findChild<QLabel *>("first")->text();
            box.accept();
        });
        press("connection");
        ASSERT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty() && !isSelected("connection"); }, patience));
        EXPECT_EQ(told, text(Txt::DeviceNotManagedByThisSoftwareVersion));
        EXPECT_EQ(journal.last(), "manager: page 0");
    }
}

TEST_F(MainWindow, CanBeCancelledButNotClosedWhileALinkIsBeingOpened)
{
    connectTo("/dev/no-such-port");
    onNextBox([&](QDialog &box) {
        EXPECT_FALSE(window->close());
        box.reject();
    });
    press("connection");
    EXPECT_TRUE(window->isVisible());

    onNextBox([](QDialog &) { QCoreApplication::exit(); }); // the system does not wait
    QTimer::singleShot(0, window.get(), [this] { press("connection"); });
    QApplication::exec();
    EXPECT_TRUE(notifier->messages().empty());
    EXPECT_TRUE(window->close());
}

TEST_F(MainWindow, LetsTheUserEndALongSearch)
{
    device.fail(Fault::Silence, SimulatedDevice::always);
    press("connection");
    QPushButton *cancel = nullptr;
    const auto isOffered = [&] {
        cancel = window->findChild<QPushButton *>("cancel");
        return cancel && cancel->isVisible();
    };
    ASSERT_TRUE(QTest::qWaitFor(isOffered, patience));
    cancel->click();
    EXPECT_FALSE(cancel->isVisible());
    EXPECT_FALSE(isSelected("connection"));
    EXPECT_EQ(journal.last(), "manager: page 0");

    device.recover();
    connectDevice();
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(MainWindow, ClosesAtAnyMoment)
{
    const struct {
        const char *when;
        std::function<void()> prepare;
    } moments[] = {
        {"during a search", [&] { press("connection"); }},
        {"with a device in use", [&] { connectDevice(); }},
        {"with a request waiting", [&] { window->analyse(someData()); }},
    };
    for (const auto &[when, prepare] : moments) {
        SCOPED_TRACE(when);
        prepare();
        EXPECT_TRUE(window->close());
        EXPECT_EQ(appProfile().number("Display", "Width"), window->width());
        settle();
        EXPECT_FALSE(journal.contains("analysis: shown"));
        EXPECT_EQ(journal.contains("device: gets the link"), journal.contains("device: gives the link back"));
        open();
    }
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(MainWindow, StandsWhereItStoodBeforeItWasMaximized)
{
    window->move(60, 50);
    const QRect place = window->geometry();
    EXPECT_LT(window->minimumWidth(), window->screen()->availableSize().width())
        << "it could not be maximised";
    for (int start = 0; start < 3; ++start) {
        window->showMaximized();
        EXPECT_TRUE(window->close());
        open();
        EXPECT_TRUE(window->isMaximized());
        EXPECT_EQ(window->normalGeometry(), place);
    }
}

// Downloads

TEST_F(MainWindow, ErasesADeviceOnlyAfterItsDataAreOnDisk)
{
    ASSERT_TRUE(makePatient(program.patientRoot(), "P1", "Dupont"));
    CSLDataPatient holder("P1", program.patientRoot());
    ASSERT_EQ(holder.Load(), 0);
    ASSERT_EQ(holder.SetCurrentDevice(DeviceType::Auto2700, "SIM0000123", true), 0);
    connectDevice();
    const auto dataFiles = [&] { return QDir(holder.folder()).entryList({"*.kv2"}).size(); };
    qsizetype filesWhenErased = -1;
    const Download download{someData(), [&] { filesWhenErased = dataFiles(); }};

    // Not the holder's data, and nobody else's either: the device stays connected, and as it is.
    onNextBox([](QDialog &box) {
        pressInNextBox("cancel");
        box.reject();
    });
    window->fileDownload(download);
    settle();
    EXPECT_EQ(filesWhenErased, -1);
    EXPECT_EQ(dataFiles(), 0);
    EXPECT_TRUE(isSelected("connection"));

    journal.clear();
    pressInNextBox("ok");
    window->fileDownload(download);
    ASSERT_TRUE(comes("analysis: data"));
    EXPECT_EQ(filesWhenErased, 1);
    EXPECT_EQ(journal,
              QStringList({"device: gives the link back", "device: replaced", "manager: shown",
                           "manager: replaced", "analysis: shown", "analysis: file", "analysis: data"}));

    // Prepared for the next patient: Return does not give his nights to the former one.
    DeviceDescription prepared = usedDevice(8);
    prepared.patientReference = "NEXT";
    onNextBox([](QDialog &box) {
        pressInNextBox("cancel");
        QTest::keyClick(&box, Qt::Key_Return);
    });
    window->fileDownload({readDevice(prepared), [&] { filesWhenErased = -1; }});
    settle();
    EXPECT_EQ(dataFiles(), 1);
    EXPECT_EQ(filesWhenErased, 1);
}

TEST_F(MainWindow, ErasesNothingForAViewThatHasGone)
{
    ASSERT_TRUE(makePatient(program.patientRoot(), "P1", "Dupont"));
    CSLDataPatient holder("P1", program.patientRoot());
    ASSERT_EQ(holder.Load(), 0);
    ASSERT_EQ(holder.SetCurrentDevice(DeviceType::Auto2700, "SIM0000123", true), 0);
    connectDevice();
    bool isErased = false;
    window->endDeviceSession();
    window->fileDownload({someData(), [&] { isErased = true; }});
    pressInNextBox("ok");
    ASSERT_TRUE(comes("analysis: data"));
    EXPECT_FALSE(isErased);
}

// Memory cards

/// Closes the next boxes and writes down what they tell.
void noteBoxes(int count)
{
    if (count == 0)
        return;
    onNextBox([count](QDialog &box) {
        journal += box.findChild<QPlainTextEdit *>("messages")->toPlainText();
        noteBoxes(count - 1);
        box.accept();
    });
}

/// Takes the first one in the list of the card; that many boxes follow.
void chooseDump(int boxes = 0)
{
    onNextBox([boxes](QDialog &box) {
        auto *recordings = box.findChild<QTreeWidget *>("recordings");
        ASSERT_TRUE(QTest::qWaitFor([&] { return recordings->topLevelItemCount() > 0; }, patience));
        emit recordings->itemClicked(recordings->topLevelItem(0), 0);
        noteBoxes(boxes);
        box.findChild<QPushButton *>("complianceOnly")->click();
    });
}

TEST_F(MainWindow, KeepsCardAndArchiveUnlessAllIsFiled)
{
    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
    MemoryCard content{usedDevice(30)};
    content.addRecording({2024, 3, 5, 22, 30, 0});
    const QString folder = program.patientRoot() + "/P1_KV";
    const struct {
        const char *what, *inTheWay;
        bool isErased;
    } cases[] = {
        {"in part", "/P1_SDCard Data", false}, {"not at all", "/P1.kv1", false}, {"whole", "/letter", true}};
    for (const auto &[what, inTheWay, isErased] : cases) {
        SCOPED_TRACE(what);
        QDir(folder).removeRecursively();
        ASSERT_EQ(CSLDataPatient("P1", program.patientRoot())
                      .SetCurrentDevice(DeviceType::Auto2700, "SIM0000123", true),
                  0);
        ASSERT_EQ(CPUIDFinder(program.patientRoot()).LoadAndMatchFolders(), 0);
        makeFile(folder + inTheWay);
        const auto data = CKVOMainDoc::CreateDeviceData(DeviceType::Auto2700);
        ASSERT_TRUE(card.LoadRamFile(content.write(home.file("card"))) && card.LoadData(*data, {}) &&
                    data->SortSessionFromDLD() > 0 &&
                    card.ArchiveFiles({}, CardReading::ComplianceAndCurves));
        bool wasErased = false;
        journal.clear();
        pressInNextBox("ok");
        window->fileDownload({data, [&] { wasErased = true; }});
        ASSERT_TRUE(QTest::qWaitFor([] { return !journal.isEmpty(); }, patience));
        EXPECT_EQ(wasErased, isErased);
        EXPECT_EQ(QFile::exists(home.file("tmp/SIM0000123/MEMORY.RAM")), !isErased);
    }
    card.LoadRamFile({});
}

TEST_F(MainWindow, ReadsTheChosenCardInTheAnalysisView)
{
    const QString dump = MemoryCard{.device = usedDevice(2)}.write(home.file("card"));
    appProfile().setText("Dovozeraro", "SDSourceDir", QFileInfo(dump).path());
    chooseDump();
    window->importMemoryCard();
    ASSERT_TRUE(comes("analysis: card"));
    EXPECT_EQ(journal, QStringList({"manager: replaced", "analysis: shown", "analysis: card"}));
}

TEST_F(MainWindow, TellsThatABackupLacksTheNewestNight)
{
    const QString dump = MemoryCard{.device = usedDevice(2)}.write(home.file("card"));
    appProfile().setText("Dovozeraro", "SDSourceDir", QFileInfo(dump).path());
    for (const bool isCutShort : {true, false}) {
        SCOPED_TRACE(isCutShort ? "the dump was cut short" : "the backup stands alone");
        ASSERT_TRUE(isCutShort ? QFile::resize(dump, QFileInfo(dump).size() - 2) : QFile::remove(dump));
        journal.clear();
        chooseDump(isCutShort ? 2 : 1); // the first one tells what is wrong with the dump
        window->importMemoryCard();
        ASSERT_TRUE(comes(text(Txt::LoadedComplianceDataWillNotBeThe)));
        EXPECT_TRUE(journal.contains("analysis: card"));
    }
}

} // namespace
