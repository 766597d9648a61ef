#include "wirelink/bluetooth_device_dialog.h"

#include "wirelink/bluetooth_finder.h"

#include <QLabel>
#include <QPushButton>
#include <QSignalSpy>
#include <QTreeWidget>
#include <gtest/gtest.h>

namespace
{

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
    EXPECT_FALSE(dialog.findChild<QPushButton *>("ok")->isEnabled());
}

class Room : public CBTFindThread
{
public:
    const std::vector<BluetoothDevice> &devices() const override { return inRange; }

    std::vector<BluetoothDevice> inRange;
};

TEST(BluetoothDeviceDialog, OnlyASingleDeviceIsSelectedByItselfAndAChosenOneStaysSo)
{
    Room room;
    room.inRange = {{2, "CORVANE-2"}};
    CDevConList dialog(room);
    auto *list = dialog.findChild<QTreeWidget *>("list");
    const auto *ok = dialog.findChild<QPushButton *>("ok");
    const auto chosen = [&] { return ok->isEnabled() ? dialog.getSelectedDev().value().address : 0; };
    EXPECT_EQ(chosen(), 2U);
    for (const auto &[inRange, expected] :
         {std::pair(std::vector<BluetoothDevice>{{1, "CORVANE-1"}, {2, "CORVANE-2"}}, 0U),
          {{{3, "CORVANE-3"}, {1, "CORVANE-1"}, {4, "CORVANE-4"}}, 1U},
          {{{3, "CORVANE-3"}}, 3U},
          {{}, 0U}}) {
        dialog.findChild<QPushButton *>("search")->click();
        EXPECT_FALSE(ok->isEnabled());
        room.inRange = inRange;
        ASSERT_TRUE(QSignalSpy(&room, &CBTFindThread::searchEnded).wait(20000));
        EXPECT_EQ(chosen(), expected);
        if (expected == 0 && !inRange.empty())
            list->setCurrentItem(list->topLevelItem(1));
    }
}

} // namespace
