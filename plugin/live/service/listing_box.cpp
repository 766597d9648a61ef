#include "plugin/live/service/listing_box.h"

#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QVBoxLayout>

ListingBox::ListingBox(const QString &listing, QWidget *parent) : CQDVDialog(parent)
{
    constexpr int columns = 52, lines = 14, tabColumns = 4;
    auto *view = new QPlainTextEdit(listing);
    view->setObjectName("listing");
    view->setReadOnly(true);
    view->setTabChangesFocus(true);
    QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    font.setPointSize(10);
    view->setFont(font);
    const QFontMetrics letters(font);
    view->setTabStopDistance(tabColumns * letters.averageCharWidth());
    view->setMinimumSize(columns * letters.averageCharWidth(), lines * letters.lineSpacing());

    QVBoxLayout *column = columnWithMargins(this);
    column->addWidget(view);
    column->addWidget(addButtons(Txt::OK, Txt{}));
}
