#include "app/patients/filing/download_filing.h"

#include "app/patients/filing/device_data_file.h"
#include "app/patients/registry/patient_renaming.h"
#include "common/foundation/storage/encoded_file.h"
#include "common/foundation/values/clock.h"
#include "gearbase/data/card/card_import.h"
#include "tests/app/patients/downloads.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/full_disk.h"
#include "tests/support/locked_elsewhere.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/test_home.h"

#include <deque>
#include <gtest/gtest.h>
#include <optional>

namespace
{

const FilingQuestions::Answer toP1{FilingQuestions::Choice::ExistingPatient, "P1"},
    toP2{FilingQuestions::Choice::ExistingPatient, "P2"},
    toNewPatient{FilingQuestions::Choice::NewPatient, {}};

/// Prepared answers; what is asked without one is cancelled.
class Answers : public FilingQuestions
{
public:
    bool belongsToHolder(const CPUIDIdentity &, bool probably) override
    {
        expectsHolder = probably;
        return acceptsHolder;
    }
    Answer choosePatient(const std::vector<CPUIDIdentity> &) override { return next(choices, {}); }
    bool enterNewPatient(NewPatient &patient) override
    {
        const QString puid = next(identifiers, QString("(cancel)"));
        offered += (patient.isRefused ? "again " : "") + patient.puid;
        if (puid == "(cancel)")
            return false;
        if (puid != "(as proposed)")
            patient.puid = puid;
        if (patient.lastName.isEmpty())
            patient.lastName = patient.puid;
        patient.maidenName = "Roux";
        return true;
    }
    bool addsRecordings(const QString &which) override
    {
        unknownRecordings += which;
        if (whileAsked)
            whileAsked();
        return wantsRecordings;
    }
    void tell(const QString &first, const QString &second, const QString &) override
    {
        notes.push_back(second.isEmpty() ? first : first + '|' + second);
    }
    void showPatient(const CPUIDIdentity &identity, std::shared_ptr<CSLDataPatient>) override
    {
        shown = identity.puid;
    }
    Progress progress() override
    {
        stop = {};
        if (meanwhile)
            meanwhile();
        return {[this](std::size_t, std::size_t) {
                    if (whileWorking)
                        whileWorking();
                },
                stop.get_token()};
    }

    bool acceptsHolder = false;
    std::optional<bool> expectsHolder; ///< the default of that question
    QStringList offered;               ///< the identifiers in the dialog for a new patient
    std::deque<Answer> choices;
    std::deque<QString> identifiers;
    bool wantsRecordings = false;
    QString unknownRecordings;        ///< about which it was asked
    std::function<void()> whileAsked; ///< about them
    QString shown;
    std::vector<QString> notes;
    std::function<void()> meanwhile;    ///< before each step that may take a while
    std::function<void()> whileWorking; ///< as often as a step tells how far it is
    std::stop_source stop;              ///< of that step

private:
    template <typename T>
    static T next(std::deque<T> &answers, T none)
    {
        if (answers.empty())
            return none;
        const T answer = answers.front();
        answers.pop_front();
        return answer;
    }
};

/// Two patients; the device SIM0000123 is P1's.
class DownloadFiling : public testing::Test
{
protected:
    DownloadFiling() { startAgain(); }
    ~DownloadFiling() override { RecordingNotifier::restore(); }

    void startAgain()
    {
        QDir(root).removeRecursively();
        QDir().mkdir(root);
        makePatient(root, "P1", "Dupont");
        makePatient(root, "P2", "Martin", "Anne");
        CSLDataPatient holder("P1", root);
        EXPECT_EQ(holder.Load(), 0);
        holder.setDevice({DeviceType::Auto2700, "SIM0000123", handedOver});
        EXPECT_EQ(holder.Save(true), 0);
        EXPECT_EQ(CPUIDFinder(root).RebuildFromFolders(), 0);
        document.clearPatient();
        answers = Answers();
        notifier = RecordingNotifier::install();
    }

    FilingResult file(std::shared_ptr<CKestoBaseData> download)
    {
        return ImportDownload(document, std::move(download), answers);
    }
    std::shared_ptr<CKestoBaseData> readCard(const MemoryCard &content,
                                             CardReading reading = CardReading::ComplianceAndCurves)
    {
        QString dump = content.write(home.file("card"));
        dump.insert(dump.lastIndexOf('/'), '/'); // as below a folder that is written with a slash at its end
        auto data = CKVOMainDoc::CreateDeviceData(DeviceType::Auto2700);
        EXPECT_TRUE(card.LoadRamFile(dump) && card.LoadData(*data, {}) && data->SortSessionFromDLD() > 0 &&
                    card.ArchiveFiles({}, reading));
        return data;
    }
    QString holderOf(const QString &serialNumber) const
    {
        CPUIDFinder registry(root);
        registry.Load();
        return registry.FindBySerialNumber(serialNumber).value_or(CPUIDIdentity()).puid;
    }
    CurrentDevice recordedDevice(const QString &puid) const
    {
        CSLDataPatient patient(puid, root);
        EXPECT_EQ(patient.Load(), 0) << puid.toStdString();
        return patient.device();
    }
    QString deviceOf(const QString &puid) const { return recordedDevice(puid).serialNumber; }
    /// Everything on disk but the records of patients, which each filing may write again.
    std::map<QString, QByteArray> otherFiles() const
    {
        auto files = contentOf(root);
        std::erase_if(files, [](const auto &file) {
            return file.first.endsWith(".kv1") || file.first.endsWith(".kv3");
        });
        return files;
    }
    QStringList dataFiles() const
    {
        QStringList names;
        for (const auto &[name, content] : contentOf(root))
            if (name.endsWith(".kv2"))
                names += name;
        return names;
    }

    const TestHome home;
    const QString root = home.file("Patient");
    const CMyOleDateTime handedOver{2024, 1, 2, 12, 0, 0}; ///< to P1
    std::shared_ptr<RecordingNotifier> notifier;
    CKVOMainDoc document{[this] { return root; }};
    Answers answers;
    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
};

} // namespace

