#include "gearbase/data/card/recorder_set.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/storage/file_tools.h"
#include "gearbase/data/card/card_errors.h"
#include "gearbase/data/recording/channel.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <array>

namespace
{

constexpr auto ini = "ini"_L1;

bool isDateAndTime(const QString &date, const QString &time)
{
    int year, month, day, hour, minute, second;
    return date.size() == 6 && time.size() == 6 && CDateTimeTools::ParseDate(date, year, month, day) &&
           CDateTimeTools::ParseTime(time, hour, minute, second);
}

std::optional<QByteArray> contentOf(const QString &path)
{
    try {
        return readWholeFile(path);
    } catch (const FileError &) {
        return std::nullopt;
    }
}

/// Whether `blocks` has every good block of `others`, and is as long: the channels of a set cover one time.
bool holdsAll(const std::vector<QByteArrayView> &blocks, const std::vector<QByteArrayView> &others)
{
    const auto isHeld = [](QByteArrayView other, QByteArrayView block) {
        return other.isEmpty() || other == block;
    };
    return std::ranges::mismatch(others, blocks, isHeld).in1 == others.end();
}

} // namespace

COxySet::COxySet(const QString &serialNumber, const QString &date, const QString &time, const QString &id)
    : m_serialNumber(serialNumber), m_date(date), m_time(time), m_id(id)
{
}

void COxySet::Clear()
{
    *this = COxySet();
}

bool COxySet::isIniFile(const QString &path)
{
    constexpr qint64 largest = 1024 * 1024;
    const QFileInfo file(path);
    return file.isFile() && file.size() <= largest;
}

bool COxySet::listCardFiles(const QString &cardFolder)
{
    if (m_cardFiles)
        return true;
    m_cardFolder = findFileNoCase(cardFolder, m_id);
    if (m_cardFolder.isEmpty())
        return fail(fileProblem(Txt::FileIsMissing, "COxySet::CheckIniFile", cardFolder + '/' + m_id));
    m_cardFiles = listFolder(m_cardFolder);
    if (!m_cardFiles && Exists(m_cardFolder))
        m_status = OXYSET_LEFT_OUT;
    return m_cardFiles.has_value();
}

/// Empty when the card had no such file.
QString COxySet::cardFile(const QString &extension) const
{
    const QString wanted = QFileInfo(m_cardFolder).fileName() + '.' + extension;
    for (const Qt::CaseSensitivity spelling : {Qt::CaseSensitive, Qt::CaseInsensitive})
        for (const QString &name : m_cardFiles.value_or(QStringList()))
            if (name.compare(wanted, spelling) == 0)
                return m_cardFolder + '/' + name;
    return {};
}

/// Recorders write the command channel under one of two names.
QString COxySet::channelFile(const QString &channel) const
{
    const QString file = cardFile(channel);
    return file.isEmpty() && channel == ChannelSpec::GetCommandCH_Name() ? cardFile(CMD) : file;
}

/// The path that the file should have on the card.
QString COxySet::missingFile(const QString &extension) const
{
    return m_cardFolder + '/' + m_id + '.' + extension;
}

std::pair<CMyOleDateTime, CMyOleDateTime> COxySet::period() const
{
    const CMyOleDateTimeSpan halfDay(0.5);
    CMyOleDateTime start;
    CDateTimeTools::StringToDateTime(m_date, m_time, start);
    CMyOleDateTimeSpan duration;
    for (const COxyChannel &channel : m_channels)
        duration = std::max(duration, channel.GetDurationSpan());
    return {start, start + std::min(duration, halfDay)};
}

bool COxySet::isListedIn(const CSLDataOxyIndex &index) const
{
    return index.GetChans(m_date, m_time) != nullptr;
}

std::vector<QString> COxySet::sourceFiles() const
{
    std::vector<QString> files{cardFile(ini)};
    for (const COxyChannel &channel : m_channels)
        files.push_back(channelFile(channel.GetName()));
    return files;
}

QString COxySet::archivedFile(const QString &folder, const QString &extension) const
{
    const std::optional<QString> day = safeChild(folder, m_date);
    return day ? safeChild(*day, m_time + '.' + extension).value_or(QString()) : QString();
}

