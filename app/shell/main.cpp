#include "common/foundation/texts.h"

#include <QApplication>
#include <QMainWindow>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    QMainWindow window;
    window.setWindowTitle(text(Txt::Nuvo));
    window.resize(1280, 800);
    window.show();
    return QApplication::exec();
}
