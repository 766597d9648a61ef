#include "common/foundation/therapy/detection_parameters.h"

#include "common/foundation/files/stored_file.h"

#include <QStringList>

AlgoAdvParameters::AlgoAdvParameters()
{
    UpdateContainer();
}

void AlgoAdvParameters::UpdateContainer()
{
    m_container = {
#define DETECTION_PARAMETER(name, value) {#name, m_##name},
#include "common/foundation/therapy/detection_parameters.inc"
#undef DETECTION_PARAMETER
    };
}

void AlgoAdvParameters::UpdateValues()
{
#define DETECTION_PARAMETER(name, value) m_##name = m_container[#name];
#include "common/foundation/therapy/detection_parameters.inc"
#undef DETECTION_PARAMETER
}

QString AlgoAdvParameters::toLines()
{
    UpdateContainer();
    QString lines;
    for (const auto &[name, value] : m_container)
        lines += name + ',' + QString::number(value) + "\r\n";
    return lines;
}

void AlgoAdvParameters::setFromLines(const QString &lines)
{
    m_container.clear();
    for (const QString &line : lines.split('\n')) {
        const QStringList parts = line.split(',');
        if (parts.size() == 2)
            m_container[parts[0]] = parts[1].toInt();
    }
    UpdateValues();
}

bool AlgoAdvParameters::SaveInFile(const QString &path)
{
    try {
        writeWholeFile(path, toLines().toLatin1());
    } catch (const FileError &) {
        return false;
    }
    return true;
}

bool AlgoAdvParameters::LoadFromFile(const QString &path)
{
    try {
        setFromLines(QString::fromLatin1(readWholeFile(path)));
    } catch (const FileError &) {
        return false;
    }
    return true;
}
