#include "gearbase/dialogs/card/card_writing.h"

#include "gearbase/data/card/settings_card.h"
#include "tests/support/box_script.h"
#include "tests/support/plain_device.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QLabel>
#include <gtest/gtest.h>

namespace
{

class FullCard : public CDeviceSDcard
{
public:
    FullCard() : CDeviceSDcard(SDCARD_CARD_TYPE::Patient) { SetMask(0x0004); }
    int SaveUploadFile(const QByteArray &) override { return -1; }
    int UploadData(CPPCSettings *, const QString &, const QString &, const QString &,
                   const QString &) override
    {
        Notifier::current().tell("The card is full.");
        return 0;
    }
};

} // namespace

TEST(CardWriting, OneBoxSaysThatItFailedAndWhy)
{
    const TestHome home;
    const auto notifier = RecordingNotifier::install();
    FullCard card;
    PlainSettings settings;
    QStringList said;
    {
        const BoxScript boxes({"ok",
                               {[&said](QDialog &box) {
                                    for (const char *line : {"first", "second"})
                                        said << box.findChild<QLabel *>(line)->text();
                                },
                                "ok"}});
        writeMemoryCard(card, settings, nullptr, nullptr, nullptr);
    }
    EXPECT_EQ(said.join('|'), "Operation failed.|The card is full.");
    EXPECT_TRUE(notifier->messages().empty());
    RecordingNotifier::restore();
}
