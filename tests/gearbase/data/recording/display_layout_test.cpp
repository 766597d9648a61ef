#include "common/foundation/files/stored_file.h"
#include "gearbase/data/recording/display_layout.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QFileInfo>
#include <gtest/gtest.h>

namespace
{

CChannelSpecManager::Channels channelsNamed(std::initializer_list<const char *> codes)
{
    CChannelSpecManager::Channels channels;
    for (const char *code : codes)
        channels.emplace_back(code, 0, 255, 1, 8, 0, 0);
    return channels;
}

CDisplayPresentation forCpap()
{
    CDisplayPresentation layout;
    layout.SetDeviceRange(HD_display_devrange::Cpap);
    EXPECT_TRUE(layout.SortAndFillChannels(channelsNamed({"FLW", "XYZ", "PRE"})));
    return layout;
}

} // namespace

TEST(DisplayLayout, GivesEveryChannelASlot)
{
    CDisplayPresentation layout = forCpap();
    EXPECT_EQ(layout.GetChannelIndex(3), 0);
    EXPECT_EQ(layout.GetChannelIndex(12), 1);
    EXPECT_EQ(layout.GetChannelIndex(5), 2);
    EXPECT_EQ(layout.GetChannelIndex(0), -1) << "no saturation in this recording";
    EXPECT_EQ(layout.Get_CHDisplayListrev()[1], 12);
    EXPECT_THROW(layout.GetChannelIndex(32), std::invalid_argument);

    CChannelSpecManager::Channels many(21);
    EXPECT_FALSE(layout.SortAndFillChannels(many));
    EXPECT_EQ(layout.GetChannelIndex(3), 0) << "nothing changed";
}

TEST(DisplayLayout, StartsWithThePresetAndKeepsChanges)
{
    const TestHome home;
    CDisplayPresentation layout = forCpap();
    layout.LoadDisplayPresentationSPO2();
    for (const int slot : {0, 1, 2, 3, 4, 5, 6, 10, 11})
        EXPECT_TRUE(layout.first.settings[static_cast<std::size_t>(slot)].shown) << slot;
    EXPECT_FALSE(layout.first.settings[7].shown);
    EXPECT_EQ(QFileInfo(home.file("display01.cfg")).size(), 2303);

    layout.first.settings[3].colour = 17;
    layout.setbDisplayValueOnSignal(true, 3);
    layout.SavePresentationCFG();
    CDisplayPresentation again = forCpap();
    again.LoadDisplayPresentationSPO2();
    EXPECT_EQ(again.first.settings[3].colour, 17);
    EXPECT_TRUE(again.getbDisplayValueOnSignal(3));
    EXPECT_EQ(again.first.settings[10].displayMinimum, 25);
    EXPECT_EQ(again.first.settings[10].displayMaximum, 280);
}

TEST(DisplayLayout, TakesOverACompleteFileOnly)
{
    const TestHome home;
    const auto notifier = RecordingNotifier::install();
    CDisplayPresentation stored = forCpap();
    stored.LoadDisplayPresentationHD();
    stored.first.pageDuration = 60;
    stored.first.settings[3].height = 200;
    stored.setbDisplayValueOnSignal(true, 1);
    stored.SavePresentationCFG();
    const QString path = home.file("display00.cfg");
    const QByteArray complete = readWholeFile(path);

    QByteArray older = complete; // profile flags alone, and no flag for ramps
    older[1900] = 10;
    for (int slot = 31; slot >= 0; --slot)
        older.remove(2044 + 8 * slot + 4, 4);
    older.chop(1);
    QByteArray newer = complete;
    newer[1900] = 12;

    const struct {
        const char *what;
        QByteArray bytes;
        int pageDuration;
        std::size_t messages;
    } cases[] = {{"complete", complete, 60, 0},
                 {"older", older, 60, 0},
                 {"newer", newer, 300, 1},
                 {"cut short", complete.first(2000), 300, 1},
                 {"empty", {}, 300, 1}};
    for (const auto &[what, bytes, pageDuration, messages] : cases) {
        const std::size_t before = notifier->messages().size();
        writeWholeFile(path, bytes);
        CDisplayPresentation layout = forCpap();
        layout.LoadDisplayPresentationHD();
        EXPECT_EQ(layout.first.pageDuration, pageDuration) << what;
        EXPECT_LE(layout.first.settings[3].height, 3) << what;
        EXPECT_EQ(notifier->messages().size() - before, messages) << what;
        EXPECT_EQ(QFileInfo(path).size(), bytes == older ? older.size() : 2303) << what;
    }
    RecordingNotifier::restore();
}
