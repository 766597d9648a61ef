#include "app/patients/pages/configuration_pages.h"

#include "app/patients/app_shell.h"
#include "app/patients/forms/template_exchange.h"
#include "app/patients/pages/patient_manager.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/labels.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/files/program_settings.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/interface_language.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/dialogs/analysis/compliance_sheet.h"
#include "gearbase/dialogs/preferences/general_values_sheet.h"
#include "gearbase/dialogs/preferences/link_setup_dialog.h"
#include "gearbase/dialogs/preferences/preference_dialogs.h"
#include "gearbase/dialogs/preferences/provider_dialog.h"

#include <QGridLayout>

#include <algorithm>

namespace
{

/// Title and content in the middle of a white page.
QVBoxLayout *centredColumn(QWidget *page, const QString &title)
{
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins(look::margin, 50, look::margin, look::margin);
    layout->setSpacing(look::gap);
    auto *heading = new CTitleCtrl("settings", title);
    heading->setObjectName("title");
    layout->addWidget(heading, 0, Qt::AlignHCenter);
    layout->addSpacing(32);
    return layout;
}

/// Letters that no font here has would show as empty boxes.
bool canShow(const QFontMetrics &font, const QString &name)
{
    return std::ranges::all_of(name, [&](QChar letter) { return font.inFont(letter); });
}

} // namespace

ConfigurationPage::ConfigurationPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : PatientPage(parent), m_shell(shell), m_manager(manager)
{
    shell.showIdentityBand(false, false);
    QVBoxLayout &column = *centredColumn(this, text(Txt::Configuration_2030));
    const QString units = text(Txt::Units) + g_LabelSeparator + text(Txt::Weight) + " / " + text(Txt::Height);
    addButton(column, "language", text(Txt::Language), "language", &ConfigurationPage::chooseLanguage);
    addButton(column, "connection", text(Txt::SerialPort), "serial-port", &ConfigurationPage::editConnection);
    addButton(column, "units", units, "units", &ConfigurationPage::editUnits);
    addButton(column, "analysisParameters", text(Txt::AnalysisParameters), "analysis-settings",
              &ConfigurationPage::editAnalysisParameters);
    addButton(column, "general", text(Txt::General), "general-options",
              &ConfigurationPage::editGeneralValues);
    addButton(column, "provider", text(Txt::ProviderLogo), "provider-logo", &ConfigurationPage::editProvider);
    addButton(column, "reportTemplates", text(Txt::ImportExportReportTemplates), "report-templates",
              &ConfigurationPage::exchangeTemplates);
    column.addStretch(1);
}

void ConfigurationPage::addButton(QVBoxLayout &column, const char *name, const QString &caption,
                                  const QString &picture, void (ConfigurationPage::*command)())
{
    auto *button = new MyButton(BUTTON_WIDTH::W348, caption, picture);
    button->setObjectName(name);
    connect(button, &QAbstractButton::clicked, this, command);
    column.addWidget(button, 0, Qt::AlignHCenter);
}

void ConfigurationPage::chooseLanguage()
{
    m_manager.goToPage(Page::Language);
}

void ConfigurationPage::editConnection()
{
    CDlgRSLinkSetup dialog(window());
    if (dialog.exec() != QDialog::Accepted)
        return;
    tellUnlessStored(dialog.SaveInConfigurationFile());
    m_shell.connectionTypeChanged();
}

void ConfigurationPage::editUnits()
{
    CSetSizeAndWeightUnitsDlg dialog(usesMetricUnits(), window());
    if (dialog.exec() == QDialog::Accepted)
        tellUnlessStored(storeMetricUnits(dialog.IsStdUnits()));
}

void ConfigurationPage::editAnalysisParameters()
{
    EditComplianceValues(window());
}

void ConfigurationPage::editGeneralValues()
{
    // Higher numbers of older versions also mean to ask.
    const int afterCard = std::min(setting::afterCardReading.stored(), 1);
    setting::afterCardReading.store(afterCard);

    CSetGeneralValuesPSh sheet({setting::offersPrinting.stored() == 1, afterDeviceDownload(), afterCard == 1},
                               window());
    if (sheet.exec() != QDialog::Accepted)
        return;
    const GeneralValues &values = sheet.values();
    ProfileFile::Changes changes(appProfile());
    setting::offersPrinting.store(values.proposesPrinting);
    setting::afterDeviceDownload.store(static_cast<int>(values.deviceSessions));
    setting::afterCardReading.store(values.asksToEraseCard);
    tellUnlessStored(changes.save());
}

void ConfigurationPage::editProvider()
{
    CSetProviderDataDlg dialog(CIniMgr::getProviderData(), AppFolders::home(), window());
    if (dialog.exec() == QDialog::Accepted)
        tellUnlessStored(CIniMgr::saveProviderData(dialog.provider()));
}

void ConfigurationPage::exchangeTemplates()
{
    exchangeReportTemplates(window());
}

LanguagePage::LanguagePage(AppShell &shell, PatientMgrView &manager, QWidget *parent) : PatientPage(parent)
{
    shell.showIdentityBand(false, false);
    QVBoxLayout &column = *centredColumn(this, text(Txt::Language) + g_LabelSeparator +
                                                   InterfaceLanguage::name(setting::language.stored()));

    constexpr int columns = 3;
    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(20);
    grid->setVerticalSpacing(look::gap);
    const auto languages = InterfaceLanguage::all();
    for (int i = 0; i < int(languages.size()); ++i) {
        const InterfaceLanguage::Language &language = languages[i];
        auto *button = new CLanguageButton(language.ownName, language.flag, language.number & 0x3FF,
                                           language.number >> 10, true, this);
        button->setObjectName(QString("language%1").arg(button->GetLangID()));
        if (!canShow(button->fontMetrics(), text(language.ownName)))
            button->SetLabel(text(language.name));
        button->setEnabled(InterfaceLanguage::isAvailable(button->GetLangID()));
        button->show();
        grid->addWidget(button, i / columns, i % columns);
        connect(button, &QAbstractButton::clicked, this, [&shell, &manager, id = button->GetLangID()] {
            shell.setLanguage(id, true);
            manager.goToPage(Page::Language); // in the new language
        });
    }
    column.addLayout(grid);
    column.setAlignment(grid, Qt::AlignHCenter);
    column.addStretch(1);
}

void EditComplianceValues(QWidget *parent)
{
    const AnalyzeParameters stored;
    CSetComplianceValuesPSh sheet(stored, {}, parent);
    sheet.setWindowTitle(sheet.windowTitle() + " : " + text(Txt::NewPatient)); // the others keep their own
    if (sheet.exec() == QDialog::Accepted && sheet.GetAP() != stored)
        sheet.GetAP().WriteToAppIni();
}

void tellUnlessStored(bool isStored)
{
    if (!isStored)
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, AppFolders::profile()));
}
