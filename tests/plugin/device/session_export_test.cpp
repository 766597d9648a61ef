#include "plugin/device/download_data.h"
#include "plugin/device/session_export.h"

#include <QStringList>
#include <gtest/gtest.h>

TEST(SessionExport, ATableWithoutSessionsIsItsTitlesAndAnEmptyLine)
{
    struct Case {
        DeviceType type;
        int columns;
        QString first, last;
    };
    for (const Case &c : {Case{DeviceType::Auto2700, 24, "Session;Date;Time;Total usage time;", "Ramp pressure;HC+;"},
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

TEST(SessionExport, AnIndexHasItsUnitAndCount)
{
    EXPECT_EQ(GetIndexString(true, true, 12, 4.5F), "4.5 evts/h (12) ");
    EXPECT_EQ(GetIndexString(false, false, 0, 0.04F), "0.0 ");
    EXPECT_EQ(GetIndexString(true, true, -1, 4.5F), "--");
}
