#include "common/controls/style/look.h"

#include "common/controls/style/icons.h"
#include "common/foundation/files/folder_entries.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCalendarWidget>
#include <QFile>
#include <QFileDialog>
#include <QHeaderView>
#include <QLinearGradient>
#include <QPainter>
#include <QPalette>
#include <QProxyStyle>
#include <QPushButton>
#include <QStyleFactory>
#include <QStyleOption>
#include <QTabBar>
#include <QTextCharFormat>
#include <QUrl>

#include <array>

namespace look
{

namespace
{

const QString &liberation()
{
    // Debian 12 keeps an older version in the second folder.
    static const QString newest = "/usr/share/fonts/truetype/liberation2/LiberationSans-",
                         other = "/usr/share/fonts/truetype/liberation/LiberationSans-";
    static const QString &found = QFile::exists(newest + "Regular.ttf") ? newest : other;
    return found;
}

const QString &roboto()
{
    static const QString folder = "/usr/share/fonts/truetype/roboto/unhinted/RobotoTTF/Roboto-";
    return folder;
}

QPalette palette()
{
    QPalette colors;
    colors.setColor(QPalette::Window, window);
    colors.setColor(QPalette::WindowText, text);
    colors.setColor(QPalette::Base, panel);
    colors.setColor(QPalette::AlternateBase, alternateRow);
    colors.setColor(QPalette::Text, text);
    colors.setColor(QPalette::Button, headerRow);
    colors.setColor(QPalette::ButtonText, text);
    colors.setColor(QPalette::ToolTipBase, panel);
    colors.setColor(QPalette::ToolTipText, text);
    colors.setColor(QPalette::PlaceholderText, mutedText);
    colors.setColor(QPalette::Highlight, accent);
    colors.setColor(QPalette::HighlightedText, textOnAccent);
    colors.setColor(QPalette::Link, accent);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        colors.setColor(QPalette::Disabled, role, disabledText);
    colors.setColor(QPalette::Disabled, QPalette::Base, disabledPanel);
    colors.setColor(QPalette::Disabled, QPalette::Highlight, border);
    return colors;
}

void setSheetAndFont();

/// What a style sheet cannot say well: rows of lists, ticks and choices.
class Style : public QProxyStyle
{
public:
    Style() : QProxyStyle(QStyleFactory::create("Fusion")) {}

    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override
    {
        switch (metric) {
        case PM_IndicatorWidth:
        case PM_IndicatorHeight:
        case PM_ExclusiveIndicatorWidth:
        case PM_ExclusiveIndicatorHeight:
            return indicator;
        case PM_FocusFrameHMargin:
            return cellMargin;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &size,
                           const QWidget *widget) const override
    {
        const QSize wanted = QProxyStyle::sizeFromContents(type, option, size, widget);
        return type == CT_ItemViewItem ? wanted.expandedTo({0, rowHeight}) : wanted;
    }

    QRect subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const override
    {
        const QRect area = QProxyStyle::subElementRect(element, option, widget);
        const auto *cell = qstyleoption_cast<const QStyleOptionViewItem *>(option);
        const bool follows = element == SE_ItemViewItemText && cell &&
                             cell->features & QStyleOptionViewItem::HasCheckIndicator;
        return follows ? area.adjusted(-cellMargin, 0, 0, 0) : area; // one margin behind the tick, not two
    }

    void polish(QWidget *widget) override
    {
        QProxyStyle::polish(widget);
        if (auto *calendar = qobject_cast<QCalendarWidget *>(widget)) {
            calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
            for (const auto day : {Qt::Saturday, Qt::Sunday})
                calendar->setWeekdayTextFormat(day, {});
            calendar->setMinimumSize(320, 220); // its own size hint cuts the last week, and names of days
        }
        if (auto *header = qobject_cast<QHeaderView *>(widget)) {
            header->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
            header->setHighlightSections(false);
        }
        if (const auto *button = qobject_cast<QPushButton *>(widget); button && button->text().isEmpty())
            widget->setProperty("pictureOnly", true); // the style sheet makes it narrow
    }
    using QProxyStyle::polish;

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // A desktop that announces its theme, as some do right after the start, brings its own fonts back.
        if (event->type() == QEvent::ThemeChange && watched->isWindowType())
            setSheetAndFont();
        // USB sticks are found at the side. Any earlier, the toolkit would put last time's list back.
        if (auto *dialog = qobject_cast<QFileDialog *>(watched); dialog && event->type() == QEvent::Show) {
            const QString media = "/media/" + qEnvironmentVariable("USER") + '/';
            QList<QUrl> places = dialog->sidebarUrls(); // with what the user has put there
            places.removeIf(
                [&](const QUrl &place) { return place.adjusted(QUrl::RemoveFilename).path() == media; });
            for (const FolderEntry &entry : entriesOf(media).value_or(std::vector<FolderEntry>()))
                places += QUrl::fromLocalFile(media + entry.name);
            dialog->setSidebarUrls(places);
        }
        return false;
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                       const QWidget *widget) const override
    {
        const bool isTick = element == PE_IndicatorCheckBox || element == PE_IndicatorItemViewItemCheck;
        if (isTick && !(option->state & State_NoChange))
            ::icon(option->state & State_On ? "checked" : "unchecked")
                .paint(painter, option->rect, Qt::AlignCenter,
                       option->state & State_Enabled ? QIcon::Normal : QIcon::Disabled);
        else if (element == PE_IndicatorRadioButton)
            drawChoice(*option, *painter);
        else if (const auto *tabs = qobject_cast<const QTabBar *>(widget);
                 tabs && element == PE_FrameFocusRect)
            drawTabFocus(*tabs, *option, *painter);
        else if (element != PE_FrameFocusRect || !qobject_cast<const QAbstractItemView *>(widget))
            QProxyStyle::drawPrimitive(element, option, painter, widget);
    }

    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                     const QWidget *widget) const override
    {
        if (element != CE_HeaderEmptyArea) {
            QProxyStyle::drawControl(element, option, painter, widget);
            return;
        }
        painter->fillRect(option->rect, headerRow);
        painter->fillRect(option->rect.adjusted(0, option->rect.height() - 1, 0, 0), border);
    }

private:
    /// The frame that is asked for has the tab's padding taken off twice, and cuts through the caption.
    void drawTabFocus(const QTabBar &tabs, const QStyleOption &option, QPainter &painter) const
    {
        QStyleOptionFocusRect frame;
        frame.QStyleOption::operator=(option);
        frame.rect = tabs.tabRect(tabs.currentIndex()).adjusted(4, 4, -4, -3);
        QProxyStyle::drawPrimitive(PE_FrameFocusRect, &frame, &painter, &tabs);
    }

