#include "common/controls/dialogs/dialog_base.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"

#include <QEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

#include <algorithm>

namespace
{

/// The page of a tab widget that holds the field comes to the front.
void showPageOf(QWidget &field)
{
    for (QWidget *page = &field; page->parentWidget(); page = page->parentWidget())
        if (auto *pages = qobject_cast<QTabWidget *>(page->parentWidget()->parentWidget()))
            pages->setCurrentWidget(page);
}

bool isInRange(QLineEdit &field, quint32 minimum, quint32 maximum)
{
    bool isNumber = false;
    const quint32 value = field.text().trimmed().toUInt(&isNumber);
    if (isNumber && value >= minimum && value <= maximum)
        return true;
    showPageOf(field);
    MsgDlg(field.window())
        .DoModal(Txt::Warning, text(Txt::PleaseEnterAValidValue),
                 QString("[%1 ... %2]").arg(minimum).arg(maximum), {});
    field.setFocus();
    field.selectAll();
    return false;
}

} // namespace

CQDVDialog::CQDVDialog(QWidget *parent) : QDialog(parent)
{
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowTitle(text(Txt::KVO));
}

void CQDVDialog::accept()
{
    if ((!m_okButton || m_okButton->isEnabledTo(this)) && takeBack())
        QDialog::accept();
}

void CQDVDialog::SetBackgroungColor(const QColor &color)
{
    QPalette colors = palette();
    colors.setColor(QPalette::Window, color);
    setPalette(colors);
}

QDialogButtonBox *CQDVDialog::addButtons(Txt ok, Txt cancel)
{
    auto *box = new QDialogButtonBox(this);
    if (ok != Txt{}) {
        m_okButton = box->addButton(text(ok), QDialogButtonBox::AcceptRole);
        m_okButton->setObjectName("ok");
        m_okButton->setDefault(true);
    }
    if (cancel != Txt{})
        box->addButton(text(cancel), QDialogButtonBox::RejectRole)->setObjectName("cancel");
    connect(box, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(box, &QDialogButtonBox::rejected, this, &QDialog::reject);
    return box;
}

bool CQDVDialog::checkRange(QLineEdit &field, quint32 minimum, quint32 maximum)
{
    return isInRange(field, minimum, maximum);
}

bool CQDVDialog::event(QEvent *event)
{
    if (event->type() == QEvent::Polish) {
        for (auto *label : findChildren<QLabel *>())
            if (label->textFormat() == Qt::AutoText)
                label->setTextFormat(Qt::PlainText);
        // Without a default button, Return in a field would press any other.
        const auto buttons = findChildren<QPushButton *>();
        if (std::none_of(buttons.begin(), buttons.end(), [](auto *button) { return button->isDefault(); }))
            for (auto *button : buttons)
                button->setAutoDefault(false);
    }
    return QDialog::event(event);
}

CQDVPropPage::CQDVPropPage(const QString &caption, QWidget *parent) : QWidget(parent), m_caption(caption) {}

bool CQDVPropPage::checkRange(QLineEdit &field, quint32 minimum, quint32 maximum)
{
    return isInRange(field, minimum, maximum);
}

CQDVPropSheet::CQDVPropSheet(const QString &caption, QWidget *parent, int firstPage)
    : CQDVDialog(parent), m_pages(new QTabWidget), m_firstPage(firstPage)
{
    setWindowTitle(caption);
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_pages, 1);
    layout->addWidget(addButtons());
    m_pages->setObjectName("pages");
    m_pages->setUsesScrollButtons(false); // the sheet is as wide as all its tabs
}

void CQDVPropSheet::AddPage(CQDVPropPage *page)
{
    if (m_pages->addTab(page, plainCaption(page->caption())) == m_firstPage)
        m_pages->setCurrentWidget(page);
}

bool CQDVPropSheet::takeBack()
{
    for (int i = 0; i < m_pages->count(); ++i) {
        auto *page = qobject_cast<CQDVPropPage *>(m_pages->widget(i));
        if (!page->takeBack()) {
            m_pages->setCurrentWidget(page);
            return false;
        }
    }
    return true;
}

QVBoxLayout *columnWithMargins(QWidget *dialogOrPage)
{
    auto *layout = new QVBoxLayout(dialogOrPage);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->setSpacing(look::margin);
    return layout;
}

QString plainCaption(QString name)
{
    return name.replace('&', "&&");
}
