#pragma once

#include <QString>

#include <map>

/// The settings of the automatic event detection on a recording, kept in its ".alg" file.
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

    bool SaveInFile(const QString &path);
    /// A file that cannot be read changes nothing; a parameter missing in it becomes 0.
    bool LoadFromFile(const QString &path);

private:
    void UpdateContainer();
    void UpdateValues();

    std::map<QString, int> m_container;
};