TEST_F(DownloadFiling, FindsThePatientToWhomTheDataBelong)
{
    using enum FilingResult;
    const QString moved = "Note: Device with serial number SIM0000123 will be removed from patient :|"
                          "Dupont , Marie (P1)";
    const std::vector<QString> refusals{text(Txt::PUIDFieldCannotBeEmpty),
                                        text(Txt::PUIDIsTooLong),
                                        text(Txt::PUIDCannotContainAnyOfTheFollowing) + '|' +
                                            text(Txt::ForbiddenInFileNames),
                                        text(Txt::NumberAlreadyExists),
                                        text(Txt::NumberAlreadyExists),
                                        moved};
    const struct {
        const char *serialNumber;
        bool acceptsHolder;
        std::deque<FilingQuestions::Answer> choices;
        std::deque<QString> identifiers;
        FilingResult result;
        const char *patient; ///< empty: nothing is written
        std::vector<QString> notes;
    } cases[] = {
        {"SIM0000123", true, {}, {}, Filed, "P1", {}},
        {"SIM0000123", false, {toP2}, {}, Filed, "P2", {moved}},
        {"SIM0000123", false, {toP1}, {}, Filed, "P1", {}},
        {"NEW", true, {toP2}, {}, Filed, "P2", {}},
        {"", true, {toP2}, {}, Filed, "P2", {}},
        {"NEW", true, {toNewPatient}, {"(as proposed)"}, Filed, "PAT00000001", {}},
        {"SIM0000123",
         false,
         {toNewPatient, toNewPatient},
         {"(cancel)", " ", QString(221, 'x'), "PAT/1", "p1", "unreadable", "P3"},
         Filed,
         "P3",
         refusals},
        {"SIM0000123", false, {toNewPatient}, {"(cancel)"}, Cancelled, "", {}},
    };
    Clock::set({2024, 1, 1, 12, 0, 0}); // a day behind that of the computer that gave P1 his device
    for (const auto &test : cases) {
        SCOPED_TRACE(&test - cases);
        startAgain();
        makeFile(root + "/UNREADABLE_KV/UNREADABLE.kv1", "damaged");
        makePatient(root, "P0", "Dupont"); // of the same name, and without a device
        CPUIDFinder(root).LoadAndMatchFolders();
        const auto before = contentOf(root);
        answers.acceptsHolder = test.acceptsHolder;
        answers.choices = test.choices;
        answers.identifiers = test.identifiers;
        const DeviceDescription device = usedDevice(3, test.serialNumber);
        EXPECT_EQ(file(readDevice(device)), test.result);
        EXPECT_EQ(answers.notes, test.notes);
        EXPECT_EQ(answers.shown, test.patient);
        EXPECT_EQ(notifier->messages(), std::vector<QString>());
        if (!*test.patient) {
            EXPECT_EQ(contentOf(root), before);
            continue;
        }
        const QString puid = test.patient;
        EXPECT_EQ(dataFiles(), QStringList(puid + "_KV/" + puid + "_202404011405.kv2"));
        const auto stored = CKVOMainDoc::CreateDeviceData(DeviceType::Auto2700);
        EXPECT_TRUE(LoadDataFile(*stored, document.dataFilePath()));
        EXPECT_EQ(stored->GetSessionCount(), 3);
        EXPECT_EQ(document.patientId(), puid);
        EXPECT_EQ(deviceOf(puid), test.serialNumber);
        EXPECT_EQ(deviceOf("P1") == "SIM0000123", puid == "P1" || device.serialNumber != "SIM0000123");
        EXPECT_EQ(recordedDevice("P1").since > handedOver, deviceOf("P1").isEmpty())
            << "another computer's copy would count";
        EXPECT_EQ(holderOf("SIM0000123"), device.serialNumber == "SIM0000123" ? puid : "P1");
        if (deviceOf("P1").isEmpty()) {
            EXPECT_LT(recordedDevice("P1").since, recordedDevice(puid).since) << "if both are one person";
        }
    }
    Clock::reset();
}

TEST_F(DownloadFiling, OffersAFreeNumberAfterEachRefusal)
{
    makePatient(root, "P4", "Roux");
    answers.choices = {toNewPatient};
    answers.identifiers = {"(as proposed)", "PAT/1", "P4", "(as proposed)", "P3"};
    answers.meanwhile = [this] { // another computer uses the first proposal
        if (answers.offered.size() == 1)
            makePatient(root, "PAT00000001", "Faster");
    };
    DeviceDescription device = usedDevice(3, "NEW");
    device.lastName.clear();
    EXPECT_EQ(file(readDevice(device)), FilingResult::Filed);
    EXPECT_EQ(answers.offered,
              QStringList({"PAT00000001", "again PAT00000002", "again PAT00000002", "again P4", "again P4"}));
    EXPECT_EQ(answers.shown, "P3");
    CSLDataPatient patient("P3", root);
    ASSERT_EQ(patient.Load(), 0);
    EXPECT_EQ(patient.info.lastName, "P3") << "not the number of somebody else";
}

TEST_F(DownloadFiling, ExpectsAnotherPatientWhenTheDeviceWasPreparedForOne)
{
    DeviceDescription device = usedDevice(3), prepared = usedDevice(8);
    prepared.patientReference = "NEXT";
    answers.acceptsHolder = true;
    ASSERT_EQ(file(readDevice(prepared)), FilingResult::Filed);
    EXPECT_EQ(answers.expectsHolder, true) << "it was never read for him";
    ASSERT_EQ(file(readDevice(device, {2024, 4, 2, 14, 5, 0})), FilingResult::Filed);
    EXPECT_EQ(answers.expectsHolder, false);
    document.clearPatient();
    answers.acceptsHolder = false;
    const auto before = contentOf(root);
    EXPECT_EQ(file(readDevice(usedDevice(4), {2024, 4, 3, 14, 5, 0})), FilingResult::Cancelled);
    EXPECT_EQ(answers.expectsHolder, true);
    EXPECT_EQ(contentOf(root), before);
}

TEST_F(DownloadFiling, ExpectsWhoeverGotTheDeviceLast)
{
    answers.choices = {toP2};
    Clock::set({2100, 1, 1, 12, 0, 0});
    {
        const LockedElsewhere other(root + "/P1_KV"); // who keeps it for now
        EXPECT_EQ(file(readDevice(usedDevice(3))), FilingResult::FiledInPart);
    }
    Clock::reset();
    answers.acceptsHolder = true;
    EXPECT_EQ(file(readDevice(usedDevice(4))), FilingResult::Filed);
    EXPECT_EQ(answers.shown, "P2");
    EXPECT_EQ(deviceOf("P1"), "");
}

TEST_F(DownloadFiling, LeavesTheDeviceToWhomeverAnotherComputerReadsItForMeanwhile)
{
    answers.acceptsHolder = true;
    answers.meanwhile = [this] {
        if (answers.shown.isEmpty() || !deviceOf("P2").isEmpty())
            return;
        CKVOMainDoc elsewhere([this] { return root; });
        Answers others;
        others.choices = {toP2};
        EXPECT_EQ(ImportDownload(elsewhere, readDevice(usedDevice(5)), others), FilingResult::Filed);
    };
    const auto oldCard = readDevice(usedDevice(3), {2024, 4, 2, 9, 0, 0}, COMPLIANCE_ORIGIN::SdCard);
    EXPECT_EQ(file(oldCard), FilingResult::Filed);
    EXPECT_EQ(answers.shown, "P1");
    EXPECT_EQ(deviceOf("P2"), "SIM0000123");
    EXPECT_EQ(holderOf("SIM0000123"), "P2");
}

