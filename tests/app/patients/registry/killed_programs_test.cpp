#include "app/patients/registry/folder_copy.h"
#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_renaming.h"
#include "app/patients/registry/patient_saving.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/test_home.h"

#include <QCoreApplication>
#include <QProcess>
#include <QRegularExpression>
#include <QThread>

#include <gtest/gtest.h>

#include <random>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

// Two programs make, copy, rename and delete patients in shared folders, and are killed again and again. A
// longer run:
//
//   KVO_KILLS=200 KVO_KILLS_SEED=7 build/bin/test_app_patients --gtest_filter='*Killed*'

namespace
{

constexpr char workerHome[] = "KVO_KILLED_PROGRAM", seedName[] = "KVO_KILLS_SEED";
const QStringList numbers{"1", "2", "3", "PAT00000002"}; ///< that people give
const QStringList roots{"clinic", "branch"}, sources{"clinic", "branch", "archive"};

template <typename List>
const auto &anyOf(const List &list, std::mt19937 &dice)
{
    return list[std::uniform_int_distribution<int>(0, static_cast<int>(list.size()) - 1)(dice)];
}

/// Every file of a patient holds his last name.
void fileSomething(const CSLDataPatient &patient, const QString &name)
{
    if (const PatientLock lock(patient); lock)
        makeFile(patient.folder() + '/' + patient.GetPUID() + name, patient.info.lastName.toUtf8());
}

/// One program, until it is killed.
class Worker
{
public:
    Worker(const QString &home, unsigned seed) : m_home(home), m_dice(seed) {}

    [[noreturn]] void work()
    {
        const std::array acts{&Worker::enter, &Worker::copy, &Worker::rename, &Worker::remove,
                              &Worker::replace};
        while (true) {
            m_root = m_home + '/' + anyOf(roots, m_dice);
            (this->*anyOf(acts, m_dice))();
        }
    }

private:
    std::optional<CSLDataPatient> anyPatient()
    {
        CPUIDFinder registry(m_root);
        if (registry.LoadAndMatchFolders() != 0 || registry.identities().empty())
            return std::nullopt;
        CSLDataPatient patient(anyOf(registry.identities(), m_dice).puid, m_root);
        return patient.Load(true) == 0 ? std::optional(patient) : std::nullopt;
    }

    void make(const QString &puid)
    {
        CSLDataPatient patient(puid, m_root);
        patient.info.lastName = QString("N%1").arg(m_dice());
        if (!tryAddPatient(patient))
            fileSomething(patient, "_202401010000.kv2");
    }
    void enter() { make(anyOf(numbers, m_dice)); }
    void copy()
    {
        const QString source = m_home + '/' + anyOf(sources, m_dice);
        const auto patients = CPUIDFinder::ListPatientsOfFolder(source);
        FolderCopy copy(source, m_root);
        if (!patients || patients->empty() || !copy.findPatients({anyOf(*patients, m_dice)}))
            return;
        copy.chooseTargets([](const auto &, const auto &) { return SamePatient::No; });
        copy.CopyPatients();
    }
    void rename()
    {
        const QString puid = anyOf(numbers, m_dice);
        if (std::optional<CSLDataPatient> patient = anyPatient())
            saveChangedPatient(*patient, [&](CSLDataPatient &stored) { stored.SetPUID(puid); });
    }
    void remove()
    {
        if (const std::optional<CSLDataPatient> patient = anyPatient())
            (void)deletePatientFolder(*patient);
    }
    void replace()
    {
        const std::optional<CSLDataPatient> patient = anyPatient();
        if (patient && !deletePatientFolder(*patient))
            make(patient->GetPUID());
    }

    const QString m_home;
    QString m_root;
    std::mt19937 m_dice;
};

std::unique_ptr<QProcess> startProgram(const QString &home, unsigned seed,
                                       const QString &test = "KilledPrograms.*")
{
    auto program = std::make_unique<QProcess>();
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(workerHome, home);
    environment.insert(seedName, QString::number(seed));
    environment.insert("TMPDIR", home); // what it leaves goes with the test
    program->setProcessEnvironment(environment);
    program->start(QCoreApplication::applicationFilePath(), {"--gtest_filter=" + test});
    program->waitForReadyRead(); // its first line
    return program;
}

void kill(QProcess &program)
{
    EXPECT_FALSE(program.waitForFinished(0)) << "it has ended by itself";
    program.kill();
    program.waitForFinished();
}

/// Nobody has a number that nobody gave, no folder holds files of two, and no number is blocked.
void checkPatients(const QString &root)
{
    CPUIDFinder registry(root);
    ASSERT_EQ(registry.LoadAndMatchFolders(), 0);
    const QRegularExpression given(R"(^(####)?(\d|PAT\d{8})(-\d+)?_KV$)");
    const auto folders = entriesOf(root);
    for (const FolderEntry &folder : *folders) {
        if (!folder.isFolder)
            continue;
        const bool isDeleted = folder.name.startsWith("####");
        const QRegularExpressionMatch match = given.match(folder.name);
        EXPECT_TRUE(match.hasMatch() && (isDeleted || match.captured(3).isEmpty()))
            << folder.name.toStdString();
        if (isDeleted && !patientIn(root, folder.name)) {
            EXPECT_TRUE(finishDeletion(root, folder.name)) << folder.name.toStdString();
        }
        CSLDataPatient patient(folder.name.chopped(3), root);
        const bool isRead = patient.Load(true) == 0;
        EXPECT_TRUE(isRead || (!isDeleted && isCutOffBeginning(root + '/' + folder.name)))
            << folder.name.toStdString();
        for (const auto &[name, content] : contentOf(root + '/' + folder.name))
            if (name.endsWith(".kv2")) {
                EXPECT_EQ(content, patient.info.lastName.toUtf8())
                    << (folder.name + '/' + name).toStdString();
            }
    }
    for (const QString &number : numbers) {
        CSLDataPatient patient(number, root);
        const std::optional<Refusal> refusal = tryAddPatient(patient);
        EXPECT_EQ(refusal.has_value(), registry.FindByPUID(number).has_value()) << number.toStdString();
    }
}

} // namespace

