#include "plugin/live/signals/recording_files.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/values/clock.h"
#include "plugin/live/signals/frame_decoders.h"
#include "plugin/live/signals/polygraph_block.h"
#include "tests/support/full_disk.h"

#include <QDir>
#include <gtest/gtest.h>

namespace
{

class RecordingFiles : public testing::Test
{
protected:
    RecordingFiles() { Clock::set({2024, 3, 9, 22, 5, 7}); }
    ~RecordingFiles() override
    {
        Clock::reset();
        folder.removeRecursively();
        QFile::remove(extensions.path());
    }

    QByteArray file(const QString &name) const { return readWholeFile(folder.filePath(name)); }
    QStringList files() const { return QDir(folder.path()).entryList(QDir::Files); }
    std::string header() const { return file("A.INI").replace("\r\n", "|").toStdString(); }
    bool headerHas(const std::string &lines) const { return header().find(lines) != std::string::npos; }

    static constexpr DeviceType type = DeviceType::Auto2700;
    QDir folder{AppFolders::inHome("DATA")};
    ProfileFile extensions{AppFolders::inHome("ACQ_AUTO.INI")};
};

} // namespace

TEST_F(RecordingFiles, OfThePolygraph)
{
    Recording recording("A", polygraphLayout(type));
    recording.setStart({2024, 4, 8, 23, 6, 1});
    for (int block = 0; block < 3; ++block)
        recording.append(fillerBytes(type));
    recording.close();

    EXPECT_EQ(files().size(), 17);
    EXPECT_EQ(file("A.FLW").size(), 750);
    EXPECT_EQ(file("A.THO").size(), 300);
    EXPECT_EQ(file("A.SPO"), QByteArray("\xFA\x05").repeated(15));
    EXPECT_TRUE(header().starts_with(
        "[Create Info]|Created By=KVO server|Version=Beta|Date=Saturday, March 09, 2024 - 22:05|"
        "[Chan0]|Name=FLW|Description=Flow|Type=4|Unit=lpm|Min=0|Max=255|Freq=25|Bit=8|[Chan1]|"))
        << header();
    EXPECT_TRUE(headerHas("Freq=1|Bit=8|[Comput]|Comput=|Respi Channel=|"));
    EXPECT_TRUE(
        header().ends_with("9=NO|10=NO|[Export]|Format=|[Cursor Time]|Time=|[Start Record]|Hour=23|Min=6|"
                           "Sec=1|Day=8|Month=4|Year=2024|Programmed Record Duration=1|"
                           "Real Record Duration=30|"));
}

TEST_F(RecordingFiles, OfTheStreamWhoseTemplateThenServesThePolygraph)
{
    Recording("A", streamLayout(10)).close();
    EXPECT_EQ(files().size(), 23);
    EXPECT_TRUE(files().contains("A.CH7") && files().contains("A.CH21"));
    EXPECT_TRUE(headerHas(
        "[Chan2]|Name=FLW|Description=Flow|Type=12|Unit=1/100°l/s|Min=0|Max=65535|Freq=10|Bit=16|"));
    EXPECT_TRUE(headerHas("[Chan7]|Name=C07|Description=NO|") && headerHas("[Chan31]|Name=NO|"));
    EXPECT_TRUE(headerHas("Weight=|[Export]"));
    EXPECT_EQ(extensions.keys("Aq").size(), 7U);

    extensions.setText("Aq", "Flow", "FLOWFLOW");
    EXPECT_TRUE(Recording::exists("A"));
    const Recording again("A", polygraphLayout(type));
    EXPECT_TRUE(headerHas("[Chan0]|Name=FLOWFLO|") && headerHas("[Chan1]|Name=PR|") &&
                headerHas("[Chan2]|Name=PLS|"));
    EXPECT_FALSE(headerHas("Chan31") || headerHas("Duration") || files().contains("A.FLW"));
    EXPECT_TRUE(files().contains("A.FLOWFLO"));
}

TEST_F(RecordingFiles, OneThatIsReplacedLeavesNoSampleBehind)
{
    Recording("A", streamLayout(10)).append(RecordedBlock(22, QByteArray(25, 'x')));
    ASSERT_TRUE(folder.rename("A.INI", "A.$$$"));
    EXPECT_TRUE(Recording::exists("A"));
    const Recording again("A", streamLayout(10));
    EXPECT_EQ(file("A.PR") + file("A.SPD") + file("A.CH21"), "");
}

TEST_F(RecordingFiles, OfABilevelPolygraph)
{
    const Recording recording("A", polygraphLayout(DeviceType::Bilevel2710));
    EXPECT_EQ(files().size(), 23);
    EXPECT_TRUE(headerHas("[Chan1]|Name=PRE|Description=Pressure|Type=11|Unit=mmH2O|Min=0|Max=300|Freq=25|"));
}

TEST_F(RecordingFiles, DurationsStayBelowADay)
{
    for (const auto &[seconds, told] : {std::pair(3700, "=2|Real Record Duration=3700|"),
                                        std::pair(86399, "=24|Real Record Duration=86399|"),
                                        std::pair(86400, "=24|Real Record Duration=82800|")}) {
        Recording recording("A", {{}, 7, false, static_cast<double>(seconds)});
        recording.append({});
        recording.close();
        EXPECT_TRUE(header().ends_with(told)) << seconds;
    }
}

TEST_F(RecordingFiles, NamesThatLeaveTheFolderOrMeetAnotherFileTouchNothing)
{
    Recording("A", polygraphLayout(type)).append(fillerBytes(type));
    const QStringList before = files();
    for (const auto &[name, flow] :
         {std::pair("../A", "FLW"), std::pair("A.B", "FLW"), std::pair("", "FLW"), std::pair("A", "/../../x"),
          std::pair("A", "ini"), std::pair("A", "PRE")}) {
        extensions.setText("Aq", "Flow", flow);
        EXPECT_THROW(Recording(name, polygraphLayout(type)), FileError) << name << ' ' << flow;
        EXPECT_EQ(files(), before);
        EXPECT_EQ(file("A.PRE").size(), 250);
    }
    EXPECT_FALSE(QFile::exists(AppFolders::inHome("A.INI")));
}

TEST_F(RecordingFiles, AFullDiskLeavesTheChannelsInStep)
{
    Recording recording("A", streamLayout(10));
    RecordedBlock block(22, QByteArray(25, 'x'));
    block[2] = QByteArray(50, 'x');
    recording.append(block);
    recording.append(block);
    {
        const FullDisk full(120);
        EXPECT_THROW(recording.append(block), FileError);
        EXPECT_THROW(Recording("B", streamLayout(10)), FileError);
    }
    EXPECT_EQ(file("A.PR").size(), 50);
    EXPECT_EQ(file("A.FLW").size(), 100);
    EXPECT_EQ(recording.seconds(), 5);
}
