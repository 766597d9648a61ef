#pragma once

class QWidget;

enum class AccessCode {
    Maintenance, ///< the maintenance functions and the expert settings
    HiddenOptions
};

/// Asks for the code and compares it, ignoring case. A wrong code answers false, without a message.
/// The codes are settings: section [Access] of kvomain.ini, else of access_codes.ini beside the program.
bool askAccessCode(AccessCode code, QWidget *parent);
