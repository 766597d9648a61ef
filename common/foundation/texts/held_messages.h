#pragma once

#include <QStringList>

/// While one lives, whatever is told through the Notifier waits; the last one to go tells it, in order. For
/// boxes that show how far a work is: a message beside them could be neither read nor answered.
class HeldMessages
{
public:
    HeldMessages();
    ~HeldMessages();
    HeldMessages(const HeldMessages &) = delete;
    HeldMessages &operator=(const HeldMessages &) = delete;

    /// The texts that this thread has told, for a box that says them itself: they are not told again.
    QStringList takeTexts();
};