    static void drawChoice(const QStyleOption &option, QPainter &painter)
    {
        const bool isEnabled = option.state & State_Enabled, isOn = option.state & State_On;
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(!isEnabled ? border : isOn ? accent : mutedText, isOn ? 4 : 1.25));
        painter.setBrush(isEnabled ? panel : disabledPanel);
        const double inset = isOn ? 4 : 2.6;
        painter.drawEllipse(QRectF(option.rect).adjusted(inset, inset, -inset, -inset));
        painter.restore();
    }

    static constexpr int indicator = 18, cellMargin = 7;
};

/// @name stands for the colour of that name.
const char *const sheet = R"(
QPushButton { background: @panel; border: 1px solid @border; border-radius: 4px; padding: 0 14px;
              min-height: 28px; min-width: 66px; outline: none; }
QPushButton:hover, QPushButton:focus { background: @hover; border-color: @accent; }
QPushButton:pressed, QPushButton:checked { background: @selection; border-color: @accent; }
QPushButton:default { background: @accent; border-color: @accent; color: @textOnAccent; }
QPushButton:default:hover, QPushButton:default:focus { background: @accentHover; }
QPushButton:default:pressed { background: @accentPressed; }
QPushButton[pictureOnly="true"] { min-width: 28px; padding: 0 4px; }
QPushButton:disabled { background: @disabledPanel; border-color: @softBorder; color: @disabledText; }

QLineEdit, QPlainTextEdit, QTextEdit, QAbstractSpinBox, QComboBox {
    background: @panel; border: 1px solid @border; border-radius: 4px;
    selection-background-color: @accent; selection-color: @textOnAccent; }
