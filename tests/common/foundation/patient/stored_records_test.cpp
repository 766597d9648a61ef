#include "common/foundation/files/app_folders.h"
#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_record.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{

QByteArray hex(const char *digits)
{
    return QByteArray::fromHex(digits);
}

template <typename Record>
QByteArray written(Record record)
{
    Archive archive = Archive::writing(AppFolders::inHome("record.kv1"));
    record.Serialize(archive);
    return archive.bytes();
}

struct StoredForm {
    std::string name;
    QByteArray bytes, expected;
    std::function<QByteArray(QByteArray)> readAndWrite;
};

template <typename Record>
StoredForm form(std::string name, const Record &record, const QByteArray &expected)
{
    return {std::move(name), written(record), expected, [record](const QByteArray &bytes) {
                Archive archive = Archive::reading(bytes, AppFolders::inHome("record.kv1"));
                Record read = record;
                read.Serialize(archive);
                EXPECT_EQ(archive.bytesLeft(), 0);
                return written(read);
            }};
}

StoredForm physician()
{
    CSLDataPhysician p("A");
    p.Initials = "B";
    p.Name = "C";
    p.Title = 1;
    p.Speciality = Speciality::SleepSpecialist;
    QByteArray expected = hex("0a000000 fffeff014100 fffeff014200 fffeff014300 01000000 03000000");
    char letter = 'D';
    for (QString *text : {&p.Hospital, &p.Address, &p.More, &p.ZipCode, &p.City, &p.State, &p.Country,
                          &p.Phone1, &p.Phone2, &p.Email, &p.Fax}) {
        *text = QChar(letter);
        expected += hex("fffeff01") + letter++ + '\0';
    }
    return form("physician", p, expected);
}

StoredForm insurance()
{
    CSLDataInsuranceInfo i{"A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K"};
    QByteArray expected = hex("0a000000");
    for (char letter = 'A'; letter <= 'K'; ++letter)
        expected += hex("fffeff01") + letter + '\0';
    return form("insurance", i, expected);
}

StoredForm download()
{
    CSLDataObservance d;
    d.downloadDate = CMyOleDateTime(1);
    d.lastSession = CMyOleDateTime(2);
    d.deviceType = DeviceType::Auto2730;
    d.apparentSettingsCount = 5;
    d.sessionCount = 6;
    d.totalUsage = CMyOleDateTimeSpan(0.5);
    d.dataOrigin = COMPLIANCE_ORIGIN::SdCard;
    d.label = "a";
    d.hasOximetry = true;
    return form("download", d,
                hex("0a000000 00000000 000000000000f03f 01000000 0000000000000000 00000000 0000000000000040"
                    "aa0a0000 05000000 06000000 00000000 000000000000e03f 03000000 fffeff016100 01"));
}

StoredForm identity()
{
    CSLDataPatientInfo i;
    i.lastName = "L";
    i.firstName = "F";
    i.middleName = "M";
    i.maidenName = "N";
    i.birthDate = CMyOleDateTime(1);
    i.sex = Sex::Female;
    i.maritalStatus = 4;
    QByteArray expected = hex("0a000000 fffeff014c00 fffeff014600 fffeff014d00 fffeff014e00"
                              "00000000 000000000000f03f 02000000 04000000");
    char letter = 'a';
    for (QString *text : {&i.bestHourToCall,  &i.bestHourToVisit, &i.socialSecurityNumber,
                          &i.insuranceNumber, &i.groupNumber,     &i.policyHolderName,
                          &i.relationship,    &i.home.line1,      &i.home.line2,
                          &i.home.postcode,   &i.home.town,       &i.home.state,
                          &i.home.country,    &i.home.phone,      &i.home.cellPhone,
                          &i.other.line1,     &i.other.line2,     &i.other.postcode,
                          &i.other.town,      &i.other.state,     &i.other.country,
                          &i.other.phone,     &i.other.cellPhone, &i.email}) {
        *text = QChar(letter);
        expected += hex("fffeff01") + letter++ + '\0';
    }
    i.height = 175;
    i.weight = 70;
    i.techNotes = "T";
    i.freeNotes = "U";
    i.oxyNotes = "V";
    return form("identity", i,
                expected + hex("af000000 46000000 02000000 0000000000000000"
                               "fffeff015400 fffeff015500 fffeff015600"));
}

