#pragma once

class CKestoBaseSettings;
class QLabel;

/// Tells when the settings offered for a patient's card were in force, and which are factory values and not
/// his own. Null when there is nothing to tell.
QLabel *makeFactoryValuesNotice(const CKestoBaseSettings &settings);
