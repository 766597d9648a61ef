#include "common/controls/dialogs/dialog_base.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/dialogs/scrolled_content.h"
#include "common/controls/style/look.h"
#include "common/foundation/values/typed_numbers.h"

#include <QAbstractSpinBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QTabWidget>
#include <QVBoxLayout>
#include <QWindow>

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
    const QString typed = field.text();
    const std::optional<int> value = readWholeNumber(typed);
    if (value && *value >= qint64{minimum} && *value <= qint64{maximum})
        return true;
    showPageOf(field);
    MsgDlg(field.window())
        .DoModal(Txt::Warning,
                 text(isBrokenNumber(typed) ? Txt::PleaseEnterAWholeNumber : Txt::PleaseEnterAValidValue),
                 QString("[%1 ... %2]").arg(minimum).arg(maximum), {});
    field.setFocus();
    field.selectAll();
    return false;
}

/// The largest dialog that its screen shows whole, with the title bar.
QSize roomFor(const QWidget &dialog)
{
    constexpr QSize frame(8, 40);
    const QWidget &place = dialog.parentWidget() ? *dialog.parentWidget() : dialog;
    return place.screen()->availableSize() - frame;
}

} // namespace

CQDVDialog::CQDVDialog(QWidget *parent) : QDialog(parent)
{
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowTitle(text(Txt::KVO));
    m_settling.setSingleShot(true);
    m_settling.setInterval(1000);
    connect(&m_settling, &QTimer::timeout, this, &CQDVDialog::returnToScreen);
}

void CQDVDialog::accept()
{
    for (auto *number : findChildren<QAbstractSpinBox *>())
        number->interpretText(); // it still has the focus when OK was pressed by its shortcut
    if ((!m_okButton || m_okButton->isEnabledTo(this)) && takeBack())
        QDialog::accept();
}

void CQDVDialog::setVisible(bool visible)
{
    const bool hasOwnSize = testAttribute(Qt::WA_Resized);
    if (visible && !isVisible()) {
        ensurePolished(); // sizes depend on the style
        keepButtonsOnScreen();
        // Qt would give a dialog without a size of its own no more than two thirds of the screen.
        resize((hasOwnSize ? size() : sizeHint()).boundedTo(roomFor(*this)));
        m_neededSize = size();
    }
    QDialog::setVisible(visible);
    if (visible) {
        regainSize();
        connect(windowHandle(), &QWindow::screenChanged, this, &CQDVDialog::regainSize,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
    }
    setAttribute(Qt::WA_Resized, hasOwnSize); // its content may need another size the next time
}

/// Qt may make a dialog on the first screen: on its way to one of another scale factor it shrinks.
void CQDVDialog::regainSize()
{
    resize(size().expandedTo(m_neededSize));
}

void CQDVDialog::keepButtonsOnScreen()
{
    QLayout *column = layout();
    if (m_content || !column || column->count() < 2)
        return;
    const QMargins margins = column->contentsMargins();
    const QLayout::SizeConstraint constraint = column->sizeConstraint();
    auto *foot = new QVBoxLayout;
    foot->setContentsMargins(margins.left(), 0, margins.right(), 0);
    QLayoutItem *buttons = column->takeAt(column->count() - 1);
    if (QLayout *row = buttons->layout())
        foot->addLayout(row);
    else
        foot->addItem(buttons);
    column->setContentsMargins(margins.left(), margins.top(), margins.right(), 0);
    column->setSizeConstraint(QLayout::SetDefaultConstraint);
    const QSize room = roomFor(*this),
                taken = foot->sizeHint() + QSize(0, column->spacing() + margins.bottom());
    m_content = new ScrolledContent(
        column, {std::max(room.width(), taken.width()), room.height() - taken.height()}, this);

    auto *frame = new QVBoxLayout(this);
    frame->setContentsMargins(0, 0, 0, margins.bottom());
    frame->setSpacing(column->spacing());
    frame->setSizeConstraint(constraint);
    frame->addWidget(m_content, 1);
    frame->addLayout(foot);
}

/// A dialog that grows while it is open stays on the screen. The window manager places and frames a new
/// window at its own time, so that the right place may be known only a moment later.
void CQDVDialog::resizeEvent(QResizeEvent *event)
{
    QDialog::resizeEvent(event);
    if (!isVisible() || event->spontaneous())
        return;
    m_settling.start();
    returnToScreen();
}

void CQDVDialog::moveEvent(QMoveEvent *event)
{
    QDialog::moveEvent(event);
    if (m_settling.isActive())
        returnToScreen();
}

void CQDVDialog::returnToScreen()
{
    const QRect place = frameGeometry(), available = screen()->availableGeometry();
    const QPoint farthest = available.bottomRight() - QPoint(place.width() - 1, place.height() - 1);
    const QPoint inside(std::max(available.x(), std::min(place.x(), farthest.x())),
                        std::max(available.y(), std::min(place.y(), farthest.y())));
    if (isVisible() && inside != place.topLeft())
        move(inside);
}

void CQDVDialog::keyPressEvent(QKeyEvent *event)
{
    auto *button = qobject_cast<QPushButton *>(focusWidget());
    if (button && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        button->click();
    else
        QDialog::keyPressEvent(event);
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
    m_buttons = addButtons();
    layout->addWidget(m_buttons);
    m_pages->setObjectName("pages");
    m_pages->setUsesScrollButtons(false); // the sheet is as wide as all its tabs
}

void CQDVPropSheet::AddPage(CQDVPropPage *page)
{
    if (m_pages->addTab(page, plainCaption(page->caption())) == m_firstPage)
        m_pages->setCurrentWidget(page);
    m_buttons->setParent(nullptr); // Tab follows the order in which widgets come into the window
    layout()->addWidget(m_buttons);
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