TEST_F(DownloadFiling, NamesAnEarlierDownloadThatCannotBeRead)
{
    makeFile(root + "/P1_KV/P1_202301011200.kv2", "damaged");
    answers.acceptsHolder = true;
    EXPECT_EQ(file(readDevice(usedDevice(3))), FilingResult::Filed);
    EXPECT_EQ(dataFiles(), QStringList({"P1_KV/P1_202301011200.kv2", "P1_KV/P1_202404011405.kv2"}));
    ASSERT_EQ(notifier->errors().size(), 1u);
    EXPECT_TRUE(notifier->errors()[0].GetMsg().contains("P1_202301011200.kv2"));

    // One that was made while the computer's clock was ahead stays the last one, whatever is filed.
    ASSERT_TRUE(QFile::rename(root + "/P1_KV/P1_202301011200.kv2", root + "/P1_KV/P1_209901011200.kv2"));
    EXPECT_EQ(file(readDevice(usedDevice(3))), FilingResult::AlreadyFiled);
}

TEST_F(DownloadFiling, ProposesWhatTheDeviceKnowsOfItsPatient)
{
    const auto download = readDevice(usedDevice(1, "NEW"));
    QByteArray block(512, '\0');
    const auto write = [&](const QString &name, qsizetype at) {
        for (const QChar character : name) {
            block[at++] = static_cast<char>(character.unicode() >> 8);
            block[at++] = static_cast<char>(character.unicode());
        }
    };
    write("Łukasz-Dvořák", 0);
    write("Ève", 60);
    download->SetInfosPat(block);
    answers.choices = {toNewPatient};
    answers.identifiers = {"(as proposed)"};
    ASSERT_EQ(file(download), FilingResult::Filed);
    CSLDataPatient patient("PAT00000001", root);
    ASSERT_EQ(patient.Load(), 0);
    EXPECT_EQ(patient.info.lastName, "Łukasz-Dvořák");
    EXPECT_EQ(patient.info.firstName, "Ève");
    EXPECT_EQ(patient.info.maidenName, "Roux");
}

TEST_F(DownloadFiling, KeepsEveryDataFileThatIsThere)
{
    answers.acceptsHolder = true;
    ASSERT_EQ(file(readDevice(usedDevice(3))), FilingResult::Filed);
    const auto first = otherFiles();

    // The same data later that day.
    ASSERT_EQ(file(readDevice(usedDevice(3), {2024, 4, 1, 23, 59, 0})), FilingResult::AlreadyFiled);
    EXPECT_EQ(answers.notes, std::vector{text(Txt::APreviousComplianceWithSameDataHas) + '|' +
                                         text(Txt::DataWillNotBeSaved)});
    EXPECT_EQ(document.dataFileName(), "P1_202404011405.kv2");
    EXPECT_EQ(otherFiles(), first);

    // More data in the same minute, and some without a date.
    ASSERT_EQ(file(readDevice(usedDevice(4))), FilingResult::Filed);
    EXPECT_EQ(document.dataFileName(), "P1_202404011406.kv2");
    Clock::set({2024, 4, 1, 14, 5, 0});
    ASSERT_EQ(file(readDevice(usedDevice(5), CMyOleDateTime::invalid())), FilingResult::Filed);
    Clock::reset();
    EXPECT_EQ(document.dataFileName(), "P1_202404011407.kv2");
    {
        const LockedElsewhere other(root + "/P1_KV/P1_202404011408.kv2"); // it files for him, too
        ASSERT_EQ(file(readDevice(usedDevice(6))), FilingResult::Filed);
    }
    EXPECT_EQ(document.dataFileName(), "P1_202404011409.kv2");
    EXPECT_EQ(readWholeFile(root + "/P1_KV/P1_202404011405.kv2"), first.at("P1_KV/P1_202404011405.kv2"));

    CSLDataPatient patient("P1", root);
    ASSERT_EQ(patient.Load(), 0);
    EXPECT_EQ(patient.downloads().size(), 4U);
}

namespace
{

/// A device after some nights of March 2024, and how it is read. Pressures in cmH2O.
struct Reading {
    int nights;
    int pressure = 6; ///< in force, and on a card that of the last night
    bool card = false;
    CMyOleDateTime date{}; ///< by the computer's clock; unless given the day after the last night
    FilingResult result = FilingResult::Filed;
    const char *device = "A";
    int meter = 0; ///< in minutes; unless given 8 hours a night
    std::function<void(DeviceDescription &)> change{};
    bool patientIsBusy = false; ///< another computer is working on him
    bool losesMark = false;     ///< that in front of the last night
    bool fileIsCut = false;     ///< when it has been filed
    const char *patient = "P1"; ///< for whom it is read

