#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_companion.h"
#include "tests/support/test_home.h"

#include <QFile>
#include <gtest/gtest.h>

namespace
{

CSLDataOxyIndex storedAndLoaded(CSLDataOxyIndex index, const QString &path)
{
    Archive writing = Archive::writing(path);
    index.Serialize(writing);
    Archive reading = Archive::reading(writing.bytes(), path);
    CSLDataOxyIndex loaded;
    loaded.Serialize(reading);
    return loaded;
}

} // namespace

TEST(OximetryIndex, GathersWhatWasRecordedInANight)
{
    const struct {
        std::vector<std::pair<bool, bool>> recordings; ///< with SpO2, with polygraphy
        const char *status, *picture;
    } cases[] = {
        {{}, "", "night-signals"},
        {{{false, false}}, "NO_SP_CDX", "night-signals"},
        {{{true, false}}, "SPO2", "night-oximetry"},
        {{{false, true}}, "CDX", "night-polygraphy"},
        {{{true, true}, {false, false}}, "SPO2+CDX", "night-polygraphy"},
        {{{false, false}, {true, false}}, "SPO2", "night-oximetry"},
        {{{true, false}, {false, true}}, "SPO2+CDX", "night-polygraphy"},
        {{{false, true}, {true, false}, {false, true}}, "SPO2+CDX", "night-polygraphy"},
    };
    for (const auto &c : cases) {
        CSLDataOxyIndex index;
        for (const auto &[spO2, cordix] : c.recordings)
            index.SetSPO2_CORDIX_status("200102", spO2, cordix);
        EXPECT_EQ(index.GetDayExtra("200102", false), c.status);
        EXPECT_EQ(index.GetDataTypeRes("200102"), c.picture) << c.status;
    }
    EXPECT_EQ(CSLDataOxyIndex::Get_SPO2_CORDIX_status_resID("spo2", "night-signals"), "night-oximetry");
    EXPECT_EQ(CSLDataOxyIndex::Get_SPO2_CORDIX_status_resID("spo2", "night-polygraphy"), "night-signals");
}

TEST(OximetryIndex, FilesRecordingsUnderTheNightTheyBeganIn)
{
    CSLDataOxyIndex index;
    COxChanProperties channel;
    channel.name = "SPO";
    EXPECT_TRUE(index.AddData("200103", "013000", channel, true, false));
    channel.fileSize = 9;
    EXPECT_FALSE(index.AddData("200103", "013000", channel, false, true));
    EXPECT_TRUE(index.AddData("someday", "013000", channel, true, true));
    EXPECT_EQ(index.GetChans("200103", "013000")->at("SPO").fileSize, 9u);
    EXPECT_EQ(index.GetDayExtra("200102", false), "SPO2+CDX");

    std::map<CMyOleDateTime, QString> dates;
    index.GetDates(dates);
    EXPECT_EQ(dates, (std::map<CMyOleDateTime, QString>{{CMyOleDateTime(2020, 1, 3, 1, 30, 0), "SPO2+CDX"}}));
}

TEST(OximetryIndex, MergesChannelsAndKeepsItsOwnNights)
{
    const auto add = [](CSLDataOxyIndex &index, const char *time, const char *name, std::uint32_t size) {
        COxChanProperties channel;
        channel.name = name;
        channel.fileSize = size;
        index.AddData("200103", time, channel);
    };
    CSLDataOxyIndex own, other, expected;
    add(own, "22", "SPO", 1);
    add(own, "22", "PUL", 1);
    own.SetSPO2_CORDIX_status("200103", true, false);
    add(other, "22", "SPO", 2);
    add(other, "23", "SPO", 3);
    other.SetSPO2_CORDIX_status("200103", false, true);
    other.SetSPO2_CORDIX_status("200104", false, true);
    own.MergeData(other);

    add(expected, "22", "SPO", 2);
    add(expected, "22", "PUL", 1);
    add(expected, "23", "SPO", 3);
    EXPECT_TRUE(own == expected);
    EXPECT_EQ(own.GetDayExtra("200103", false), "SPO2");
    EXPECT_EQ(own.GetDayExtra("200104", false), "CDX");
    EXPECT_EQ(own.GetSPO2_CORDIX_status(), "SPO2+CDX");
}

TEST(OximetryIndex, KeepsOneElementForEachNightInTheCompanion)
{
    const TestHome home;
    const QString data = home.file("P_1_202001022130.kv2"), companionPath = home.file("P_1.kv3");
    CSLDataOxyIndex index;
    index.SetSPO2_CORDIX_status("200102", true, false);
    index.SetSPO2_CORDIX_status("200103", false, false);
    EXPECT_EQ(storedAndLoaded(index, data).GetDayExtra("200102", false), "");
    EXPECT_FALSE(QFile::exists(companionPath)); // only a patient's record begins one

    ASSERT_TRUE(XMLPatientFile().Create(companionPath));
    storedAndLoaded(index, data);
    const QByteArray once = readWholeFile(companionPath);
    EXPECT_EQ(once.count("<day "), 2);
    storedAndLoaded(index, data);
    EXPECT_EQ(readWholeFile(companionPath), once);

    CSLDataOxyIndex later;
    later.SetSPO2_CORDIX_status("200102", false, false);
    later.SetSPO2_CORDIX_status("200103", false, true);
    const CSLDataOxyIndex loaded = storedAndLoaded(later, data);
    EXPECT_EQ(loaded.GetDayExtra("200102", false), "SPO2");
    EXPECT_EQ(loaded.GetDayExtra("200103", false), "CDX");
    EXPECT_TRUE(loaded.HasSPO2() && loaded.HasCORDIX());
}
