#pragma once

#include <QString>

#include <map>

/// The settings of the automatic event detection on a recording. A patient's last ones are kept in his ".alg"
/// file, those that scored a night in its file of events.
class AlgoAdvParameters
{
public:
    AlgoAdvParameters();

#define DETECTION_PARAMETER(name, value)                                                                     \
    int get##name() const                                                                                    \
    {                                                                                                        \
        return m_##name;                                                                                     \
    }                                                                                                        \
    void set##name(int newValue)                                                                             \
    {                                                                                                        \
        m_##name = newValue;                                                                                 \
    }                                                                                                        \
                                                                                                             \
private:                                                                                                     \
    int m_##name = value;                                                                                    \
                                                                                                             \
public:
#include "common/foundation/therapy/detection_parameters.inc"
#undef DETECTION_PARAMETER

    /// The values by name, for the dialog that edits them; comparing looks at these alone.
    std::map<QString, int> &getContainer()
    {
        return m_container;
    }
    bool operator==(const AlgoAdvParameters &other) const
    {
        return m_container == other.m_container;
    }

    /// A line for each parameter, as the files hold them.
    QString toLines();
    /// A parameter missing in them becomes 0.
    void setFromLines(const QString &lines);
    bool SaveInFile(const QString &path);
    /// A file that cannot be read changes nothing.
    bool LoadFromFile(const QString &path);

private:
    void UpdateContainer();
    void UpdateValues();

    std::map<QString, int> m_container;
};
