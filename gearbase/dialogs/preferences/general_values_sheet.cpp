#include "gearbase/dialogs/preferences/general_values_sheet.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

namespace
{

/// Two choices in a group of their own.
struct Choice {
    QRadioButton *keep, *ask;

    Choice(QVBoxLayout &page, Txt source, const char *name, Txt keepText, Txt askText)
        : keep(new QRadioButton(text(keepText))), ask(new QRadioButton(text(askText)))
    {
        auto *box = new QGroupBox(text(Txt::ActionsAfterDownload) + " (" + text(source) + ')');
        keep->setObjectName(QString("keep") + name);
        ask->setObjectName(QString("ask") + name);
        auto *picture = new QLabel;
        picture->setPixmap(
            icon("delete").pixmap(QSize(look::largeIcon, look::largeIcon), box->devicePixelRatio()));
        auto *layout = new QGridLayout(box);
        layout->setSpacing(look::gap);
        layout->setColumnStretch(0, 1);
        layout->addWidget(keep, 0, 0);
        layout->addWidget(ask, 1, 0);
        layout->addWidget(picture, 0, 1, 2, 1);
        page.addWidget(box);
    }
};

/// What is printed and erased after a download from a device.
class CSetGeneralValuesObsPge : public CQDVPropPage
{
public:
    explicit CSetGeneralValuesObsPge(GeneralValues &values)
        : CQDVPropPage(text(Txt::Compliance)), m_values(values),
          m_print(new QCheckBox(text(Txt::ProposeToPrintValuesInDeviceSettings)))
    {
        auto *layout = columnWithMargins(this);
        auto *box = new QGroupBox(text(Txt::SettingsScreen));
        m_print->setObjectName("proposePrinting");
        (new QVBoxLayout(box))->addWidget(m_print);
        layout->addWidget(box);
        m_choice.emplace(*layout, Txt::DirectLink, "Sessions", Txt::NeverEraseDeviceSessions,
                         Txt::AskBeforeEraseDeviceSessions);
        layout->addStretch(1);

        m_print->setChecked(values.proposesPrinting);
        m_choice->keep->setChecked(values.deviceSessions == AfterDownload::Keep);
        m_choice->ask->setChecked(values.deviceSessions == AfterDownload::Ask);
    }

    /// A profile can also say to erase without a question, which is not offered here: it stays until the user
    /// chooses something else.
    bool takeBack() override
    {
        m_values.proposesPrinting = m_print->isChecked();
        if (m_choice->keep->isChecked())
            m_values.deviceSessions = AfterDownload::Keep;
        else if (m_choice->ask->isChecked())
            m_values.deviceSessions = AfterDownload::Ask;
        return true;
    }

private:
    GeneralValues &m_values;
    QCheckBox *m_print;
    std::optional<Choice> m_choice;
};

/// What is erased after the reading of a memory card.
class CSetGeneralValuesOxyPge : public CQDVPropPage
{
public:
    explicit CSetGeneralValuesOxyPge(GeneralValues &values)
        : CQDVPropPage(text(Txt::SDCard_2863)), m_values(values)
    {
        auto *layout = columnWithMargins(this);
        m_choice.emplace(*layout, Txt::SDCard_2863, "Card", Txt::NeverEraseSDCardData,
                         Txt::AskBeforeEraseSDCardData);
        layout->addStretch(1);
        (values.asksToEraseCard ? m_choice->ask : m_choice->keep)->setChecked(true);
    }

    bool takeBack() override
    {
        m_values.asksToEraseCard = m_choice->ask->isChecked();
        return true;
    }

private:
    GeneralValues &m_values;
    std::optional<Choice> m_choice;
};

} // namespace

CSetGeneralValuesPSh::CSetGeneralValuesPSh(const GeneralValues &values, QWidget *parent)
    : CQDVPropSheet(text(Txt::General), parent), m_values(values)
{
    AddPage(new CSetGeneralValuesObsPge(m_values));
    AddPage(new CSetGeneralValuesOxyPge(m_values));
}

CSetGeneralValuesDlg::CSetGeneralValuesDlg(const GeneralValues &values, QWidget *parent)
    : CQDVDialog(parent), m_values(values), m_page(new CSetGeneralValuesObsPge(m_values))
{
    setWindowTitle(text(Txt::General));
    m_page->layout()->setContentsMargins({});
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_page, 1);
    layout->addWidget(addButtons());
}
