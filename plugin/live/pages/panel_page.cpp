#include "plugin/live/pages/panel_page.h"

#include "common/controls/style/look.h"
#include "common/controls/style/steady_hand.h"
#include "common/controls/widgets/picture_buttons.h"
#include "plugin/device/download/download_data.h"
#include "plugin/live/pages/panel_drawing.h"

#include <QCheckBox>
#include <QMouseEvent>
#include <QPainter>
#include <QVBoxLayout>

namespace
{

struct PanelButton {
    PanelCommand command;
    const char *name;
    Txt caption;
    const char *picture;
    bool beginsGroup;
};

constexpr PanelButton panelButtons[] = {
    {PanelCommand::Download, "download", Txt::DownloadingCompliance, "download-card", false},
    {PanelCommand::CurrentSession, "currentSession", Txt::CurrentSession, "current-session", false},
    {PanelCommand::AllSessions, "allSessions", Txt::AllSessions_2486, "treatment-history", false},
    {PanelCommand::Settings, "settings", Txt::Settings, "settings-changed", true},
    {PanelCommand::ProgrammedSettings, "programmedSettings", Txt::ProgrammedSettings, "settings-changed",
     false},
    {PanelCommand::Erase, "erase", Txt::ErasingData, "delete", true},
    {PanelCommand::InventoryNumber, "inventoryNumber", Txt::InventoryNumber, "inventory-number", false},
    {PanelCommand::SerialPort, "serialPort", Txt::SerialPort, "serial-port", true},
    {PanelCommand::Clock, "clock", Txt::DateHour, "date-time", false},
    {PanelCommand::RealCurves, "realCurves", Txt::RealTimeCurves, "report-flow", true},
    {PanelCommand::Accessory, "accessory", Txt::Accessory, "upload", false},
    {PanelCommand::Polygraph, "polygraph", Txt::RealTimeACQ, "night-polygraphy", false},
    {PanelCommand::Sampling, "sampling", Txt::Sampling, "report-waveforms", false}};

} // namespace

Page_MainView::Page_MainView(const CKestoAutoData &data, QWidget *parent)
    : Page_BaseView(data, parent), m_keepPairing(new QCheckBox(text(Txt::KeepInMyBluetoothDevices), this))
{
    setObjectName("panel");
    SteadyHand::takeDoubleClickAsOne(*this, deviceSwitches); // in the device's menus each press counts
    addButtons();
    m_keepPairing->setObjectName("keepPairing");
    m_keepPairing->move(deviceFront.right() + 20, 10);
    m_keepPairing->hide();
    setMouseTracking(true);
    setLinkGood(false);
}

void Page_MainView::addButtons()
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 20, look::margin, 0);
    column->setSpacing(5);
    for (const PanelButton &described : panelButtons) {
        auto *button = new MyButton(BUTTON_WIDTH::W204, text(described.caption), described.picture, this);
        button->setObjectName(described.name);
        connect(button, &MyButton::clicked, this,
                [this, command = described.command] { emit commandRequested(command); });
        if (described.beginsGroup)
            column->addSpacing(look::margin);
        column->addWidget(button, 0, Qt::AlignRight);
        m_buttons[described.command] = button;
    }
    column->addStretch();
    m_buttons[PanelCommand::Polygraph]->hide();
    m_buttons[PanelCommand::Sampling]->hide();
}

void Page_MainView::updateButtons()
{
    for (const auto &[command, button] : m_buttons)
        button->setEnabled(m_linkGood || (command == PanelCommand::RealCurves && m_isPrepared));
    m_buttons[PanelCommand::RealCurves]->setVisible(m_isPrepared && isBilevel(m_data.GetDeviceType()));
    m_buttons[PanelCommand::Accessory]->SetLabel(accessoryName(m_data));
    m_buttons[PanelCommand::Accessory]->setVisible(m_data.GetAccessoryType() != AccessoryConfig::Type::None);
}

void Page_MainView::PreparePage()
{
    m_isPrepared = true;
    updateButtons();
    update();
}

void Page_MainView::OnWorkerData(const WorkerResult &result)
{
    const auto *readings = std::get_if<PanelReadings>(&result);
    if (!readings)
        return;
    m_clock = readings->clock.value_or(m_clock);
    setLinkGood(readings->isLinkGood);
}

void Page_MainView::setLinkGood(bool good)
{
    m_linkGood = good;
    updateButtons();
    update();
}

void Page_MainView::setBluetooth(const QString &address, bool keepsPairing)
{
    m_bluetoothAddress = address;
    m_keepPairing->setChecked(keepsPairing);
    m_keepPairing->adjustSize();
    m_keepPairing->show();
}

bool Page_MainView::keepsPairing() const
{
    return m_keepPairing->isChecked();
}

int Page_MainView::keyUnder(const QMouseEvent &event) const
{
    return m_linkGood ? deviceKeyAt(event.position().toPoint(), {}) : 0;
}

void Page_MainView::follow(const QMouseEvent &event)
{
    const QPoint place = event.position().toPoint();
    const bool isKey = keyUnder(event) != 0;
    m_pointer = isKey ? std::optional(place) : std::nullopt;
    setCursor(isKey ? Qt::PointingHandCursor : Qt::ArrowCursor);
    setToolTip(deviceKeyTip(place));
    update(deviceFront);
}

void Page_MainView::leaveEvent(QEvent *)
{
    m_pointer.reset();
    m_pressedKey = 0; // a box that opens keeps the release to itself
    update(deviceFront);
}

void Page_MainView::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        m_pressedKey = keyUnder(*event);
    follow(*event);
}

void Page_MainView::mouseReleaseEvent(QMouseEvent *event)
{
    const int key = keyUnder(*event);
    const bool wasPressed = event->button() == Qt::LeftButton && std::exchange(m_pressedKey, 0) == key;
    follow(*event);
    if (wasPressed && key != 0)
        emit keyPressed(deviceKeyAt(event->position().toPoint(), event->modifiers()));
}

void Page_MainView::paintEvent(QPaintEvent *event)
{
    Page_BaseView::paintEvent(event);
    QPainter painter(this);
    painter.setFont(look::font(look::titleText, true));
    painter.setPen(look::bandText);
    painter.drawText(deviceFront.topLeft() - QPoint(0, 14),
                     m_isPrepared ? m_data.GetDeviceTypeLabel() : text(Txt::CorvaneDevice));
    paintDeviceFront(painter, m_data.currentSettings(), m_clock);
    if (m_pointer)
        paintDeviceKeyAt(painter, *m_pointer, deviceKeyAt(*m_pointer, {}) == m_pressedKey);
    if (!m_bluetoothAddress.isEmpty())
        paintBluetoothLight(painter, m_linkGood);
    if (m_isPrepared)
        paintTexts(painter);
}

/// Two panels of the same size side by side.
void Page_MainView::paintTexts(QPainter &painter) const
{
    const QString link =
        m_bluetoothAddress.isEmpty()
            ? QString()
            : text(m_linkGood ? Txt::Connected : Txt::Disconnected) + " (" + m_bluetoothAddress + ')';
    const TextItemGroup device = deviceTexts(m_data, link), settings = settingsTexts(m_data);
    const QSize size = device.GetTextExtent(painter).expandedTo(settings.GetTextExtent(painter));
    const QPoint place = deviceFront.bottomLeft() + QPoint(0, 11);
    device.Display(painter, {place, size}, true, BorderStyle::Soft);
    settings.Display(painter, {place + QPoint(size.width() + look::gap, 0), size}, true, BorderStyle::Soft);
}
