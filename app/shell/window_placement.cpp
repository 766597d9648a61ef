#include "app/shell/window_placement.h"

#include "common/foundation/files/profile_file.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <algorithm>

namespace
{

/// How the window was shown last, as the profile has it.
enum ShowCommand { Maximized = 3, Normal = 5 };
constexpr QSize smallestSize{1024, 700}, usualSize{1280, 800};
/// What edges and title take at most, with the bars that not every desktop tells of. A window that may not be
/// smaller than the whole screen cannot be maximised on every desktop.
constexpr QSize frame{20, 120};
constexpr int titleBar = 30;
const QString placement = QStringLiteral("Display");

/// In one direction: where it was, or in the middle of the screen when it is cut or mostly outside.
int begin(int before, int lengthBefore, int length, int screen, int screenLength)
{
    const int middle = before + lengthBefore / 2 - screen;
    const bool stays = length == lengthBefore && middle >= 0 && middle < screenLength;
    return stays ? before : screen + (screenLength - length) / 2;
}

void limitToItsScreen(QWidget &window)
{
    window.setMinimumSize((window.screen()->availableSize() - frame).boundedTo(smallestSize));
}

} // namespace

QRect placeOnOneOf(const std::vector<QRect> &screens, const QRect &before)
{
    const QRect screen = *std::ranges::max_element(screens, {}, [&](const QRect &each) {
        const QRect shown = each & before;
        return shown.width() * shown.height();
    });
    const QSize size = before.size().boundedTo(screen.size() - frame);
    const int x = begin(before.x(), before.width(), size.width(), screen.x(), screen.width());
    const int y = begin(before.y(), before.height(), size.height(), screen.y(), screen.height());
    return {{x, std::max(y, screen.y() + titleBar)}, size};
}

void showAsPlaced(QWidget &window)
{
    std::vector<QRect> screens;
    for (const QScreen *screen : QGuiApplication::screens())
        screens.push_back(screen->availableGeometry());
    const ProfileFile &profile = appProfile();
    QRect place(profile.number(placement, "XPos", -1), profile.number(placement, "YPos", -1),
                profile.number(placement, "Width", usualSize.width()),
                profile.number(placement, "Height", usualSize.height()));
    if (place.x() == -1 || place.y() == -1)
        place.moveCenter(screens.front().center());
    window.setGeometry(placeOnOneOf(screens, place));
    window.winId(); // made now, it knows its screen
    limitToItsScreen(window);
    QObject::connect(window.windowHandle(), &QWindow::screenChanged, &window,
                     [&window] { limitToItsScreen(window); });

    const int command = profile.number(placement, "ShowCmd", Normal);
    if (command == Maximized)
        window.showMaximized();
    else
        window.show();
}

/// Of the window within its frame: the frame of a maximised window is another one.
void savePlacement(const QWidget &window)
{
    ProfileFile &profile = appProfile();
    const ProfileFile::Changes changes(profile);
    const QRect place = window.normalGeometry();
    profile.setNumber(placement, "ShowCmd", window.isMaximized() ? Maximized : Normal);
    profile.setNumber(placement, "Width", place.width());
    profile.setNumber(placement, "Height", place.height());
    profile.setNumber(placement, "XPos", place.x());
    profile.setNumber(placement, "YPos", place.y());
}
