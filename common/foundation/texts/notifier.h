#pragma once

#include "common/foundation/texts/error_record.h"

#include <QString>

#include <memory>
#include <vector>

/// How code without windows tells the user something, from any thread.
/// The application shows message boxes on the user-interface thread; tests collect the calls.
class Notifier
{
public:
    virtual ~Notifier() = default;

    virtual void tell(const QString &message) = 0;
    /// What has succeeded. All else that is told is a warning.
    virtual void confirm(const QString &message) { tell(message); }
    virtual void tell(const std::vector<CError> &errors) = 0;
    /// Shows a file or folder that has just been written.
    virtual void open(const QString &path) = 0;

    /// The one in use; until another is installed, texts go to the standard error output.
    static Notifier &current();
    static void install(std::shared_ptr<Notifier> notifier);

private:
    friend class HeldMessages;
    /// In place of the installed one; null ends that.
    static void putInFront(Notifier *notifier);
};
