#include "plugin/device/download/download_data.h"
#include "tests/support/damage.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

// One wrong byte in the memory of a device may cost the night in which it lies, but no other one, and brings
// back none that was erased. KVO_FUZZ_ROUNDS sets the number of devices.

namespace
{

/// What each night can be told by, under its number.
using Nights = std::map<unsigned, std::string>;

std::string describe(const CMyOleDateTime &start, std::size_t minutes)
{
    return start.Format("%d.%m. ").toStdString() + std::to_string(minutes);
}

/// A device that has gone some nights round its ring, and was erased now and then.
class UsedDevice
{
public:
    UsedDevice(const DeviceDescription &device, Random &random)
        : m_random(random), m_type(device.type), m_memory(device)
    {
        for (const unsigned last = 2 + below(8); m_counted < last;) {
            if (below(6) == 0)
                erase();
            recordNight();
        }
    }

    QByteArray memory() const { return m_memory.download(); }
    Nights held() const
    {
        Nights nights;
        for (const auto &[number, night] : m_held)
            nights[number] = night.description;
        return nights;
    }
    Nights found(const QByteArray &memory) const
    {
        CKestoAutoData data;
        data.SetDeviceType(m_type);
        data.SetTotalSessionsCount(m_counted);
        data.SetRawData(memory);
        data.SortSessionFromDLD();
        Nights nights;
        for (const CKestoBaseSession *session : data.recorded())
            nights[session->GetNumber()] = describe(session->GetDateTime(), session->Get1mnBlocNumber());
        return nights;
    }

    /// One byte of a night, often in its header. Answers which night that may cost: none for a mark.
    unsigned damage(QByteArray &memory)
    {
        const auto &[number, night] = *std::next(m_held.begin(), below(m_held.size()));
        const std::uint32_t behindHeader = m_memory.sessionWords + 1;
        const std::uint32_t word = below(below(2) == 0 ? behindHeader + 1 : night.words);
        const std::uint32_t inRing = (night.start + word) % m_memory.ring.words;
        const std::uint32_t at = 2 * (m_memory.ring.address - m_memory.base() + inRing) + below(2);
        memory[DownloadHeader::size + at] ^= static_cast<char>(1 + below(255));
        return word == 0 || word == behindHeader ? 0 : number;
    }

private:
    struct Night {
        std::uint32_t start, words; ///< its place in the ring
        std::string description;
    };

    std::uint32_t below(std::size_t end) { return static_cast<std::uint32_t>(m_random() % end); }

    /// Some devices clear their memory, others name no night any more, or the next place in its stead.
    void erase()
    {
        if (const auto way = below(3); way == 0)
            m_memory.eraseSessions();
        else
            m_memory.newestSession = way == 1 ? 0 : m_memory.writePosition;
        m_held.clear();
    }

    /// Of such a length that no wrong byte makes the address of one night that of another, in a ring of whole
    /// 256 words.
    void recordNight()
    {
        const int month = below(5) == 0 ? 13 : 3; // the clock was lost
        const TherapySession session{
            {2024, month, static_cast<int>(++m_counted), 22, 0, 0},
            std::vector<TherapyMinute>(m_memory.isBilevel() ? 52 + below(7) : 71 + below(10))};
        const Moment &start = session.start;
        const std::uint32_t from = m_memory.writePosition, size = m_memory.ring.words;
        m_memory.storeRunning(session, {});
        m_held[m_counted] = {
            from - m_memory.ring.address, (m_memory.writePosition + size - from) % size,
            describe({start.year, start.month, start.day, start.hour, 0, 0}, session.minutes.size())};
        std::uint32_t words = 0;
        for (const auto &[number, night] : m_held)
            words += night.words;
        if (words > size) // it has overwritten the oldest one
            m_held.erase(m_held.begin());
    }

    Random &m_random;
    const DeviceType m_type;
    MemoryImage m_memory;
    unsigned m_counted = 0;
    std::map<unsigned, Night> m_held;
};

} // namespace

TEST(DamagedNights, CostNoOtherOne)
{
    const TestHome home;
    constexpr DeviceType types[] = {DeviceType::Auto2700, DeviceType::Auto2730, DeviceType::Bilevel2710,
                                    DeviceType::Bilevel2720};
    Random random(1);
    for (int round = 0; round < damageRounds(400); ++round) {
        DeviceDescription empty;
        empty.type = types[round % 4];
        empty.ringWords = 256 * static_cast<std::uint32_t>(5 + random() % 8);
        empty.ringStart = static_cast<std::uint32_t>(random() % empty.ringWords);
        UsedDevice device(empty, random);
        ASSERT_EQ(device.found(device.memory()), device.held()) << round;
        for (int i = 0; i < 20; ++i) {
            QByteArray memory = device.memory();
            Nights held = device.held();
            const unsigned damaged = device.damage(memory);
            Nights found = device.found(memory);
            held.erase(damaged);
            found.erase(damaged);
            ASSERT_EQ(found, held) << "device " << round << ", damage " << i << " in night " << damaged;
        }
    }
}