QLineEdit, QAbstractSpinBox { padding: 0 6px; min-height: 26px; }
QComboBox { padding: 0 8px; min-height: 26px; }
QLineEdit:hover, QPlainTextEdit:hover, QTextEdit:hover, QAbstractSpinBox:hover, QComboBox:hover {
    border-color: @mutedText; }
QLineEdit:focus, QPlainTextEdit:focus, QTextEdit:focus, QAbstractSpinBox:focus, QComboBox:focus {
    border-color: @accent; }
QLineEdit:disabled, QPlainTextEdit:disabled, QTextEdit:disabled, QAbstractSpinBox:disabled,
QComboBox:disabled {
    background: @disabledPanel; border-color: @softBorder; color: @disabledText; }
QLineEdit:read-only { background: @disabledPanel; }
QAbstractSpinBox QLineEdit, QComboBox QLineEdit {
    border: none; padding: 0; min-height: 0; background: transparent; }
QPlainTextEdit, QTextEdit { padding: 2px 3px; }
QComboBox::drop-down, QDateTimeEdit::drop-down { border: none; width: 22px; }
QComboBox::down-arrow, QDateTimeEdit::down-arrow {
    image: url(:/icons/chevron-down.svg); width: 12px; height: 12px; }
QAbstractSpinBox::up-button, QAbstractSpinBox::down-button { border: none; width: 20px; }
QAbstractSpinBox::up-arrow { image: url(:/icons/chevron-up.svg); width: 10px; height: 10px; }
QAbstractSpinBox::down-arrow { image: url(:/icons/chevron-down.svg); width: 10px; height: 10px; }

QDialogButtonBox { button-layout: 0; } /* OK left of Cancel, whatever the desktop does */

QTreeView, QListView, QTableView {
    border: 1px solid @border; background: @panel; alternate-background-color: @alternateRow;
    selection-background-color: @selection; selection-color: @text; gridline-color: @softBorder; }
QTreeView:focus, QListView:focus, QTableView:focus { border-color: @accent; }
QAbstractScrollArea::corner { background: transparent; border: none; }
QHeaderView::section { background: @headerRow; border: none; border-right: 1px solid @softBorder;
                       border-bottom: 1px solid @border; padding: 5px 8px; color: @mutedText; }
QTableCornerButton::section { background: @headerRow; border: none; }

QCalendarWidget QWidget#qt_calendar_navigationbar { background: @headerRow; }
QCalendarWidget QToolButton { color: @text; font-weight: bold; border: none; padding: 4px 6px; }
QCalendarWidget QToolButton:hover { color: @accent; }
QCalendarWidget QToolButton::menu-indicator { image: none; }
QToolButton#qt_calendar_prevmonth { qproperty-icon: url(:/icons/previous-page.svg); }
QToolButton#qt_calendar_nextmonth { qproperty-icon: url(:/icons/next-page.svg); }

QTabWidget::pane { border: 1px solid @border; border-radius: 4px; background: @panel; top: -1px; }
QTabBar::tab { padding: 7px 16px; border: 1px solid transparent; border-bottom: none; color: @mutedText; }
QTabBar::tab:hover { color: @accent; }
QTabBar::tab:selected { background: @panel; border-color: @border; border-top-left-radius: 4px;
                        border-top-right-radius: 4px; color: @text; }
QTabBar::tab:disabled { color: @disabledText; }

QGroupBox { border: 1px solid @border; border-radius: 4px; margin-top: 9px; padding-top: 10px; }
QGroupBox::title { subcontrol-origin: margin; subcontrol-position: top left; left: 10px; padding: 0 4px; }

QProgressBar { background: @panel; border: 1px solid @border; border-radius: 4px; min-height: 14px;
               text-align: center; }
QProgressBar::chunk { background: @progress; border-radius: 3px; }

