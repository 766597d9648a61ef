#include "plugin/settings/pages/settings_pages.h"

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/style/look.h"
#include "gearbase/dialogs/device/access_code.h"
#include "plugin/settings/pages/auto_page.h"
#include "plugin/settings/pages/bilevel_page.h"
#include "plugin/settings/pages/circuit_page.h"
#include "plugin/settings/pages/general_page.h"

#include <QHBoxLayout>
#include <QLabel>

namespace
{

constexpr int leastWidth = 900; // room for bars that can be dragged step by step

CKestoDLGBase *parametersPage(SettingsEdit &edit)
{
    if (edit.record().IsBilevel())
        return new CKestoDLGPairoParameters(edit);
    return new CKestoDLGParameters(edit);
}

} // namespace

SettingsPages::SettingsPages(SettingsEdit edit, QWidget *parent)
    : QTabWidget(parent),
      m_edit(std::move(edit)), m_pages{parametersPage(m_edit), new CKestoDLGGeneral(m_edit),
                                       new CKestoDLGCircuitMask(m_edit)}
{
    setObjectName("pages");
    setUsesScrollButtons(false);
    showRecord(); // before the pages are measured
    constexpr std::array captions{Txt::Parameters, Txt::General, Txt::PatientCircuit};
    for (std::size_t i = 0; i < m_pages.size(); ++i) {
        addTab(m_pages[i], plainCaption(text(captions[i])));
        connect(m_pages[i], &CKestoDLGBase::edited, this, &SettingsPages::showRecord);
    }
    setMinimumWidth(std::max(leastWidth, minimumSizeHint().width()));
}

SettingsPages::~SettingsPages()
{
    // A field that loses the focus as it goes would still pass its text on to the rules.
    for (CKestoDLGBase *page : m_pages) {
        page->disconnect(this);
        for (QWidget *control : page->findChildren<QWidget *>())
            control->disconnect(page);
    }
}

void SettingsPages::finishInput()
{
    for (CKestoDLGBase *page : m_pages)
        page->finishInput();
}

void SettingsPages::restoreDefaults()
{
    m_edit.restoreDefaults();
    showRecord();
}

void SettingsPages::takeAdvanced(const CKestoAutoSettings &advanced)
{
    m_edit.takeAdvanced(advanced);
    showRecord();
}

void SettingsPages::unlockExpertSettings()
{
    if (!askAccessCode(AccessCode::Maintenance, this))
        return;
    for (CKestoDLGBase *page : m_pages)
        page->unlockExpertSettings();
}

void SettingsPages::showRecord()
{
    for (CKestoDLGBase *page : m_pages)
        page->showRecord();
    emit recordShown();
}

QWidget *SettingsPages::makeHeading(QLabel *cardLabel) const
{
    auto *title = new QLabel(text(Txt::Settings));
    title->setFont(look::font(look::headingText, true));
    auto *model = new QLabel(m_edit.record().GetDeviceTypeLabel());
    model->setObjectName("deviceType");
    model->setFont(look::font(look::headingText));

    auto *heading = new QWidget;
    auto *line = new QHBoxLayout(heading);
    line->setContentsMargins({});
    line->setSpacing(look::margin);
    line->addWidget(title);
    line->addWidget(model, 1);
    line->addWidget(cardLabel);
    return heading;
}
