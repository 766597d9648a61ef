#include "app/patients/registry/folder_copy.h"
#include "app/patients/registry/patient_saving.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/damage.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <sstream>

// A clinic, its two laptops and a backup disk hold the same people, who are entered, read, corrected,
// married, renumbered and copied in any order. Whoever answers the questions knows everybody. KVO_FUZZ_ROUNDS
// sets the number of lives.

namespace
{

struct Person {
    int number = 0; ///< from 1
    QString lastName, firstName;
    CMyOleDateTime birthDate;
    QString clinicNumber; ///< that is typed as his identifier; empty when the program issues one
    QString device;
};

/// A patient's folder. Whose it really is tells a file in it, which every copy takes along.
struct Record {
    QString puid;
    std::set<int> people;
    std::set<QByteArray> downloads;
};

std::vector<Record> recordsIn(const QString &place)
{
    std::vector<Record> records;
    for (const QFileInfo &folder : QDir(place).entryInfoList({"*_KV"}, QDir::Dirs)) {
        Record record{folder.fileName().chopped(3), {}, {}};
        for (const QFileInfo &file : QDir(folder.filePath()).entryInfoList(QDir::Files)) {
            if (file.suffix() == "person")
                record.people.insert(file.baseName().toInt());
            else if (file.suffix() == "kv2")
                record.downloads.insert(readWholeFile(file.filePath()));
        }
        records.push_back(record);
    }
    return records;
}

class CopiedPatients
{
public:
    explicit CopiedPatients(unsigned seed) : m_random(seed)
    {
        for (const QString &place : {m_clinic, m_laptops[0], m_laptops[1], m_disk})
            QDir().mkdir(place);
    }
    ~CopiedPatients() { RecordingNotifier::restore(); }

    /// Something happens at one of the computers.
    void goOn()
    {
        m_date += CMyOleDateTimeSpan(1, 0, 0, 0);
        const QString laptop = m_laptops[below(2)], place = below(3) == 0 ? m_clinic : laptop;
        const auto chance = below(100);
        if (recordsIn(place).empty() || chance < 15)
            readDevice(place, newPerson());
        else if (chance < 55)
            readDevice(place, below(20) == 0 ? anyOf(m_people) : personOf(anyRecord(place)));
        else if (chance < 70)
            correct(place);
        else if (chance < 75)
            renumber(place);
        else if (chance < 76)
            std::swap(anyOf(m_people).device, anyOf(m_people).device);
        else if (chance < 80)
            putNameRight(laptop, m_clinic);
        else if (chance < 88)
            copy(laptop, m_clinic, below(2) == 0);
        else if (chance < 92)
            copy(m_clinic, laptop, true);
        else
            copy(m_clinic, m_disk, below(2) == 0);
    }

    /// Everything comes to the clinic, and from there to the disk.
    void save()
    {
        for (const QString &laptop : m_laptops)
            checkSaved(laptop, m_clinic, copy(laptop, m_clinic, true));
        checkSaved(m_clinic, m_disk, copy(m_clinic, m_disk, true));
    }

    std::string story() const { return m_story.str(); }

private:
    std::uint32_t below(std::size_t end) { return static_cast<std::uint32_t>(m_random() % end); }
    template <typename T>
    T &anyOf(std::vector<T> &list)
    {
        return list[below(list.size())];
    }
    template <typename T>
    T anyOf(const std::vector<T> &list)
    {
        return list[below(list.size())];
    }
    Record anyRecord(const QString &place) { return anyOf(recordsIn(place)); }
    Person &personOf(const Record &record)
    {
        return m_people[static_cast<std::size_t>(*record.people.begin() - 1)];
    }

