#include "app/shell/dump_finder.h"

#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_registry.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/data/card/recorder_set.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

#include <optional>

namespace
{

struct DumpIdentity {
    QString serialNumber;
    DeviceType type = DeviceType::None;
};

/// What the first bytes of a memory image and the device data behind them say; nothing for another file.
std::optional<DumpIdentity> ReadRamFileIdentity(const QString &path)
{
    constexpr qint64 headerSize = 73, serialNumberSize = 40;
    constexpr int hardwareAt = 16, imageAddressAt = 51, identityAddressAt = 67;
    QFile file(path);
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly)) // reading a pipe might never end
        return std::nullopt;
    const QByteArray header = file.read(headerSize);
    if (header.size() < headerSize)
        return std::nullopt;
    const auto *bytes = reinterpret_cast<const unsigned char *>(header.constData());

    DumpIdentity dump;
    dump.type = DeviceTypeHWtoSW(static_cast<DEVICE_TYPE_HARDWARE>(bytes[hardwareAt]));
    if (!isAutoCpap(dump.type) && !isBilevel(dump.type))
        return std::nullopt;
    // Addresses count words of two bytes.
    const qint64 headerLength = CDM::Btoi(bytes, 0, 2, true);
    const qint64 position = headerLength + 2 * (static_cast<qint64>(CDM::htoi(bytes + identityAddressAt, 6)) -
                                                static_cast<qint64>(CDM::htoi(bytes + imageAddressAt, 6)));
    if (position < headerLength || !file.seek(position))
        return std::nullopt;
    const QByteArray identity = file.read(serialNumberSize);
    if (identity.size() < serialNumberSize)
        return std::nullopt;
    for (int i = 1; i < identity.size() && identity[i] != '\0'; i += 2)
        dump.serialNumber += QLatin1Char(identity[i]);
    dump.serialNumber = dump.serialNumber.trimmed();
    return dump;
}

/// The recordings beside a dump whose INI file names the same device, and damaged ones of which a channel
/// does: without any the user could not ask for curves, and would not hear of them.
int CountHDSets(const QString &folder, const QString &serialNumber)
{
    if (serialNumber.isEmpty())
        return 0;
    int count = 0;
    for (const FolderEntry &set : entriesOf(folder).value_or(std::vector<FolderEntry>())) {
        if (!set.isFolder || set.isLink)
            continue;
        const QString path = folder + '/' + set.name + '/';
        int named = 0;
        for (const FolderEntry &file : entriesOf(path).value_or(std::vector<FolderEntry>()))
            if (file.name.endsWith(".ini", Qt::CaseInsensitive) && COxySet::isIniFile(path + file.name) &&
                ProfileFile(path + file.name).text("Create Info", "Serial Number").trimmed() == serialNumber)
                ++named;
        const bool isDamaged =
            named == 0 && COxySet(serialNumber, {}, {}, set.name).isNamedInChannels(folder);
        count += isDamaged ? 1 : named;
    }
    return count;
}

/// Adds what it finds in a folder and below it.
class Scanner
{
public:
    Scanner(const QString &patientRoot, const QString &placeholder, const std::function<bool()> &mayGoOn,
            std::vector<COxyFileSelectGridSourceLine> &lines)
        : m_registry(patientRoot), m_placeholder(placeholder), m_mayGoOn(mayGoOn), m_lines(lines)
    {
        m_registry.Load();
    }

    void scan(const QString &folder, bool examinesFiles);

private:
    struct Dump {
        QString extension;
        DumpIdentity identity;
    };

    COxyFileSelectGridSourceLine lineOf(const QString &folder, const QString &baseName,
                                        const Dump &dump) const;

    CPUIDFinder m_registry;
    const QString m_placeholder;
    const std::function<bool()> &m_mayGoOn;
    std::vector<COxyFileSelectGridSourceLine> &m_lines;
};

