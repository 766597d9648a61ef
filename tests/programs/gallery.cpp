// Shows every control and dialog with sample content. `gallery --shots FOLDER` writes a picture of each.
#include "tests/support/gallery/gallery.h"

#include "common/controls/screen_reader/screen_reader.h"
#include "common/controls/style/look.h"
#include "common/controls/style/steady_hand.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/test_home.h"

#include <QApplication>
#include <QDir>
#include <QPushButton>
#include <QScrollArea>
#include <QTabWidget>
#include <QVBoxLayout>

namespace
{

void takePictures(const QDir &folder)
{
    folder.mkpath(".");
    const auto shoot = [&](QWidget &widget, const char *name) {
        QTest::qWait(50); // scroll bars come and go once more after a window is shown
        QTest::qWait(0);  // on a busy computer only now
        widget.grab().save(folder.filePath(QString("%1.png").arg(name)));
    };
    for (const gallery::Page &page : gallery::pages()) {
        const std::unique_ptr<QWidget> widget(page.make());
        widget->show();
        widget->resize(widget->sizeHint()); // also on a screen that is too small
        shoot(*widget, page.name);
    }
    for (const gallery::Box &box : gallery::boxes()) {
        onNextBox([&](QDialog &dialog) {
            shoot(dialog, box.name);
            dialog.done(0);
        });
        box.open(nullptr);
    }
}

QWidget *boxOpeners(QWidget *window)
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    for (const gallery::Box &box : gallery::boxes()) {
        auto *button = new QPushButton(box.name);
        QObject::connect(button, &QPushButton::clicked, window, [box, window] { box.open(window); });
        layout->addWidget(button);
    }
    return page;
}

} // namespace

int main(int argc, char **argv)
{
    const TestHome home;
    QApplication application(argc, argv);
    look::setUp(application);
    const SteadyHand hand;
    setUpScreenReader();
    const QStringList arguments = QApplication::arguments();
    if (arguments.size() == 3 && arguments[1] == "--shots") {
        takePictures(QDir(arguments[2]));
        return 0;
    }

    QTabWidget window;
    const auto addTab = [&](QWidget *page, const char *name) {
        auto *area = new QScrollArea;
        area->setWidget(page);
        window.addTab(area, name);
    };
    addTab(boxOpeners(&window), "dialogs");
    for (const gallery::Page &page : gallery::pages())
        addTab(page.make(), page.name);
    window.resize(1000, 760);
    window.show();
    return QApplication::exec();
}