QScrollBar { background: transparent; border: none; margin: 0; }
QScrollBar:vertical { width: 12px; }
QScrollBar:horizontal { height: 12px; }
QScrollBar::handle { background: @border; border-radius: 4px; margin: 2px; }
QScrollBar::handle:vertical { min-height: 28px; }
QScrollBar::handle:horizontal { min-width: 28px; }
QScrollBar::handle:hover, QScrollBar::handle:pressed { background: @mutedText; }
QScrollBar::add-line, QScrollBar::sub-line { width: 0; height: 0; }
QScrollBar::add-page, QScrollBar::sub-page { background: none; }

QToolTip { background: @panel; color: @text; border: 1px solid @border; padding: 4px 6px; }
QMenu { background: @panel; border: 1px solid @border; padding: 4px; }
QMenu::item { padding: 6px 24px; border-radius: 3px; }
QMenu::icon { left: 8px; }
QMenu::item:selected { background: @selection; }
QMenu::item:disabled { color: @disabledText; }
QMenu::separator { height: 1px; background: @softBorder; margin: 4px 8px; }
)";

QString styleSheet()
{
    // Longer names first: "@accent" begins "@accentHover".
    const std::pair<const char *, QColor> names[] = {{"@accentPressed", accentPressed},
                                                     {"@accentHover", accentHover},
                                                     {"@accent", accent},
                                                     {"@alternateRow", alternateRow},
                                                     {"@border", border},
                                                     {"@disabledPanel", disabledPanel},
                                                     {"@disabledText", disabledText},
                                                     {"@headerRow", headerRow},
                                                     {"@hover", hover},
                                                     {"@mutedText", mutedText},
                                                     {"@panel", panel},
                                                     {"@progress", progress},
                                                     {"@selection", selection},
                                                     {"@softBorder", softBorder},
                                                     {"@textOnAccent", textOnAccent},
                                                     {"@text", text}};
    QString result = sheet;
    for (const auto &[name, color] : names)
        result.replace(name, color.name());
    return result;
}

/// In this order: a new style sheet brings back the fonts that the desktop has for buttons, menus and others.
void setSheetAndFont()
{
    qApp->setStyleSheet(styleSheet());
    QApplication::setFont(font());
}

} // namespace

std::span<const FontFamily> fontFamilies()
{
    static const QString mincho = "/usr/share/fonts/opentype/ipafont-mincho/ipamp.ttf";
    static const QString nanum = "/usr/share/fonts/truetype/nanum/NanumGothic";
    static const std::array<FontFamily, 4> families{
        {{"Liberation Sans", liberation() + "Regular.ttf", liberation() + "Bold.ttf",
          liberation() + "Italic.ttf", liberation() + "BoldItalic.ttf"},
         {"Roboto", roboto() + "Regular.ttf", roboto() + "Bold.ttf", roboto() + "Italic.ttf",
          roboto() + "BoldItalic.ttf"},
         {"IPAPMincho", mincho, mincho, mincho, mincho},
         {"NanumGothic", nanum + ".ttf", nanum + "Bold.ttf", nanum + ".ttf", nanum + "Bold.ttf"}}};
    return families;
}

const FontFamily &fontFamily(const QString &face)
{
    const auto families = fontFamilies();
    if (face.startsWith("Roboto", Qt::CaseInsensitive))
        return families[1];
    if (face.contains("Mincho", Qt::CaseInsensitive))
        return families[2];
    return families[0];
}

QFont font(double points, bool bold)
{
    QFont result({fontFamilies()[0].name, fontFamilies()[2].name, fontFamilies()[3].name});
    result.setPointSizeF(points);
    result.setBold(bold);
    return result;
}

void paintPanel(QPainter &painter, const QRect &area, const QColor &line, const QColor &ground)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(line);
    painter.setBrush(ground);
    painter.drawRoundedRect(QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5), panelRadius, panelRadius);
}

void paintBand(QPainter &painter, const QRect &area)
{
    QLinearGradient gradient(area.topLeft(), area.bottomLeft());
    gradient.setColorAt(0, bandTop);
    gradient.setColorAt(1, bandBottom);
    painter.fillRect(area, gradient);
}

void setUp(QApplication &application)
{
    auto *style = new Style;
    QApplication::setStyle(style);
    QApplication::setPalette(palette());
    setSheetAndFont();
    application.installEventFilter(style);
}

} // namespace look
