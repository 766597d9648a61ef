#include "gearbase/dialogs/card/card_writing.h"

#include "gearbase/data/card/settings_card.h"
#include "tests/support/box_script.h"
#include "tests/support/plain_device.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QLabel>
#include <gtest/gtest.h>

#include <thread>

namespace
{

/// Meanwhile another thread tells something, too.
class FullCard : public CDeviceSDcard
{
public:
    explicit FullCard(bool isChosen) : CDeviceSDcard(SDCARD_CARD_TYPE::Patient), m_isChosen(isChosen)
    {
        SetMask(0x0004);
    }
    int SaveUploadFile(const QByteArray &) override { return -1; }
    int UploadData(CPPCSettings *, const QString &, const QString &, const QString &,
                   const QString &) override
    {
        std::jthread([] { Notifier::current().tell("The cable is loose."); });
        if (m_isChosen)
            Notifier::current().tell("The card is full.");
        return 0;
    }

private:
    const bool m_isChosen;
};

class SettingsWithDetectors : public PlainSettings
{
public:
    std::vector<QString> prescriptionChanges(const CKestoBaseSettings *, std::uint32_t groups) const override
    {
        return {QString("Detectors of group %1").arg(groups)};
    }
};

} // namespace

TEST(CardWriting, OneBoxSaysThatItFailedAndWhyUnlessNoCardWasChosen)
{
    const TestHome home;
    PlainSettings settings;
    for (const bool isChosen : {true, false}) {
        const auto notifier = RecordingNotifier::install();
        FullCard card(isChosen);
        QStringList said;
        std::deque<BoxScript::Step> steps{"ok"};
        if (isChosen)
            steps.push_back({[&said](QDialog &box) {
                                 for (const char *line : {"first", "second"})
                                     said << box.findChild<QLabel *>(line)->text();
                             },
                             "ok"});
        {
            const BoxScript boxes(steps);
            writeMemoryCard(card, settings, nullptr, nullptr, nullptr);
        }
        EXPECT_EQ(said.join('|'), isChosen ? "Operation failed.|The card is full." : "");
        EXPECT_EQ(notifier->messages(), std::vector<QString>{"The cable is loose."});
    }
    RecordingNotifier::restore();
}

TEST(CardWriting, NamesWhatTheMainSettingsLeaveOut)
{
    const TestHome home;
    SettingsWithDetectors settings;
    const SettingsWithDetectors known;
    for (const CKestoBaseSettings *former : {static_cast<const CKestoBaseSettings *>(&known), {}}) {
        FullCard card(false);
        const auto read = [&](QDialog &box) {
            const auto *line = box.findChild<QLabel *>("row0");
            EXPECT_EQ(line->text(), "Detectors of group 4");
            EXPECT_EQ(line->font().bold(), former != nullptr);
        };
        const BoxScript boxes({{read, "cancel"}});
        writeMemoryCard(card, settings, former, nullptr, nullptr);
    }
}
