#include "wirelink/bluetooth_device_dialog.h"

#include "wirelink/bluetooth_finder.h"

#include <QLabel>
#include <QPushButton>
#include <QSignalSpy>
#include <gtest/gtest.h>

TEST(BluetoothDeviceDialog, TellsHowTheSearchGoes)
{
    CBTFindThread finder;
    CDevConList dialog(finder);
    const auto status = [&] { return dialog.findChild<QLabel *>("status")->text(); };
    auto *search = dialog.findChild<QPushButton *>("search");
    QSignalSpy ended(&finder, &CBTFindThread::searchEnded);
    for (int round = 0; round < 2; ++round) {
        if (round > 0) // the first time an empty list searches by itself
            search->click();
        EXPECT_TRUE(status().startsWith("Search in progress"));
        EXPECT_FALSE(search->isEnabled());
        ASSERT_TRUE(ended.wait(20000));
        EXPECT_EQ(status().startsWith("Before being able"), ended.last().first().toInt() < 0);
        EXPECT_TRUE(search->isEnabled());
    }
    EXPECT_FALSE(dialog.getSelectedDev());
}
