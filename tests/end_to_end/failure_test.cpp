#include "tests/end_to_end/running_program.h"

#include "common/foundation/files/profile_file.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/full_disk.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/simulation/simulated_device.h"

#include <QComboBox>
#include <QDialog>
#include <QRadioButton>

#include <optional>

namespace
{

using Fault = SimulatedDevice::Fault;
using Place = RunningProgram::Place;

/// A device with some nights, and what can go wrong on their way into a patient's record.
class Trouble : public RunningProgram
{
public:
    Trouble()
    {
        appProfile().setNumber("General", "ActionAfterDeviceDownload", 0); // asks whether to erase
        plugInDevice();
    }

    DeviceDescription described() const
    {
        DeviceDescription description =
            describeNights(DeviceType::Auto2700, nights, {2024, 3, nights, 22, 30, 0});
        description.ringWords = 0x10000; // long enough to read for something to happen meanwhile
        return description;
    }
    void plugInDevice()
    {
        device = std::make_unique<SimulatedDevice>(described());
        plugIn(device->port());
    }
    void pullCableAt(char command) { device->fail(Fault::Closed, 1, command); }
    /// When the person is asked to whom the download belongs.
    void atTheChoice(std::function<void()> act)
    {
        person.answers["newPatient"] = [act = std::move(act)](QDialog &) {
            act();
            return "ok";
        };
    }
    void makeHolder(const QString &puid)
    {
        makePatient(root, puid, "Roux");
        CSLDataPatient holder(puid, root);
        holder.Load();
        holder.SetCurrentDevice(DeviceType::Auto2700, described().serialNumber, true);
        CPUIDFinder(root).RebuildFromFolders();
    }
    /// Among the patients.
    void allowWriting(bool allowed)
    {
        const auto permissions = QFile::ReadOwner | (allowed ? QFile::WriteOwner : QFile::Permissions());
        QFile::setPermissions(CPUIDFinder(root).listFile(), permissions);
        QFile::setPermissions(root, permissions | QFile::ExeOwner);
    }
    void mend()
    {
        disk.reset();
        allowWriting(true);
        person.answers.erase("newPatient");
        // The device is somebody else's now.
        person.answers["first"] = [](QDialog &box) {
            return box.findChild<QWidget *>("cancel") ? "cancel" : "ok";
        };
    }

    int nights = 5;
    std::unique_ptr<SimulatedDevice> device;
    std::optional<FullDisk> disk;
};

struct Failure {
    const char *name;
    std::function<void(Trouble &)> happens;
    std::vector<Txt> told;
    Place end;
    bool duringReading = false;