    std::shared_ptr<CKestoBaseData> of(DeviceType type) const
    {
        DeviceDescription description;
        description.type = type;
        description.serialNumber = device;
        description.hourMeter = meter != 0 ? meter : 480 * nights;
        description.settings.pressure = 60;
        for (int night = 1; night <= nights; ++night)
            description.sessions.push_back({{2024, 3, night, 22, 0, 0}, std::vector<TherapyMinute>(60)});
        for (TherapySession &session : description.sessions)
            session.settings = description.settings;
        description.settings.pressure = 10 * pressure;
        if (card && nights > 0)
            description.sessions.back().settings = description.settings;
        if (change)
            change(description);
        MemoryImage memory(description);
        if (losesMark)
            memory.write(memory.newestSession, "??");
        return readDevice(description, memory,
                          date.isSet() ? date : CMyOleDateTime(2024, 3, nights + 1, 12, 0, 0),
                          card ? COMPLIANCE_ORIGIN::SdCard : COMPLIANCE_ORIGIN::DirectLink);
    }
};

CMyOleDateTime march(int day, int year = 2024)
{
    return {year, 3, day, 12, 0, 0};
}

const auto lastNight = [](Moment start) {
    return [start](DeviceDescription &device) { device.sessions.back().start = start; };
};
const auto noDate = lastNight({2024, 13, 1, 22, 0, 0}), firstDate = lastNight({2001, 1, 1, 0, 0, 0}),
           ahead = lastNight({2028, 3, 4, 22, 0, 0});

/// What is known of a device that was read and filed for P1 and P2, in whatever order.
class PresentDevice : public DownloadFiling
{
protected:
    struct Case {
        const char *name;
        std::vector<Reading> readings;
        const char *device;
        int pressure;
        const char *holder = "P1"; ///< who has that device, with that pressure
    };
    void expect(const std::vector<Case> &cases)
    {
        for (const DeviceType type :
             {DeviceType::Auto2700, DeviceType::Auto2730, DeviceType::Bilevel2710, DeviceType::Bilevel2720})
            for (const auto &test : cases) {
                SCOPED_TRACE(testing::Message() << test.name << ' ' << static_cast<int>(type));
                startAgain();
                for (const Reading &reading : test.readings) {
                    answers.acceptsHolder = holderOf(reading.device) == reading.patient;
                    answers.choices = {{FilingQuestions::Choice::ExistingPatient, reading.patient}};
                    std::optional<LockedElsewhere> other;
                    if (reading.patientIsBusy)
                        other.emplace(root + "/P1_KV");
                    const auto download = reading.of(type);
                    Clock::set(download->GetDownloadDateTime());
                    EXPECT_EQ(file(download), reading.result) << reading.nights;
                    if (reading.fileIsCut)
                        makeFile(document.dataFilePath(), readWholeFile(document.dataFilePath()).left(200));
                }
                Clock::reset();
                for (const char *puid : {"P1", "P2"})
                    EXPECT_EQ(deviceOf(puid) == test.device, QString(puid) == test.holder) << puid;
                EXPECT_EQ(holderOf(test.device), test.holder);
                document.LoadPatient(test.holder);
                CKestoAutoSettings present;
                EXPECT_TRUE(document.GetLastDownloadSettings(present));
                EXPECT_EQ(present.IsBilevel() ? present.GetPairoConsPressure() : present.GetConsPressure(),
                          10 * test.pressure);
            }
    }
};

} // namespace

TEST_F(PresentDevice, HasTheSettingsThatWereMadeLast)
{
    using enum FilingResult;
    const auto overAnOlder = lastNight({2024, 3, 2, 22, 30, 0});
    const auto damaged = [](DeviceDescription &device) { device.sessions.back().damaged = true; };
    const auto counted = [](DeviceDescription &device) { device.countedSessions = 3; };
    expect({
        {"nothing has changed", {{3}, {3, 6, false, march(4), AlreadyFiled}}, "A", 6},
        {"nothing has changed, not even a night more", {{3}, {3, 6, false, march(5)}}, "A", 6},
        {"nothing has changed, the last night has no date",
         {{.nights = 4, .change = noDate}, {.nights = 4, .result = AlreadyFiled, .change = noDate}},
         "A",
         6},
        {"nothing has changed, the last night lies over another",
         {{.nights = 4, .change = overAnOlder}, {.nights = 4, .result = AlreadyFiled, .change = overAnOlder}},
         "A",
         6},
        {"a new night without a date", {{3}, {.nights = 4, .change = noDate}}, "A", 6},
        {"a new night at the first date", {{3}, {.nights = 4, .change = firstDate}}, "A", 6},
        {"a new night over an older one", {{3}, {.nights = 4, .change = overAnOlder}}, "A", 6},
        {"a new night that lost a mark", {{3}, {.nights = 4, .losesMark = true}}, "A", 6},
        {"a new night that cannot be read",
         {{3},
          {.nights = 4, .change = damaged, .losesMark = true},
          {.nights = 4, .result = AlreadyFiled, .change = damaged, .losesMark = true}},
         "A",
         6},
        {"a new night that cannot be read, on a card",
         {{3, 6, true}, {.nights = 4, .card = true, .change = damaged, .losesMark = true}},
         "A",
         6},
        {"changed by day, put back, read once more",
         {{3}, {3, 9, false, march(5)}, {3, 6, false, march(6)}, {3, 6, false, march(6), AlreadyFiled}},
         "A",
         6},
        {"the same, and the file of the change is damaged",
         {{3}, {.nights = 3, .pressure = 9, .date = march(5), .fileIsCut = true}, {3, 6, false, march(6)}},
         "A",
         6},
        {"the same card", {{3, 6, true}, {3, 6, true, march(9), AlreadyFiled}}, "A", 6},
        {"the card behind the link", {{3, 9}, {3, 6, true, march(9)}}, "A", 9},
        {"the card behind the link, its only night has no date",
         {{.nights = 1, .pressure = 9, .change = noDate},
          {.nights = 1, .card = true, .date = march(9), .change = noDate}},
         "A",
         9},
        {"an older card behind the link", {{5, 9}, {3, 6, true, march(9)}}, "A", 9},
        {"a later card", {{3, 9}, {5, 7, true}}, "A", 7},
        {"the computer's clock far behind", {{3}, {5, 9, false, march(1, 2009)}}, "A", 9},
        {"the computer's clock a year ahead at first", {{3, 6, false, march(4, 2025)}, {5, 11}}, "A", 11},
        {"an hour meter put back", {{3}, {.nights = 5, .pressure = 9, .meter = 60}}, "A", 9},
        {"an hour meter read wrongly once",
         {{3}, {.nights = 4, .pressure = 8, .meter = 600'000}, {5, 9}},
         "A",
         9},
        {"an hour meter without its minutes",
         {{.nights = 3, .meter = 1475}, {.nights = 3, .pressure = 9, .date = march(5), .meter = 1440}},
         "A",
         9},
        {"the same after an exchange of the board, then the card of before",
         {{.nights = 3, .meter = 1475},
          {.nights = 0, .pressure = 9, .date = march(5), .meter = 1440},
          {.nights = 3, .card = true, .date = march(9), .meter = 1475}},
         "A",
         9},
        {"changed in a last night that is damaged",
         {{3}, {.nights = 4, .pressure = 9, .card = true, .change = damaged}},
         "A",
         9},
        {"no night yet, read twice",
         {{.nights = 0, .pressure = 12}, {0, 12, false, march(1), AlreadyFiled}},
         "A",
         12},
        {"erased, changed and read once more",
         {{3}, {.nights = 0, .pressure = 9, .date = march(5), .change = counted}},
         "A",
         9},
        {"the same, then an older card",
         {{5},
          {.nights = 0, .pressure = 9, .date = march(7), .meter = 2400, .change = counted},
          {3, 6, true, march(9)}},
         "A",
         9},
        {"serviced, so that it counts from 0 again", {{5}, {0, 9, false, march(7)}}, "A", 9},
    });
}

TEST_F(DownloadFiling, TellsWhenTheSettingsOfAReadingWereInForce)
{
    const char *whenRead = "09/03/2024 12:00";
    const struct {
        const char *name;
        Reading reading;
        const char *date;
        CMyOleDateTime firstUse{2024, 2, 28, 14, 0, 0};
    } cases[] = {
        {"over the link", {3, 6, false, march(9)}, whenRead},
        {"a card that was read days later", {3, 6, true, march(9)}, "03/03/2024 23:00"},
        {"the same, the clock put back before the last night",
         {.nights = 4, .card = true, .date = march(9), .change = lastNight({2024, 3, 2, 23, 30, 0})},
         "03/03/2024 00:30"},
        {"a last night without a date, as the first day of use",
         {.nights = 4, .card = true, .date = march(9), .change = noDate},
         whenRead,
         {}},
        {"a clock that was lost",
         {.nights = 4, .card = true, .date = march(9), .change = firstDate},
         whenRead},
        {"a clock years ahead", {.nights = 4, .card = true, .date = march(9), .change = ahead}, whenRead},
        {"no night yet", {.nights = 0, .card = true, .date = march(9)}, whenRead},
    };
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720})
        for (const auto &test : cases) {
            const auto download = test.reading.of(type);
            download->SetDateTime1stCompliance(test.firstUse);
            const QString path = home.file(QString("%1_%2.kv2").arg(&test - cases).arg(int(type)));
            ASSERT_TRUE(SaveDataFile(*download, "P1", path));
            const auto stored = CKVOMainDoc::CreateDeviceData(type);
            readDataFile(*stored, path);
            const auto &settings = dynamic_cast<const CKestoAutoSettings &>(*stored->GetCurrentSettings());
            EXPECT_EQ(settings.GetDate().Format("%d/%m/%Y %H:%M").toStdString(), test.date)
                << test.name << ' ' << int(type);
        }
}

