#include "plugin/live/panel_page.h"

#include "common/controls/look.h"
#include "common/controls/picture_buttons.h"
#include "plugin/device/download_data.h"
#include "plugin/live/panel_drawing.h"

#include <QCheckBox>
#include <QMouseEvent>
#include <QPainter>

Page_MainView::Page_MainView(const CKestoAutoData &data, QWidget *parent)
    : Page_BaseView(data, parent),
      m_download(new MyButton(BUTTON_WIDTH::W204, text(Txt::DownloadingCompliance), {}, this)),
      m_keepPairing(new QCheckBox(text(Txt::KeepInMyBluetoothDevices), this))
{
    setObjectName("panel");
    m_download->setObjectName("download");
    m_keepPairing->setObjectName("keepPairing");
    m_keepPairing->move(deviceFront.right() + 20, 10);
    m_keepPairing->hide();
    setMouseTracking(true);
    setLinkGood(false);
    connect(m_download, &MyButton::clicked, this, &Page_MainView::downloadRequested);
}

void Page_MainView::PreparePage()
{
    m_isPrepared = true;
    update();
}

void Page_MainView::OnWorkerData(const WorkerResult &result)
{
    const auto *readings = std::get_if<PanelReadings>(&result);
    if (!readings)
        return;
    if (readings->clock.isSet())
        m_clock = readings->clock;
    setLinkGood(readings->isLinkGood);
}

void Page_MainView::setLinkGood(bool good)
{
    m_linkGood = good;
    m_download->setEnabled(good);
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

void Page_MainView::resizeEvent(QResizeEvent *)
{
    m_download->resize(m_download->sizeHint());
    m_download->move(width() - m_download->width() - look::margin, 20);
}

void Page_MainView::mouseMoveEvent(QMouseEvent *event)
{
    const bool isKey = m_linkGood && deviceKeyAt(event->position().toPoint(), {}) != 0;
    setCursor(isKey ? Qt::PointingHandCursor : Qt::ArrowCursor);
}

void Page_MainView::mouseReleaseEvent(QMouseEvent *event)
{
    const int mask = deviceKeyAt(event->position().toPoint(), event->modifiers());
    if (event->button() == Qt::LeftButton && mask != 0 && m_linkGood)
        emit keyPressed(mask);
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
