#include "common/foundation/files/profile_file.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/pending_file.h"
#include "common/foundation/files/stored_file.h"

#include <QStringList>

#include <algorithm>
#include <map>
#include <memory>

namespace
{

constexpr QChar storedLineBreak = QChar::LineSeparator;

bool same(const QString &a, const QString &b)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

bool isQuoted(const QString &value)
{
    return value.size() >= 2 && (value.front() == '"' || value.front() == '\'') &&
           value.back() == value.front();
}

QString readValue(const QString &field)
{
    QString value = field.trimmed();
    if (isQuoted(value))
        value = value.mid(1, value.size() - 2);
    return value.replace(storedLineBreak, '\n');
}

QString writtenValue(QString value)
{
    value.replace("\r\n", "\n").replace('\r', '\n').replace('\n', storedLineBreak);
    return value != value.trimmed() || isQuoted(value) ? '"' + value + '"' : value;
}

} // namespace

ProfileFile::ProfileFile(QString path) : m_path(std::move(path))
{
    reload();
}

void ProfileFile::reload()
{
    const std::lock_guard lock(m_mutex);
    m_unsaved.clear();
    read();
}

/// A file that cannot be read just now keeps the values that it had.
void ProfileFile::read() const
{
    m_stamp = FileStamp::of(m_path);
    m_unreadable = false;
    try {
        m_lines = parse(readWholeText(m_path));
    } catch (const FileError &error) {
        m_unreadable = error.cause != FileError::Cause::Missing;
        if (!m_unreadable)
            m_lines.clear();
    }
    for (const Edit &edit : m_unsaved)
        edit(m_lines);
}

ProfileFile::Lines &ProfileFile::lines() const
{
    if (m_readings == 0 && FileStamp::of(m_path) != m_stamp)
        read();
    return m_lines;
}

ProfileFile::Lines ProfileFile::parse(const QString &text)
{
    Lines result;
    QString section;
    QStringList lines = text.split('\n');
    if (lines.back().isEmpty())
        lines.pop_back();
    for (QString &raw : lines) {
        if (raw.endsWith('\r'))
            raw.chop(1);
        const QString line = raw.trimmed();
        Line parsed{raw, section, {}, {}};
        const qsizetype equals = line.indexOf('=');
        if (line.startsWith('[') && line.contains(']')) {
            section = line.mid(1, line.indexOf(']') - 1).trimmed();
            parsed.section = section;
        } else if (equals > 0 && !line.startsWith(';')) {
            parsed.key = line.left(equals).trimmed();
            parsed.value = readValue(line.mid(equals + 1));
        }
        result.push_back(std::move(parsed));
    }
    return result;
}

ProfileFile::Lines::iterator ProfileFile::find(Lines &lines, const QString &section, const QString &key)
{
    return std::ranges::find_if(lines, [&](const Line &line) {
        return !line.key.isEmpty() && same(line.key, key) && same(line.section, section);
    });
}

QString ProfileFile::text(const QString &section, const QString &key, const QString &absent) const
{
    const std::lock_guard lock(m_mutex);
    const auto line = find(lines(), section, key);
    return line != m_lines.end() && !line->value.isEmpty() ? line->value : absent;
}

int ProfileFile::number(const QString &section, const QString &key, int absent) const
{
    const QString value = text(section, key);
    if (value.isEmpty())
        return absent;
    qsizetype end = value.startsWith('-') || value.startsWith('+') ? 1 : 0;
    while (end < value.size() && value[end] >= '0' && value[end] <= '9')
        ++end;
    return value.left(end).toInt();
}

bool ProfileFile::contains(const QString &section, const QString &key) const
{
    const std::lock_guard lock(m_mutex);
    const auto line = find(lines(), section, key);
    return line != m_lines.end();
}

std::vector<QString> ProfileFile::sections() const
{
    const std::lock_guard lock(m_mutex);
    std::vector<QString> names;
    for (const Line &line : lines())
        if (!line.section.isEmpty() &&
            std::ranges::none_of(names, [&](const QString &name) { return same(name, line.section); }))
            names.push_back(line.section);
    return names;
}

