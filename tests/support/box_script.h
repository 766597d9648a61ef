#pragma once

#include "common/controls/dialogs/background_work.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QPointer>
#include <QTimer>
#include <gtest/gtest.h>

#include <deque>
#include <functional>
#include <utility>

/// A user who answers the modal boxes that come, one after the other, and sits out the waiting boxes. A box
/// too many, or one that never comes, fails the test.
class BoxScript
{
public:
    /// In a box: perhaps something first, then the button of that object name.
    struct Step {
        Step(const char *button) : button(button) {}
        Step(std::function<void(QDialog &)> first, const char *button)
            : first(std::move(first)), button(button)
        {
        }
        std::function<void(QDialog &)> first;
        const char *button;
    };

    /// `within` is a dialog that the test works itself.
    explicit BoxScript(std::deque<Step> steps, const QDialog *within = nullptr)
        : m_steps(std::move(steps)), m_within(within)
    {
        QObject::connect(&m_timer, &QTimer::timeout, [this] { look(); });
        m_timer.start(2);
    }
    ~BoxScript() { EXPECT_EQ(m_steps.size(), 0u) << "boxes that did not come"; }

private:
    void look()
    {
        auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        // Seen twice: the dialog under one that has just closed may be about to open the next.
        if (std::exchange(m_seen, box) != box || !box || box == m_within || box->inherits("CWaitingDlg") ||
            isWorkingAside())
            return;
        if (m_steps.empty()) {
            ADD_FAILURE() << "a box too many: " << box->metaObject()->className();
            return box->done(QDialog::Rejected);
        }
        const Step step = m_steps.front();
        m_steps.pop_front();
        m_seen = nullptr;
        if (step.first)
            step.first(*box);
        auto *button = box->findChild<QAbstractButton *>(step.button);
        ASSERT_TRUE(button) << step.button << " in " << box->metaObject()->className();
        QMetaObject::invokeMethod(button, "click", Qt::QueuedConnection);
    }

    std::deque<Step> m_steps;
    const QDialog *m_within;
    QPointer<QDialog> m_seen;
    QTimer m_timer;
};
