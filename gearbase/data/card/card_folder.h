#pragma once

#include <QString>

/// Where cards are read: the device's own that is found, else as the user has chosen it last; "???" before.
QString cardSource();
void storeCardSource(const QString &folder);

/// Where the choice of a card to read begins: where cards are read, else where the system shows removable
/// media.
QString whereCardsAre();
/// The same for a card to write, but never where cards are read: that can be a folder with copies of them.
QString whereCardsAreWritten();
