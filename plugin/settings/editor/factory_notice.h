#pragma once

class CKestoBaseSettings;
class QLabel;

/// Tells which of the settings offered for a patient's card are factory values and not his own.
/// Null when there are none.
QLabel *makeFactoryValuesNotice(const CKestoBaseSettings &settings);
