#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_analysis.h"
#include "gearbase/data/card/recorder_set.h"
#include "gearbase/data/recording/channel_set.h"
#include "tests/support/simulation/recorder_card.h"

#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

#include <fstream>

// Opening a night of ten hours, recorded in two parts, with every channel that a recorder can write.
// The signals should be there in less than three times the time that reading their files takes, with less
// than 1.3 times the memory of their samples.

namespace
{

class Night
{
public:
    Night()
    {
        for (const CMyOleDateTime &start :
             {CMyOleDateTime(2024, 3, 5, 21, 0, 0), CMyOleDateTime(2024, 3, 6, 2, 0, 0)})
            file(start);
    }
    bool load(CChannelSpecManager &recording) const
    {
        return recording.CreateChannels("K2700-0042", m_index, m_folder.path(), "P1", m_periods, {}, {});
    }
    const std::vector<QString> &files() const { return m_files; }

private:
    void file(const CMyOleDateTime &start)
    {
        RecorderCard recorded{.start = start, .blocks = 1800, .channels = {}};
        for (const auto &[key, shape] : ChannelSpec::DefaultChannelMap())
            recorded.channels.push_back({shape.GetName()});
        const QString card = m_folder.filePath("card"), archive = m_folder.filePath("archive"),
                      sets = m_folder.filePath("P1_SDCard Data/K2700-0042");
        recorded.write(card);
        COxySet set(recorded.serialNumber, recorded.date(), recorded.time(), recorded.folder);
        if (!set.CopySet(card, archive, {}) || !set.CheckChanFiles(archive, {}) || !set.Move(archive, sets))
            std::abort();
        set.AddToIndex(m_index);
        m_periods.push_back({recorded.date(), recorded.time(), true});
        const QDir day(sets + '/' + recorded.date());
        for (const QString &name : day.entryList({recorded.time() + ".*"}, QDir::Files))
            m_files.push_back(day.filePath(name));
    }

    QTemporaryDir m_folder;
    CSLDataOxyIndex m_index;
    std::vector<CSLDataPatientAnalysisPeriod> m_periods;
    std::vector<QString> m_files;
};

const Night &night()
{
    static const Night recorded;
    return recorded;
}

/// The files come from the disk, as they do for a night that nobody has looked at yet.
void forgetFiles()
{
    for (const QString &path : night().files()) {
        const int file = ::open(path.toUtf8(), O_RDONLY);
        ::posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED);
        ::close(file);
    }
}

/// In bytes; the highest value since the last call with `reset`.
double peakMemory(bool reset)
{
    if (reset) {
        malloc_trim(0);
        std::ofstream("/proc/self/clear_refs") << 5;
    }
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (double kilobytes; word == "VmHWM:" && status >> kilobytes)
            return kilobytes * 1024;
    return 0;
}

void readFilesOfNight(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        forgetFiles();
        state.ResumeTiming();
        for (const QString &file : night().files())
            benchmark::DoNotOptimize(readWholeFile(file));
    }
}
BENCHMARK(readFilesOfNight)->Unit(benchmark::kMillisecond);

void loadNight(benchmark::State &state)
{
    night();
    double samples = 0, memory = 0;
    for (auto _ : state) {
        state.PauseTiming();
        forgetFiles();
        const double before = peakMemory(true);
        {
            CChannelSpecManager recording;
            state.ResumeTiming();
            if (!night().load(recording))
                state.SkipWithError("the night could not be loaded");
            state.PauseTiming();
            memory = std::max(memory, peakMemory(false) - before);
            samples = 0;
            for (const ChannelSpec &channel : recording.GetChannelList())
                samples += static_cast<double>(channel.sampleCount() * sizeof(std::int32_t));
        }
        state.ResumeTiming();
    }
    state.counters["memory/samples"] = memory / samples;
}
BENCHMARK(loadNight)->Unit(benchmark::kMillisecond);

} // namespace
