#pragma once

#include "common/foundation/texts/notifier.h"

#include <QObject>

#include <functional>

/// Tells the user by message boxes. On the user-interface thread a call returns when the box has been closed,
/// on any other at once: whoever stops that thread may be waiting for it.
class BoxNotifier : public QObject, public Notifier
{
public:
    void tell(const QString &message) override;
    void confirm(const QString &message) override;
    void tell(const std::vector<CError> &errors) override;
    void open(const QString &path) override;

private:
    /// Hands a worker's call to the user-interface thread, where messages may be held by then. False there.
    bool postpone(std::function<void()> call);
};