/// Records which file is to blame, and answers false. Other sets can be archived unless the file was listed
/// and has gone: then the card has, too.
bool COxySet::leaveSetOut(const QString &file, const char *where)
{
    const bool wasListed = m_cardFiles && m_cardFiles->contains(QFileInfo(file).fileName());
    const bool isThere = Exists(file);
    fail(fileProblem(isThere ? Txt::FileIsIncorrect : Txt::FileIsMissing, where, file));
    if (isThere || !wasListed)
        m_status = OXYSET_LEFT_OUT;
    return false;
}

bool COxySet::isNamedInChannels(const QString &cardFolder)
{
    const auto isNamed = [this](const auto &shape) {
        COxyChannel channel;
        channel.LoadHeader(channelFile(shape.second.GetName()));
        const CHANNEL_RES result = channel.CheckHeader(m_serialNumber, m_date, m_time);
        return result == CHANNEL_RES::Ok || result == CHANNEL_RES::OtherTimestamp;
    };
    return listCardFiles(cardFolder) && std::ranges::any_of(ChannelSpec::DefaultChannelMap(), isNamed);
}

/// Nobody's is a folder without channel files. One wrong bit must not make it the night of somebody else.
COxySet::Owner COxySet::findOwner(const QString &cardFolder)
{
    const auto isOnCard = [this](const auto &shape) {
        return !channelFile(shape.second.GetName()).isEmpty();
    };
    if (std::ranges::none_of(ChannelSpec::DefaultChannelMap(), isOnCard))
        return Owner::Nobody;
    const QString path = cardFile(ini);
    if (!isIniFile(path) || !contentOf(path))
        return Owner::Unclear;
    const QString named = ProfileFile(path).text("Create Info", "Serial Number");
    if (named == m_serialNumber)
        return Owner::Device;
    return named.isEmpty() || isNamedInChannels(cardFolder) ? Owner::Unclear : Owner::Another;
}

bool COxySet::mayHoldRecordingOf(const QString &serialNumber, const QString &cardFolder, const QString &id)
{
    COxySet set(serialNumber, {}, {}, id);
    if (!set.listCardFiles(cardFolder))
        return true;
    const Owner owner = set.findOwner(cardFolder);
    return owner == Owner::Device || owner == Owner::Unclear;
}

bool COxySet::CheckIniFile(const QString &cardFolder, const std::stop_token &stop)
{
    m_status = OXYBASE_ERROR;
    if (!m_id.startsWith("DATA"_L1, Qt::CaseInsensitive) || !listCardFiles(cardFolder))
        return false;
    const Owner owner = findOwner(cardFolder);
    if (owner == Owner::Nobody || owner == Owner::Another) {
        m_status = owner == Owner::Nobody ? OXYSET_LEFT_OUT : OXYSET_SERIAL_NO_MATCH;
        return false;
    }
    if (owner == Owner::Unclear || !isDateAndTime(m_date, m_time)) {
        const QString path = cardFile(ini);
        return leaveSetOut(path.isEmpty() ? missingFile(ini) : path, "COxySet::CheckIniFile");
    }
    if (stop.stop_requested())
        return cancelled();
    m_status = OXYBASE_OK;
    return true;
}

bool COxySet::CheckHDVersion(const QString &cardFolder)
{
    constexpr auto where = "COxySet::CheckHDVersion";
    m_status = OXYBASE_ERROR;
    if (!m_id.startsWith("DATA"_L1, Qt::CaseInsensitive) || !listCardFiles(cardFolder))
        return false;
    const QString path = cardFile(ChannelSpec::GetFlowCH_Name());
    if (path.isEmpty())
        return leaveSetOut(missingFile(ChannelSpec::GetFlowCH_Name()), where);
    COxyChannel flow;
    if (flow.LoadHeader(path) != CHANNEL_RES::Ok || flow.GetVersion() < 1)
        return leaveSetOut(path, where);
    if (flow.GetVersion() != 2) {
        fail(fileProblem(Txt::NoHDDataFoundOnlyComplianceData_2971, where, " "));
        m_status = OXYSET_BAD_VERSION;
        return false;
    }
    m_status = OXYBASE_OK;
    return true;
}

/// Records that this file does not get into the archive.
void COxySet::leaveOut(const QString &file, const char *where)
{
    m_errors.push_back(fileProblem(Txt::FileIsIncorrect, where, file));
}

