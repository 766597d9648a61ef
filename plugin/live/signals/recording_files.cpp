#include "plugin/live/signals/recording_files.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/values/calendar_day.h"
#include "common/foundation/values/clock.h"

#include <QDateTime>
#include <QDir>
#include <QLocale>
#include <QSet>

#include <algorithm>
#include <stdexcept>

namespace
{

const QString headerExtension = "INI";
const QString templateSection = "Aq";

QString folder()
{
    return AppFolders::inHome("DATA");
}

[[noreturn]] void refuse(const QString &path, const QString &reason)
{
    throw FileError(path, FileError::Cause::Denied, reason);
}

void save(ProfileFile::Changes &changes, const ProfileFile &file)
{
    if (!changes.save())
        refuse(file.path(), "not written");
}

void writeToFile(const QString &path, QIODevice::OpenMode mode, const QByteArray &bytes)
{
    QFile file(path);
    if (!file.open(mode | QIODevice::Unbuffered) || file.write(bytes) != bytes.size())
        refuse(path, file.errorString());
}

/// Whichever kind of recording comes first fills the template with its own channels.
void createTemplate(ProfileFile &extensions, const std::vector<AcqChannel> &channels)
{
    ProfileFile::Changes changes(extensions);
    for (const AcqChannel &channel : channels)
        if (channel.file == AcqChannel::File::FromTemplate)
            extensions.setText(templateSection, channel.Description, channel.Code);
    changes.save(); // without it the codes serve, which are the same
}

/// In English, whatever the user's language.
QString creationDate()
{
    const CMyOleDateTime now = Clock::now();
    return QLocale::c().toString(calendarDay(now), u"dddd, MMMM dd, yyyy") + now.Format(" - %H:%M");
}

void describeChannel(ProfileFile &header, std::size_t number, const QString &name, const AcqChannel &channel)
{
    const QString section = "Chan" + QString::number(number);
    header.setText(section, "Name", name);
    header.setText(section, "Description", channel.Description);
    header.setText(section, "Type", channel.Type);
    header.setText(section, "Unit", channel.Unit);
    header.setText(section, "Min", channel.Min);
    header.setText(section, "Max", channel.Max);
    header.setNumber(section, "Freq", channel.Freq);
    header.setNumber(section, "Bit", channel.bits);
}

} // namespace

const QString Recording::refusedCharacters = QStringLiteral("_[]#~&/\\*.(){}=+^$\uFFB5%!:;,?");

/// "$$$" stands for the header while another program works on the recording.
bool Recording::exists(const QString &name)
{
    return std::ranges::any_of(std::initializer_list<QString>{headerExtension, "$$$"},
                               [&](const QString &extension) {
                                   const auto path = safeChild(folder(), name + '.' + extension);
                                   return path && QFile::exists(*path);
                               });
}

Recording::Recording(QString name, RecordingLayout layout)
    : m_name(std::move(name)), m_layout(std::move(layout)), m_header(pathOf(headerExtension))
{
    const std::vector<QString> names = channelNames();
    findFiles(names);
    if (!QDir().mkpath(folder()))
        refuse(folder(), "no folder");
    removeFormer();
    for (const ChannelFile &file : m_files)
        writeToFile(file.path, QIODevice::WriteOnly | QIODevice::Truncate, {});
    writeHeader(names);
}

QString Recording::pathOf(const QString &extension) const
{
    const QString file = m_name + '.' + extension;
    const std::optional<QString> path = safeChild(folder(), file);
    const auto isRefused = [](QChar character) { return refusedCharacters.contains(character); };
    if (!path || m_name.isEmpty() || std::ranges::any_of(m_name, isRefused))
        refuse(file, "no name for a file");
    return *path;
}

std::vector<QString> Recording::channelNames() const
{
    ProfileFile extensions(AppFolders::inHome("ACQ_AUTO.INI"));
    if (!QFile::exists(extensions.path()))
        createTemplate(extensions, m_layout.channels);
    std::vector<QString> names;
    for (const AcqChannel &channel : m_layout.channels)
        names.push_back(channel.file == AcqChannel::File::FromTemplate
                            ? extensions.text(templateSection, channel.Description, channel.Code)
                                  .left(m_layout.longestExtension)
                            : channel.Code);
    return names;
}

void Recording::findFiles(const std::vector<QString> &names)
{
    QSet<QString> taken{headerExtension};
    for (std::size_t i = 0; i < names.size() && m_layout.channels[i].file != AcqChannel::File::None; ++i) {
        const bool isNumbered = m_layout.channels[i].file == AcqChannel::File::Numbered;
        const QString extension = isNumbered ? "CH" + QString::number(i) : names[i];
        m_files.push_back({pathOf(extension)});
        if (taken.contains(extension.toUpper()))
            refuse(m_files.back().path, "named twice by the template");
        taken.insert(extension.toUpper());
    }
}

void Recording::removeFormer() const
{
    if (!exists(m_name))
        return;
    if (QFile::exists(m_header) && !QFile::remove(m_header))
        refuse(m_header, "not removed");
    for (const AcqChannel &channel : m_layout.channels)
        if (channel.file == AcqChannel::File::FromTemplate)
            QFile::remove(pathOf(channel.Code)); // one that stays is emptied, or named by no header
}

void Recording::writeHeader(const std::vector<QString> &names) const
{
    ProfileFile header(m_header);
    ProfileFile::Changes changes(header);
    header.setText("Create Info", "Created By", "KVO server");
    header.setText("Create Info", "Version", "Beta");
    header.setText("Create Info", "Date", creationDate());
    for (std::size_t i = 0; i < names.size(); ++i)
        describeChannel(header, i, names[i], m_layout.channels[i]);

    const ProfileFile blank(":/recording_header.ini");
    for (const QString &section : blank.sections())
        if (m_layout.hasEventSections || !section.startsWith("EVENT"))
            for (const QString &key : blank.keys(section))
                header.setText(section, key, blank.text(section, key));
    save(changes, header);
}

void Recording::writeStartRecord(std::initializer_list<std::pair<const char *, int>> values) const
{
    ProfileFile header(m_header);
    ProfileFile::Changes changes(header);
    for (const auto &[key, value] : values)
        header.setNumber("Start Record", key, value);
    save(changes, header);
}

int Recording::seconds() const
{
    return static_cast<int>(m_blocks * m_layout.blockSeconds);
}

void Recording::setStart(const CMyOleDateTime &time)
{
    const auto [year, month, day, hour, minute, second] = time.fields();
    writeStartRecord(
        {{"Hour", hour}, {"Min", minute}, {"Sec", second}, {"Day", day}, {"Month", month}, {"Year", year}});
    m_start = time;
}

void Recording::append(const RecordedBlock &block)
{
    if (block.size() != m_files.size())
        throw std::invalid_argument("a block of another kind of recording");
    try {
        for (std::size_t i = 0; i < block.size(); ++i)
            writeToFile(m_files[i].path, QIODevice::Append | QIODevice::ExistingOnly, block[i]);
    } catch (const FileError &) {
        for (const auto &[path, size] : m_files)
            if (QFile::exists(path))
                QFile::resize(path, size);
        throw;
    }
    for (std::size_t i = 0; i < block.size(); ++i)
        m_files[i].size += block[i].size();
    ++m_blocks;
}

void Recording::close()
{
    constexpr int hour = 3600;
    const int told = seconds() >= 24 * hour ? 23 * hour : seconds(); // a header cannot tell a whole day
    writeStartRecord({{"Programmed Record Duration", told / hour + 1}, {"Real Record Duration", told}});
}