    friend void PrintTo(const Failure &failure, std::ostream *out) { *out << failure.name; }
};

const Failure failures[] = {
    {"NoDevice",
     [](Trouble &it) { it.device->fail(Fault::Silence, SimulatedDevice::always); },
     {Txt::NoConnectionPleaseVerifyTheCableConnection},
     Place::Start},
    {"UnknownDevice",
     [](Trouble &it) { it.device->setAnswer('g', [](const QByteArray &) { return "@g*"; }); },
     {Txt::DeviceNotManagedByThisSoftwareVersion},
     Place::Start},
    {"CablePulledDuringSearch",
     [](Trouble &it) { it.pullCableAt('g'); },
     {Txt::NoConnectionPleaseVerifyTheCableConnection},
     Place::Start},
    {"CablePulledDuringTakeOver",
     [](Trouble &it) { it.pullCableAt('t'); },
     {Txt::NoConnectionPleaseVerifyTheCableConnection},
     Place::Start},
    {"CablePulledDuringReading",
     [](Trouble &it) { it.pullCableAt('U'); },
     {Txt::NoConnectionPleaseVerifyTheCableConnection},
     Place::Start,
     true},
    {"CablePulledDuringQuestions",
     [](Trouble &it) {
         it.person.answers["newPatient"] = [&it](QDialog &) {
             it.device->fail(Fault::Closed);
             return it.person.told.empty() ? "" : "ok";
         };
     },
     {Txt::NoConnectionPleaseVerifyTheCableConnection},
     Place::Analysis},
    {"CablePulledDuringErase",
     [](Trouble &it) { it.pullCableAt('o'); },
     {Txt::NoConnectionPleaseVerifyTheCableConnection, Txt::CheckWhatDeviceHolds},
     Place::Analysis},
    {"FilingCancelled",
     [](Trouble &it) { it.person.answers["newPatient"] = [](QDialog &) { return "cancel"; }; },
     {},
     Place::DevicePanel},
    {"DiskFullAtDataFile",
     [](Trouble &it) { it.atTheChoice([&it] { it.disk.emplace(20'000); }); },
     {Txt::DiskIsFull},
     Place::DevicePanel},
    {"DiskFullAtPatientFile",
     [](Trouble &it) { it.atTheChoice([&it] { it.disk.emplace(0); }); },
     {Txt::DiskIsFull},
     Place::DevicePanel},
    {"PatientsReadOnly",
     [](Trouble &it) { it.atTheChoice([&it] { it.allowWriting(false); }); },
     {Txt::AccessToFileIsDenied},
     Place::DevicePanel},
    {"PatientDamaged",
     [](Trouble &it) {
         it.makeHolder("P1");
         makeFile(it.root + "/P1_KV/P1.kv1", "damaged");
     },
     {Txt::UnableToOpenFile},
     Place::DevicePanel},
};

class FailureOnTheRoad : public Trouble, public testing::WithParamInterface<Failure>
{
};

INSTANTIATE_TEST_SUITE_P(, FailureOnTheRoad, testing::ValuesIn(failures),
                         [](const auto &test) { return std::string(test.param.name); });

TEST_P(FailureOnTheRoad, LosesNothingAndLetsTheUserTryAgain)
{
    const Failure &failure = GetParam();
    if (!failure.duringReading)
        failure.happens(*this);
    press("connection");
    const auto isConnected = [this] { return place() == Place::DevicePanel; };
    ASSERT_TRUE(QTest::qWaitFor([&] { return isConnected() || !person.told.empty(); }, patience));
    if (isConnected())
        press("download");
    if (failure.duringReading)
        failure.happens(*this);

    ASSERT_TRUE(restsAt(failure.end));
    expectTold(failure.told);
    EXPECT_TRUE(device->memory().storedSessions == nights || sessionsOnDisk() == nights);

    // After another night.
    mend();
    ++nights;
    if (isConnected()) {
        device->setMemory(described());
        press("connection"); // ends it
    } else {
        plugInDevice();
    }
    if (failure.end == Place::Analysis)
        press("back");
    download();
    EXPECT_EQ(sessionsOnScreen(), nights);
    EXPECT_EQ(device->memory().storedSessions, 0);
}

TEST_F(Trouble, TellsTwoPatientsOfOneNameApart)
{
    makePatient(root, "P1", "Roux");
    makePatient(root, "P2", "Roux");
    person.answers["newPatient"] = [](QDialog &box) {
        box.findChild<QRadioButton *>("existingPatient")->click();
        auto *patients = box.findChild<QComboBox *>("patients");
        patients->setCurrentIndex(patients->findText("(P2)", Qt::MatchContains));
        emit patients->activated(patients->currentIndex());
        return "ok";
    };
    download();
    EXPECT_EQ(window->document().patientId(), "P2");
    EXPECT_EQ(sessionsOnScreen(), nights);
    expectTold({});
}

TEST_F(RunningProgram, ErasesAMemoryCardOnlyWhenItsDataAreFiled)
{
    const auto onCard = [this] { return contentOf(home.file("card")); };
    const auto write = [this](int nights) {
        const DeviceDescription device =
            describeNights(DeviceType::Auto2700, nights, {2024, 3, 9, 22, 30, 0});
        MemoryCard{device, DumpDamage::None, false}.write(home.file("card/20240309"));
    };
    const struct {
        const char *name;
        std::function<void()> prepare;
        std::vector<Txt> told;
        Place end;
    } cases[] = {
        {"nothing on it",
         [&] { QDir().mkdir(home.file("card")); },
         {Txt::TheMemoryCardContainsNoData},
         Place::CardPage},
        {"no nights", [&] { write(0); }, {Txt::NoValidSession, Txt::OperationAborted}, Place::CardPage},
        {"filing cancelled",
         [&] {
             write(3);
             person.answers["newPatient"] = [](QDialog &) { return "cancel"; };
         },
         {},
         Place::Start},
    };
    insertCard(home.file("card"));
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        test.prepare();
        const auto before = onCard();
        press("memoryCard");
        press("import");
        ASSERT_TRUE(QTest::qWaitFor([&] { return person.told.size() >= test.told.size(); }, patience));
        ASSERT_TRUE(restsAt(test.end));
        expectTold(test.told);
        EXPECT_EQ(onCard(), before);
        person.told.clear();
    }
    person.answers.erase("newPatient");
    press("memoryCard");
    press("import");
    ASSERT_TRUE(restsAt(Place::Analysis));
    EXPECT_EQ(sessionsOnScreen(), 3);
    EXPECT_TRUE(onCard().empty());
}

} // namespace
