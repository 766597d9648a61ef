#pragma once

#include "plugin/live/view/device_view.h"

#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/profile_file.h"
#include "plugin/live/pages/panel_page.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/patience.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/recording_shell.h"
#include "tests/support/simulation/simulated_device.h"
#include "wirelink/link_worker.h"

#include <gtest/gtest.h>

using Fault = SimulatedDevice::Fault;

inline DeviceDescription described(DeviceType type)
{
    return describeNights(type, 5, {2024, 3, 9, 22, 30, 0});
}

/// A device, the main window's link to it, and the live window.
class LiveWindow : public testing::Test
{
protected:
    explicit LiveWindow(DeviceType type = DeviceType::Auto2700)
        : description(described(type)), device(description)
    {
        appProfile().setText("CONNECTION", "Type", "EXT");
        appProfile().setText("CONNECTION", "EXTPort", device.port());
        view = new CKestoAutoDevice(shell, &mainWindow);
        view->resize(1000, 700);
    }
    ~LiveWindow() override
    {
        delete view;
        appProfile().removeSection("CONNECTION");
        appProfile().removeSection("General");
        RecordingNotifier::restore();
    }

    void connectLink()
    {
        lent.CreateDeviceThread();
        const auto isFound = [this] { // on a busy machine one search may get no answer in time
            lent.FindDevice();
            return lent.isFound();
        };
        ASSERT_TRUE(QTest::qWaitFor(isFound, patience));
        device.forgetFrames();
        view->setLinkWorker(&lent);
        mainWindow.show();
    }
    /// From now on, as if it were that device at the end of the cable.
    void answerAs(const QByteArray &serialNumber)
    {
        device.setAnswer(
            '&', [number = serialNumber.leftJustified(20)](const QByteArray &) { return "@&" + number; });
    }
    /// With the device's own number.
    void connectAgain()
    {
        answerAs(description.serialNumber);
        view->setLinkWorker(nullptr);
        lent.Kill();
        connectLink();
    }
    template <typename Control>
    Control *control(const char *name) const
    {
        return view->findChild<Control *>(name);
    }
    void click(const char *name) { QTest::mouseClick(control<QWidget>(name), Qt::LeftButton); }
    bool isReady() const { return control<QWidget>("download")->isEnabled(); }
    bool isDownloading() const { return control<QWidget>("progress")->isVisible(); }
    /// The letters of the commands that the device has got.
    QByteArray letters() const
    {
        QByteArray all;
        for (const QByteArray &frame : device.frames())
            all += frame.at(1);
        return all;
    }
    bool download()
    {
        click("download");
        return QTest::qWaitFor([this] { return !shell.downloads.empty(); }, patience);
    }

    DeviceDescription description;
    SimulatedDevice device;
    ProtocolRSThread lent;
    RecordingShell shell;
    std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
    QWidget mainWindow;
    QPointer<CKestoAutoDevice> view;
};
