#pragma once

#include <QString>

#include <map>
#include <optional>
#include <utility>
#include <vector>

/// Nights and their periods, each with a tick. A night is ticked exactly when all its periods are.
/// Nights and periods are ordered by their keys.
class TickRows
{
public:
    struct Detail {
        std::vector<QString> texts;
        bool checked = false;
    };
    using DetailKey = std::pair<QString, QString>; ///< of the night and of the period

    void addRoot(const QString &key, const QString &label) { m_roots[key] = label; }
    /// False without a text or for a night that was not added.
    bool addDetail(const QString &rootKey, const QString &detailKey, std::vector<QString> texts,
                   bool checked);

    /// The labels of the nights.
    const std::map<QString, QString> &roots() const { return m_roots; }
    const std::map<DetailKey, Detail> &details() const { return m_details; }
    Detail *find(const DetailKey &key);
    /// Nothing for an unknown night.
    std::optional<bool> rootChecked(const QString &key) const;

    /// Ticks or unticks a whole night; false when it is unknown.
    bool setRoot(const QString &key, bool checked);
    void setAll(bool checked);

    /// What a click on a tick does when the ticked periods form one run, also across nights: a night is
    /// ticked alone, a period joins the nearest run, and unticking one inside a run clears the run.
    void toggleRootInRun(const QString &key);
    void toggleDetailInRun(const DetailKey &key);

private:
    std::map<QString, QString> m_roots;
    std::map<DetailKey, Detail> m_details;
};