std::vector<QString> ProfileFile::keys(const QString &section) const
{
    const std::lock_guard lock(m_mutex);
    std::vector<QString> names;
    for (const Line &line : lines())
        if (!line.key.isEmpty() && same(line.section, section))
            names.push_back(line.key);
    return names;
}

bool ProfileFile::put(Lines &lines, const QString &section, const QString &key, const QString &value)
{
    const QString written = writtenValue(value);
    Line line{key + '=' + written, section, key, readValue(written)};
    if (const auto old = find(lines, section, key); old != lines.end()) {
        if (old->value == line.value)
            return false;
        line.raw = old->key + '=' + written;
        *old = std::move(line);
        return true;
    }
    const auto last = std::find_if(lines.rbegin(), lines.rend(), [&](const Line &candidate) {
        return same(candidate.section, section) && !candidate.raw.trimmed().isEmpty();
    });
    if (last == lines.rend()) {
        lines.push_back({'[' + section + ']', section, {}, {}});
        lines.push_back(std::move(line));
    } else {
        lines.insert(last.base(), std::move(line));
    }
    return true;
}

bool ProfileFile::setText(const QString &section, const QString &key, const QString &value)
{
    return change([=](Lines &lines) { return put(lines, section, key, value); });
}

bool ProfileFile::setNumber(const QString &section, const QString &key, int value)
{
    return setText(section, key, QString::number(value));
}

bool ProfileFile::remove(const QString &section, const QString &key)
{
    return change([=](Lines &lines) {
        return std::erase_if(lines, [&](const Line &line) {
                   return !line.key.isEmpty() && same(line.key, key) && same(line.section, section);
               }) > 0;
    });
}

bool ProfileFile::removeSection(const QString &section)
{
    return change([=](Lines &lines) {
        return std::erase_if(lines, [&](const Line &line) { return same(line.section, section); }) > 0;
    });
}

bool ProfileFile::change(Edit edit)
{
    const std::lock_guard lock(m_mutex);
    if (edit(lines()) || m_unreadable)
        m_unsaved.push_back(std::move(edit));
    return m_gathering > 0 || write();
}

bool ProfileFile::write()
{
    if (m_unsaved.empty())
        return true;
    const ChangeLock lock(m_path);
    if (!lock)
        return false;
    read();
    if (m_unreadable)
        return false;
    QString content;
    for (const Line &line : m_lines)
        content += line.raw + "\r\n";
    try {
        PendingFile file(m_path);
        file.keepGroup();
        file.write(content.toUtf8());
        file.commit();
    } catch (const FileError &) {
        return false;
    }
    m_unsaved.clear();
    m_stamp = FileStamp::of(m_path);
    return true;
}

ProfileFile::Changes::Changes(ProfileFile &profile) : m_profile(profile)
{
    const std::lock_guard lock(m_profile.m_mutex);
    ++m_profile.m_gathering;
}

ProfileFile::Changes::~Changes()
{
    const std::lock_guard lock(m_profile.m_mutex);
    if (--m_profile.m_gathering == 0)
        m_profile.write();
}

bool ProfileFile::Changes::save()
{
    const std::lock_guard lock(m_profile.m_mutex);
    return m_profile.write();
}

ProfileFile::Reading::Reading(const ProfileFile &profile) : m_profile(profile), m_lock(profile.m_mutex)
{
    m_profile.lines();
    ++m_profile.m_readings;
}

ProfileFile::Reading::~Reading()
{
    --m_profile.m_readings;
}

ProfileFile &appProfile()
{
    // One object for each path, kept to the end: whoever holds a reference may go on using it.
    static std::mutex mutex;
    static std::map<QString, std::unique_ptr<ProfileFile>> profiles;
    const std::lock_guard lock(mutex);
    auto &profile = profiles[AppFolders::profile()];
    if (!profile)
        profile = std::make_unique<ProfileFile>(AppFolders::profile());
    return *profile;
}