bool COxySet::CopySet(const QString &cardFolder, const QString &archiveFolder, const std::stop_token &stop)
{
    constexpr auto where = "COxySet::CopySet";
    if (!listCardFiles(cardFolder))
        return false;
    const QString source = cardFile(ini), archived = archivedFile(archiveFolder, ini);
    if (source.isEmpty() || archived.isEmpty())
        return fail(fileProblem(Txt::FileIsMissing, where, missingFile(ini)));
    if (Exists(archived)) { // a device whose clock was set back
        leaveOut(source, where);
        m_status = OXYSET_LEFT_OUT;
        return false;
    }
    if (!CopyOneFile(QFileInfo(source).fileName(), QFileInfo(archived).fileName(), QFileInfo(source).path(),
                     QFileInfo(archived).path(), stop))
        return false;
    const bool complete = convertChannels(archiveFolder, stop);
    if (complete && !m_channels.empty())
        return true;
    for (const COxyChannel &channel : m_channels)
        QFile::remove(archivedFile(archiveFolder, channel.GetName()));
    QFile::remove(archived);
    m_channels.clear();
    if (complete)
        m_status = OXYSET_LEFT_OUT;
    return false;
}

/// False only when the whole import has to end. Damaged channels are left out.
bool COxySet::convertChannels(const QString &archiveFolder, const std::stop_token &stop)
{
    constexpr auto where = "COxySet::CopySet";
    const ProfileFile description(archivedFile(archiveFolder, ini));
    std::vector<COxyChannel::BlockRange> ranges;
    m_channels.clear();
    for (const auto &[number, shape] : ChannelSpec::DefaultChannelMap()) {
        if (stop.stop_requested())
            return cancelled();
        const QString source = channelFile(shape.GetName());
        if (source.isEmpty())
            continue;
        COxyChannel channel;
        COxyChannel::BlockRange range;
        channel.SetupFromConstant(description, number);
        // Only the numbered blocks of version 2 can be put in their place.
        CHANNEL_RES result = channel.LoadHeader(source);
        if (result == CHANNEL_RES::Ok && channel.GetVersion() != 2)
            result = CHANNEL_RES::Incorrect;
        try {
            if (result == CHANNEL_RES::Ok)
                result = channel.CopyV2(source, archivedFile(archiveFolder, shape.GetName()), range);
        } catch (const FileError &error) {
            return fail(error, source);
        }
        if (result != CHANNEL_RES::Ok && !Exists(source))
            return fail(fileProblem(Txt::FileIsMissing, where, source));
        if (result != CHANNEL_RES::Ok) {
            leaveOut(source, where);
            continue;
        }
        m_channels.push_back(std::move(channel));
        ranges.push_back(range);
    }
    if (!alignChannels(ranges))
        return false;
    m_status = OXYBASE_OK;
    return true;
}

/// All channels get the time from the first block of any of them to the last; a file that was cut off is
/// recorded. False when the disk is full.
bool COxySet::alignChannels(const std::vector<COxyChannel::BlockRange> &ranges)
{
    // A recorder that is switched off may not have written its last sector: 39 blocks of the slowest channel.
    constexpr int noMatter = 60;
    COxyChannel::BlockRange whole;
    for (const COxyChannel::BlockRange &range : ranges)
        whole = {std::min(whole.first, range.first), std::max(whole.last, range.last)};
    if (whole.first > whole.last)
        return true;
    for (std::size_t i = 0; i < m_channels.size(); ++i) {
        COxyChannel &channel = m_channels[i];
        COxyChannel::BlockRange range = ranges[i];
        if (range.first > range.last) // a file without blocks
            range = {whole.first, whole.first - 1, range.endsWithinBlock};
        if (range.endsWithinBlock && whole.last - range.last > noMatter)
            m_errors.push_back(
                incorrectFile(Txt::FileIsTruncated, "COxySet::CopySet", channelFile(channel.GetName())));
        try {
            if (channel.FillWithDefaultblocks(range.first - whole.first, whole.last - range.last))
                continue;
        } catch (const FileError &error) {
            return fail(error, channelFile(channel.GetName()));
        }
        leaveOut(channel.path(), "COxySet::CopySet");
        QFile::remove(channel.path());
        channel.SetInError();
    }
    std::erase_if(m_channels, &COxyChannel::IsInvalid);
    return true;
}

