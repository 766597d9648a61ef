#include "plugin/settings/editor/settings_form_view.h"

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/texts/notifier.h"
#include "plugin/settings/editor/command_row.h"
#include "plugin/settings/pages/settings_pages.h"

#include <QPushButton>
#include <QVBoxLayout>

CKestoAutoSettingsView::CKestoAutoSettingsView(Shell &shell, QWidget *parent)
    : CKestoBaseSettingsView(parent), m_shell(shell)
{
}

void CKestoAutoSettingsView::setSettings(std::shared_ptr<CKestoBaseSettings> settings)
{
    m_callersRecord = std::dynamic_pointer_cast<CKestoAutoSettings>(settings);
    if (m_callersRecord)
        SetDeviceSettings(*m_callersRecord, CKestoAutoSettings(m_callersRecord->GetDeviceType()));
}

void CKestoAutoSettingsView::SetDeviceSettings(const CKestoAutoSettings &edited,
                                               const CKestoAutoSettings &defaults)
{
    m_edited = edited;
    m_defaults = defaults;
}

CKestoAutoSettings CKestoAutoSettingsView::GetNewSettings()
{
    if (!m_pages)
        return m_edited;
    m_pages->finishInput();
    return m_pages->edit().result();
}

Back CKestoAutoSettingsView::goBack()
{
    if (auto *dialog = qobject_cast<QDialog *>(parentWidget()))
        dialog->reject();
    else if (card())
        m_shell.settingsEditorClosed();
    return Back::Stepped;
}

void CKestoAutoSettingsView::runExpertKey(ExpertKey key)
{
    if (key == ExpertKey::ExpertSettings && m_pages)
        m_pages->unlockExpertSettings();
}

QWidget *CKestoAutoSettingsView::buildForm(QLabel *cardLabel)
{
    m_pages = new SettingsPages(SettingsEdit(m_edited, m_defaults, card()));
    auto *form = new QWidget;
    QVBoxLayout *column = columnWithMargins(form);
    column->addWidget(m_pages->makeHeading(cardLabel));
    column->addWidget(m_pages);

    QPushButton *restore = makeCommand(Txt::Default, "default", form);
    auto *buttons = new QDialogButtonBox(form);
    QPushButton *ok = makeCommand(Txt::OK, "ok", buttons);
    ok->setDefault(true);
    buttons->addButton(ok, QDialogButtonBox::AcceptRole);
    buttons->addButton(makeCommand(Txt::Cancel, "cancel", buttons), QDialogButtonBox::RejectRole);
    addCommandRow(*column, {restore}, buttons);
    column->addStretch();

    connect(restore, &QPushButton::clicked, m_pages, &SettingsPages::restoreDefaults);
    connect(buttons, &QDialogButtonBox::accepted, this, &CKestoAutoSettingsView::save);
    connect(buttons, &QDialogButtonBox::rejected, this, &CKestoAutoSettingsView::goBack);
    const auto offerOk = [this, ok] { ok->setEnabled(m_pages->mayBeAccepted()); };
    connect(m_pages, &SettingsPages::recordShown, ok, offerOk);
    offerOk();
    return form;
}

void CKestoAutoSettingsView::save()
{
    if (!storeProfileStep(m_pages->edit().pressureStep()))
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, AppFolders::profile()));
    const CKestoAutoSettings result = GetNewSettings();
    if (!card() || !m_callersRecord)
        return;
    m_callersRecord->Assign(result);
    m_pages->edit().writeTicks(*card());
    m_shell.settingsEditorClosed();
}
