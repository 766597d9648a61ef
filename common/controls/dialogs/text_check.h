#pragma once

#include <QString>

class QLineEdit;

/// What can be kept of a typed text where it goes.
struct TextLimits {
    int longest = 0;          ///< characters; 0 is no limit
    QString refused = {};     ///< characters that it must not hold
    bool isForDevice = false; ///< devices and their cards keep one byte of a character: Latin-1
};

/// Tells the user why the text of a field cannot be taken, and puts the focus there. Always false.
bool refuseText(QLineEdit &field, const QString &sentence);
/// Refuses a text that cannot be kept whole: cut or changed, it could be another name or number. Blanks at
/// its ends do not count.
bool checkText(QLineEdit &field, const TextLimits &limits);
