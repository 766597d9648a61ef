#pragma once

#include <QString>

/// How documents are printed, as the user has set it in the options file.
struct CPDFOptions {
    /// Reads the file.
    CPDFOptions();
    /// With a password only the user who saves them can read the file, else whoever can read the profile.
    bool save() const;
    static QString path();
    /// Readers of documents disagree on accented letters.
    static bool isPasswordPlain(const QString &password);

    /// Set: the reports add no page breaks of their own.
    bool PageBreak = false;
    /// Waveforms on landscape pages; a screen copy holds the curves alone; night calendar in black and white.
    bool WF_ORIENT = false, ONLY_WF = false, NC_BW = false;
    /// Minutes of flow on a page, 0 for all; hours of waveforms on a page.
    int FL_SCALE = 15, WF_SCALE = 16;
    QString password;
    /// There may be a password, but it cannot be read back. save() leaves it alone while this is set.
    bool passwordIsUnreadable = false;
};
