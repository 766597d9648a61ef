#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/therapy/detection_parameters.h"
#include "common/foundation/values/clock.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <QFile>

#include <gtest/gtest.h>

TEST(FileTools, NamesAndExtensions)
{
    const std::pair<const char *, const char *> paths[] = {
        {"/a/b.txt", "/a/b.pdf"}, {"/a/b", "/a/b.pdf"}, {"/a.b/c", "/a.b/c.pdf"}, {"b.c.txt", "b.c.pdf"}};
    for (const auto &[path, expected] : paths)
        EXPECT_EQ(CToolsFiles::Replace_Extension(path, "pdf"), expected);

    const TestHome home;
    for (const char *name : {"DATA.RAM", "Data.ram"})
        writeWholeFile(home.file(name), name);
    EXPECT_EQ(findFileNoCase(home.path(), "Data.ram"), home.file("Data.ram"));
    EXPECT_EQ(findFileNoCase(home.path(), "data.RAM"), home.file("DATA.RAM"));
    EXPECT_EQ(findFileNoCase(home.path(), "data"), "");
    EXPECT_EQ(findFileNoCase(home.file("absent"), "data.ram"), "");
}

TEST(FileTools, ReadsAndWritesWholeFilesAndTellsWhatFailed)
{
    const TestHome home;
    const auto notifier = RecordingNotifier::install();
    const QByteArray bytes("a\0\r\n\xFF", 5);
    QByteArray read = "old";
    EXPECT_TRUE(CToolsFiles::saveByteArray(home.file("a"), bytes));
    EXPECT_TRUE(CToolsFiles::readByteArray(home.file("a"), read));
    EXPECT_EQ(read, bytes);
    EXPECT_FALSE(CToolsFiles::LoadRawIniFile(home.file("absent"), read));
    EXPECT_TRUE(notifier->messages().empty());
    EXPECT_FALSE(CToolsFiles::readByteArray(home.file("absent"), read));
    EXPECT_EQ(read, "");
    EXPECT_FALSE(CToolsFiles::saveByteArray(home.file("absent/a"), bytes));
    ASSERT_EQ(notifier->messages().size(), 2U);
    EXPECT_TRUE(notifier->messages()[1].contains(home.file("absent/a")));

    Clock::set(CMyOleDateTime(2024, 1, 5, 0, 0, 0));
    EXPECT_TRUE(CToolsFiles::SaveDebugdata(home.path(), "X", {"é\r\n", "b"}));
    Clock::reset();
    const QString name = QDir(home.path()).dirName() + "_20240105_debugX.txt";
    EXPECT_EQ(readWholeFile(home.file(name)).toHex(), "fffee9000d000a006200");
    RecordingNotifier::restore();
}

TEST(FileTools, TheFirstVolumeWithTheLabelIsTheCard)
{
    const TestHome home;
    QString path = "old";
    CToolsFiles::setVolumes([] { return std::vector<Volume>{{"/m/1", "corvane"}, {"/m/2", "OTHER"}}; });
    EXPECT_FALSE(CToolsFiles::SearchingCorvaneMediaPath(path));
    EXPECT_EQ(path, "old");
    appProfile().setText("CONNECTION", "CardLabel", "OTHER");
    EXPECT_TRUE(CToolsFiles::SearchingCorvaneMediaPath(path));
    EXPECT_EQ(path, "/m/2");
    appProfile().remove("CONNECTION", "CardLabel");
    CToolsFiles::setVolumes([] { return std::vector<Volume>{{"/m/3", "CORVANE"}, {"/m/4", "CORVANE"}}; });
    EXPECT_TRUE(CToolsFiles::SearchingCorvaneMediaPath(path));
    EXPECT_EQ(path, "/m/3");
    CToolsFiles::setVolumes({});
}