constexpr char standardOximetry[] = "0a000000 01000000 03000000 00000000 78000000 02000000 00000000 1e000000"
                                    "02000000 00000000 32000000";

StoredForm thresholds(bool allEvents, bool hypopnoeas, const char *expected)
{
    AnalyzeParameters a;
    a.setDispAllEvents(allEvents);
    a.setExcludeEvtInRamp(0);
    a.setDispWO_ApneaCNT(1);
    a.setDispWO_HypnoneaCNT(hypopnoeas);
    a.setObsHours(7);
    a.setPercentOfTimeAtPr(80);
    return form("thresholds", a, hex(expected) + hex(standardOximetry));
}

StoredForm oximetryThresholds()
{
    return form(
        "oximetry thresholds", OxyAnalyzeParameters{1, 2, 3, 4, 5, 6, 7, 8, 9, 10},
        hex("0a000000 01000000 02000000 03000000 04000000 05000000 06000000 07000000 08000000 09000000"
            "0a000000"));
}

constexpr char channelStart[] = "0a000000 fffeff0253005000 01000000 00000000 000000000000e03f 02000000"
                                "03000000 04000000 01";

COxChanProperties channelWith(std::vector<std::uint32_t> blocksInError)
{
    return {"SP", 1, CMyOleDateTimeSpan(0.5), 2, 3, 4, true, std::move(blocksInError)};
}

StoredForm channel(std::size_t blocks, const char *storedCount)
{
    return form(
        "channel with errors: " + std::to_string(blocks), channelWith(std::vector<std::uint32_t>(blocks, 7)),
        hex(channelStart) + hex(storedCount) + hex("07000000").repeated(static_cast<qsizetype>(blocks)));
}

StoredForm recordings()
{
    CSLDataOxyIndex index;
    index.AddData("d", "t", channelWith({}));
    return form("recordings", index,
                hex("0a000000 00 01000000 fffeff016400 01000000 fffeff017400 01000000") +
                    written(channelWith({})));
}

StoredForm patient(const TestHome &home)
{
    CSLDataPatient p("P", home.path());
    p.info.lastName = "L";
    p.physicians[1].Name = "N";
    p.insurance.name = "I";
    p.AddDownload(CSLDataObservance());
    return form("patient", p,
                hex("0a000000 fffeff015000") + written(p.info) +
                    hex("ffffffff 00000000 0000000000000000 ffffffff fffeff00") + written(p.physicians[0]) +
                    written(p.physicians[1]) + written(p.physicians[2]) + written(p.insurance) +
                    hex("01000000") + written(CSLDataObservance()) + written(p.GetAP()) + written(p.param));
}

} // namespace

TEST(StoredRecords, KeepTheirBytesAndRefuseDamagedOnes)
{
    const TestHome home;
    const StoredForm forms[] = {
        insurance(),
        physician(),
        download(),
        identity(),
        thresholds(true, false, "0a000000 01000000 00000000 01000000 00000000 07000000 50000000"),
        thresholds(false, true, "0a000000 00000000 00000000 01000000 01000000 07000000 50000000"),
        oximetryThresholds(),
        channel(2, "0200"),
        channel(65535, "ffffffff0000"),
        recordings(),
        patient(home),
    };
    for (const StoredForm &form : forms) {
        SCOPED_TRACE(form.name);
        EXPECT_TRUE(form.bytes == form.expected)
            << form.bytes.left(400).toHex(' ').toStdString() << "\nexpected\n"
            << form.expected.left(400).toHex(' ').toStdString();
        EXPECT_TRUE(form.readAndWrite(form.bytes) == form.bytes);

        const auto causeOf = [&](const QByteArray &damaged) {
            try {
                form.readAndWrite(damaged);
            } catch (const ArchiveError &error) {
                return static_cast<int>(error.cause);
            }
            return 0;
        };
        EXPECT_EQ(causeOf(form.bytes.chopped(1)), 3);
        EXPECT_EQ(causeOf('\x0B' + form.bytes.mid(1)), 7);
    }
}
