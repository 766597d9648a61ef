#pragma once

#include "common/foundation/values/date_time.h"

#include <QByteArray>
#include <QString>

#include <vector>

/// One channel of a recording, as its header describes it.
struct AcqChannel {
    enum class File {
        FromTemplate, ///< its extension is the template's value for the description, else the code
        Numbered,     ///< "CH" and the channel's number; the header calls it by its code
        None
    };

    QString Code, Description, Type, Unit, Min, Max;
    int Freq = 0; ///< samples a second
    int bits = 8;
    File file = File::FromTemplate;
};

/// What differs between the kinds of recording.
struct RecordingLayout {
    std::vector<AcqChannel> channels; ///< those without a file come last
    int longestExtension = 0;
    bool hasEventSections = false;
    double blockSeconds = 0;
};

/// The bytes of one block: an entry for each channel that has a file.
using RecordedBlock = std::vector<QByteArray>;

/// Live signals on their way to the folder "DATA": a header and one file of raw samples for each channel.
/// Whatever cannot be written throws FileError.
class Recording
{
public:
    static constexpr int longestName = 8;
    static const QString refusedCharacters; ///< in a name

    static bool exists(const QString &name);

    /// Replaces an earlier recording of that name. Nothing is touched when the name or an extension of the
    /// template is refused.
    Recording(QString name, RecordingLayout layout);

    const QString &name() const { return m_name; }
    /// Not set before setStart().
    const CMyOleDateTime &start() const { return m_start; }
    int seconds() const;

    void setStart(const CMyOleDateTime &time);
    /// To all files or to none, so that the channels stay in step.
    void append(const RecordedBlock &block);
    /// Writes the durations.
    void close();

private:
    struct ChannelFile {
        QString path;
        qint64 size = 0;
    };

    QString pathOf(const QString &extension) const;
    std::vector<QString> channelNames() const;
    void findFiles(const std::vector<QString> &names);
    void removeFormer() const;
    void writeHeader(const std::vector<QString> &names) const;
    void writeStartRecord(std::initializer_list<std::pair<const char *, int>> values) const;

    QString m_name;
    RecordingLayout m_layout;
    QString m_header;
    std::vector<ChannelFile> m_files;
    CMyOleDateTime m_start;
    int m_blocks = 0;
};
