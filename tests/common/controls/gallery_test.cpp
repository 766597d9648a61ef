#include "tests/support/gallery/gallery.h"

#include "common/controls/dates/marked_calendar.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/screen_reader/screen_reader.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/alphabet_bar.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/values/typed_numbers.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/repeated_test.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QAccessible>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTabBar>
#include <QTreeView>
#include <QWindow>
#include <gtest/gtest.h>

#include <random>
#include <set>

namespace
{

/// A language whose texts all stand in brackets: what has none was written into the code.
class BracketedTexts
{
public:
    BracketedTexts()
    {
        QString table;
        for (int id = 1; id <= 0xFFFF; ++id)
            if (QString english = text(Txt(id)); !english.isEmpty())
                table += QString("%1\t\t«%2»\n")
                             .arg(id)
                             .arg(english.replace('\n', "\\n").replace('\r', "\\r").replace('\t', "\\t"));
        writeWholeFile(m_file, table.toUtf8());
        EXPECT_TRUE(setTextLanguage("gal"));
    }
    ~BracketedTexts()
    {
        setTextLanguage({});
        QFile::remove(m_file);
    }

private:
    const QString m_file = AppFolders::besideProgram("Glossagal.tsv");
};

QStringList captions(const QWidget &window)
{
    QStringList found{window.windowTitle()};
    for (const auto *widget : window.findChildren<QWidget *>()) {
        if (qobject_cast<const QTabBar *>(widget->parentWidget()))
            continue; // its scroll buttons
        found += {widget->toolTip(), widget->accessibleName()};
        if (auto *label = qobject_cast<const QLabel *>(widget))
            found += label->text();
        else if (auto *button = qobject_cast<const QAbstractButton *>(widget))
            found += button->text();
        else if (auto *group = qobject_cast<const QGroupBox *>(widget))
            found += group->title();
        else if (auto *field = qobject_cast<const QLineEdit *>(widget))
            found += field->placeholderText();
        else if (auto *tabs = qobject_cast<const QTabBar *>(widget))
            for (int i = 0; i < tabs->count(); ++i)
                found += tabs->tabText(i);
        else if (auto *header = qobject_cast<const QHeaderView *>(widget); header && header->model())
            for (int i = 0; i < header->count(); ++i)
                found += header->model()->headerData(i, header->orientation()).toString();
    }
    return found;
}

/// What is left of a caption without table texts and sample content.
QString writtenIntoTheCode(QString caption)
{
    static const QRegularExpression bracketed("«[^«»]*»"), letters("\\p{L}{2}");
    caption.replace("&&", "&").remove(QChar(0x200B)); // a place where a long path may break
    for (const QString &supplied : gallery::samples())
        caption.remove(supplied);
    while (caption.contains(bracketed))
        caption.remove(bracketed);
    return caption.contains(letters) ? caption : QString();
}

/// Titles, labels, buttons and the rows of lists have the room that their texts need.
void expectNothingCut(const QWidget &window, const char *name)
{
    for (const auto *widget : window.findChildren<QWidget *>()) {
        const auto *list = qobject_cast<const QTreeView *>(widget);
        if (list && list->model()->rowCount() > 0) {
            EXPECT_GE(list->visualRect(list->model()->index(0, 0)).height(), look::rowHeight) << name;
        }
        const auto *box = qobject_cast<const QGroupBox *>(widget);
        if (box && box->isVisible()) {
            EXPECT_GE(box->width(), box->fontMetrics().horizontalAdvance(box->title()) + look::margin)
                << name << ": " << box->title().toStdString();
        }
        const auto *label = qobject_cast<const QLabel *>(widget);
        if (!widget->isVisible() || (!label && !qobject_cast<const QAbstractButton *>(widget)) ||
            qobject_cast<const QLineEdit *>(widget->parentWidget())) // a field's arrows have no text
            continue;
        const QSize needed = widget->minimumSizeHint();
        const int height =
            label && label->wordWrap() ? label->heightForWidth(label->width()) : needed.height();
        EXPECT_TRUE(widget->width() >= needed.width() && widget->height() >= height)
            << name << ": " << widget->metaObject()->className() << " " << widget->objectName().toStdString()
            << " has no room for its text";
    }
}

/// Screens of 1366 x 768 pixels side by side, with the scale factors that desktops offer.
QByteArray scaledScreens()
{
    constexpr int width = 1366, height = 768, dpi = 96;
    QJsonArray screens;
    for (const int percent : {100, 125, 150, 175, 200})
        screens += QJsonObject{{"name", QString("%1 %").arg(percent)},
                               {"x", width * screens.size()},
                               {"y", 0},
                               {"width", width},
                               {"height", height},
                               {"logicalDpi", dpi * percent / 100},
                               {"logicalBaseDpi", dpi},
                               {"dpr", 1}};
    return QJsonDocument(QJsonObject{{"screens", screens}}).toJson();
}

/// Only a dialog as large as its screen needs to scroll. Lists may be long in any.
void expectNoNeedlessBar(QDialog &dialog, const std::string &name)
{
    // A window manager that deals in whole steps takes the last pixel away.
    dialog.windowHandle()->resize(dialog.size() - QSize(1, 1));
    QTest::qWait(20);
    constexpr QSize frame(10, 42);
    const QSize room = dialog.screen()->availableSize() - frame;
    for (const auto *area : dialog.findChildren<QAbstractScrollArea *>()) {
        if (area->horizontalScrollBar()->isVisible()) {
            EXPECT_GE(dialog.width(), room.width()) << name;
        }
        if (area->verticalScrollBar()->isVisible() && qobject_cast<const QScrollArea *>(area)) {
            EXPECT_GE(dialog.height(), room.height()) << name;
        }
    }
}

template <typename... Types>
bool isOneOf(const QWidget *widget)
{
    return (qobject_cast<const Types *>(widget) || ...);
}

/// Whether the mouse can do something with it that the keyboard must do, too.
bool isControl(const QWidget *widget)
{
    if (!widget->isVisible() || !widget->isEnabled() || isOneOf<QScrollBar, QHeaderView>(widget))
        return false;
    for (const QWidget *owner = widget->parentWidget(); owner; owner = owner->parentWidget())
        if (isOneOf<QAbstractSpinBox, QComboBox, QLineEdit, QTabBar, QAbstractItemView>(owner) ||
            owner->inherits("QCalendarWidget"))
            return false;
    return isOneOf<QAbstractButton, QLineEdit, QPlainTextEdit, QComboBox, QAbstractSpinBox, QAbstractSlider,
                   QAbstractItemView, QTabBar, CSmartList2Ctrl, CSmartList2SortCtrl, CSmartGfxButtonCtrl,
                   CSmartCalendar>(widget);
}

/// For a screen reader, without marks of shortcuts and on one line.
void expectNames(const QWidget &window, const char *name)
{
    static const QRegularExpression letter("\\p{L}");
    for (auto *widget : window.findChildren<QWidget *>()) {
        if (!isControl(widget))
            continue;
        // A box with a list has its value as its name.
        const auto kind = qobject_cast<QComboBox *>(widget) ? QAccessible::Description : QAccessible::Name;
        const QString spoken = QAccessible::queryAccessibleInterface(widget)->text(kind);
        EXPECT_TRUE(spoken.contains(letter) && !spoken.contains('\n') && !spoken.contains("&&"))
            << name << ": " << widget->metaObject()->className() << " " << widget->objectName().toStdString()
            << " is called \"" << spoken.toStdString() << '"';
    }
}

/// Presses the key until the focus moves on; a date field has three parts of its own.
bool follow(Qt::Key key, std::set<const QWidget *> &reached)
{
    QWidget *const before = QApplication::focusWidget();
    for (int i = 0; i < 3 && QApplication::focusWidget() == before; ++i)
        QTest::keyClick(before ? before : QApplication::activeWindow(), key);
    return QApplication::focusWidget() && reached.insert(QApplication::focusWidget()).second;
}

/// All that Tab leads to in the active window, and the arrow keys from a button.
std::set<const QWidget *> reachedByKey()
{
    std::set<const QWidget *> byTab, byArrow;
    while (follow(Qt::Key_Tab, byTab)) {
        QWidget *const start = QApplication::focusWidget();
        while (qobject_cast<QAbstractButton *>(QApplication::focusWidget()) &&
               (follow(Qt::Key_Right, byArrow) || follow(Qt::Key_Down, byArrow))) {
        }
        start->setFocus(Qt::TabFocusReason);
        // Tab leads to the chosen one of several, before which there can be others.
        while (qobject_cast<QRadioButton *>(QApplication::focusWidget()) &&
               (follow(Qt::Key_Left, byArrow) || follow(Qt::Key_Up, byArrow))) {
        }
        start->setFocus(Qt::TabFocusReason);
    }
    byTab.merge(byArrow);
    return byTab;
}

void expectKeyboardWorks(QWidget &window, const char *name)
{
    QApplication::setActiveWindow(&window);
    std::set<const QWidget *> reached = reachedByKey();
    reached.merge(reachedByKey()); // a choice made on the way can have opened others
    for (auto *widget : window.findChildren<QWidget *>()) {
        if (!isControl(widget))
            continue;
        EXPECT_TRUE(reached.contains(widget))
            << name << ": no key leads to " << widget->metaObject()->className() << " "
            << widget->objectName().toStdString();
        if (auto *button = qobject_cast<QAbstractButton *>(widget)) {
            const QSignalSpy pressed(button, &QAbstractButton::pressed);
            QTest::keyPress(button, Qt::Key_Space);
            EXPECT_EQ(pressed.size(), 1) << name << ": " << button->objectName().toStdString();
            button->setDown(false); // without the click that a released key means
        }
    }
}

void expectControlsOnAllTabs(QWidget &window, const char *name)
{
    expectNames(window, name);
    expectKeyboardWorks(window, name);
    if (auto *tabs = window.findChild<QTabBar *>())
        for (int i = 1; i < tabs->count(); ++i) {
            QTest::keyClick(tabs, Qt::Key_Right);
            EXPECT_EQ(tabs->currentIndex(), i) << name;
            expectNames(window, name);
            expectKeyboardWorks(window, name);
        }
}

/// The lines that hold a number to be typed, those of spin boxes among them.
std::vector<QLineEdit *> numberFields(const QWidget &window)
{
    std::vector<QLineEdit *> fields;
    for (auto *line : window.findChildren<QLineEdit *>())
        if (line->isEnabled() && !line->isReadOnly() &&
            (readNumber(line->text()) || qobject_cast<QDoubleSpinBox *>(line->parentWidget())))
            fields.push_back(line);
    return fields;
}

class Gallery : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        look::setUp(*qApp);
        setUpScreenReader();
        QAccessible::setActive(true);
    }
};