bool COxySet::CheckChanFiles(const QString &archiveFolder, const std::stop_token &stop)
{
    if (m_channels.empty()) {
        const ProfileFile description(archivedFile(archiveFolder, ini));
        COxyChannel channel;
        for (int n = 0; channel.SetupFromConstant(description, n); ++n)
            m_channels.push_back(channel);
    }
    for (COxyChannel &channel : m_channels) {
        if (stop.stop_requested())
            return cancelled();
        checkChannelFile(channel, archivedFile(archiveFolder, channel.GetName()));
        channel.Release();
    }
    m_status = OXYBASE_OK;
    return true;
}

void COxySet::checkChannelFile(COxyChannel &channel, const QString &path)
{
    constexpr auto loading = "COxyChannel::Load()";
    constexpr auto where = "COxySet::CheckChanFiles";
    CHANNEL_RES result = channel.Load(path);
    const bool isLoaded = result == CHANNEL_RES::Ok;
    if (isLoaded)
        result = channel.CheckChannel(m_serialNumber, m_date, m_time);

    CError error;
    switch (result) {
    case CHANNEL_RES::Ok:
        return;
    case CHANNEL_RES::Missing:
        error = fileProblem(Txt::FileIsMissing, loading, path);
        break;
    case CHANNEL_RES::TooLarge:
        error = incorrectFile(Txt::FilesLargerThan4GBytesInSizeCannot, loading, path);
        break;
    case CHANNEL_RES::WrongSize:
        error = incorrectFile(Txt::TheSizeOfFileIsIncorrect, loading, path);
        error.AddDescArg(path);
        break;
    case CHANNEL_RES::FileError:
        error = fileProblem(Txt::UnableToOpenFile, loading, path);
        break;
    case CHANNEL_RES::BadBlocks:
        error = fileProblem(Txt::FileIncorrectBlockSDataForThose, where, path);
        error.SetType(CError::EErrorType::Warning);
        error.AddDescArg(QString::number(channel.GetBlocksInError().size()));
        break;
    case CHANNEL_RES::NoSeparator:
        error = incorrectFile(Txt::IncorrectSeparator, where, path);
        break;
    case CHANNEL_RES::OtherSerialNumber:
        error = incorrectFile(Txt::IncorrectFor, where, path);
        error.AddDescArg(Txt::SerialNumber);
        error.AddDescArg(Txt::CPAP);
        break;
    case CHANNEL_RES::OtherTimestamp:
        error = incorrectFile(Txt::FileCreationTimestampDoesNotMatchGeneration, where, path);
        break;
    default:
        error = fileProblem(Txt::FileIsIncorrect, isLoaded ? where : loading, path);
    }
    m_errors.push_back(std::move(error));
}

/// Which of a channel's two files takes the place of both; `channel` then describes that one. Neither when
/// that would lose a good block or one cannot be read: a clock that was reset gives two nights one name.
COxySet::Kept COxySet::chooseFile(COxyChannel &channel, const QString &archived, const QString &filed) const
{
    if (!Exists(filed) || channel.GetStatus() == ChannelStatus::NotFound)
        return Kept::Archived;
    const std::optional<QByteArray> archivedBytes = contentOf(archived), filedBytes = contentOf(filed);
    if (!archivedBytes || !filedBytes)
        return Kept::Neither;
    if (archivedBytes == filedBytes)
        return Kept::Filed;

    COxyChannel before = channel;
    if (before.Load(filed) == CHANNEL_RES::Ok)
        before.CheckChannel(m_serialNumber, m_date, m_time);
    before.Release();
    const auto ours = channel.goodBlocks(*archivedBytes), theirs = channel.goodBlocks(*filedBytes);
    if (!before.IsInvalid() && holdsAll(theirs, ours)) {
        channel = std::move(before);
        return Kept::Filed;
    }
    return holdsAll(ours, theirs) && (before.IsInvalid() || !channel.IsInvalid()) ? Kept::Archived
                                                                                  : Kept::Neither;
}