TEST_F(PresentDevice, BelongsToWhomHasItNow)
{
    using enum FilingResult;
    const auto from = [](int night) {
        return [night](DeviceDescription &device) {
            device.sessions.erase(device.sessions.begin(), device.sessions.begin() + night - 1);
        };
    };
    expect({
        {"a former device's card",
         {{3, 7}, {.nights = 5, .pressure = 8, .device = "B"}, {4, 6, true, march(9)}},
         "B",
         8},
        {"a former device's card, the new one has no night yet",
         {{3, 7}, {.nights = 0, .pressure = 8, .date = march(5), .device = "B"}, {4, 6, true, march(9)}},
         "B",
         8},
        {"a former device's card, it was read only when it was handed over",
         {{0, 7}, {.nights = 5, .pressure = 8, .device = "B"}, {4, 6, true, march(9)}},
         "B",
         8},
        {"a former device's card, the present one's last reading was filed already",
         {{9, 7},
          {.nights = 5, .pressure = 8, .date = march(10), .device = "B"},
          {9, 7, false, march(10), AlreadyFiled},
          {.nights = 5, .pressure = 8, .card = true, .date = march(13), .device = "B"}},
         "A",
         7},
        {"the same card once more, both devices have been read before it and since",
         {{.nights = 0, .pressure = 8, .date = march(5), .device = "B"},
          {2, 6, true, march(5)},
          {.nights = 0, .pressure = 8, .date = {2024, 3, 5, 18, 0, 0}, .result = AlreadyFiled, .device = "B"},
          {2, 6, true, march(7), AlreadyFiled}},
         "B",
         8},
        {"a new device by card, its clock lost",
         {{3, 7}, {.nights = 1, .pressure = 8, .card = true, .device = "B", .change = firstDate}},
         "B",
         8},
        {"the same, and his record busy at first",
         {{3, 7},
          {.nights = 1,
           .pressure = 8,
           .card = true,
           .date = march(5),
           .result = FiledInPart,
           .device = "B",
           .change = firstDate,
           .patientIsBusy = true},
          {.nights = 1,
           .pressure = 8,
           .card = true,
           .date = march(5),
           .result = AlreadyFiled,
           .device = "B",
           .change = firstDate}},
         "B",
         8},
        {"two devices whose only night has no date, both by card",
         {{.nights = 1, .card = true, .change = noDate},
          {.nights = 1, .card = true, .device = "B", .change = noDate}},
         "B",
         6},
        {"a new device by card, a night of the former one years ahead",
         {{.nights = 3, .change = ahead}, {.nights = 4, .pressure = 8, .card = true, .device = "B"}},
         "B",
         8},
        {"a former device once more, a night of the other one years ahead",
         {{3, 7}, {.nights = 4, .pressure = 8, .device = "B", .change = ahead}, {6, 6, true}},
         "A",
         6},
        {"exchanged before the first visit, the present one's card is read first, the other twice",
         {{.nights = 9, .pressure = 8, .card = true, .date = march(12), .device = "B", .change = from(6)},
          {4, 6, true, march(12)},
          {4, 6, true, march(13), AlreadyFiled}},
         "B",
         8},
        {"the same, but he has the other one back, whose clock was lost meanwhile",
         {{.nights = 9, .pressure = 8, .card = true, .date = march(12), .device = "B", .change = from(6)},
          {.nights = 5, .card = true, .date = march(12), .change = firstDate}},
         "A",
         6},
        {"a device on loan, whose nights are those of others",
         {{.nights = 20, .pressure = 8, .card = true, .date = march(22), .device = "B", .change = from(13)},
          {4, 6, true, march(22)}},
         "A",
         6},
        {"two devices in turn", {{3, 7}, {.nights = 5, .pressure = 8, .device = "B"}, {7, 6, true}}, "A", 6},
        {"a former device on the link",
         {{3, 7}, {.nights = 5, .pressure = 8, .device = "B"}, {3, 7, false, march(9)}},
         "A",
         7},
        {"a former device's card, the new one was read once more and has no night yet",
         {{3, 7},
          {.nights = 0, .pressure = 8, .date = march(5), .device = "B"},
          {.nights = 0, .pressure = 8, .date = march(11), .device = "B"},
          {9, 6, true, march(12)}},
         "B",
         8},
        {"passed on, then the former patient's card, twice",
         {{3},
          {.nights = 0, .pressure = 9, .date = march(5), .patient = "P2"},
          {3, 6, true, march(9)},
          {3, 6, true, march(10), AlreadyFiled}},
         "A",
         9,
         "P2"},
        {"the same, its hour meter was put back",
         {{3}, {.nights = 5, .pressure = 9, .meter = 60, .patient = "P2"}, {4, 6, true, march(9)}},
         "A",
         9,
         "P2"},
        {"the same, it was not erased",
         {{3}, {.nights = 3, .pressure = 9, .date = march(5), .patient = "P2"}, {3, 6, true, march(9)}},
         "A",
         9,
         "P2"},
        {"the same, it was never read for him",
         {{.nights = 5, .pressure = 9, .patient = "P2"}, {4, 6, true, march(9)}},
         "A",
         9,
         "P2"},
        {"passed on and returned",
         {{3}, {.nights = 5, .pressure = 9, .patient = "P2"}, {7, 8, true}},
         "A",
         8},
        {"passed on, its clock lost",
         {{.nights = 5, .pressure = 9, .patient = "P2"},
          {.nights = 1, .pressure = 8, .card = true, .date = march(9), .meter = 2880, .change = firstDate}},
         "A",
         8},
    });
}