TEST(FileTools, EmptyingAFolderRemovesLinksAndNotWhatTheyPointTo)
{
    const TestHome home;
    QDir().mkpath(home.file("card/sub/deep"));
    QDir().mkpath(home.file("kept"));
    for (const char *name : {"card/a", "card/.hidden", "card/sub/deep/b", "kept/c"})
        writeWholeFile(home.file(name), "x");
    QFile::link(home.file("kept"), home.file("card/folder"));
    QFile::link(home.file("absent"), home.file("card/sub/broken"));
    EXPECT_TRUE(CToolsFiles::EmptyDirectory(home.file("card/")));
    EXPECT_TRUE(QDir(home.file("card")).exists());
    EXPECT_TRUE(QDir(home.file("card"))
                    .isEmpty(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot));
    EXPECT_TRUE(CToolsFiles::DoesThisFileExist(home.file("kept/c")));
    EXPECT_TRUE(CToolsFiles::EmptyDirectory(home.file("absent")));
    EXPECT_FALSE(CToolsFiles::EmptyDirectory(""));
}

TEST(SafePath, StaysDirectlyInsideTheRoot)
{
    EXPECT_EQ(safeChild("/r", "a b..é"), "/r/a b..é");
    EXPECT_EQ(safeChild("/r/", ".x"), "/r/.x");
    for (const QString &name : {QString(), QString("."), QString(".."), QString("../a"), QString("a/b"),
                                QString("a\\b"), QString("a\nb"), QString(QChar(0)), QString(256, 'x')})
        EXPECT_EQ(safeChild("/r", name), std::nullopt) << name.toStdString();
    EXPECT_EQ(safeChild("", "a"), std::nullopt);
}

TEST(AppFolders, TheUsersDataFolderUnlessAnotherIsNamed)
{
    const TestHome home;
    const QByteArray before = qgetenv("XDG_DATA_HOME");
    EXPECT_EQ(AppFolders::profile(), home.file("kvomain.ini"));
    qputenv("KVO_HOME", "");
    qputenv("XDG_DATA_HOME", home.file("data").toUtf8());
    EXPECT_EQ(AppFolders::home(), home.file("data/kvomain"));
    EXPECT_TRUE(QDir(home.file("data/kvomain")).exists());
    qputenv("XDG_DATA_HOME", before);
}

TEST(DetectionParameters, AreKeptInATextFile)
{
    const TestHome home;
    const QString file = home.file("a.alg");
    AlgoAdvParameters parameters;
    parameters.setDesatValue(4);
    EXPECT_TRUE(parameters.SaveInFile(file));
    EXPECT_EQ(readWholeFile(file),
              "APNDetector,1\r\nAPNMinDuration,10\r\nDESATDetector,1\r\nDesatValue,4\r\n"
              "DurationLinkWDesat,20\r\nFlowExpDetSens,0\r\nFlowInspDetSens,2\r\nHYPDecreaseAmp,30\r\n"
              "HYPDetector,1\r\nHYPMinDuration,10\r\nLinkWDesat,1\r\nSuprHYPwoDesat,0\r\n"
              "THO_ABDExpDetSens,3\r\nTHO_ABDInspDetSens,1\r\n");
    AlgoAdvParameters loaded;
    EXPECT_TRUE(loaded.LoadFromFile(file));
    EXPECT_TRUE(loaded == parameters);
    EXPECT_EQ(loaded.getDesatValue(), 4);

    writeWholeFile(file, "HYPMinDuration,15\r\nDesatValue,abc\n\nAPNDetector\nLinkWDesat,1,2\nOther,3\n");
    EXPECT_TRUE(loaded.LoadFromFile(file));
    EXPECT_EQ(loaded.getHYPMinDuration(), 15);
    EXPECT_EQ(loaded.getDesatValue() + loaded.getAPNDetector() + loaded.getLinkWDesat(), 0);
    EXPECT_EQ(loaded.getContainer()["Other"], 3);

    EXPECT_FALSE(loaded.LoadFromFile(home.file("absent.alg")));
    EXPECT_EQ(loaded.getHYPMinDuration(), 15);
    EXPECT_FALSE(loaded.SaveInFile(home.file("absent/a.alg")));
}
