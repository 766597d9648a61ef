#include "app/shell/dump_finder.h"

#include "common/foundation/patient/patient_record.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

namespace
{

QByteArray dumpOf(const QByteArray &serialNumber, DumpDamage damage = DumpDamage::None)
{
    DeviceDescription device = describeNights(DeviceType::Auto2700, 1, {2024, 3, 5, 22, 0, 0});
    device.serialNumber = serialNumber;
    return dumpFile(device, damage);
}

QString cell(const CGridSourceEngine &engine, int column, int row)
{
    QString text = "(none)";
    engine.GetCellText(column, row, text);
    return text;
}

bool scan(CGridSourceEngine &engine, const QString &folder)
{
    engine.Clear();
    engine.SetParameter(folder, CGridSourceEngine::Parameter::Folder);
    engine.SetParameter("?", CGridSourceEngine::Parameter::UnknownText);
    return engine.Scan([] { return true; });
}

} // namespace

TEST(DumpFinder, ListsTheImagesThatDevicesHaveLeft)
{
    const QByteArray good = dumpOf("A"), foreign = dumpOf("A", DumpDamage::UnknownHardware);
    const struct {
        std::map<QString, QByteArray> files;
        QStringList expected;
    } cases[] = {
        {{{"M.RAM", good}, {"M.BKP", good}}, {"M.RAM"}},
        {{{"M.RAM", foreign}, {"M.BKP", good}}, {"M.BKP"}},
        {{{"M.BKP", good}}, {"M.BKP"}},
        {{{"m.ram", good}, {"M.bkp", good}}, {"M.bkp", "m.ram"}},
        {{{"M.RAM", good.left(160)}, {"N.RAM", "short"}, {"O.TXT", good}}, {}},
        {{{"DATA/M.RAM", good}, {"0042R/M.RAM", good}}, {}},
        {{{"0042R/20240306/M.RAM", good}, {"0042R/20240306/1/N.RAM", good}, {"Z.RAM", good}},
         {"Z.RAM", "0042R/20240306/M.RAM", "0042R/20240306/1/N.RAM"}},
        {{{"0042r/20240306/m.ram", good}}, {"0042r/20240306/m.ram"}},
    };
    for (const auto &expected : cases) {
        const TestHome home;
        const QString card = home.file("card");
        for (const auto &[name, content] : expected.files)
            makeFile(card + '/' + name, content);
        COxyFileSelectGridSourceEngine engine(home.file("Patient"));
        EXPECT_EQ(scan(engine, card), !expected.expected.isEmpty());
        QStringList found;
        for (int row = 0; row < engine.GetRowCount(); ++row)
            found += cell(engine, CGridSourceEngine::Path, row).mid(card.size() + 1);
        EXPECT_EQ(found, expected.expected) << qPrintable(expected.files.begin()->first);
    }
}

TEST(DumpFinder, TellsWhoseDeviceItIsAndHowManyRecordingsThereAre)
{
    const TestHome home;
    const QString root = home.file("Patient");
    QDir().mkdir(root);
    CSLDataPatient patient("P1", root);
    patient.info.lastName = "Dupont";
    patient.info.firstName = "Marie";
    patient.SetCurrentDevice(DeviceType::Auto2700, "KNOWN", true);

    MemoryCard card{describeNights(DeviceType::Auto2700, 2, {2024, 3, 6, 22, 0, 0})};
    card.device.serialNumber = "KNOWN";
    card.addRecording({2024, 3, 5, 22, 0, 0});
    card.addRecording({2024, 3, 6, 22, 0, 0});
    card.addRecording({2024, 3, 7, 22, 0, 0}).serialNumber = "OTHER";
    card.addRecording({2024, 3, 8, 22, 0, 0});
    const QString folder = QFileInfo(card.write(home.file("card"))).path();
    makeFile(folder + "/DATA0004/DATA0004.ini", {}); // damaged: whoever reads the card hears of it
    makeFile(folder + "/STRANGER.RAM", dumpOf("STRANGER"));
    // What a damaged card may also hold: an endless file, and pipes that nobody writes to.
    makeFile(folder + "/DATA0001/endless.ini", {});
    QFile::resize(folder + "/DATA0001/endless.ini", 2'000'000'000);
    for (const char *pipe : {"/PIPE.RAM", "/DATA0001/pipe.ini"})
        ASSERT_EQ(mkfifo(qPrintable(folder + pipe), 0600), 0);

    COxyFileSelectGridSourceEngine engine(root);
    ASSERT_TRUE(scan(engine, folder));
    ASSERT_EQ(engine.GetRowCount(), 2);
    const auto rowText = [&](int row) {
        QStringList cells;
        for (const int column : {0, 1, 2, 4, 5, 6})
            cells += cell(engine, column, row);
        return cells.join('|');
    };
    EXPECT_EQ(rowText(0), "KNOWN|Nuvo|MEMORY|3|P1|Dupont , Marie");
    EXPECT_EQ(rowText(1), "STRANGER|Nuvo|STRANGER|0|?|-");
    EXPECT_EQ(cell(engine, 8, 0), "(none)");
    EXPECT_EQ(cell(engine, 0, 2), "(none)");
}
