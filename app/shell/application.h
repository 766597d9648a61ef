#pragma once

#include <QApplication>
#include <QString>
#include <QStringList>

#include <optional>

/// Keeps the program alive when something goes wrong in a window: tells the user, and goes on.
class GuardedApplication : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override;
};

/// The program apart from its windows: how it was started, where the patients are, its units and its version.
class CKVOMainApp
{
public:
    /// Follows the command line and prepares folders and profile. An exit code when the program has done what
    /// it was started for, or cannot go on; nothing for an ordinary start.
    ///   INIT_DIR_PAT <folder>   patients of another folder, this time only
    ///   <language>              sets the language of the user interface
    ///   <language> UNITS        and asks for the units of height and weight
    ///   <language> PDF          and asks for the options of printed documents
    ///   <language> COMPVALUES   and asks for the thresholds of the analysis
    std::optional<int> start(const QStringList &arguments);

    /// Without a separator at its end.
    const QString &patientRoot() const { return m_patientRoot; }
    void setPatientRoot(const QString &folder);

    static QString version();
    static void SetUnits(bool standard);
    /// cm and kg; otherwise inches and pounds.
    static bool IsStandardUnits();
    /// The user can go on to the manual.
    static void showAbout(QWidget *parent);

private:
    void InitDirectories();
    static void editUnits();

    QString m_patientRoot;
};
