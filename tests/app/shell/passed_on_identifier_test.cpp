#include "app/patients/registry/folder_copy.h"
#include "app/patients/registry/patient_renaming.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/patient/patient_change.h"
#include "gearbase/data/card/card_import.h"
#include "plugin/analysis/report_printing.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/app/shell/station.h"
#include "tests/support/analysis_shell.h"
#include "tests/support/recorded_patient.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/test_home.h"

namespace
{

/// Lets something happen while the first box with errors is read.
struct ReadMessages : RecordingNotifier {
    Deed meanwhile;
    using RecordingNotifier::tell;
    void tell(const std::vector<CError> &errors) override
    {
        RecordingNotifier::tell(errors);
        if (meanwhile)
            std::exchange(meanwhile, {})();
    }
};

/// Files with the holder of the device or with P1; something happens while one of the boxes is open.
class Questions : public Choosing
{
public:
    enum Box { IsItHis, Choice, Note, None };
    Questions(Box box, Deed meanwhile)
        : Choosing(
              box == IsItHis ? QString() : QString("P1"), box == Choice ? meanwhile : [] {}),
          m_box(box), m_meanwhile(std::move(meanwhile))
    {
    }
    bool belongsToHolder(const CPUIDIdentity &holder, bool probably) override
    {
        if (m_box == IsItHis)
            m_meanwhile();
        return Choosing::belongsToHolder(holder, probably);
    }
    void tell(const QString &, const QString &, const QString &) override
    {
        if (m_box == Note)
            m_meanwhile();
    }

private:
    const Box m_box;
    const Deed m_meanwhile;
};

class PassedOnIdentifier : public testing::Test
{
protected:
    ~PassedOnIdentifier() override { RecordingNotifier::restore(); }

    /// P1 has a recording, the device HIS and an equal record in the folder Transfer, but for its notes.
    void startAgain(const CMyOleDateTime &birthDate)
    {
        recorded.emplace(DeviceType::Auto2700, std::vector{RecorderCard{.blocks = 30}});
        root = recorded->filed.folder.path();
        transfer = home.file("Transfer");
        QDir(transfer).removeRecursively();
        QDir().mkpath(transfer);
        for (const QString &each : {root, transfer}) {
            CSLDataPatient patient("P1", each);
            patient.Load(true);
            patient.info.lastName = "Dupont";
            patient.info.firstName = "Marie";
            patient.info.birthDate = birthDate;
            patient.SetFreeNotes(each);
            patient.SetCurrentDevice(DeviceType::Auto2700, "HIS", true);
        }
        makePatient(root, "P2", "Martin");
        recorded->restart();
        station.emplace(root);
        station->select("P1");
        filed.reset();
        told = std::make_shared<ReadMessages>();
        Notifier::install(told);
    }

    void giveToNewcomer(const QString &lastName, const QString &firstName, const CMyOleDateTime &birthDate)
    {
        ASSERT_TRUE(RenamePatientFolder(root, "P1", "P9"));
        ASSERT_TRUE(makePatient(root, "P1", lastName, firstName, birthDate));
        CPUIDFinder(root).LoadAndMatchFolders();
    }
    void correct()
    {
        CSLDataPatient patient("P1", root);
        ASSERT_TRUE(changePatient(patient, [](auto &stored) { stored.info.lastName = "Dupond"; }));
        CPUIDFinder(root).LoadAndMatchFolders();
    }

    void file(Questions::Box box, const Deed &meanwhile)
    {
        Questions questions(box, meanwhile);
        filed = station->file(readDevice(usedDevice(2, "HIS")), questions);
    }
    void fileCard()
    {
        MemoryCard content{usedDevice(2, "HIS")};
        content.addRecording({2024, 3, 1, 22, 30, 0});
        SDFileMgr &card = SDFileMgr::GetSDFileMgr();
        auto data = CKVOMainDoc::CreateDeviceData(DeviceType::Auto2700);
        ASSERT_TRUE(card.LoadRamFile(content.write(home.file("card"))) && card.LoadData(*data, {}) &&
                    data->SortSessionFromDLD() > 0 &&
                    card.ArchiveFiles({}, CardReading::ComplianceAndCurves));
        Questions questions(Questions::None, {});
        filed = station->file(data, questions);
        card.RollbackCopiedFiles();
    }
    FolderCopy copyToRoot()
    {
        FolderCopy copy(transfer, root);
        EXPECT_TRUE(copy.findPatients(CPUIDFinder::ListPatientsOfFolder(transfer).value()));
        copy.chooseTargets({});
        copy.CopyPatients();
        EXPECT_EQ(copy.differing().size(), 1U);
        return copy;
    }

    /// What a newcomer has, and what has been copied of anybody.
    std::map<QString, QByteArray> files() const
    {
        auto files = contentOf(root + "/P1_KV");
        for (const auto &[name, content] : contentOf(transfer))
            if (!name.startsWith("puidlist"))
                files["Transfer/" + name] = content;
        return files;
    }
    QStringList changedSince(const std::map<QString, QByteArray> &before) const
    {
        const auto now = files();
        QStringList names;
        for (const auto &[name, content] : now)
            if (!before.contains(name) || before.at(name) != content)
                names += name;
        for (const auto &[name, content] : before)
            if (!now.contains(name))
                names += name + " is missing";
        return names;
    }
    QStringList allTold() const
    {
        QStringList texts;
        for (const QString &message : told->messages())
            texts += message;
        for (const CError &error : told->errors())
            texts += error.GetMsg();
        return texts;
    }

