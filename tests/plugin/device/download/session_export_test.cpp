#include "plugin/device/download/download_data.h"
#include "plugin/device/download/session_export.h"
#include "tests/plugin/device/sessions/described_sessions.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <QLocale>
#include <QStringList>

namespace
{

class SessionExport : public testing::Test
{
protected:
    SessionExport() { QLocale::setDefault(QLocale::c()); }
    ~SessionExport() override { QLocale::setDefault(QLocale::system()); }

    TestHome m_home;
};

TEST_F(SessionExport, ATableWithoutSessionsIsItsTitlesAndAnEmptyLine)
{
    struct Case {
        DeviceType type;
        int columns;
        QString first, last;
    };
    for (const Case &c :
         {Case{DeviceType::Auto2700, 24, "Session;Date;Time;Total usage time;", "Ramp pressure;HC+;"},
          Case{DeviceType::Bilevel2720, 33, "Session;State;Date;Time;", "Humidifier;Heated tube;"}}) {
        CKestoAutoData data;
        data.SetDeviceType(c.type);
        QString table = "before ";
        data.ASCIIExport(table);
        EXPECT_TRUE(table.startsWith("before " + c.first));
        EXPECT_TRUE(table.endsWith(c.last + "\r\n\r\n"));
        EXPECT_EQ(table.count(';'), c.columns);
    }
}

TEST_F(SessionExport, EverySessionIsALineWithItsFigures)
{
    const auto linesOf = [](const CKestoAutoData &data) {
        QString table;
        data.ASCIIExport(table);
        QStringList lines = table.split("\r\n");
        EXPECT_EQ(lines.takeLast() + lines.takeLast(), "");
        lines.removeFirst();
        return lines;
    };

    // The second and third columns, date and time, follow the locale.
    CKestoAutoData automatic;
    automatic.SetDeviceType(DeviceType::Auto2700);
    const auto addAuto = [&](const TherapySession &session, const DeviceSettings &settings) {
        automatic.AddSession(
            std::make_unique<CKestoAutoSession>(decode<CKestoAutoSession>(session, settings)));
    };
    TherapySession damaged = tenMinutes();
    damaged.damaged = true;
    TherapySession later = tenMinutes();
    later.start.day = 6;
    addAuto(damaged, {});
    addAuto(later, {.flags = 0x04, .calibration = 0xB9, .mode = 0});
    addAuto(tenMinutes(), {.mode = 0x24});
    const QStringList autoLines = linesOf(automatic);
    ASSERT_EQ(autoLines.size(), 3);
    EXPECT_EQ(autoLines[0].section(';', 3), "0 h 09;1;00:02;8.0;0.69;4;1;3;1;5;2;1;A-PAP+FL;- ;4.0 ;15.0 ;"
                                            "Timed ramp;13min;45min;4.0;disabled / Patient OFF;");
    EXPECT_EQ(autoLines[1].section(';', 3), "0 h 09;1;00:02;8.0;0.69;4;1;3;1;5;2;1;CPAP;8.0 ;-;-;"
                                            "Auto ramp;;45min;4.0;enabled /Level 3;");
    EXPECT_TRUE(autoLines[2].startsWith("7;")) << "the damaged one comes last";

    CKestoAutoData bilevel;
    bilevel.SetDeviceType(DeviceType::Bilevel2720);
    for (const TherapySession &session : {damaged, tenMinutes()})
        bilevel.AddSession(std::make_unique<CBrivoBilevelSession>(decode<CBrivoBilevelSession>(session)));
    const QStringList bilevelLines = linesOf(bilevel);
    ASSERT_EQ(bilevelLines.size(), 2);
    EXPECT_EQ(bilevelLines[0].section(';', 0, 1), "7;OK");
    EXPECT_EQ(bilevelLines[0].section(';', 4),
              // rates 12 12 15 15 20 30 20 20 20 20: 3638 / 184; events 4 + 3 obstructive, 1 + 1 central
              "00:10;0 h 09;1;2;80;69;20;33;70;7;2;5;45;15;48;0;BPAP ST;50;150;100;120;3;5;5;13;40;" +
                  QString::fromUtf8("Ø22mm;--;--;"));
    EXPECT_EQ(bilevelLines[1].section(';', 0, 1), "7;Checksum error");
}

TEST_F(SessionExport, OfChosenNightsAllSessionsButTheInvalidOnes)
{
    CKestoAutoData data;
    data.SetDeviceType(DeviceType::Auto2700);
    const auto add = [&](int day, int hour, bool damaged = false) {
        TherapySession session = tenMinutes();
        session.start = {2024, 3, day, hour, 5, 7};
        session.damaged = damaged;
        data.AddSession(std::make_unique<CKestoAutoSession>(decode<CKestoAutoSession>(session)));
    };
    add(5, 23);
    add(7, 3);
    add(7, 3, true);
    add(8, 23);
    // As a spreadsheet on the same computer writes them.
    for (const auto &[locale, figures] : {std::pair{"en_GB", "05/03/2024;23:05:07;0 h 09;1;00:02;8.0;0.69;"},
                                          {"en_US", "3/5/2024;23:05:07;0 h 09;1;00:02;8.0;0.69;"},
                                          {"de_DE", "05.03.2024;23:05:07;0 h 09;1;00:02;8,0;0,69;"},
                                          {"nb_NO", "05.03.2024;23:05:07;0 h 09;1;00:02;8,0;0,69;"}}) {
        QLocale::setDefault(QLocale(locale));
        const QString table = sessionTable(data, {{2024, 3, 5, 0, 0, 0}, {2024, 3, 6, 0, 0, 0}});
        const QStringList lines = table.trimmed().split("\r\n");
        ASSERT_EQ(lines.size(), 3) << table.toStdString();
        EXPECT_TRUE(lines[1].section(';', 1).startsWith(figures)) << lines[1].toStdString();
        EXPECT_EQ(lines[1].section(';', 17, 17), "4" + QLocale().decimalPoint() + "0 ");
    }
}

TEST_F(SessionExport, AnIndexHasItsUnitAndCount)
{
    EXPECT_EQ(GetIndexString(true, true, 12, 4.5F), "4.5 evts/h (12) ");
    EXPECT_EQ(GetIndexString(false, false, 0, 0.04F), "0.0 ");
    EXPECT_EQ(GetIndexString(true, true, -1, 4.5F), "--");
}

} // namespace
