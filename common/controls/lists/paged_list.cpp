#include "common/controls/lists/paged_list.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"

#include <QHBoxLayout>
#include <QHelpEvent>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QToolTip>

#include <numeric>

namespace
{

constexpr int frame = 1;
constexpr int padding = 6; // beside the text of a cell
constexpr int buttonsHeight = 36;
// What a line may have beside the height of its text
constexpr int narrowestGap = 4, usualGap = 6, widestGap = 14;
constexpr int fewestLines = 8;

/// One pixel wide on all sides, at every scale.
void drawFrame(QPainter &painter, const QRect &area, const QColor &color)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(color);
    painter.drawRect(QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5));
    painter.setRenderHint(QPainter::Antialiasing, false);
}

/// The title of a column. Only the first one is reached with Tab, the arrow keys lead to the others.
class ColumnTitle : public PaintedButton
{
public:
    ColumnTitle(const QString &text, QWidget *parent) : PaintedButton(parent)
    {
        setText(text);
        setCheckable(true); // checked: the list is sorted by this column
        setCursor(Qt::PointingHandCursor);
    }

    ColumnTitle *before = nullptr, *after = nullptr;

protected:
    void nextCheckState() override {}

    void keyPressEvent(QKeyEvent *event) override
    {
        ColumnTitle *neighbour = event->key() == Qt::Key_Left    ? before
                                 : event->key() == Qt::Key_Right ? after
                                                                 : nullptr;
        if (neighbour)
            neighbour->setFocus(Qt::TabFocusReason);
        else
            PaintedButton::keyPressEvent(event);
    }

    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), underMouse() || isDown() ? look::hover : look::headerRow);
        painter.setPen(look::softBorder);
        if (after)
            painter.drawLine(rect().topRight(), rect().bottomRight());
        painter.drawLine(rect().bottomLeft(), rect().bottomRight());
        if (hasFocus())
            drawFrame(painter, rect(), look::accent);
        QFont titleFont = font();
        titleFont.setBold(isChecked());
        painter.setFont(titleFont);
        painter.setPen(isChecked() ? look::text : look::mutedText);
        painter.drawText(rect().adjusted(padding, 0, -padding, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                         shortenedText(text(), width() - 2 * padding + 1, painter.fontMetrics()));
    }
};

} // namespace

CSmartList2Ctrl::CSmartList2Ctrl(std::vector<CSmartList2ColumnAttrib> columns, int linesPerPage,
                                 const QString &name, QWidget *parent)
    : QWidget(parent), m_columns(std::move(columns)), m_mostLines(linesPerPage), m_name(name),
      m_rows(linesPerPage)
{
    setAccessibleName(name);
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    addTitles();
    addPageButtons();
    setMaximumHeight(sizeWith(m_mostLines, widestGap).height());
    InitPage();
}

void CSmartList2Ctrl::addTitles()
{
    ColumnTitle *before = nullptr;
    for (int i = 0; i < int(m_columns.size()); ++i) {
        auto *title = new ColumnTitle(m_columns[i].title, this);
        title->setObjectName("title" + QString::number(i));
        title->setFocusPolicy(before ? Qt::NoFocus : Qt::TabFocus);
        title->before = before;
        if (before)
            before->after = title;
        connect(title, &QAbstractButton::clicked, this, [this, i] { SortColumn(i); });
        m_titles.push_back(title);
        before = title;
    }
}