    const TestHome home;
    QString root, transfer;
    std::optional<RecordedPatient> recorded;
    std::optional<Station> station;
    std::optional<FilingResult> filed;
    std::shared_ptr<ReadMessages> told;
};

} // namespace

TEST_F(PassedOnIdentifier, LeadsNothingOfOnePersonToAnother)
{
    const CMyOleDateTime born = someBirthDate, later(1990, 1, 1, 0, 0, 0), none = CMyOleDateTime::null();
    const struct {
        const char *name;
        CMyOleDateTime birthDate; ///< of the former one
        Deed pass;
    } cases[] = {
        {"a stranger", born, [&] { giveToNewcomer("Petit", "Anne", later); }},
        {"a relative", born, [&] { giveToNewcomer("Dupont", "Anne", later); }},
        {"a relative born the same day", born, [&] { giveToNewcomer("Dupont", "Anne", born); }},
        {"a daughter of her name", born, [&] { giveToNewcomer("Dupont", "Marie", later); }},
        {"a daughter, the mother made by a download", none,
         [&] { giveToNewcomer("Dupont", "Marie", later); }},
        {"nobody, it was a correction", born, {}},
    };
    using Act = std::function<void(const Deed &meanwhile)>;
    const auto fileBehind = [&](Questions::Box box) {
        return [this, box](const Deed &meanwhile) { file(box, meanwhile); };
    };
    const Act note = [&](const Deed &meanwhile) { // that the current patient changes
        station->select("P2");
        file(Questions::Note, meanwhile);
    };
    const Act damagedFile = [&](const Deed &meanwhile) {
        makeFile(root + "/P1_KV/P1_202301011200.kv2", "damaged");
        told->meanwhile = meanwhile;
        fileCard();
    };
    const Act noFolder = [&](const Deed &meanwhile) {
        QDir(root + "/P1_KV/P1_SDCard Data").removeRecursively();
        makeFile(root + "/P1_KV/P1_SDCard Data", "a file where the folder belongs");
        told->meanwhile = meanwhile;
        fileCard();
    };
    const auto analyse = [&](const std::function<void(RecordingAnalysis &)> &act) {
        return [&, act](const Deed &meanwhile) {
            ASSERT_FALSE(recorded->analysis->load());
            meanwhile();
            act(*recorded->analysis);
        };
    };
    const Act report = [&](const Deed &meanwhile) {
        AnalysisShell shell;
        shell.view.showData(std::dynamic_pointer_cast<CKestoAutoData>(readDevice(usedDevice(2))),
                            recorded->patient);
        meanwhile();
        for (const QString &failure :
             shell.view.printer().MakePDF({{PRINT_ITEM_TYPE::Notes, {}, {}}}).failures)
            told->tell(failure);
    };
    const Act takeOver = [&](const Deed &meanwhile) {
        FolderCopy copy = copyToRoot();
        meanwhile();
        copy.takeOverEntries();
        told->tell(copy.errors());
    };
    const Act exportHim = [&](const Deed &meanwhile) {
        QDir(transfer + "/P1_KV").removeRecursively();
        appProfile().setText("CopyUtility", "RightPath", transfer);
        station->show(Page::ExportFiles);
        meanwhile();
        station->exportFirstPatient();
    };
    const struct {
        const char *open;
        Act act;
        bool isFromList = false; ///< a correction goes through at the second attempt
    } acts[] = {
        {"notes", [&](const Deed &deed) { station->note("hers", deed); }},
        {"edit page", [&](const Deed &deed) { station->edit("P1", "home.phone", "555", deed); }},
        {"edit page, opened later",
         [&](const Deed &deed) { deed(), station->editSelected("home.phone", "555"); }},
        {"new identifier", [&](const Deed &deed) { station->edit("P1", "puid", "P7", deed); }},
        {"deletion", [&](const Deed &deed) { station->remove(deed); }},
        {"filing, is it his", fileBehind(Questions::IsItHis)},
        {"filing, choice", fileBehind(Questions::Choice), true},
        {"filing, note", note},
        {"filing, damaged file", damagedFile},
        {"filing, no folder", noFolder},
        {"scored event",
         analyse([](auto &a) { a.addEvent(EventClass::Apnoea, EventSubClass::Central, 0, 50, 15); })},
        {"automatic analysis",
         analyse([](auto &a) { a.runAutomaticAnalysis({}, [](const auto &) { return true; }); })},
        {"zone", analyse([](auto &a) { a.addZone(50, 60); })},
        {"report", report},
        {"take over", takeOver},
        {"export", exportHim, true},
    };
    for (const auto &act : acts)
        for (const auto &test : cases) {
            SCOPED_TRACE(testing::Message() << act.open << ", " << test.name);
            startAgain(test.birthDate);
            std::map<QString, QByteArray> before;
            act.act([&] {
                test.pass ? test.pass() : correct();
                before = files();
            });
            const QString gone = formatText(Txt::PatientHasGone, QString("P1"));
            if (test.pass) {
                EXPECT_EQ(changedSince(before).join(' ').toStdString(), "");
                EXPECT_EQ(allTold().filter(gone).size(), 1) << allTold().join('\n').toStdString();
                EXPECT_EQ(filed.value_or(FilingResult::Failed), FilingResult::Failed) << "it would be erased";
                continue;
            }
            if (act.isFromList) {
                EXPECT_EQ(changedSince(before).join(' ').toStdString(), "");
                act.act([] {});
            }
            EXPECT_FALSE(changedSince(before).isEmpty());
            EXPECT_EQ(allTold().filter(gone).size(), act.isFromList ? 1 : 0);
        }
}
