#include "app/shell/application.h"

#include "app/patients/pages/configuration_pages.h"
#include "common/controls/dialogs/about_box.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/files/program_settings.h"
#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/patient/patient_root.h"
#include "common/foundation/texts/interface_language.h"
#include "common/foundation/texts/notifier.h"
#include "common/pdf_report/dialogs/pdf_options_dialog.h"
#include "gearbase/dialogs/preferences/preference_dialogs.h"

#include <QDir>
#include <QEvent>
#include <QFileInfo>
#include <QSysInfo>

#include <exception>

namespace
{

constexpr int major = MAJOR, minor = MINOR, patch = PATCH;
constexpr int wrongPatientFolder = 888;
const QString patientSection = QStringLiteral("Patient"), patientKey = QStringLiteral("file path");

void makeFolder(const QString &folder)
{
    if (!QDir().mkpath(folder))
        Notifier::current().tell(formatText(Txt::PatientFolderCannotBeCreated, folder));
}

template <typename Value>
void complete(const ProgramSetting<Value> &entry)
{
    if (appProfile().text(entry.section, entry.key).isEmpty())
        entry.store(entry.standard);
}

/// Afterwards every key that the program relies on is there, for whoever looks at the file.
void completeProfile()
{
    const ProfileFile::Changes changes(appProfile());
    complete(setting::language);
    storeMetricUnits(usesMetricUnits());
    complete(setting::pressureUnit);
    complete(setting::offersPrinting);
    complete(setting::afterDeviceDownload);
    complete(ProgramSetting<int>{"General", "ActionAfterMemcardDownload", 2});
    AnalyzeParameters().WriteToAppIni();
}

} // namespace

bool GuardedApplication::notify(QObject *receiver, QEvent *event)
{
    QString problem;
    try {
        return QApplication::notify(receiver, event);
    } catch (const std::exception &error) {
        problem = QString::fromUtf8(error.what());
    } catch (...) {
        problem = text(Txt::UnknownError);
    }
    qWarning("%s", qPrintable(problem));
    // A window that cannot be painted would be painted again behind the box, and so on.
    if (event->type() != QEvent::Paint && event->type() != QEvent::UpdateRequest)
        Notifier::current().tell(formatText(Txt::UnexpectedError, problem));
    return false;
}

std::optional<int> CKVOMainApp::start(const QStringList &arguments)
{
    QCoreApplication::setApplicationVersion(version());
    InitDirectories();
    const qsizetype count = arguments.size() - 1;
    if (count == 2 && arguments[1].compare("INIT_DIR_PAT", Qt::CaseInsensitive) == 0) {
        if (!QFileInfo(arguments[2]).isDir()) {
            Notifier::current().tell(formatText(Txt::PatientFolderArgumentIsWrong, arguments[2]));
            return wrongPatientFolder;
        }
        setPatientRoot(QFileInfo(arguments[2]).absoluteFilePath());
        completeProfile();
        return std::nullopt;
    }

    const auto wanted = static_cast<quint16>(count > 0 ? arguments[1].toInt() : 0);
    if (count == 1 || count == 2) {
        const quint16 language = InterfaceLanguage::use(wanted);
        tellUnlessStored(setting::language.store(language));
        if (count == 2 && arguments[2] == "UNITS")
            editUnits();
        if (count == 2 && arguments[2] == "PDF")
            CDlgPDFOptions().exec();
        if (count == 2 && arguments[2] == "COMPVALUES")
            EditComplianceValues();
        return 0;
    }
    if (const QString configured = appProfile().text(patientSection, patientKey);
        !configured.isEmpty() && QDir::cleanPath(configured) != m_patientRoot)
        Notifier::current().tell(formatText(Txt::PatientRootIsMissing, configured, m_patientRoot));
    completeProfile();
    return std::nullopt;
}

void CKVOMainApp::InitDirectories()
{
    if (AppFolders::takeOverOldProfile())
        appProfile().reload();
    const QString usual = AppFolders::inHome("Patient");
    makeFolder(usual);
    makeFolder(usual + "/PRT");
    // Named in the profile, it would also be used by a copy of the whole data folder.
    ProfileFile profile(AppFolders::profile()); // appProfile() would repeat a removal that has failed
    const auto namesUsual = [&] {
        return QDir(profile.text(patientSection, patientKey)).absolutePath() == QDir(usual).absolutePath();
    };
    if (namesUsual())
        if (const ChangeLock lock(profile.path()); lock && namesUsual()) // another window may choose a folder
            profile.remove(patientSection, patientKey);
    const QString configured = appProfile().text(patientSection, patientKey);
    const bool isThere = !configured.isEmpty() && isPatientRootReached(configured);
    setPatientRoot(isThere ? configured : usual);
}

void CKVOMainApp::setPatientRoot(const QString &folder)
{
    m_patientRoot = QDir::cleanPath(folder);
}

QString CKVOMainApp::version()
{
    return QString("%1.%2.%3").arg(major).arg(minor).arg(patch);
}

void CKVOMainApp::SetUnits(bool standard)
{
    tellUnlessStored(storeMetricUnits(standard));
}

bool CKVOMainApp::IsStandardUnits()
{
    return usesMetricUnits();
}

void CKVOMainApp::editUnits()
{
    CSetSizeAndWeightUnitsDlg dialog(IsStandardUnits());
    if (dialog.exec() == QDialog::Accepted)
        SetUnits(dialog.IsStdUnits());
}

void CKVOMainApp::showAbout(QWidget *parent)
{
    const QString udi = QString("(01)%1(21)V%2%3%4")
                            .arg(QString(13, '0'))
                            .arg(major, 2, 10, QChar('0'))
                            .arg(minor, 2, 10, QChar('0'))
                            .arg(patch, 2, 10, QChar('0'));
    const QString system =
        formatText("%s version: %s", QSysInfo::prettyProductName(), QSysInfo::kernelVersion());
    if (CAboutDlg({version(), udi, system}, parent).exec() != QDialog::Accepted)
        return;
    const QString manual = AppFolders::besideProgram(
        "help/manual-" + InterfaceLanguage::letters(setting::language.stored()) + ".pdf");
    if (QFileInfo::exists(manual))
        Notifier::current().open(manual);
    else
        Notifier::current().tell(text(Txt::HelpFileNotFound));
}