bool COxySet::Move(const QString &sourceFolder, const QString &destinationFolder, const std::stop_token &stop)
{
    std::vector<COxyChannel> channels = m_channels;
    std::vector<Kept> kept;
    for (COxyChannel &channel : channels)
        kept.push_back(chooseFile(channel, archivedFile(sourceFolder, channel.GetName()),
                                  archivedFile(destinationFolder, channel.GetName())));
    if (std::ranges::count(kept, Kept::Neither) > 0) {
        leaveOut(cardFile(ini), "COxySet::Move");
        m_status = OXYSET_LEFT_OUT;
        return false;
    }
    struct Step {
        QString source, destination;
        bool exchanged;
    };
    std::vector<Step> steps;
    std::vector<QString> leftovers; ///< sources that are not needed any more

    const auto moveOne = [&](const QString &extension, Kept which) {
        const QString source = archivedFile(sourceFolder, extension);
        const QString destination = archivedFile(destinationFolder, extension);
        if (!Exists(destination)) {
            const QFileInfo from(source), to(destination);
            if (!MoveOneFile(from.fileName(), from.path(), to.path(), stop))
                return false;
            steps.push_back({source, destination, false});
            return true;
        }
        leftovers.push_back(source);
        if (which == Kept::Filed || haveSameContent(source, destination))
            return true;
        if (const Outcome outcome = exchangeFiles(source, destination); outcome != Outcome::Done)
            return fail(outcome, Txt::CantMoveFileTo, source, QFileInfo(destination).path());
        steps.push_back({source, destination, true});
        return true;
    };

    // It tells how fine the pressure was recorded, and stays with a pressure that only the filed night has.
    const QString pressure = ChannelSpec::GetPressureCH_Name();
    const bool describesFiledPressure = Exists(archivedFile(destinationFolder, pressure)) &&
                                        std::ranges::count(m_channels, pressure, &COxyChannel::GetName) == 0;
    bool complete = moveOne(ini, describesFiledPressure ? Kept::Filed : Kept::Archived);
    for (std::size_t i = 0; complete && i < m_channels.size(); ++i)
        complete =
            m_channels[i].GetStatus() == ChannelStatus::NotFound || moveOne(m_channels[i].GetName(), kept[i]);
    if (!complete) {
        for (; !steps.empty(); steps.pop_back()) {
            const Step &step = steps.back();
            step.exchanged ? exchangeFiles(step.source, step.destination)
                           : moveFile(step.destination, step.source);
        }
        return false;
    }
    for (const QString &file : leftovers)
        QFile::remove(file);
    m_channels = std::move(channels);
    m_id = m_time;
    m_status = OXYBASE_OK;
    return true;
}

bool COxySet::AddToIndex(CSLDataOxyIndex &index) const
{
    bool isNew = true;
    for (const COxyChannel &channel : m_channels)
        isNew = index.AddData(m_date, m_time, channel.properties(), channel.HasSPO2Data(),
                              channel.HasCORDIXData()) &&
                isNew;
    return isNew;
}

QString COxySet::GetPath(const QString &base, bool split) const
{
    std::optional<QString> folder;
    if (split && m_serialNumber.size() > 8) {
        folder = safeChild(base, m_serialNumber.left(5));
        folder = folder ? safeChild(*folder, m_serialNumber.right(8)) : folder;
    } else {
        folder = safeChild(base, m_serialNumber);
    }
    return folder ? safeChild(*folder, m_date).value_or(QString()) : QString();
}

void COxySet::InsertMissingChannels(const QString &archiveFolder) const
{
    ProfileFile description(archivedFile(archiveFolder, ini));
    const auto section = [](int n) { return CHANPFX + QString::number(n); };
    int count = 0;
    std::vector<QString> names;
    for (; description.contains(section(count), "Name"); ++count)
        names.push_back(description.text(section(count), "Name"));
    ProfileFile::Changes changes(description);
    for (const QLatin1StringView name : {CMD, NSD}) {
        if (std::ranges::find(names, name) != names.end() || !Exists(archivedFile(archiveFolder, name)))
            continue;
        const QString added = section(count++);
        description.setText(added, "Name", name);
        description.setText(added, "Description", "NO");
        description.setText(added, "Unit", {});
        for (const auto &[key, value] :
             {std::pair("Type", 4), {"Min", 0}, {"Max", 255}, {"Freq", 25}, {"Bit", 8}})
            description.setNumber(added, key, value);
    }
}
