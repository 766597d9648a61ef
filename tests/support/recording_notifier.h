#pragma once

#include "common/foundation/texts/notifier.h"

#include <mutex>

/// Collects what the program tells its user.
class RecordingNotifier : public Notifier
{
public:
    /// Installs a new one and hands it out; the console takes over again with restore().
    static std::shared_ptr<RecordingNotifier> install()
    {
        auto notifier = std::make_shared<RecordingNotifier>();
        Notifier::install(notifier);
        return notifier;
    }
    static void restore() { Notifier::install(nullptr); }

    void tell(const QString &message) override
    {
        const std::lock_guard lock(m_mutex);
        m_messages.push_back(message);
    }
    void tell(const std::vector<CError> &errors) override
    {
        const std::lock_guard lock(m_mutex);
        m_errors.insert(m_errors.end(), errors.begin(), errors.end());
    }
    void open(const QString &path) override
    {
        const std::lock_guard lock(m_mutex);
        m_opened.push_back(path);
    }

    std::vector<QString> messages() const { return copy(m_messages); }
    std::vector<CError> errors() const { return copy(m_errors); }
    std::vector<QString> opened() const { return copy(m_opened); }

private:
    template <typename T>
    std::vector<T> copy(const std::vector<T> &list) const
    {
        const std::lock_guard lock(m_mutex);
        return list;
    }

    mutable std::mutex m_mutex;
    std::vector<QString> m_messages;
    std::vector<CError> m_errors;
    std::vector<QString> m_opened;
};
