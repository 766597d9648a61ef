#include "common/controls/lists/tick_rows.h"

#include <algorithm>
#include <iterator>

namespace
{

constexpr auto isChecked = [](const auto &detail) { return detail.second.checked; };

/// Unticks from here up to the first period that is not ticked.
template <typename Iterator>
void clearRun(Iterator from, Iterator end)
{
    for (; from != end && isChecked(*from); ++from)
        from->second.checked = false;
}

/// Ticks everything from here up to the next ticked period; nothing when none follows.
template <typename Iterator>
bool joinRun(Iterator from, Iterator end)
{
    const Iterator run = std::find_if(from, end, isChecked);
    if (run == end)
        return false;
    std::for_each(from, run, [](auto &detail) { detail.second.checked = true; });
    return true;
}

} // namespace

bool TickRows::addDetail(const QString &rootKey, const QString &detailKey, std::vector<QString> texts,
                         bool checked)
{
    if (texts.empty() || !m_roots.contains(rootKey))
        return false;
    m_details[{rootKey, detailKey}] = {std::move(texts), checked};
    return true;
}

TickRows::Detail *TickRows::find(const DetailKey &key)
{
    const auto found = m_details.find(key);
    return found == m_details.end() ? nullptr : &found->second;
}

std::optional<bool> TickRows::rootChecked(const QString &key) const
{
    if (!m_roots.contains(key))
        return std::nullopt;
    return std::all_of(m_details.begin(), m_details.end(),
                       [&](const auto &detail) { return detail.first.first != key || isChecked(detail); });
}

bool TickRows::setRoot(const QString &key, bool checked)
{
    for (auto &[detailKey, detail] : m_details)
        if (detailKey.first == key)
            detail.checked = checked;
    return m_roots.contains(key);
}

void TickRows::setAll(bool checked)
{
    for (auto &[key, detail] : m_details)
        detail.checked = checked;
}

void TickRows::toggleRootInRun(const QString &key)
{
    const bool checked = rootChecked(key).value_or(true);
    setAll(false);
    setRoot(key, !checked);
}

void TickRows::toggleDetailInRun(const DetailKey &key)
{
    const auto clicked = m_details.find(key);
    if (clicked == m_details.end())
        return;
    clicked->second.checked = !clicked->second.checked;
    const auto before = std::make_reverse_iterator(clicked);
    const auto after = std::next(clicked);
    if (clicked->second.checked) {
        if (!joinRun(before, m_details.rend()))
            joinRun(after, m_details.end());
    } else if (before != m_details.rend() && isChecked(*before)) {
        clearRun(after, m_details.end());
        clearRun(before, m_details.rend());
    }
}
