#include "plugin/settings/editor/settings_dialog.h"

#include "gearbase/dialogs/card/settings_view_base.h"
#include "plugin/settings/editor/advanced_dialogs.h"
#include "plugin/settings/editor/command_row.h"
#include "plugin/settings/editor/factory_notice.h"
#include "plugin/settings/pages/settings_pages.h"

#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>

CKestoDlgSet::CKestoDlgSet(const CKestoAutoSettings &edited, const CKestoAutoSettings &defaults,
                           CDeviceSDcard *card, QWidget *parent)
    : CQDVDialog(parent), m_defaults(defaults), m_card(card),
      m_pages(new SettingsPages(SettingsEdit(edited, defaults, card)))
{
    setWindowTitle(text(Txt::Settings));
    QVBoxLayout *column = columnWithMargins(this);
    column->addWidget(m_pages->makeHeading(makeCardLabel(card)));
    if (QLabel *notice = card ? makeFactoryValuesNotice(edited) : nullptr)
        column->addWidget(notice);
    column->addWidget(m_pages, 1);
    QPushButton *restore = makeCommand(Txt::Default, "default", this);
    m_advanced = makeCommand(Txt::AdvancedSettingsButton, "advanced", this);
    m_advanced->hide();
    addCommandRow(*column, {restore, m_advanced}, addButtons());
    connect(restore, &QPushButton::clicked, m_pages, &SettingsPages::restoreDefaults);
    connect(m_advanced, &QPushButton::clicked, this, &CKestoDlgSet::editAdvancedSettings);

    const auto offerOk = [this] { okButton()->setEnabled(m_pages->mayBeAccepted()); };
    connect(m_pages, &SettingsPages::recordShown, this, offerOk);
    offerOk();

    // The main window's shortcuts rest while a modal dialog is open.
    for (const char *keys : {"Ctrl+Alt+F8", "Alt+Shift+F8"})
        connect(new QShortcut(QKeySequence(keys), this), &QShortcut::activated, this,
                &CKestoDlgSet::OnExpertSettings);
}

void CKestoDlgSet::OnExpertSettings()
{
    m_pages->unlockExpertSettings();
}

void CKestoDlgSet::ActivateHiddenOptions(bool on)
{
    m_advanced->setVisible(on);
}

CKestoAutoSettings CKestoDlgSet::GetNewSettings() const
{
    return m_pages->edit().result();
}

bool CKestoDlgSet::takeBack()
{
    m_pages->finishInput();
    if (m_card)
        m_pages->edit().writeTicks(*m_card);
    return true;
}

void CKestoDlgSet::editAdvancedSettings()
{
    CDlgAdvancedSettings dialog(GetNewSettings(), m_defaults, this);
    if (dialog.exec() == Accepted)
        m_pages->takeAdvanced(dialog.GetNewSettings());
}
