#include "plugin/device/settings/card_file.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/values/clock.h"
#include "plugin/device/settings/device_dialogs.h"
#include "plugin/device/settings/settings_record.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

namespace
{

constexpr auto patientCard = SDCARD_CARD_TYPE::Patient, maintenanceCard = SDCARD_CARD_TYPE::Maintenance;

struct Piece {
    qsizetype at;
    QByteArray bytes;
};

/// Zeros but for these pieces.
QByteArray assembled(qsizetype size, const std::vector<Piece> &pieces)
{
    QByteArray file(size, '\0');
    for (const auto &[at, bytes] : pieces)
        file.replace(at, bytes.size(), bytes);
    return file;
}

/// Gives the answers that a test has prepared.
struct PreparedAnswers : DeviceDialogs {
    Answer answer = Answer::Cancel;
    std::optional<QString> folder, reference;
    QString offeredFolder, offeredReference;
    std::optional<std::int8_t> shift;
    std::uint16_t ticked = 0; ///< groups; none cancels the settings

    Answer ask(const QString &, const QString &) override { return answer; }
    std::optional<QString> chooseFolder(const QString &, const QString &start) override
    {
        offeredFolder = start;
        return folder;
    }
    std::optional<QString> editReference(const QString &present) override
    {
        offeredReference = present;
        return reference;
    }
    std::optional<std::int8_t> editTimeShift(std::int8_t) override { return shift; }
    bool editSettings(CKestoAutoSettings &settings, CDeviceSDcard &card) override
    {
        settings.SetConsPressure(111);
        if (ticked == 0)
            return false;
        card.ClearMask(0xFFFF);
        card.SetMask(ticked);
        return true;
    }
};

class CardFile : public testing::Test
{
protected:
    CardFile()
    {
        auto prepared = std::make_unique<PreparedAnswers>();
        answers = prepared.get();
        DeviceDialogs::install(std::move(prepared));
    }
    ~CardFile() override
    {
        DeviceDialogs::install(std::make_unique<DeviceDialogs>());
        RecordingNotifier::restore();
    }

    TestHome home;
    std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
    PreparedAnswers *answers;
};

void setCompanions(CKestoAutoSettings &settings)
{
    settings.SetSerialNumber("SN1234567890");
    settings.SetPatientReference(QString::fromUtf8("é1Ā"));
    settings.SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
    settings.SetHumidifierLevel(3);
    settings.setModem();
    settings.SetTimeShift(-5);
}

} // namespace

TEST_F(CardFile, AutoFileByteForByte)
{
    CKestoAutoSettings settings(DeviceType::Auto2700);
    setCompanions(settings);
    settings.SetModeAutoCPAP(0x24, false);
    const QString smile = QString::fromUtf8("😀");
    const QByteArray expected = assembled(
        568, {{0, QByteArray::fromHex("19010033")},
              {4, "SN1234567890        "},
              {24, QByteArray::fromHex("0105")},
              {26, QByteArray::fromHex("A9 021B")},
              {29, "\xE9"
                   "1?     "},
              {37, QByteArray::fromHex("004D 00FC 0142")},
              {97, QByteArray::fromHex("0041").repeated(19)}, // the next character has no room
              {137, QByteArray::fromHex("0042")},
              {197, QByteArray::fromHex("0043").repeated(176)},
              {549, QByteArray::fromHex("50 80 28 C8 28 0F 2D 82 0C 01 24  FF 05 00 03 06 01 01 FB")}});
    const auto file =
        buildCardFile(settings, patientCard, 0x0105,
                      {QString::fromUtf8("Müł"), QString(19, 'A') + smile, "B", QString(200, 'C')});
    ASSERT_TRUE(file);
    EXPECT_EQ(file->toHex(' '), expected.toHex(' '));
}

