#include "plugin/live/pages/panel_drawing.h"
#include "plugin/live/view/device_view.h"
#include "plugin/settings/pages/value_bar.h"
#include "tests/end_to_end/running_program.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/simulation/simulated_device.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QLabel>

#include <cstdio>
#include <numeric>
#include <thread>

// This changes a prescription and puts it back: on the device at KVO_TEST_PORT only when KVO_TEST_WRITE is
// set.

using namespace std::chrono_literals;

namespace
{

const QString ownPort =
    qEnvironmentVariableIsSet("KVO_TEST_WRITE") ? qEnvironmentVariable("KVO_TEST_PORT") : QString();

class ChangesOnePressure : public RunningProgram, public testing::WithParamInterface<DeviceType>
{
protected:
    void inView(const std::function<void(CommandContext &)> &look)
    {
        ASSERT_TRUE(dynamic_cast<CKestoAutoDevice &>(window->activeView()).run(look));
    }

    /// Every byte that can be programmed, read from the device anew.
    QByteArray heldByDevice()
    {
        QByteArray all, advanced, flowLimitation, titration;
        inView([&](CommandContext &context) {
            context.hold.run([&](CKestoAutoProtocol &protocol) {
                CKestoAutoSettings held;
                protocol.ReadDeviceCurrentConfiguration(held);
                protocol.ReadAdvancedSettings(held);
                protocol.ReadDeviceUserSettings(held);
                EXPECT_TRUE(held.Get(all) && held.GetUserSettings(all) &&
                            held.GetAdvancedSettings(advanced, flowLimitation, titration));
            });
        });
        return all + advanced + flowLimitation + titration;
    }

    QString panelTexts()
    {
        QString texts;
        inView([&](CommandContext &context) {
            TextItemGroup group = settingsTexts(context.data);
            for (int i = 0; group.GetTextItem(i); ++i)
                texts += group.GetTextItem(i)->text() + '\n';
        });
        return texts;
    }

    /// Moves the highest prescribed pressure by a step; answers how the dialog then showed it.
    QString program(int direction)
    {
        QString shown;
        person.answers["rampStart"] = [&](QDialog &box) {
            for (const char *name : {"ipap", "maximum", "pressure"})
                if (auto *bar = box.findChild<ValueBar *>(name); bar && bar->isVisible()) {
                    emit bar->stepped(direction);
                    shown = bar->findChild<QLabel *>("valueText")->text();
                    break;
                }
            return "ok";
        };
        QTest::mouseClick(window->activeView().pane()->findChild<QWidget *>("settings"), Qt::LeftButton);
        person.answers.erase("rampStart");
        return shown;
    }
};

INSTANTIATE_TEST_SUITE_P(, ChangesOnePressure,
                         testing::ValuesIn(ownPort.isEmpty()
                                               ? std::vector{DeviceType::Auto2700, DeviceType::Auto2730,
                                                             DeviceType::Bilevel2720}
                                               : std::vector{DeviceType::None}),
                         deviceName);

TEST_P(ChangesOnePressure, AndPutsItBack)
{
    std::unique_ptr<SimulatedDevice> device;
    if (ownPort.isEmpty()) {
        device = std::make_unique<SimulatedDevice>(sampleTherapy(GetParam(), {2024, 3, 9}, 8));
        device->setAnswer('+', [](const QByteArray &) { // a reading of the panel is nearly always under way
            std::this_thread::sleep_for(600ms);
            return QByteArray("@+\x01\x02\x03");
        });
    }
    plugIn(device ? device->port() : ownPort);
    press("connection");
    ASSERT_TRUE(restsAt(Place::DevicePanel));
    const QByteArray before = heldByDevice();
    const QString panelBefore = panelTexts();

    QTest::qWait(100); // the next reading has begun
    QElapsedTimer writing;
    writing.start();
    const QString raised = program(1);
    std::printf("Dialog, question, write and answer took %lld ms\n", writing.elapsed());
    ASSERT_FALSE(raised.isEmpty());
    EXPECT_TRUE(panelTexts().contains(raised));
    QTest::qWait(2000);
    EXPECT_TRUE(panelTexts().contains(raised) && panelTexts() != panelBefore)
        << "also after the next reading";
    const QByteArray after = heldByDevice();
    ASSERT_EQ(after.size(), before.size());
    EXPECT_EQ(
        std::inner_product(after.begin(), after.end(), before.begin(), 0, std::plus(), std::not_equal_to()),
        1);

    program(-1);
    EXPECT_EQ(heldByDevice().toHex().toStdString(), before.toHex().toStdString());
    EXPECT_EQ(person.told.size(), 2u);
    for (const QString &told : person.told)
        EXPECT_EQ(told.trimmed(), text(Txt::OperationDone));
}

} // namespace
