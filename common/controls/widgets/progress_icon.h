#pragma once

#include <QIcon>
#include <QTimer>
#include <QWidget>

/// A picture that turns or flashes while something takes its time.
class CStaticProgressIcon : public QWidget
{
    Q_OBJECT
public:
    explicit CStaticProgressIcon(QWidget *parent = nullptr);

    void StartAnimation(int milliseconds);
    void StartFlash(const QIcon &icon, int milliseconds);
    /// The place stays, without a picture.
    void Stop();
    void SetIcon(const QIcon &icon);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void start(const QIcon &icon, int milliseconds, bool turns);
    void step();

    static constexpr int frames = 8;

    QIcon m_icon;
    QTimer m_timer;
    int m_frame = 0;
    bool m_turns = false, m_dark = false;
};
