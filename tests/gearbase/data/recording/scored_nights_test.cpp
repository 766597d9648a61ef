#include "gearbase/data/recording/scored_nights.h"
#include "tests/support/drawn_recording.h"

#include <QTemporaryDir>
#include <QTemporaryFile>
#include <gtest/gtest.h>

#include <span>

namespace
{

const CMyOleDateTime first(2024, 3, 5, 22, 30, 0), second(2024, 3, 6, 11, 15, 0);

/// Two recordings of one night, an event of an earlier version that belongs to neither, and one of the next
/// night.
EventFile night()
{
    const auto event = [](EventOrigin origin, float start) {
        return scoredEvent(EventClass::Apnoea, origin, start, 15);
    };
    EventFile file;
    file.recordings[first] = {"DesatValue,5\r\n",
                              {event(EventOrigin::Algorithm, 100.04F), event(EventOrigin::Manual, 25000.37F)},
                              false};
    file.recordings[second] = {Scoring::byHand,
                               {event(EventOrigin::Manual, 0), event(EventOrigin::Manual, 2001.01F)}};
    file.older.events = {event(EventOrigin::Manual, 30000)};
    file.olderStart = first;
    file.copies[second + CMyOleDateTimeSpan(0, 12, 0, 0)] = {event(EventOrigin::Manual, 60)};
    return file;
}

} // namespace

TEST(EventFile, HoldsEachRecordingByItselfAndLosesNoPartInSilence)
{
    QTemporaryFile stored;
    ASSERT_TRUE(stored.open());
    const EventFile whole = night();
    const QByteArray bytes = whole.bytes();
    for (qsizetype length = 0; length <= bytes.size(); ++length) {
        SCOPED_TRACE(length);
        ASSERT_TRUE(stored.resize(0) && stored.seek(0) && stored.write(bytes.first(length)) == length &&
                    stored.flush());
        const EventFile read = EventFile::read(stored.fileName(), first.GetNCDate());
        EXPECT_EQ(read.keptAs.isEmpty(), length == bytes.size());
        for (const auto &[start, scoring] : read.recordings) {
            const Scoring &expected = whole.recordings.at(start);
            if (scoring == expected)
                continue;
            EXPECT_TRUE(scoring.analysis.isEmpty());
            EXPECT_TRUE(
                std::ranges::equal(scoring.events, std::span(expected.events).first(scoring.events.size())));
        }
        EXPECT_TRUE(length < bytes.size() ||
                    (read.recordings == whole.recordings && read.older == whole.older));
    }
}

TEST(EventFile, IsReadByEarlierVersionsAsOneListFromTheFirstRecording)
{
    Archive archive = Archive::reading(night().bytes(), {});
    QString header;
    archive &header;
    EXPECT_TRUE(header.startsWith("MANU_ALGO;6;"));
    std::vector<float> starts(6);
    for (float &start : starts) {
        Event event;
        event.Serialize(archive);
        start = event.start;
    }
    EXPECT_EQ(starts, (std::vector<float>{100.04F, 25000.37F, 45900, 47901.01F, 30000, 89160}));
}

TEST(EventFile, TrustsNoAnalysisBehindAWrongHeader)
{
    EventFile whole = night();
    whole.copies.clear();
    whole.older.events.clear();
    const auto inFile = [](const QString &text) {
        return QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
    };
    for (const char *wrong : {";20240305223000;1;", ";20240305223000;3;", ";20240305223000;9;",
                              ";20240305223000;-;", ";20200305223000;2;", ";20280305223000;2;"}) {
        SCOPED_TRACE(wrong);
        QTemporaryFile stored;
        ASSERT_TRUE(stored.open());
        stored.write(whole.bytes().replace(inFile(";20240305223000;2;"), inFile(wrong)));
        ASSERT_TRUE(stored.flush());
        const EventFile read = EventFile::read(stored.fileName(), first.GetNCDate());
        EXPECT_FALSE(read.keptAs.isEmpty());
        for (const auto &[start, scoring] : read.recordings)
            EXPECT_TRUE(scoring.analysis.isEmpty());
    }
}

TEST(EventFile, VouchesForNoBreathsWhenTheLineAboutThemIsDamaged)
{
    const QByteArray whole = night().bytes();
    const qsizetype line = whole.indexOf(QByteArray("S\0o\0m\0e", 7));
    ASSERT_GT(line, 0);
    for (qsizetype at = line - 4; at < line + 22; at += 2) {
        QTemporaryFile stored;
        ASSERT_TRUE(stored.open());
        stored.write(QByteArray(whole).replace(at, 1, "x"));
        ASSERT_TRUE(stored.flush());
        const EventFile read = EventFile::read(stored.fileName(), first.GetNCDate());
        EXPECT_TRUE(read.recordings.at(first).isIncomplete()) << at - line;
    }
}

TEST(ScoredNights, AreAllStoredOrNone)
{
    const QTemporaryDir folder;
    const QString prefix = folder.filePath(QString(241, 'P'));
    QFile damaged(ScoredNights::pathOf(prefix, first.GetNCDate())); // no name is longer: it cannot be kept
    ASSERT_TRUE(damaged.open(QIODevice::WriteOnly));
    const CMyOleDateTime next = first + CMyOleDateTimeSpan(1);
    ScoredNights nights(prefix, {{first, 0, 3600}, {next, 86400, 3600}});
    nights.setEvents({scoredEvent(EventClass::Apnoea, EventOrigin::Manual, 100, 15),
                      scoredEvent(EventClass::Apnoea, EventOrigin::Manual, 86500, 15)},
                     false);
    EXPECT_FALSE(nights.store());
    EXPECT_FALSE(QFile::exists(nights.pathOf(next.GetNCDate())));
}
