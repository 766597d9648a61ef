#include "common/controls/dialogs/mask_list.h"

#include "common/foundation/files/stored_file.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace
{

struct MaskListTest : testing::Test {
    QTemporaryDir folder;
    const QString list = folder.filePath("masks.txt"), oldList = folder.filePath("masksV0.txt");

    void write(const QByteArray &lines)
    {
        writeWholeFile(oldList, "");
        writeWholeFile(list, lines);
    }
    std::vector<Mask> masks() const { return MaskList(folder.path()).masks(); }
};

} // namespace

TEST_F(MaskListTest, TakesTheLinesThatDescribeAMask)
{
    const struct {
        QByteArray line;
        bool accepted;
    } cases[] = {
        {"Maker;NA;Model;20", true},  {"Maker;NA;Model;60", true},  {"Maker;NA;Model;40;more", true},
        {"Maker;;NA;Model;40", true}, {"Maker;NA;;40", false},      {"Maker;NA;Model;18", false},
        {"Maker;NA;Model;62", false}, {"Maker;NA;Model;41", false}, {"Maker;NA;Model;040", false},
        {"Maker;NA;Model; 4", false}, {"Maker;NA;Model;x0", false}, {"", false},
    };
    for (const auto &[line, accepted] : cases) {
        write("First;FF;Always there;30\r\n" + line + "\r\n");
        EXPECT_EQ(masks().size(), accepted ? 2 : 1) << line.constData();
    }

    write(QByteArray(25, 'a') + ";NASAL;" + QByteArray(45, 'b') + ";40\nM\xE9tier;OR;x;40\r\n");
    const std::vector<Mask> read = masks();
    ASSERT_EQ(read.size(), 2);
    EXPECT_EQ(read[0].maker.size(), 20);
    EXPECT_EQ(read[0].typeLabel(), "Nasal");
    EXPECT_EQ(read[0].model.size(), 40);
    EXPECT_EQ(read[1].maker, "M\u00e9tier");

    write(QByteArray("Maker;NA;Model;40\r\n").repeated(250));
    EXPECT_EQ(masks().size(), 200);
}

TEST_F(MaskListTest, AUsersListIsNeverLost)
{
    const std::size_t catalogue = masks().size();
    EXPECT_GT(catalogue, 30);
    writeWholeFile(list, "Mine;NA;Model;40\r\n");
    EXPECT_EQ(masks().size(), 1) << "the first edit of a new list counts";

    QFile::remove(oldList);
    EXPECT_EQ(masks().size(), catalogue);
    EXPECT_EQ(readWholeFile(oldList), "Mine;NA;Model;40\r\n") << "a list from before the catalogue is kept";
    EXPECT_EQ(masks().size(), catalogue);

    writeWholeFile(list, "Mine;NA;Model;40\r\n");
    QFile::remove(oldList);
    QFile::link(folder.filePath("nowhere/at-all"), oldList); // a copy to this place fails
    EXPECT_EQ(masks().size(), catalogue);
    EXPECT_EQ(readWholeFile(list), "Mine;NA;Model;40\r\n") << "no copy, no new list";
}

TEST_F(MaskListTest, EveryWordOfTheFilterMustMatchSomewhere)
{
    write("Alder;NA;Soft;40\nAlder;NP;Soft;40\nBrev;FF;Soft;40\n");
    const MaskList list(folder.path());
    for (const auto &[filter, count] :
         {std::pair("", 3), {"ASA", 2}, {" alder  pillow ", 1}, {"brev nasal", 0}})
        EXPECT_EQ(list.matching(filter).size(), count) << filter;
}
