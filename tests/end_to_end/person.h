#pragma once

#include <QPointer>
#include <QTimer>

#include <functional>
#include <map>
#include <vector>

class QDialog;

/// Who sits at the program: reads every box that opens, fills it in and presses one of its buttons.
class Person
{
public:
    /// Names the button to press; an empty name leaves the box open for now.
    using Answer = std::function<QString(QDialog &box)>;

    Person();
    /// Boxes stay unanswered from now on.
    void leave() { m_eyes.stop(); }

    /// By a control that only this box has. Boxes without an entry get "ok".
    std::map<QString, Answer> answers;
    std::vector<QString> told; ///< what the boxes said that ask nothing

private:
    void look();

    QTimer m_eyes;
    QPointer<QDialog> m_seen, m_answered;
};
