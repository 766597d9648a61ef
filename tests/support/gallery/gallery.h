#pragma once

#include <QStringList>

#include <functional>
#include <vector>

class QWidget;

/// Every control and dialog with sample content: the gallery program shows them, the smoke test works them.
namespace gallery
{

/// Controls that stand in windows.
struct Page {
    const char *name;
    std::function<QWidget *()> make;
};

/// A dialog; open() returns when it has been closed.
struct Box {
    const char *name;
    std::function<void(QWidget *parent)> open;
    bool escapeCancels = true;
};

/// A text that a user, a file or a device would supply. All other captions come from the text table.
QString sample(const QString &text);
const QStringList &samples();

std::vector<Page> pages();
std::vector<Box> boxes();

// The parts of these lists, each in a file of its own. A new page or dialog is a function and a row there.
std::vector<Page> nightPages();
std::vector<Page> controlPages();
std::vector<Page> printingPages();
std::vector<Page> listPages();
std::vector<Page> sessionPages();
std::vector<Box> realCurveDialogs();
std::vector<Box> serviceDialogs();
std::vector<Page> signalPages();
std::vector<Page> maintenancePages();
std::vector<Page> graphPages();
std::vector<Page> waveformPages();
std::vector<Box> waveformDialogs();
std::vector<Page> recordingPages();
std::vector<Box> recordingDialogs();
std::vector<Page> chartPages();
std::vector<Page> reportPages();
std::vector<Page> settingsForms();
std::vector<Box> analysisDialogs();
std::vector<Box> messageBoxes();
std::vector<Box> printingDialogs();
std::vector<Box> commonDialogs();
std::vector<Box> settingsDialogs();
std::vector<Box> maintenanceDialogs();
std::vector<Box> deviceDialogs();

} // namespace gallery