TEST_F(DownloadFiling, LeavesADeviceWithItsHolderWhenHisReadingsAreUnknown)
{
    using enum FilingResult;
    const QString holder = root + "/P2_KV", away = home.file("away");
    bool hasStopped = false;
    const auto stopOnce = [&] { // after the data file has been written, he is read to see who is the last
        if (dataFiles().size() == 3 && !std::exchange(hasStopped, true))
            answers.stop.request_stop();
    };
    const struct {
        const char *name;
        bool isReachable;
        FilingResult result;
        std::vector<QString> messages;
    } cases[] = {
        {"the user did not wait for them", true, FiledInPart, {}},
        {"his folder cannot be listed", false, Filed, {formatText(Txt::AccessToFileIsDenied, holder)}},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        startAgain();
        const CMyOleDateTime handedOver(2024, 3, 5, 12, 0, 0), later(2024, 3, 9, 12, 0, 0);
        answers.choices = {toP1, toP2, toP1};
        ASSERT_EQ(file(Reading{3}.of(DeviceType::Auto2700)), Filed);
        ASSERT_EQ(file(Reading{.nights = 0, .date = handedOver}.of(DeviceType::Auto2700)), Filed);
        ASSERT_EQ(deviceOf("P2"), "A");
        if (test.isReachable)
            answers.meanwhile = stopOnce;
        else
            ASSERT_TRUE(QDir().rename(holder, away) && QFile::link(holder, holder));
        const auto card = Reading{.nights = 3, .card = true, .date = later}.of(DeviceType::Auto2700);
        EXPECT_EQ(file(card), test.result);
        EXPECT_EQ(notifier->messages(), test.messages);
        ASSERT_TRUE(test.isReachable || (QFile::remove(holder) && QDir().rename(away, holder)));
        EXPECT_EQ(deviceOf("P2"), "A");
        EXPECT_EQ(holderOf("A"), "P2");
    }
}

TEST_F(DownloadFiling, ADamagedFileHoldsNothing)
{
    for (const bool hasRightSum : {false, true}) {
        SCOPED_TRACE(hasRightSum);
        startAgain();
        answers.acceptsHolder = true;
        const auto download = readDevice(usedDevice(3));
        ASSERT_EQ(file(download), FilingResult::Filed);
        const CEncodedFile stored(document.dataFilePath());
        QByteArray bytes = stored.readAll();
        if (hasRightSum) {
            const QByteArray night = download->GetSession(1)->GetData();
            const qsizetype end = bytes.indexOf(night) + night.size();
            ++bytes[end - 1];
            --bytes[end - 2];
        } else {
            bytes.truncate(200);
        }
        stored.writeAll(bytes);
        EXPECT_EQ(file(download), FilingResult::Filed);
    }
}