void CSmartList2Ctrl::addPageButtons()
{
    m_buttons = new QHBoxLayout;
    m_buttons->setContentsMargins(padding, 0, padding, 0);
    m_buttons->setSpacing(2);
    const auto addButton = [&](const QString &picture, const QString &name, Txt purpose, auto page) {
        auto *button = new MyButton(this);
        button->LoadButImage(picture);
        button->setAccessibleName(text(purpose));
        button->setObjectName(name);
        m_buttons->addWidget(button);
        connect(button, &QAbstractButton::clicked, this, [this, page] { showPage(page()); });
    };
    addButton("first-page", "firstPage", Txt::FirstPage, [] { return 0; });
    addButton("previous-page", "previousPage", Txt::PreviousPage, [this] { return m_rows.page() - 1; });
    m_pageText = new QLabel(this);
    m_pageText->setObjectName("pageText");
    m_pageText->setTextFormat(Qt::PlainText);
    m_pageText->setAlignment(Qt::AlignCenter);
    m_pageText->setMinimumWidth(
        fontMetrics().horizontalAdvance(formatText(Txt::DisplayingOf, m_name, 8888, 8888, 8888)));
    m_buttons->addWidget(m_pageText);
    addButton("next-page", "nextPage", Txt::NextPage, [this] { return m_rows.page() + 1; });
    addButton("last-page", "lastPage", Txt::LastPage, [this] { return m_rows.lastPage(); });
    m_buttons->addStretch();

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, frame);
    layout->addStretch(1);
    layout->addLayout(m_buttons);
    m_buttons->addStrut(buttonsHeight);
}

QSize CSmartList2Ctrl::sizeHint() const
{
    return sizeWith(m_mostLines, usualGap);
}

QSize CSmartList2Ctrl::minimumSizeHint() const
{
    const int narrowest = std::max(columnsWidth() * 4 / 5, layout()->totalMinimumSize().width());
    return {narrowest, sizeWith(std::min(m_mostLines, fewestLines), narrowestGap).height()};
}

QSize CSmartList2Ctrl::sizeWith(int lines, int gap) const
{
    return {std::max(columnsWidth() + 2 * frame, layout()->totalMinimumSize().width()),
            titlesBottom() + lines * (fontMetrics().height() + gap) + buttonsHeight + frame};
}

int CSmartList2Ctrl::linesHeight() const
{
    return height() - titlesBottom() - buttonsHeight - frame;
}

int CSmartList2Ctrl::titlesBottom() const
{
    return frame + fontMetrics().height() + 8;
}

int CSmartList2Ctrl::columnsWidth() const
{
    return std::accumulate(m_columns.begin(), m_columns.end(), 0,
                           [](int sum, const auto &column) { return sum + column.width; });
}

/// The columns share what the list has in excess of their widths.
int CSmartList2Ctrl::columnLeft(int column) const
{
    const int before = std::accumulate(m_columns.begin(), m_columns.begin() + column, 0,
                                       [](int sum, const auto &other) { return sum + other.width; });
    return frame + before * (width() - 2 * frame) / std::max(columnsWidth(), 1);
}

void CSmartList2Ctrl::resizeEvent(QResizeEvent *)
{
    for (int i = 0; i < int(m_titles.size()); ++i)
        m_titles[i]->setGeometry(columnLeft(i), frame, columnLeft(i + 1) - columnLeft(i),
                                 titlesBottom() - frame);
    const int fitting = linesHeight() / (fontMetrics().height() + narrowestGap);
    if (const int lines = std::clamp(fitting, 1, m_mostLines); lines != m_rows.linesPerPage()) {
        m_rows.setLinesPerPage(lines);
        InitPage();
    }
}

void CSmartList2Ctrl::AddRow(CSmartList2Row row)
{
    m_rows.add(std::move(row));
    markSortedTitle(-1);
}

void CSmartList2Ctrl::DeleteRow(const QString &id)
{
    m_rows.remove(id);
    InitPage();
}

void CSmartList2Ctrl::InitPage()
{
    m_pageText->setText(m_rows.pageText(text(Txt::DisplayingOf), m_name));
    updateIcons();
    update(lineRect(0) | lineRect(m_rows.linesPerPage() - 1));
}

void CSmartList2Ctrl::SetSelectedRow(const QString &id)
{
    m_allSelected = m_isClicked = false;
    m_rows.select(id);
    InitPage();
}

