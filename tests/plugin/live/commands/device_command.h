#pragma once

#include "tests/plugin/live/view/live_window.h"
#include "tests/support/box_script.h"

#include <QLineEdit>
#include <QPushButton>

using Step = BoxScript::Step;

inline Step choose(const char *choice)
{
    return {[choice](QDialog &box) { box.findChild<QAbstractButton *>(choice)->click(); }, "ok"};
}

inline Step type(const char *field, const QString &text)
{
    return {[=](QDialog &box) { box.findChild<QLineEdit *>(field)->setText(text); }, "ok"};
}

/// Of the box for a reference, by which the next patient's nights are told apart. It must propose one that
/// begins so.
inline Step proposal(const char *beginning, const char *button)
{
    return {[beginning](QDialog &box) {
                const QString proposed = box.findChild<QLineEdit *>("text")->text();
                EXPECT_TRUE(proposed.startsWith(beginning)) << proposed.toStdString();
            },
            button};
}

/// Of a question that erases: one Return too many must not agree to it.
inline Step cancelWhichReturnPresses()
{
    return {[](QDialog &box) { EXPECT_TRUE(box.findChild<QPushButton *>("cancel")->isDefault()); }, "cancel"};
}

/// A connected device whose panel has been read once.
class DeviceCommand : public LiveWindow, public testing::WithParamInterface<DeviceType>
{
protected:
    DeviceCommand() : LiveWindow(GetParam())
    {
        connectLink();
        EXPECT_TRUE(QTest::qWaitFor([this] { return letters().contains("bKK&"); }, patience));
    }

    /// The letters of what it has written.
    QByteArray work(const std::function<void()> &command, std::deque<Step> steps)
    {
        device.forgetFrames();
        const BoxScript user(std::move(steps));
        command();
        QByteArray written;
        for (const QByteArray &frame : device.writes())
            written += frame.startsWith("@o") ? frame.mid(1) : frame.mid(1, 1);
        return written;
    }
    QByteArray press(const char *button, std::deque<Step> steps)
    {
        return work([&] { click(button); }, std::move(steps));
    }
    CKestoAutoSettings shown()
    {
        CKestoAutoSettings settings;
        view->run([&](CommandContext &context) { settings = context.data.currentSettings(); });
        return settings;
    }

    const bool bilevel = isBilevel(GetParam());
};
