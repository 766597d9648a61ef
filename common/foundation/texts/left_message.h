#pragma once

#include <QString>

/// For what the user has to know although the program ends: he is told when it starts again.
void leaveMessage(const QString &message);
/// What was left for him, if anything. It stays until he has read it.
void tellLeftMessage();