    /// Every eighth is a relative of somebody, and half of them take over his device.
    Person &newPerson()
    {
        static const std::vector<QString> lastNames{"Durand", "Petit", "Moreau", "Roux", "Martin", "Leroy"},
            firstNames{"Marie", "Jean", "Anne", "Paul", "Claire", "Louis", "Emma", "Hugo"};
        Person person{static_cast<int>(m_people.size()) + 1, anyOf(lastNames), anyOf(firstNames), {}, {}, {}};
        person.birthDate = CMyOleDateTime(10'000.0 + below(25'000));
        person.device = 'S' + QString::number(person.number);
        if (below(3) == 0)
            person.clinicNumber = QString::number(4700 + person.number);
        if (!m_people.empty() && below(8) == 0) {
            const Person &relative = anyOf(m_people);
            person.lastName = relative.lastName;
            person.device = below(2) == 0 ? relative.device : person.device;
        }
        m_people.push_back(person);
        return m_people.back();
    }

    /// Some have no name at first, most no birth date, and some are taken for somebody else.
    QString enter(const QString &place, const Person &person)
    {
        CPUIDFinder registry(place);
        registry.LoadAndMatchFolders();
        const bool hasNumber = !person.clinicNumber.isEmpty() && !registry.isTaken(person.clinicNumber);
        CSLDataPatient patient(hasNumber ? person.clinicNumber : registry.GetNewPUID().value(), place);
        const auto given = below(4);
        const Person &entered = given < 3 && below(15) == 0 ? anyOf(m_people) : person;
        patient.info.lastName = given == 0 ? patient.GetPUID() : entered.lastName;
        patient.info.firstName = given == 0 ? QString() : entered.firstName;
        if (given == 3)
            patient.info.birthDate = entered.birthDate;
        EXPECT_FALSE(tryAddPatient(patient));
        makeFile(patient.folder() + QString("/%1.person").arg(person.number));
        tell(place, patient);
        return patient.GetPUID();
    }

    /// Answers into whose record: seldom somebody else's is chosen. Whoever had the device loses it, as in a
    /// filing.
    QString readDevice(const QString &place, const Person &person)
    {
        std::vector<Record> records = recordsIn(place);
        const auto his = std::ranges::find_if(
            records, [&](const Record &record) { return record.people.contains(person.number); });
        QString puid = his == records.end() ? enter(place, person) : his->puid;
        if (his != records.end() && below(40) == 0)
            puid = anyOf(records).puid;
        makeFile(place + '/' + puid + "_KV/" + puid + m_date.Format("_%Y%m%d%H%M.kv2"),
                 "reading " + QByteArray::number(++m_readings));
        m_story << "reading " << m_readings << " for " << puid.toStdString() << "; ";
        for (const Record &record : recordsIn(place)) {
            CSLDataPatient patient(record.puid, place);
            const bool getsIt = record.puid == puid;
            if (patient.Load() != 0 || (!getsIt && patient.device().serialNumber != person.device))
                continue;
            EXPECT_TRUE(changePatient(patient, [&](CSLDataPatient &stored) {
                stored.setDevice({getsIt ? DeviceType::Auto2700 : DeviceType::None,
                                  getsIt ? person.device : QString(), m_date});
            }));
        }
        return puid;
    }

    void change(const QString &place, const QString &puid, const PatientChange &edit)
    {
        CSLDataPatient patient(puid, place);
        EXPECT_EQ(patient.Load(), 0);
        EXPECT_TRUE(saveChangedPatient(patient, edit).isSaved);
        m_story << puid.toStdString() << " becomes ";
        tell(place, patient);
    }

    void name(const QString &place, const QString &puid, const Person &person, bool withBirthDate)
    {
        change(place, puid, [&](CSLDataPatient &stored) {
            stored.info.lastName = person.lastName;
            stored.info.firstName = person.firstName;
            if (withBirthDate)
                stored.info.birthDate = person.birthDate;
        });
    }

    /// Some have married meanwhile.
    void correct(const QString &place)
    {
        const Record record = anyRecord(place);
        Person &person = personOf(record);
        if (below(4) == 0)
            person.lastName = anyOf(m_people).lastName;
        name(place, record.puid, person, below(2) == 0);
    }

    /// Another one's device was read into the record of somebody who was expected, and that is copied before
    /// anybody notices.
    void putNameRight(const QString &from, const QString &to)
    {
        const Person present = newPerson();
        Person expected = newPerson();
        expected.device =
            'S' + QString::number(expected.number); // else nothing tells whose the first copy is
        const QString puid = readDevice(from, present);
        name(from, puid, expected, true);
        copy(from, to, true);
        name(from, puid, present, true);
        name(from, readDevice(from, expected), expected, true);
        copy(from, to, true, true);
    }