void Scanner::scan(const QString &folder, bool examinesFiles)
{
    // Devices write into "1234R...", and there into folders with eight digits.
    static const QRegularExpression deviceFolder("[0-9]{4}[Rr]"), dataFolder("[0-9]{8}");
    const auto entries = m_mayGoOn() ? putNamesRight(folder) : std::nullopt;
    if (!entries)
        return;

    std::map<QString, Dump> dumps; // by file name without extension
    for (const FolderEntry &entry : *entries) {
        const QFileInfo file(folder + '/' + entry.name);
        const QString extension = file.suffix().toUpper(), baseName = file.completeBaseName();
        const bool isImage = extension == "RAM", isBackup = extension == "BKP" && !dumps.contains(baseName);
        if (!examinesFiles || entry.isFolder || (!isImage && !isBackup))
            continue;
        if (const auto identity = ReadRamFileIdentity(file.filePath()))
            dumps[baseName] = {file.suffix(), *identity};
    }
    for (const auto &[baseName, dump] : dumps)
        m_lines.push_back(lineOf(folder, baseName, dump));

    for (const FolderEntry &entry : *entries) {
        const QString path = folder + '/' + entry.name;
        const bool holdsData = path.contains(dataFolder);
        if (entry.isFolder && !entry.isLink && (holdsData || path.contains(deviceFolder)))
            scan(path, holdsData);
    }
}

COxyFileSelectGridSourceLine Scanner::lineOf(const QString &folder, const QString &baseName,
                                             const Dump &dump) const
{
    COxyFileSelectGridSourceLine line;
    line.m_BaseName = baseName;
    line.m_Extension = dump.extension;
    line.m_Folder = folder;
    line.m_LastWriteTime = CMyOleDateTime::fromUnixTime(
        QFileInfo(folder + '/' + line.GetFileName()).lastModified().toSecsSinceEpoch());
    line.m_SerialNumber = dump.identity.serialNumber;
    line.m_DeviceType = dump.identity.type;
    line.m_HDSetCount = CountHDSets(folder, line.m_SerialNumber);
    const auto patient = m_registry.FindBySerialNumber(line.m_SerialNumber);
    line.m_PatientID = patient ? patient->puid : m_placeholder;
    line.m_PatientName = patient ? patient->GetDisplayName() : QStringLiteral("-");
    return line;
}

} // namespace

bool COxyFileSelectGridSourceEngine::GetCellText(int column, int row, QString &out) const
{
    if (row < 0 || row >= GetRowCount())
        return false;
    const COxyFileSelectGridSourceLine &line = m_Lines[static_cast<std::size_t>(row)];
    switch (column) {
    case SerialNumber:
        out = line.m_SerialNumber;
        return true;
    case MachineType:
        out = text(DeviceTypeToIDS(line.m_DeviceType));
        return true;
    case FileName:
        out = line.m_BaseName;
        return true;
    case FileDate:
        out = line.m_LastWriteTime.Format(text(Txt::DatePattern));
        return true;
    case RecordingCount:
        out = QString::number(line.m_HDSetCount);
        return true;
    case PatientId:
        out = line.m_PatientID;
        return true;
    case PatientName:
        out = line.m_PatientName;
        return true;
    case Path:
        out = line.m_Folder + '/' + line.GetFileName();
        return true;
    default:
        return false;
    }
}

void COxyFileSelectGridSourceEngine::SetParameter(const QString &value, Parameter parameter)
{
    (parameter == Parameter::Folder ? m_SourceFolder : m_PlaceholderText) = value;
}

void COxyFileSelectGridSourceEngine::Clear()
{
    m_SourceFolder.clear();
    m_Lines.clear();
}

bool COxyFileSelectGridSourceEngine::Scan(const std::function<bool()> &mayGoOn)
{
    if (!m_SourceFolder.isEmpty())
        Scanner(m_PatientRoot, m_PlaceholderText, mayGoOn, m_Lines).scan(m_SourceFolder, true);
    return !m_Lines.empty();
}
