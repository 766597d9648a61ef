#include "common/foundation/patient/patient_record.h"
#include "common/foundation/values/clock.h"
#include "tests/app/patients/downloads.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/damage.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <optional>
#include <sstream>

// A patient sleeps with two devices. They and their cards are read in any order, prescriptions change, nights
// are damaged and devices erased. Whatever has happened, no night is lost, and the next prescription starts
// from the last one read. KVO_FUZZ_ROUNDS sets the number of lives.

namespace
{

constexpr DeviceType types[] = {DeviceType::Auto2700, DeviceType::Auto2730, DeviceType::Bilevel2710,
                                DeviceType::Bilevel2720};

/// What a device or its card holds at some moment.
struct Content {
    DeviceDescription device;
    MemoryImage memory;
    CMyOleDateTime date;
};

struct UsedDevice {
    Content now;
    std::optional<Content> card;    ///< as it was after the last night
    std::vector<QByteArray> nights; ///< since it was last erased
};

class Life
{
public:
    explicit Life(unsigned seed) : m_random(seed)
    {
        QDir().mkdir(m_root);
        makePatient(m_root, "P1", "Dupont");
        for (const QByteArray serialNumber : {"A", "B"}) {
            DeviceDescription device;
            device.type = types[below(4)];
            device.serialNumber = serialNumber;
            device.countedSessions = 0;
            m_devices.push_back({{device, MemoryImage(device), m_date}, {}, {}});
        }
    }
    ~Life()
    {
        Clock::reset();
        RecordingNotifier::restore();
    }

    /// Something happens, most often a few nights.
    void goOn()
    {
        m_date += CMyOleDateTimeSpan(1, 0, 0, 0);
        UsedDevice &device = m_devices[m_inUse];
        const auto chance = below(15);
        if (chance < 5) {
            for (auto nights = 1 + below(3); nights > 0; --nights)
                sleepWith(device);
        } else if (chance < 9) {
            device.now.date = m_date;
            file(device.now, COMPLIANCE_ORIGIN::DirectLink);
            if (below(2) == 0)
                erase(device);
        } else if (chance < 12) {
            if (const auto &card = m_devices[below(2)].card)
                file(*card, COMPLIANCE_ORIGIN::SdCard);
        } else if (chance < 14) {
            prescribe(device.now);
        } else {
            m_inUse = 1 - m_inUse;
        }
    }

    std::string story() const { return m_story.str(); }

private:
    std::uint32_t below(std::uint32_t end) { return static_cast<std::uint32_t>(m_random() % end); }

    void sleepWith(UsedDevice &device)
    {
        auto &[description, memory, date] = device.now;
        const auto evening = m_date.fields();
        TherapySession night{{evening.year, evening.month, evening.day, 22, 0, 0},
                             std::vector<TherapyMinute>(60 + below(60))};
        const std::uint32_t start = memory.writePosition;
        memory.storeRunning(night, description.settings);
        const MemoryImage::Area place{start, memory.writePosition - start};
        ++*description.countedSessions;
        description.hourMeter += static_cast<int>(night.minutes.size());
        m_story << description.serialNumber.constData() << " sleeps";
        if (below(10) == 0)
            damage(memory, place);
        device.nights.push_back(memory.read(place));
        m_date += CMyOleDateTimeSpan(1, 0, 0, 0);
        date = m_date;
        device.card = device.now;
        m_story << ", ";
    }

    /// One wrong bit, often in its first mark; some lose their whole header, and nobody finds them again.
    void damage(MemoryImage &memory, const MemoryImage::Area &night)
    {
        QByteArray bytes = memory.read(night);
        const auto at = below(below(2) == 0 ? 2 : 2 * night.words);
        bytes[at] = static_cast<char>(bytes[at] ^ (1 << below(8)));
        if (below(3) == 0)
            std::fill_n(bytes.begin(), 2 * (memory.sessionWords + 2), '?');
        memory.write(night.address, bytes);
        m_story << " (damaged at " << at << ')';
    }

    void prescribe(Content &content)
    {
        DeviceSettings &settings = content.device.settings;
        settings.pressure = 60 + 5 * static_cast<int>(below(20));
        content.memory.writeLowBytes(content.memory.settingsStack.address,
                                     storedBlock(settings, isBilevel(content.device.type)));
        m_story << content.device.serialNumber.constData() << " set to " << settings.pressure << ", ";
    }

    void file(const Content &content, COMPLIANCE_ORIGIN origin)
    {
        const auto &[device, memory, date] = content;
        m_story << device.serialNumber.constData()
                << (origin == COMPLIANCE_ORIGIN::SdCard ? "'s card read" : " read");
        const auto data = readDevice(device, memory, m_date, origin);
        CKVOMainDoc &document = m_documents[below(2)];
        Clock::set(m_date);
        const FilingResult result = ImportDownload(document, data, m_questions);
        ASSERT_TRUE(result == FilingResult::Filed || result == FilingResult::AlreadyFiled);
        m_story << (result == FilingResult::Filed ? ", " : " (already filed), ");
        auto &latest = m_latest[QString::fromLatin1(device.serialNumber)];
        if (!latest || latest->date <= date)
            latest = content;
        m_isOrderKnown = m_isOrderKnown &&
                         (origin == COMPLIANCE_ORIGIN::DirectLink || !data->sessions().elements().empty());
        if (!m_isOrderKnown)
            return;

        const CurrentDevice present = document.patient()->device();
        CKestoAutoSettings settings(present.type);
        ASSERT_TRUE(document.GetLastDownloadSettings(settings));
        EXPECT_EQ(settings.IsBilevel() ? settings.GetPairoConsPressure() : settings.GetConsPressure(),
                  m_latest[present.serialNumber]->device.settings.pressure);
    }

    /// Some devices clear their memory, others only name no night any more.
    void erase(UsedDevice &device)
    {
        CKVOMainDoc document(m_patientRoot);
        document.LoadPatient("P1");
        EXPECT_EQ(document.readFiles({}), ReadingResult::Read);
        const std::vector<StoredDownload> filed = document.readings();
        for (const QByteArray &night : device.nights)
            EXPECT_TRUE(std::ranges::any_of(filed, [&](const StoredDownload &reading) {
                return reading.data->GetSerialNumber() == device.now.device.serialNumber &&
                       reading.data->rawData().contains(night);
            })) << "a night is lost";
        if (below(2) == 0)
            device.now.memory.eraseSessions();
        else
            device.now.memory.newestSession = 0;
        device.nights.clear();
        m_story << "erased, ";
    }

    const TestHome m_home;
    const QString m_root = m_home.file("Patient");
    const std::shared_ptr<RecordingNotifier> m_notifier = RecordingNotifier::install();
    Random m_random;
    const std::function<QString()> m_patientRoot = [this] { return m_root; };
    CKVOMainDoc m_documents[2]{CKVOMainDoc(m_patientRoot), CKVOMainDoc(m_patientRoot)}; ///< of two computers
    ToTheFirstPatient m_questions;
    CMyOleDateTime m_date{2024, 1, 2, 9, 0, 0};
    std::vector<UsedDevice> m_devices;
    std::size_t m_inUse = 0;
    std::map<QString, std::optional<Content>> m_latest; ///< of what was read of each device
    /// Without a sound night an old card looks like that of a device whose hour meter was set back.
    bool m_isOrderKnown = true;
    std::ostringstream m_story;
};

} // namespace

TEST(RandomLives, LoseNoNightAndNoPrescription)
{
    live<Life>(20, 20);
}
