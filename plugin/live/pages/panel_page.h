#pragma once

#include "common/foundation/values/date_time.h"
#include "plugin/live/pages/live_page.h"

#include <map>
#include <optional>

class MyButton;
class QCheckBox;

enum class PanelCommand {
    Download,
    CurrentSession,
    AllSessions,
    Settings,
    ProgrammedSettings,
    Erase,
    InventoryNumber,
    SerialPort,
    Clock,
    RealCurves,
    Accessory,
    Polygraph,
    Sampling
};

/// The device panel: the front of the device, whose keys can be pressed, its identity and settings, and the
/// buttons of the device commands.
class Page_MainView : public Page_BaseView
{
    Q_OBJECT
public:
    explicit Page_MainView(const CKestoAutoData &data, QWidget *parent = nullptr);

    void OnWorkerData(const WorkerResult &result) override;
    void PreparePage() override;

    /// Commands are possible: the device has been taken over, and its link holds.
    void setLinkGood(bool good);
    /// For a device connected over Bluetooth: its address, and whether it stays paired after the connection.
    void setBluetooth(const QString &address, bool keepsPairing);
    bool keepsPairing() const;

signals:
    void keyPressed(int mask);
    void commandRequested(PanelCommand command);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override { follow(*event); }
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    /// Without Ctrl; 0 where there is none, or no device to press it on.
    int keyUnder(const QMouseEvent &event) const;
    void follow(const QMouseEvent &event);
    void addButtons();
    void updateButtons();
    void paintTexts(QPainter &painter) const;

    std::map<PanelCommand, MyButton *> m_buttons;
    QCheckBox *m_keepPairing;
    QString m_bluetoothAddress; ///< empty for other links
    CMyOleDateTime m_clock;
    std::optional<QPoint> m_pointer; ///< while it is on a key of the device
    int m_pressedKey = 0;            ///< on which the left button went down
    bool m_linkGood = false;
    bool m_isPrepared = false; ///< before, the data set holds no values of a device
};
