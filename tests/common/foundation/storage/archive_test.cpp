#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_analysis.h"
#include "common/foundation/storage/archive.h"
#include "common/foundation/storage/encoded_file.h"
#include "common/foundation/values/date_time.h"
#include "tests/support/test_home.h"

#include <QDir>

#include <gtest/gtest.h>

#include <optional>

namespace
{

template <typename T>
QByteArray stored(T value)
{
    Archive archive = Archive::writing("a.kv1");
    if constexpr (requires { value.Serialize(archive); })
        value.Serialize(archive);
    else
        archive &value;
    return archive.bytes();
}

template <typename T>
T loaded(const QByteArray &bytes)
{
    T value{};
    Archive archive = Archive::reading(bytes, "a.kv1");
    if constexpr (requires { value.Serialize(archive); })
        value.Serialize(archive);
    else
        archive &value;
    EXPECT_EQ(archive.bytesLeft(), 0);
    return value;
}

/// What reading a T from these bytes is refused for.
template <typename T>
std::optional<ArchiveError::Cause> refusal(const QByteArray &bytes)
{
    try {
        loaded<T>(bytes);
    } catch (const ArchiveError &error) {
        EXPECT_EQ(error.fileName, "a.kv1");
        return error.cause;
    }
    return std::nullopt;
}

template <typename T>
void expectForm(const T &value, const char *hex)
{
    EXPECT_EQ(stored(value).toHex(' '), hex);
    EXPECT_TRUE(loaded<T>(QByteArray::fromHex(hex)) == value) << hex;
}

} // namespace

TEST(Archive, EveryKindOfFieldHasItsForm)
{
    expectForm(true, "01");
    expectForm(std::int32_t{-2}, "fe ff ff ff");
    expectForm(1.5F, "00 00 c0 3f");
    expectForm(CMyOleDateTime(1.5), "00 00 00 00 00 00 00 00 00 00 f8 3f");
    expectForm(CMyOleDateTime::null(), "02 00 00 00 00 00 00 00 00 00 00 00");
    expectForm(CMyOleDateTimeSpan(-1.5), "00 00 00 00 00 00 00 00 00 00 f8 bf");
    expectForm(QString(), "ff fe ff 00");
    expectForm(QString::fromUtf8("Aé"), "ff fe ff 02 41 00 e9 00");
    expectForm(std::vector<std::int32_t>{7, 8}, "02 00 00 00 07 00 00 00 08 00 00 00");
}

TEST(Archive, EventsAndPeriodsHaveTheirForm)
{
    Event event;
    event.start = 1;
    event.value = 2;
    event.duration = 10;
    event.displayChannel = 7;
    event.eventClass = EventClass::Apnoea;
    event.subClass = EventSubClass::Central;
    event.origin = EventOrigin::Device;
    event.position = BodyPosition::Back;
    event.desaturation = DesaturationLink::With;
    expectForm(event, "0a 00 00 00 00 00 80 3f 00 00 00 40 00 00 20 41 07 04 01 04 02 00 00 00 01 02");
    EXPECT_EQ(loaded<Event>(stored(event)).label, "CNT APN d");

    CSLDataPatientParam parameters;
    parameters.AddPeriod({"240105", "2230", true});
    expectForm(parameters,
               "0a 00 00 00 01 00 00 00 00 00 00 00 "
               "ff fe ff 06 32 00 34 00 30 00 31 00 30 00 35 00 ff fe ff 04 32 00 32 00 33 00 30 00 01 "
               "00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00");
    parameters.SetZI({event, Event()}, CMyOleDateTime(2024, 1, 5, 22, 30, 0));
    EXPECT_TRUE(loaded<CSLDataPatientParam>(stored(parameters)) == parameters);
    EXPECT_EQ(loaded<CSLDataPatientAnalysisPeriod>(QByteArray::fromHex("01000000")).date, "");
}

TEST(Archive, TheLengthOfATextGrowsWithTheText)
{
    const std::pair<int, const char *> cases[] = {{254, "fe"},
                                                  {255, "ff ff 00"},
                                                  {300, "ff 2c 01"},
                                                  {65533, "ff fd ff"},
                                                  {65534, "ff ff ff fe ff 00 00"},
                                                  {70000, "ff ff ff 70 11 01 00"}};
    for (const auto &[length, form] : cases) {
        const QString text(length, 'x');
        const QByteArray bytes = stored(text);
        EXPECT_EQ(bytes.mid(3, bytes.size() - 3 - 2 * length).toHex(' '), form);
        EXPECT_EQ(loaded<QString>(bytes), text) << length;
    }
}

TEST(Archive, DamagedDataAreRefused)
{
    using enum ArchiveError::Cause;
    const auto hex = [](const char *text) { return QByteArray::fromHex(text); };
    EXPECT_EQ(refusal<std::int32_t>(hex("010000")), EndOfFile);
    EXPECT_EQ(refusal<QString>(hex("fffeff0241")), EndOfFile);
    EXPECT_EQ(refusal<QString>(hex("fffeffffffffffffffff")), EndOfFile) << "a text of 4 G characters";
    EXPECT_EQ(refusal<QString>(hex("0241004200")), BadSchema) << "no marker";
    EXPECT_EQ(refusal<std::vector<std::int32_t>>(hex("ffffffff00000000")), EndOfFile);
    EXPECT_EQ(refusal<std::vector<Event>>(hex("ffffff7f00000000")), EndOfFile);
    EXPECT_EQ(refusal<Event>(hex("0b000000")), BadSchema) << "a later version";
    QByteArray event = stored(Event());
    event.chop(1);
    EXPECT_EQ(refusal<Event>(event), EndOfFile);
}

TEST(EncodedFile, IsScrambledOnDiskAndAFailedWriteLosesNothing)
{
    const TestHome home;
    const CEncodedFile file(home.file("a.kv1"));
    const QByteArray content("patient\0\xFF", 9);
    file.writeAll(content);
    EXPECT_EQ(file.readAll(), content);
    const QByteArray onDisk = readWholeFile(file.path());
    ASSERT_EQ(onDisk.size(), content.size());
    for (qsizetype i = 0; i < content.size(); ++i)
        EXPECT_EQ(onDisk[i] ^ content[i], onDisk[0] ^ content[0]);
    EXPECT_NE(onDisk[0], content[0]);

    QDir().mkpath(home.file("folder.kv1"));
    EXPECT_THROW(CEncodedFile(home.file("folder.kv1")).writeAll(content), FileError);
    EXPECT_THROW(CEncodedFile(home.file("absent/a.kv1")).writeAll(content), FileError);
    EXPECT_THROW(CEncodedFile(home.file("absent.kv1")).readAll(), FileError);
    EXPECT_EQ(QDir(home.path()).entryList(QDir::Files | QDir::Hidden), QStringList("a.kv1"));
}