TEST_F(DownloadFiling, TellsOnceWhatCouldNotBeWrittenAndChangesNothingElse)
{
    using enum FilingResult;
    const QString registry = root + "/puidlist.kv0", kv1 = root + "/P2_KV/P2.kv1",
                  kv3 = root + "/P2_KV/P2.kv3";
    const auto nothing = [] {};
    const struct {
        std::function<void()> damage;
        rlim_t largestFile;
        FilingQuestions::Answer choice;
        FilingResult result;
        Txt message;
        QString path;
    } cases[] = {
        {nothing, 20'000, toP2, Failed, Txt::DiskIsFull, root + "/P2_KV/P2_202404011405.kv2"},
        {nothing, 0, toNewPatient, Failed, Txt::DiskIsFull, root + "/PAT00000001_KV/PAT00000001.kv1"},
        {[&] { makeFile(kv1, "damaged"); }, RLIM_INFINITY, toP2, Failed, Txt::UnableToOpenFile, kv1},
        {[&] { QFile::remove(kv3) && QDir().mkdir(kv3); }, RLIM_INFINITY, toP2, Filed,
         Txt::AccessToFileIsDenied, kv3},
        {[&] { QFile::setPermissions(registry, QFile::ReadOwner); }, RLIM_INFINITY, toP2, Filed,
         Txt::AccessToFileIsDenied, registry},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(&test - cases);
        startAgain();
        test.damage();
        document.LoadPatient("P1");
        document.SetDataFileName("before.kv2");
        answers.choices = {test.choice};
        answers.identifiers = {"(as proposed)"};
        const auto before = otherFiles();
        const auto download = readDevice(usedDevice(30));
        {
            const FullDisk disk(test.largestFile);
            EXPECT_EQ(file(download), test.result);
        }
        EXPECT_EQ(notifier->messages(), std::vector{formatText(test.message, test.path)});
        EXPECT_EQ(holderOf("SIM0000123"), "P1");
        EXPECT_EQ(deviceOf("P1"), test.path == registry ? "" : "SIM0000123") << "never two holders";
        EXPECT_EQ(dataFiles().size(), test.result == Filed ? 1 : 0);
        auto after = otherFiles();
        std::erase_if(after, [](const auto &file) { return file.first.endsWith(".kv2"); });
        EXPECT_EQ(after, before);
    }
}

TEST_F(DownloadFiling, HasFiledNothingWhenThePatientOrItsFileGoesBeforeItsEnd)
{
    const std::function<void()> deleted = [this] {
        if (!dataFiles().empty())
            (void)CSLDataPatient("P1", root).MarkAsDeleted();
    };
    const std::function<void()> renamed = [this] { // and his identifier given to another
        if (answers.shown == "P1" && RenamePatientFolder(root, "P1", "P9"))
            makePatient(root, "P1", "Petit", "Anne", {});
    };
    const std::function<void()> removed = [this] {
        for (const QString &name : dataFiles())
            QFile::remove(root + '/' + name);
    };
    const std::function<void()> awayWithAll = [this] {
        if (!dataFiles().empty())
            QDir().rename(root, home.file("away"));
    };
    const struct {
        std::function<void()> meanwhile;
        QStringList files;
        QString message;
    } cases[] = {
        {deleted, {"####P1_KV/P1_202404011405.kv2"}, formatText(Txt::PatientHasGone, QString("P1"))},
        {renamed, {}, formatText(Txt::PatientHasGone, QString("P1"))},
        {removed, {}, formatText(Txt::UnableToOpenFile, root + "/P1_KV/P1_202404011405.kv2")},
        {awayWithAll, {}, formatText(Txt::PatientRootIsGone, root)},
    };
    for (const auto &[meanwhile, files, message] : cases) {
        startAgain();
        answers.acceptsHolder = true;
        answers.meanwhile = meanwhile;
        EXPECT_EQ(file(readDevice(usedDevice(3))), FilingResult::Failed) << "the device would be erased";
        EXPECT_EQ(dataFiles(), files);
        EXPECT_EQ(notifier->messages(), std::vector{message});
    }
}

TEST_F(DownloadFiling, FilesTheRecordingsOfAMemoryCard)
{
    const QString archive = home.file("tmp/SIM0000123");
    const QString kept = formatText(Txt::CardFilesKept, archive);
    MemoryCard content{usedDevice(30)};
    content.addRecording({2024, 3, 5, 22, 30, 0});
    const auto read = [&](CardReading reading) { return readCard(content, reading); };
    const QString recording = root + "/P1_KV/P1_SDCard Data/SIM0000123/240305/223000.FLW";
    answers.acceptsHolder = true;

    EXPECT_EQ(file(read(CardReading::ComplianceOnly)), FilingResult::Filed);
    EXPECT_FALSE(QFile::exists(recording));
    EXPECT_TRUE(card.RollbackCopiedFiles());

    // A full disk: the recordings may have moved, the card and its archive stay.
    {
        const auto download = read(CardReading::ComplianceAndCurves);
        const FullDisk disk(20'000);
        EXPECT_EQ(file(download), FilingResult::Failed);
    }
    ASSERT_EQ(notifier->messages().size(), 1U);
    EXPECT_TRUE(notifier->messages().front().endsWith('\n' + kept));
    EXPECT_TRUE(QFile::exists(archive + "/MEMORY.RAM"));

    // Now with the curves that the first reading left out.
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::Filed);
    EXPECT_TRUE(QFile::exists(recording));
    const auto stored = CKVOMainDoc::CreateDeviceData(DeviceType::Auto2700);
    ASSERT_TRUE(LoadDataFile(*stored, document.dataFilePath()));
    EXPECT_TRUE(stored->HasOxyData() && stored->GetOxyIndex()->HasData());
    EXPECT_TRUE(card.EraseSourceFiles());
    EXPECT_TRUE(card.RollbackCopiedFiles());
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::AlreadyFiled);
    EXPECT_TRUE(card.RollbackCopiedFiles());

    // The same sessions with one recording more: no data file lists that one yet.
    content.addRecording({2024, 3, 6, 22, 30, 0});
    changePatient(*document.patient(), [](CSLDataPatient &stored) {
        stored.param.SetPeriods({{"240305", "223000", true}});
    });
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::Filed);
    EXPECT_TRUE(document.patient()->param.GetPeriods().empty()) << "the new night opens";
    EXPECT_EQ(dataFiles().size(), 3);
    EXPECT_TRUE(card.RollbackCopiedFiles());
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::AlreadyFiled);
    EXPECT_EQ(document.dataFileName(), dataFiles().last().section('/', 1));
    EXPECT_TRUE(card.RollbackCopiedFiles());

    // Somebody has removed its files, and the card's have the same sizes but another content.
    QDir(root + "/P1_KV/P1_SDCard Data/SIM0000123/240306").removeRecursively();
    content.recordings.back().desaturations = {{20, 20}};
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::Filed);
    EXPECT_TRUE(card.RollbackCopiedFiles());

    // The user does not wait for the second night: it stays on the card alone.
    startAgain();
    answers.acceptsHolder = true;
    bool hasStopped = false;
    answers.whileWorking = [&] {
        if (QFile::exists(recording) && !std::exchange(hasStopped, true))
            answers.stop.request_stop();
    };
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::FiledInPart);
    ASSERT_EQ(notifier->errors().size(), 1U);
    EXPECT_EQ(notifier->errors()[0].GetMsg(), text(Txt::OperationAborted));
    EXPECT_FALSE(QFile::exists(archive));
    EXPECT_FALSE(card.EraseSourceFiles());
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::Filed);
    ASSERT_TRUE(LoadDataFile(*stored, document.dataFilePath()));
    EXPECT_EQ(stored->GetOxyIndex()->GetIndex().size(), 2U);

    // One recording cannot be filed: the other data are.
    startAgain();
    answers.acceptsHolder = true;
    makeFile(root + "/P1_KV/P1_SDCard Data", "a file where the folder belongs");
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::FiledInPart);
    EXPECT_EQ(dataFiles().size(), 1);
    ASSERT_GT(notifier->errors().size(), 1U);
    EXPECT_EQ(notifier->errors().back().GetMsg(), kept);
    EXPECT_FALSE(card.EraseSourceFiles());
    EXPECT_TRUE(QFile::exists(archive + "/240305/223000.FLW"));

    // Read again, the first night gets through and the second does not; then both do.
    const QString secondDay = root + "/P1_KV/P1_SDCard Data/SIM0000123/240306";
    QFile::remove(root + "/P1_KV/P1_SDCard Data");
    QDir().mkpath(QFileInfo(secondDay).path());
    makeFile(secondDay, "a file where the folder belongs");
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::FiledInPart);
    EXPECT_FALSE(card.EraseSourceFiles());
    QFile::remove(secondDay);
    EXPECT_EQ(file(read(CardReading::ComplianceAndCurves)), FilingResult::Filed);
    ASSERT_TRUE(LoadDataFile(*stored, document.dataFilePath()));
    EXPECT_EQ(stored->GetOxyIndex()->GetIndex().size(), 2U);
    card.LoadRamFile({});
}