TEST(KilledPrograms, LeaveEveryNumberToOnePatientOrFree)
{
    const unsigned seed = qEnvironmentVariable(seedName).toUInt();
    ChangeLock::setPatience({std::chrono::seconds(20), std::chrono::seconds(5)});
    if (const QString home = qEnvironmentVariable(workerHome); !home.isEmpty())
        Worker(home, seed).work();

    const TestHome home;
    for (const QString &folder : sources)
        ASSERT_TRUE(QDir().mkdir(home.file(folder)));
    for (const QString &puid : numbers) {
        ASSERT_TRUE(makePatient(home.file("archive"), puid, "C" + puid));
        const CSLDataPatient patient(puid, home.file("archive"));
        for (int night = 10; night < 60; ++night)
            makeFile(patient.folder() + QString("/%1_202401%2.kv2").arg(puid).arg(night),
                     "C" + puid.toUtf8());
    }

    constexpr int fewKills = 6;
    const int kills = std::max(qEnvironmentVariableIntValue("KVO_KILLS"), fewKills);
    std::mt19937 dice(seed);
    std::array<std::unique_ptr<QProcess>, 2> programs{startProgram(home.path(), dice()),
                                                      startProgram(home.path(), dice())};
    for (int i = 0; i < kills; ++i) {
        QThread::msleep(dice() % 200);
        std::unique_ptr<QProcess> &program = programs[dice() % programs.size()];
        kill(*program);
        program = startProgram(home.path(), dice());
    }
    for (const auto &program : programs)
        kill(*program);

    for (const QString &root : roots)
        checkPatients(home.file(root));
    ChangeLock::setPatience({});
}

TEST(PausedPrograms, LeaveANumberToWhomeverGotItMeanwhile)
{
    const auto enter = [](const QString &root, const QString &name) {
        CSLDataPatient patient("1", root);
        patient.info.lastName = name;
        return !tryAddPatient(patient);
    };
    const auto copy = [](const QString &source, const QString &root) {
        FolderCopy copy(source, root);
        copy.findPatients(CPUIDFinder::ListPatientsOfFolder(source).value());
        copy.chooseTargets({});
        copy.CopyPatients();
        return copy.isComplete();
    };
    if (const QString home = qEnvironmentVariable(workerHome); !home.isEmpty()) {
        const QString source = home + "/archive", root = home + "/clinic";
        ::_exit(QFileInfo::exists(source) ? copy(source, root) : enter(root, "Slow"));
    }

    for (const bool isCopied : {false, true})
        for (bool isTooLate = true; isTooLate;) {
            SCOPED_TRACE(isCopied ? "copied" : "entered");
            const TestHome home;
            const QString root = home.file("clinic"), folder = root + "/1_KV";
            ASSERT_TRUE(QDir().mkdir(root));
            if (isCopied) {
                makeFile(home.file("archive/1_KV/1_202401010000.kv2"));
                ASSERT_TRUE(makePatient(home.file("archive"), "1", "Slow"));
            }
            const auto program = startProgram(home.path(), 0, "PausedPrograms.*");
            const auto id = static_cast<pid_t>(program->processId());
            ASSERT_GT(id, 0);
            while (!QFileInfo::exists(folder))
                QThread::yieldCurrentThread();
            ::kill(id, SIGSTOP);
            siginfo_t stopped;
            ::waitid(P_PID, static_cast<id_t>(id), &stopped, WSTOPPED); // it may run on for a moment
            isTooLate = !QDir(folder).isEmpty();
            if (isTooLate) {
                program->kill();
                program->waitForFinished();
                continue;
            }
            for (const char *lock : {"/puidlist.kv0.lock", "/1_KV.lock"}) // as if they had been abandoned
                QFile::remove(root + lock);
            EXPECT_TRUE(enter(root, "Fast"));
            const auto before = contentOf(folder);
            ::kill(id, SIGCONT);
            program->waitForFinished();
            EXPECT_EQ(program->exitCode(), 0) << "he has got the number, too";
            EXPECT_EQ(contentOf(folder), before);
        }
}
