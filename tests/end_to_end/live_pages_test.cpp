#include "tests/end_to_end/running_program.h"

#include "plugin/device/sessions/device_session.h"
#include "plugin/live/pages/session_page.h"
#include "plugin/live/signals/polygraph_page.h"
#include "plugin/live/signals/real_curve_page.h"
#include "plugin/live/signals/sampling_page.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"
#include "tests/support/simulation/simulated_device.h"

#include <QCheckBox>
#include <QDialog>

#include <cstdio>

// With KVO_TEST_PORT this runs on the device at that port, in which it changes nothing.

namespace
{

const QString ownPort = qEnvironmentVariable("KVO_TEST_PORT");

class LivePages : public RunningProgram, public testing::WithParamInterface<DeviceType>
{
protected:
    LivePages()
    {
        if (ownPort.isEmpty()) {
            DeviceDescription description = describeNights(GetParam(), 3, {2024, 3, 9, 22, 30, 0});
            putToSleep(description);
            device = std::make_unique<SimulatedDevice>(description);
        }
        plugIn(device ? device->port() : ownPort);
        person.answers["yes"] = [this](QDialog &box) { // Yes would set the BPAP mode
            ++m_boxes;
            return box.findChild<QWidget *>("no")->isVisible() ? "no" : "ok";
        };
    }

    /// Opens a page by a button of the panel, which may be hidden, and waits until `hasData`. None when it
    /// stays away, which a box may excuse only for somebody's own device: that may be idle or empty.
    /// Panel and page go when the link ends.
    template <typename LivePage>
    QPointer<LivePage> open(const char *button, const std::function<bool(const LivePage &)> &hasData)
    {
        SCOPED_TRACE(button);
        const std::size_t before = boxes();
        auto *control = window->findChild<QAbstractButton *>(button);
        if (!control) {
            ADD_FAILURE() << "The panel has gone";
            return nullptr;
        }
        control->click();
        if (!device && boxes() > before && restsAt(Place::DevicePanel)) {
            std::printf("The device has nothing to show under \"%s\"\n", button);
            return nullptr;
        }
        const QPointer<LivePage> page = window->findChild<LivePage *>();
        EXPECT_TRUE(soon([&] { return page && page->isVisible() && hasData(*page); }));
        return page;
    }
    void leave(const char *button)
    {
        press(button);
        EXPECT_TRUE(restsAt(Place::DevicePanel));
    }
    static bool soon(const std::function<bool()> &condition) { return QTest::qWaitFor(condition, patience); }

    void visitSessions()
    {
        const auto hasSession = [](const CDisplaySessionView &page) { return page.session() != nullptr; };
        if (open<CDisplaySessionView>("currentSession", hasSession))
            leave("leaveSession");
        const auto page = open<CDisplaySessionView>("allSessions", hasSession);
        if (!page || !page->session())
            return;
        const auto newest = page->session()->GetNumber();
        if (device || page->findChild<QWidget *>("olderSession")->isEnabled()) {
            press("olderSession");
            EXPECT_TRUE(soon([&] { return page && page->session()->GetNumber() == newest - 1; }));
            press("newerSession");
            EXPECT_TRUE(soon([&] { return page && page->session()->GetNumber() == newest; }));
        }
        leave("leaveSession");
    }
    void visitRealCurves()
    {
        const auto runs = [](const Page_RealCurveView &page) { return page.history().points().size() > 5; };
        if (open<Page_RealCurveView>("realCurves", runs))
            leave("back");
    }
    void visitSignals()
    {
        if (open<Page_RLTView>("polygraph", &Page_RLTView::hasSignals))
            leave("leave");
        for (const bool streams : {false, true}) {
            person.answers["streaming"] = [streams](QDialog &box) {
                box.findChild<QCheckBox *>("streaming")->setChecked(streams);
                return "ok";
            };
            if (open<Page_SamplingView>("sampling", &Page_SamplingView::hasSignals))
                leave("leave");
        }
    }

    std::unique_ptr<SimulatedDevice> device;

private:
    std::size_t boxes() const { return m_boxes + person.told.size(); }

    std::size_t m_boxes = 0;
};

INSTANTIATE_TEST_SUITE_P(, LivePages,
                         testing::ValuesIn(ownPort.isEmpty()
                                               ? std::vector{DeviceType::Auto2700, DeviceType::Bilevel2720}
                                               : std::vector{DeviceType::None}),
                         deviceName);

TEST_P(LivePages, ShowTheirDataAndWriteNothing)
{
    press("connection");
    ASSERT_TRUE(restsAt(Place::DevicePanel));
    visitSessions();
    const auto *realCurves = window->findChild<QWidget *>("realCurves");
    if (device ? isBilevel(GetParam()) : realCurves && realCurves->isVisible())
        visitRealCurves();
    visitSignals();
    if (device) {
        expectTold({});
        EXPECT_FALSE(device->isStreaming());
        EXPECT_EQ(device->writes().join(' ').toStdString(), "");
    }
}

} // namespace