TEST_F(CardFile, BilevelFileByteForByte)
{
    CKestoAutoSettings settings(DeviceType::Bilevel2720);
    setCompanions(settings);
    settings.SetTheoreticalMaskLeak(1, 30);
    const QByteArray expected = assembled(
        571,
        {{0, QByteArray::fromHex("19090036")},
         {4, "SN1234567890        "},
         {24, QByteArray::fromHex("0004 CF 021E")},
         {29, "\xE9"
              "1?     "},
         {549, QByteArray::fromHex("50 5E 28 00 00 18 32 96 64 78 05 05 03 01  FF 05 00 05 06 01 01 FB")}});
    const auto file = buildCardFile(settings, maintenanceCard, 0x0004, {"not", "for", "this", "family"});
    ASSERT_TRUE(file);
    EXPECT_EQ(file->toHex(' '), expected.toHex(' '));
}

TEST_F(CardFile, TheCardIsWrittenWholeOrNotAtAll)
{
    CKestoAutoSettings settings(DeviceType::Bilevel2710);
    CBrivoBilevelSDCard card(patientCard, true);
    const auto upload = [&](CPPCSettings *record) { return card.UploadData(record, {}, {}, {}, {}); };
    EXPECT_EQ(upload(nullptr), 0);
    EXPECT_EQ(upload(&settings), 0); // no folder chosen
    EXPECT_TRUE(notifier->messages().empty());

    answers->folder = home.file("missing");
    EXPECT_EQ(upload(&settings), 0);
    EXPECT_EQ(notifier->messages().size(), 1U);

    answers->folder = home.path();
    EXPECT_EQ(upload(&settings), 1);
    QFile file(home.file("upload.dat"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray written = file.readAll();
    EXPECT_EQ(written.size(), 571);
    EXPECT_EQ(written.first(4).toHex(), "bea6a792"); // 19 01 00 35, scrambled

    CKestoAutoSettings tooHigh(DeviceType::Auto2700);
    tooHigh.SetMaxPressure(300);
    EXPECT_EQ(upload(&tooHigh), 0);
    EXPECT_EQ(notifier->messages().size(), 2U);
    EXPECT_EQ(QDir(home.path()).entryList({"upload*"}).size(), 1);
}

TEST_F(CardFile, TheCardIsLookedForWhereRemovableMediaAre)
{
    const auto offered = [&] {
        CKestoAutoSDCard(patientCard, true).SaveUploadFile({});
        return answers->offeredFolder;
    };
    QDir().mkdir(home.file("reader"));
    appProfile().setText("Dovozeraro", "SDSourceDir", home.file("reader"));
    CToolsFiles::setVolumes([] { return std::vector<Volume>{{"/m/1", "BACKUP"}, {"/m/2", "CORVANE"}}; });
    EXPECT_EQ(offered(), "/m/2") << "the device's own";
    CToolsFiles::setVolumes([] { return std::vector<Volume>{{"/m/1", "BACKUP"}}; });
    EXPECT_TRUE(offered().contains("/media")) << "never where cards are read: " << offered().toStdString();
    CToolsFiles::setVolumes({});
}

TEST_F(CardFile, TheCardGetsItsGroupsAndEachTextCutToItsPlace)
{
    CKestoAutoSettings settings(DeviceType::Auto2730);
    settings.SetSerialNumber(QString(21, 'S'));
    settings.SetPatientReference(QString(9, 'R'));
    CKestoAutoSDCard card(maintenanceCard, true);
    card.SetMask(0x2041);
    answers->folder = home.path();
    ASSERT_EQ(card.UploadData(&settings, QString(31, 'A'), QString(21, 'B'), QString(31, 'C'), "D"), 1);

    QByteArray file = readWholeFile(home.file("upload.dat"));
    for (char &byte : file)
        byte ^= '\xA7';
    ASSERT_EQ(file.size(), 568);
    EXPECT_EQ(file.first(26), QByteArray::fromHex("19090037") + QByteArray(20, 'S') + "\x20\x41");
    const auto wide = [](char letter, int count) { return (QByteArray(1, '\0') + letter).repeated(count); };
    EXPECT_EQ(file.sliced(29, 172),
              "RRRRRRRR" + wide('A', 30) + wide('B', 20) + wide('C', 30) + wide('D', 1) + wide(0, 1));
}

TEST_F(CardFile, OnlyTickedGroupsAreProgrammed)
{
    CKestoAutoSettings settings;
    CKestoAutoSDCard card(patientCard, true);
    const int row = card.getItemPosition(CKestoAutoSDCard::Settings);

    card.SetMask(0x0004);
    answers->ticked = 0x0100;
    card.ModifyItem(row, &settings);
    EXPECT_EQ(card.GetMask(), 0x0100);
    EXPECT_EQ(settings.GetConsPressure(), 111);

    settings.SetConsPressure(80);
    card.SetMask(0x0004);
    answers->ticked = 0;
    card.ModifyItem(row, &settings);
    EXPECT_EQ(card.GetMask(), 0x0100);
    EXPECT_EQ(settings.GetConsPressure(), 80);

    CKestoAutoSDCard inView(patientCard, false);
    int opened = 0;
    inView.setSettingsView([&] { ++opened; });
    inView.ModifyItem(row, &settings);
    EXPECT_EQ(opened, 1);
}

TEST_F(CardFile, ItemsShowWhatWillBeWritten)
{
    CKestoAutoSettings settings(DeviceType::Bilevel2720);
    settings.SetSerialNumber("42");
    CKestoAutoSDCard card(maintenanceCard, true);
    const auto rows = [&](CDeviceSDcard &of) {
        QStringList texts;
        for (int i = 0; i < of.getNBItems(); ++i) {
            QString label, value = "-";
            of.UpdateDisplayItem(i, &settings, label, value);
            texts << label + '|' + value;
        }
        return texts;
    };
    const auto modifyAll = [&] {
        for (int i = 0; i < card.getNBItems(); ++i)
            card.ModifyItem(i, &settings);
    };
    EXPECT_EQ(rows(card), QStringList({"Target device|Maintenance card (Nuvo Pairo ST)", "New patient|-",
                                       "Settings|-", "Bluetooth|-", "Modem|-", "Time shift|-"}));

    answers->answer = DeviceDialogs::Answer::Yes;
    answers->reference = "P-7";
    answers->shift = -5;
    Clock::set({2024, 3, 9, 12, 0, 0});
    modifyAll();
    Clock::reset();
    EXPECT_EQ(answers->offeredReference, "R090324");
    EXPECT_EQ(card.GetMask(), 0x1C02);
    EXPECT_EQ(rows(card).mid(1),
              QStringList({"New patient|Patient reference = \"P-7\"", "Settings|-",
                           "Bluetooth|Bluetooth enabled", "Modem|Modem ON", "Time shift| - 01:15"}));
    answers->answer = DeviceDialogs::Answer::No;
    answers->shift = 24;
    modifyAll();
    EXPECT_EQ(answers->offeredReference, "P-7");
    EXPECT_EQ(rows(card).mid(3),
              QStringList({"Bluetooth|Bluetooth disabled", "Modem|Modem OFF", "Time shift| + 06:00"}));

    settings.SetBluetooth(true);
    settings.setModem();
    answers->answer = DeviceDialogs::Answer::Cancel;
    answers->reference.reset();
    answers->shift.reset();
    modifyAll();
    EXPECT_EQ(card.GetMask(), 0x1002);
    EXPECT_FALSE(settings.GetBluetooth() || settings.IsModemON());

    CKestoAutoSDCard forPatient(patientCard, true);
    EXPECT_EQ(forPatient.getItemPosition(CKestoAutoSDCard::NewPatient), forPatient.getNBItems());
    EXPECT_EQ(rows(forPatient).first(), "Target device|S.N. = 42 (Nuvo Pairo ST)");
}