void CSmartList2Ctrl::SelectAllRows()
{
    m_allSelected = true;
    InitPage();
}

void CSmartList2Ctrl::IncrementSelLine()
{
    moveSelection(&PagedRows::selectNext);
}

void CSmartList2Ctrl::DecrementSelLine()
{
    moveSelection(&PagedRows::selectPrevious);
}

void CSmartList2Ctrl::moveSelection(bool (PagedRows::*move)())
{
    const int page = m_rows.page(), line = m_rows.selectedLine();
    if (!(m_rows.*move)())
        return;
    m_isClicked = false;
    setHoveredLine(-1);
    if (page != m_rows.page() || m_allSelected) {
        m_allSelected = false;
        InitPage();
    } else {
        updateLine(line);
        updateLine(m_rows.selectedLine());
        updateIcons();
    }
    sayCurrentItem(this);
    emit selectionChanged(m_rows.selectedId());
}

void CSmartList2Ctrl::selectLine(int line)
{
    if (m_allSelected)
        update();
    m_allSelected = false;
    m_isClicked = true;
    updateLine(m_rows.selectedLine());
    m_rows.selectLine(line);
    updateLine(line);
    updateIcons();
    sayCurrentItem(this);
}

void CSmartList2Ctrl::SortColumn(int column)
{
    if (column < 0 || column >= int(m_columns.size()))
        return;
    if (m_columns[column].sortedByOwner) {
        m_rows.showPage(0);
        emit headerClicked(column);
    } else {
        m_rows.sort(column);
    }
    markSortedTitle(column);
    InitPage();
}

void CSmartList2Ctrl::markSortedTitle(int column)
{
    for (int i = 0; i < int(m_titles.size()); ++i)
        m_titles[i]->setChecked(i == column);
}

void CSmartList2Ctrl::showPage(int page)
{
    m_rows.showPage(page);
    InitPage();
}

void CSmartList2Ctrl::AddExtraIcon(const QString &picture, bool needsSelection, Txt toolTip)
{
    auto *button = new MyButton(this);
    button->LoadButImage(picture);
    button->setObjectName(picture);
    button->setToolTip(text(toolTip));
    m_buttons->addWidget(button);
    connect(button, &QAbstractButton::clicked, this, [this, picture] { emit iconClicked(picture); });
    if (needsSelection) {
        QSizePolicy policy = button->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        button->setSizePolicy(policy);
        m_iconsForSelection.push_back(button);
        updateIcons();
    }
}

void CSmartList2Ctrl::updateIcons()
{
    const bool hasSelection = m_allSelected || m_rows.selectedLine() >= 0;
    for (MyButton *button : m_iconsForSelection)
        button->setVisible(hasSelection);
}

QRect CSmartList2Ctrl::lineRect(int line) const
{
    const auto top = [&](int number) {
        return titlesBottom() + number * linesHeight() / m_rows.linesPerPage();
    };
    return {frame, top(line), width() - 2 * frame, top(line + 1) - top(line)};
}

QString CSmartList2Ctrl::itemText(int line) const
{
    QStringList cells;
    for (int i = 0; i < int(m_columns.size()); ++i) {
        const CSmartList2Cell *cell = m_rows.rowOnLine(line)->GetCell(i);
        const QString text = cell ? cell->GetCellStr() : QString();
        bool isNumber = false;
        text.toInt(&isNumber);
        if (!text.isEmpty()) // a mere number says nothing without its title
            cells.append(isNumber ? m_columns[i].title + ' ' + text : text);
    }
    return cells.join(", ");
}

int CSmartList2Ctrl::lineAt(const QPoint &point) const
{
    for (int line = 0; line < m_rows.lineCount(); ++line)
        if (lineRect(line).contains(point))
            return line;
    return -1;
}

void CSmartList2Ctrl::updateLine(int line)
{
    if (line >= 0)
        update(lineRect(line));
}