TEST_F(Gallery, TheKeyboardWorksEveryControl)
{
    for (const gallery::Page &page : gallery::pages()) {
        const std::unique_ptr<QWidget> widget(page.make());
        widget->show();
        expectNothingCut(*widget, page.name);
        expectKeyboardWorks(*widget, page.name);
    }
}

TEST_F(Gallery, EveryDialogOpensSpeaksTheUsersLanguageAndIsWorkedByKey)
{
    const BracketedTexts texts;
    for (const gallery::Box &box : gallery::boxes()) {
        onNextBox([&](QDialog &dialog) {
            EXPECT_NE(dialog.windowTitle(), "") << box.name;
            for (const QString &caption : captions(dialog))
                EXPECT_EQ(writtenIntoTheCode(caption).toStdString(), "") << box.name;
            expectNothingCut(dialog, box.name);
            QApplication::setActiveWindow(&dialog);
            QTest::keyClick(dialog.focusWidget() ? dialog.focusWidget() : &dialog, Qt::Key_Escape);
            EXPECT_EQ(dialog.isVisible(), !box.escapeCancels) << box.name;
            EXPECT_EQ(dialog.result(), QDialog::Rejected) << box.name;
            dialog.show();
            expectControlsOnAllTabs(dialog, box.name);
            dialog.done(QDialog::Rejected);
        });
        box.open(nullptr);
    }
}

