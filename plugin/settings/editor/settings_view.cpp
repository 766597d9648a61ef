#include "plugin/settings/editor/settings_view.h"

#include "plugin/settings/editor/settings_dialog.h"

CKestoViewDLGSet::CKestoViewDLGSet(Shell &shell, QWidget *parent) : QWidget(parent), m_shell(shell) {}

void CKestoViewDLGSet::firstShown()
{
    if (m_dialog)
        return;
    const auto record = std::dynamic_pointer_cast<CKestoAutoSettings>(m_settings);
    if (!record) {
        m_shell.settingsEditorClosed();
        return;
    }
    // The record is its own default: "Default" takes back the edits.
    m_dialog = new CKestoDlgSet(*record, *record, m_card.get(), this);
    connect(m_dialog, &QDialog::finished, this, [this, record](int result) {
        if (result == QDialog::Accepted)
            record->Assign(m_dialog->GetNewSettings());
        m_shell.settingsEditorClosed();
    });
    m_dialog->setModal(true); // after open(), a click on the main window would leave the keyboard there
    m_dialog->show();
}

void CKestoViewDLGSet::runExpertKey(ExpertKey key)
{
    if (key == ExpertKey::ExpertSettings && m_dialog && m_dialog->isVisible())
        m_dialog->OnExpertSettings();
}
