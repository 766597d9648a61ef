#pragma once

#include <QWidget>

#include <functional>
#include <random>
#include <set>

class QFileDialog;

/// Clicks, drags, turns the wheel and types at random in whatever window takes input, through the window
/// system. File choosers get a place inside one folder, or Cancel.
class Monkey : public QObject
{
public:
    Monkey(QWidget &mainWindow, QString folder, unsigned seed);

    /// Returns when the steps are done or the time is over, and every box has been closed.
    void play(int steps, int seconds);
    int stepsDone() const { return m_stepsDone; }
    /// The classes of the windows and pages that it has touched.
    const std::set<QByteArray> &seen() const { return m_seen; }

    QString accessCode; ///< mostly typed where a password is asked for
    std::function<void()> beforeEachStep;

private:
    int below(qsizetype count) { return static_cast<int>(m_random() % static_cast<unsigned>(count)); }
    void planStep();
    void step();
    void answer(QFileDialog &chooser);
    QWidget *pickWidget(QWidget &window);
    void useMouse(QWidget &window, QWidget &widget);
    void useKeys(QWidget &window);

    QWidget &m_mainWindow;
    const QString m_folder;
    std::mt19937 m_random;
    std::function<bool()> m_isOver;
    int m_stepsDone = 0;
    std::set<QByteArray> m_seen;
};