void CSmartList2Ctrl::setHoveredLine(int line)
{
    if (line == m_hoveredLine)
        return;
    updateLine(m_hoveredLine);
    m_hoveredLine = line;
    updateLine(line);
}

void CSmartList2Ctrl::mousePressEvent(QMouseEvent *event)
{
    const int line = lineAt(event->position().toPoint());
    if (event->button() != Qt::LeftButton || line < 0)
        return;
    if (!m_allSelected && m_isClicked && line == m_rows.selectedLine()) {
        selectLine(-1);
        emit selectionCleared();
    } else {
        selectLine(line);
        emit selectionChanged(m_rows.selectedId());
    }
}

void CSmartList2Ctrl::mouseDoubleClickEvent(QMouseEvent *event)
{
    const int line = lineAt(event->position().toPoint());
    if (event->button() != Qt::LeftButton || line < 0)
        return;
    selectLine(line);
    emit rowActivated(m_rows.selectedId());
}

void CSmartList2Ctrl::mouseMoveEvent(QMouseEvent *event)
{
    setHoveredLine(lineAt(event->position().toPoint()));
}

void CSmartList2Ctrl::leaveEvent(QEvent *)
{
    setHoveredLine(-1);
}

void CSmartList2Ctrl::keyPressEvent(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_Up:
        return DecrementSelLine();
    case Qt::Key_Down:
        return IncrementSelLine();
    case Qt::Key_PageUp:
        return showPage(m_rows.page() - 1);
    case Qt::Key_PageDown:
        return showPage(m_rows.page() + 1);
    case Qt::Key_Home:
        return showPage(0);
    case Qt::Key_End:
        return showPage(m_rows.lastPage());
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (m_rows.selectedLine() >= 0)
            return emit rowActivated(m_rows.selectedId());
    }
    QWidget::keyPressEvent(event);
}

bool CSmartList2Ctrl::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QWidget::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const CSmartList2Row *row = m_rows.rowOnLine(lineAt(help->pos()));
    const bool inFirstCell = !m_columns.empty() && help->pos().x() < columnLeft(1);
    QToolTip::showText(help->globalPos(),
                       row && inFirstCell ? Qt::convertFromPlainText(row->toolTip) : QString(), this);
    return true;
}

void CSmartList2Ctrl::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    painter.fillRect(event->rect(), look::panel);
    for (int line = 0; line < m_rows.linesPerPage(); ++line)
        if (lineRect(line).intersects(event->rect()))
            paintLine(painter, line);
    painter.setPen(look::softBorder);
    const QRect last = lineRect(m_rows.linesPerPage() - 1);
    painter.drawLine(last.bottomLeft(), last.bottomRight());
    drawFrame(painter, rect(), hasFocus() ? look::accent : look::border);
}

void CSmartList2Ctrl::paintLine(QPainter &painter, int line) const
{
    const QRect area = lineRect(line);
    const CSmartList2Row *row = m_rows.rowOnLine(line);
    const bool isSelected = row && (m_allSelected || line == m_rows.selectedLine());
    painter.fillRect(area, isSelected              ? look::selection
                           : line == m_hoveredLine ? look::hover
                           : line % 2 == 0         ? look::alternateRow
                                                   : look::panel);
    for (int i = 0; i < int(m_columns.size()); ++i) {
        const QRect cellArea(columnLeft(i), area.top(), columnLeft(i + 1) - columnLeft(i), area.height());
        if (cellArea.right() < area.right()) {
            painter.setPen(look::softBorder);
            painter.drawLine(cellArea.topRight(), cellArea.bottomRight());
        }
        if (const CSmartList2Cell *cell = row ? row->GetCell(i) : nullptr) {
            painter.setPen(look::text);
            painter.drawText(
                cellArea.adjusted(padding, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                shortenedText(cell->GetCellStr(), cellArea.width() - 2 * padding + 1, painter.fontMetrics()));
        }
    }
}
