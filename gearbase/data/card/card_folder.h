#pragma once

#include <QString>

/// Where cards are read, as the user has chosen it last; "???" before.
QString cardSource();
void storeCardSource(const QString &folder);

/// Where the choice of a card begins: on the device's own, else where cards are read, else where the system
/// shows removable media.
QString whereCardsAre();