    void renumber(const QString &place)
    {
        const Record record = anyRecord(place);
        CPUIDFinder registry(place);
        registry.LoadAndMatchFolders();
        QString puid = personOf(record).clinicNumber;
        if (puid.isEmpty() || registry.isTaken(puid))
            puid = registry.GetNewPUID().value();
        change(place, record.puid, [&](CSLDataPatient &stored) { stored.SetPUID(puid); });
    }

    /// Answers who has been left out. One by one or all.
    std::set<QString> copy(const QString &from, const QString &to, bool all, bool takesOver = false)
    {
        const auto peopleOf = [](const QString &place, const QString &puid) {
            const std::vector<Record> records = recordsIn(place);
            return std::ranges::find(records, puid, &Record::puid)->people;
        };
        const auto ask = [&](const CPUIDIdentity &source, const CPUIDIdentity &known) {
            const bool isSame = peopleOf(from, source.puid) == peopleOf(to, known.puid);
            m_story << source.puid.toStdString() << (isSame ? " is " : " is not ") << known.puid.toStdString()
                    << "; ";
            return isSame ? SamePatient::Yes : SamePatient::No;
        };
        std::vector<CPUIDIdentity> chosen = CPUIDFinder::ListPatientsOfFolder(from).value();
        std::ranges::reverse(chosen); // as the page does
        if (!all && !chosen.empty())
            chosen = {anyOf(chosen)};
        m_story << "\n" << (all ? "all" : "one") << " from " << nameOf(from) << " to " << nameOf(to) << ": ";
        FolderCopy copy(from, to);
        if (copy.findPatients(chosen)) {
            copy.chooseTargets(ask);
            copy.CopyPatients();
        }
        if (takesOver || below(3) == 0)
            copy.takeOverEntries();
        m_story << '\n';
        for (const Record &record : recordsIn(to))
            EXPECT_EQ(record.people.size(), 1u) << record.puid.toStdString() << " is now two people";
        std::set<QString> leftOut;
        for (const CError &error : copy.errors())
            if (error == Txt::PatientsNotCopied)
                for (const QString &line : error.GetMsg().split('\n').sliced(1))
                    leftOut.insert(line.section('(', -1).chopped(1));
        return leftOut;
    }

    void checkSaved(const QString &from, const QString &to, const std::set<QString> &leftOut)
    {
        const std::vector<Record> saved = recordsIn(to);
        for (const Record &record : recordsIn(from)) {
            std::set<QByteArray> found;
            for (const Record &copy : saved)
                if (copy.people == record.people)
                    found.insert(copy.downloads.begin(), copy.downloads.end());
            EXPECT_TRUE(leftOut.contains(record.puid) || std::ranges::includes(found, record.downloads))
                << record.puid.toStdString() << " lacks a night in " << nameOf(to);
        }
    }

    static std::string nameOf(const QString &place) { return QFileInfo(place).fileName().toStdString(); }
    void tell(const QString &place, const CSLDataPatient &patient)
    {
        m_story << patient.GetPUID().toStdString() << " (" << patient.info.lastName.toStdString() << ' '
                << patient.info.firstName.toStdString()
                << patient.info.birthDate.Format(" %Y) in ").toStdString() << nameOf(place) << "; ";
    }

    const TestHome m_home;
    const std::shared_ptr<RecordingNotifier> m_told = RecordingNotifier::install();
    const QString m_clinic = m_home.file("clinic"), m_disk = m_home.file("disk"),
                  m_laptops[2] = {m_home.file("laptop 1"), m_home.file("laptop 2")};
    Random m_random;
    CMyOleDateTime m_date{2024, 1, 2, 9, 0, 0};
    std::vector<Person> m_people;
    int m_readings = 0;
    std::ostringstream m_story;
};

} // namespace

TEST(CopiedPatients, AreJoinedWithNobodyElseAndLoseNoNight)
{
    live(3, 40, &CopiedPatients::save);
}