TEST_F(DownloadFiling, FilesARecordingWhereItsNightGoes)
{
    using enum FilingResult;
    const CMyOleDateTime first(2024, 3, 1, 22, 30, 0), second(2024, 3, 2, 23, 0, 0),
        third(2024, 3, 8, 22, 30, 0);
    const Moment ofFirst{2024, 3, 1, 22, 15, 0}, ofThird{2024, 3, 8, 22, 15, 0};
    const struct {
        const char *name;
        std::vector<Moment> readBefore{}; ///< over the link; then the device was erased
        std::vector<Moment> nights{};     ///< that the device and its card hold
        std::vector<CMyOleDateTime> recordings;
        QString unknown{}; ///< the nights about which he is asked
        QStringList left{};
        bool adds = false;
        int blocks = 6;       ///< by the number of a recording's last one
        bool damaged = false; ///< the first night that was read before
    } cases[] = {
        {"the former patient's",
         {},
         {ofThird},
         {first, second},
         "01/03/2024, 02/03/2024",
         {"DATA0001", "DATA0002"}},
        {"and one of his own in the first night", {}, {ofThird}, {first, third}, "01/03/2024", {"DATA0001"}},
        {"back with him, with those of the other one",
         {ofFirst},
         {ofThird},
         {first, second, third},
         "02/03/2024",
         {"DATA0002"}},
        {"a clock that was lost, then a year ahead",
         {{2001, 1, 1, 0, 0, 0}, {2025, 3, 5, 22, 0, 0}},
         {ofThird},
         {{2001, 1, 1, 0, 10, 0}, {2025, 3, 5, 22, 10, 0}, third}},
        {"erased by somebody else", {}, {ofThird}, {first, third}, "01/03/2024", {}, true},
        {"returned in the morning, tried on at ten",
         {},
         {{2024, 3, 9, 10, 0, 0}},
         {{2024, 3, 9, 6, 0, 0}},
         "08/03/2024",
         {"DATA0001"}},
        {.name = "the former patient's last night, tried on half an hour later",
         .nights = {{2024, 3, 9, 7, 10, 0}},
         .recordings = {{2024, 3, 8, 22, 40, 0}},
         .unknown = "08/03/2024",
         .left = {"DATA0001"},
         .blocks = 8 * 360},
        {"the same, he got up and slept on, and one of his own behind the trial",
         {},
         {{2024, 3, 9, 7, 10, 0}},
         {{2024, 3, 8, 22, 40, 0}, {2024, 3, 9, 6, 12, 0}, {2024, 3, 9, 8, 40, 0}},
         "08/03/2024",
         {"DATA0001", "DATA0002"}},
        {"put on again within the hour", {}, {{2024, 3, 9, 10, 0, 0}}, {{2024, 3, 9, 9, 0, 0}}},
        {.name = "a wrong bit in the number of a block",
         .nights = {{2024, 3, 3, 22, 0, 0}},
         .recordings = {second},
         .unknown = "02/03/2024",
         .left = {"DATA0001"},
         .blocks = 0x2000},
        {.name = "a wrong bit in the length of a night",
         .readBefore = {ofFirst},
         .nights = {ofThird},
         .recordings = {first, second},
         .unknown = "02/03/2024",
         .left = {"DATA0002"},
         .damaged = true},
    };
    const auto deviceWith = [](const std::vector<Moment> &nights) {
        DeviceDescription device;
        for (const Moment &start : nights)
            device.sessions.push_back({start, std::vector<TherapyMinute>(60)});
        return device;
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        startAgain();
        answers.acceptsHolder = true;
        answers.wantsRecordings = test.adds;
        if (!test.readBefore.empty()) {
            DeviceDescription before = deviceWith(test.readBefore);
            if ((before.sessions[0].damaged = test.damaged))
                before.sessions[0].minutes.resize(33 * 60);
            EXPECT_EQ(file(readDevice(before)), Filed);
        }
        MemoryCard content{deviceWith(test.nights)};
        for (const CMyOleDateTime &start : test.recordings) {
            RecorderCard &recording = content.addRecording(start);
            recording.blocks = test.blocks;
            recording.channels = {{"FLW"}};
            for (int block = 5; block < test.blocks - 1; ++block)
                recording.channels[0].missingBlocks.insert(block);
        }
        const QString question = test.unknown.isEmpty() ? QString()
                                                        : formatText(Txt::RecordingsOfUnknownNights,
                                                                     QString("Dupont , Marie"), test.unknown);
        for (const FilingResult result : {Filed, AlreadyFiled}) {
            answers.unknownRecordings.clear();
            EXPECT_EQ(file(readCard(content)), result);
            EXPECT_EQ(answers.unknownRecordings, test.adds && result == AlreadyFiled ? QString() : question);
        }
        const auto stored = CKVOMainDoc::CreateDeviceData(DeviceType::Auto2700);
        ASSERT_TRUE(LoadDataFile(*stored, document.dataFilePath()));
        std::map<CMyOleDateTime, QString> filed;
        if (stored->HasOxyData())
            stored->GetOxyIndex()->GetDates(filed);
        EXPECT_EQ(filed.size(), test.recordings.size() - test.left.size());
        EXPECT_TRUE(card.EraseSourceFiles());
        const QStringList dump{"MEMORY.BKP", "MEMORY.RAM"};
        EXPECT_EQ(QDir(home.file("card/DEVICE")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
                  test.left.isEmpty() ? QStringList() : test.left + dump);
        EXPECT_TRUE(card.RollbackCopiedFiles());
        QDir(home.file("card")).removeRecursively();
    }
}

TEST_F(DownloadFiling, GivesRecordingsToWhoeverGetsTheirNights)
{
    using enum FilingResult;
    MemoryCard content{usedDevice(3)};
    content.addRecording({2024, 3, 3, 22, 30, 0});
    const QString recording = "_SDCard Data/SIM0000123/240303/223000.FLW";
    const QString note = "Note: Device with serial number SIM0000123 will be removed from patient :|";
    answers.choices = {toP2, toP1};
    EXPECT_EQ(file(readDevice(usedDevice(3))), Filed); // with the wrong one
    EXPECT_EQ(answers.notes.back(), note + "Dupont , Marie");
    EXPECT_EQ(file(readCard(content)), Filed);
    EXPECT_EQ(answers.notes.back(), note + "Martin , Anne\nThe nights up to 03/03/2024 are in both records "
                                           "now.");
    EXPECT_EQ(answers.unknownRecordings, "");
    EXPECT_TRUE(QFile::exists(root + "/P1_KV/P1" + recording));

    // His identifier passes to a newcomer while the question is open.
    content.addRecording({2024, 1, 1, 22, 30, 0});
    answers.acceptsHolder = true;
    std::map<QString, QByteArray> newcomer;
    answers.whileAsked = [&] {
        ASSERT_TRUE(RenamePatientFolder(root, "P1", "P9") && makePatient(root, "P1", "Petit", "Anne", {}));
        newcomer = contentOf(root + "/P1_KV");
    };
    answers.wantsRecordings = true;
    const auto download = readCard(content);
    const auto before = contentOf(home.file("card"));
    EXPECT_EQ(file(download), Failed);
    EXPECT_FALSE(newcomer.empty());
    EXPECT_EQ(contentOf(root + "/P1_KV"), newcomer);
    EXPECT_FALSE(card.EraseSourceFiles());
    EXPECT_EQ(contentOf(home.file("card")), before);
    card.LoadRamFile({});
}