TEST_F(Gallery, NoFieldMakesAnotherNumberOfTheOneTyped)
{
    int fields = 0;
    const auto type = [&fields](QLineEdit &line, const QString &typed) {
        auto *const box = qobject_cast<QDoubleSpinBox *>(line.parentWidget());
        const double number = readNumber(typed).value_or(box ? box->value() : 0);
        line.selectAll();
        QTest::keyClick(&line, Qt::Key_Delete);
        QTest::keyClicks(&line, typed);
        if (box) {
            box->interpretText(); // as when it is left
            EXPECT_NEAR(box->value(), std::clamp(number, box->minimum(), box->maximum()), 0.5);
        } else {
            EXPECT_EQ(line.text(), typed) << "it stays for the dialog to refuse";
        }
        ++fields;
    };
    for (const gallery::Box &box : gallery::boxes()) {
        onNextBox([&](QDialog &dialog) {
            for (QLineEdit *line : numberFields(dialog))
                for (const char *typed : {"3.5", "3,5", " 3 ", "", "99999"}) {
                    const QString name = line->parentWidget()->objectName() + '.' + line->objectName();
                    SCOPED_TRACE(std::string(box.name) + ", " + name.toStdString() + ": " + typed);
                    type(*line, typed);
                }
            dialog.done(QDialog::Rejected);
        });
        box.open(nullptr);
    }
    EXPECT_GT(fields, 5 * 60);
}

TEST_F(Gallery, NoDialogScrollsWithoutNeedAtAnyScaleFactor)
{
    if (QGuiApplication::screens().size() == 1) {
        const QString screens = AppFolders::inHome("screens.json");
        writeWholeFile(screens, scaledScreens());
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", "offscreen:configfile=" + screens);
        return repeatTest(environment);
    }
    for (const QScreen *screen : QGuiApplication::screens()) {
        QWidget owner;
        owner.move(screen->geometry().center());
        owner.show();
        for (const gallery::Box &box : gallery::boxes()) {
            onNextBox([&](QDialog &dialog) {
                EXPECT_EQ(dialog.screen(), screen);
                expectNoNeedlessBar(dialog, box.name + (" at " + screen->name().toStdString()));
                dialog.done(QDialog::Rejected);
            });
            box.open(&owner);
        }
    }
}

TEST_F(Gallery, TheDesktopsThemeDoesNotBringItsFonts)
{
    QWidget window;
    window.show();
    QApplication::setFont(QFont("Roboto", 20)); // as the desktop does when it announces its theme
    QApplication::setFont(QFont("Roboto", 20), "QPushButton");
    QEvent announcement(QEvent::ThemeChange);
    QApplication::sendEvent(window.windowHandle(), &announcement);
    QPushButton button;
    button.ensurePolished();
    for (const QFont &font : {QApplication::font(), button.font()})
        EXPECT_EQ(font.toString(), look::font().toString());
}

} // namespace
