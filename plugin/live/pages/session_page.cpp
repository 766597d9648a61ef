#include "plugin/live/pages/session_page.h"

#include "common/controls/style/look.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/device_session.h"

#include <QHBoxLayout>
#include <QPaintEvent>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>

namespace
{

QPushButton *button(const char *name, Txt caption)
{
    auto *made = new QPushButton(text(caption));
    made->setObjectName(name);
    made->setAutoDefault(true); // Return presses it
    return made;
}

auto lengthOf(const DeviceSession &session)
{
    return std::tuple(session.GetDurationHour(), session.GetDurationMin(),
                      session.getucDureeSeanceManquanteSeconde(), session.GetState());
}

/// Between two sessions a device keeps nothing in the record but the way to the last one.
bool holdsSession(const DeviceSession &record)
{
    return record.GetDateTime().isSet() || record.Get1mnBlocNumber() > 0;
}

} // namespace

CDisplaySessionView::CDisplaySessionView(const CKestoAutoData &data, quint16 language, QWidget *parent)
    : Page_BaseView(data, parent), m_export(button("exportSessions", Txt::SessionsOnlyExportToATextFile)),
      m_older(button("olderSession", Txt::SessionOlder)), m_newer(button("newerSession", Txt::SessionNewer)),
      m_progress(new QProgressBar)
{
    setObjectName("sessionPage");
    setFocusPolicy(Qt::ClickFocus);
    m_caption.language = language;
    m_progress->setObjectName("sessionProgress");
    m_progress->setTextVisible(false);
    m_progress->setFixedWidth(180);
    m_older->setAccessibleName(text(Txt::OlderSession));
    m_newer->setAccessibleName(text(Txt::NewerSession));

    auto *row = new QHBoxLayout;
    row->setContentsMargins(look::gap, look::gap / 2, look::gap, look::gap / 2);
    row->setSpacing(look::gap);
    auto *cancel = button("leaveSession", Txt::Cancel);
    row->addWidget(cancel);
    row->addWidget(m_export);
    row->addStretch();
    row->addWidget(m_progress);
    row->addWidget(m_older);
    row->addWidget(m_newer);
    setFoot(row);

    connect(cancel, &QPushButton::clicked, this, &Page_BaseView::cancelled);
    connect(m_export, &QPushButton::clicked, this, &CDisplaySessionView::exportRequested);
    connect(m_older, &QPushButton::clicked, this, [this] {
        if (m_browser && m_session && !m_animation.isActive() && m_browser->goOlder(*m_session))
            askForSession();
    });
    connect(m_newer, &QPushButton::clicked, this, [this] {
        if (m_browser && !m_animation.isActive() && m_browser->goNewer())
            askForSession();
    });
    m_animation.setInterval(10);
    connect(&m_animation, &QTimer::timeout, this,
            [this] { m_progress->setValue((m_progress->value() + 1) % (m_progress->maximum() + 1)); });
}

CDisplaySessionView::~CDisplaySessionView() = default;

void CDisplaySessionView::followSessionInProgress(int headerWords, std::uint32_t currentSessionSize)
{
    m_browser.reset();
    begin(headerWords, currentSessionSize);
}

void CDisplaySessionView::browse(int headerWords, SessionBrowser browser)
{
    m_browser = std::move(browser);
    begin(headerWords, 0);
}

void CDisplaySessionView::begin(int headerWords, std::uint32_t currentSessionSize)
{
    m_headerWords = headerWords;
    m_currentSessionSize = currentSessionSize;
    m_session.reset();
    m_caption.title.clear();
    m_caption.unit = m_data.currentSettings().GetPressureUnit();
    m_caption.lowestPressure = m_data.defaultSettings().GetLimMiniPressure();
    m_caption.highestPressure = m_data.defaultSettings().GetLimMaxiPressure();
    m_export->setVisible(m_browser.has_value());
    setWaiting(m_browser.has_value());
    update();
}

void CDisplaySessionView::askForSession()
{
    setWaiting(true);
    emit sessionWanted(m_browser->place());
}

void CDisplaySessionView::setWaiting(bool isWaiting)
{
    m_progress->setValue(0);
    m_progress->setVisible(isWaiting);
    for (QPushButton *turn : {m_older, m_newer})
        turn->setVisible(m_browser && !isWaiting);
    if (isWaiting)
        m_animation.start();
    else
        m_animation.stop();
}

void CDisplaySessionView::OnWorkerData(const WorkerResult &result)
{
    const auto *reading = std::get_if<SessionReading>(&result);
    if (!reading || !reading->record)
        return;
    if (m_browser)
        showStoredSession(*reading->record);
    else
        showSessionInProgress(*reading->record);
}

QString CDisplaySessionView::titleOf(int number) const
{
    return m_data.GetDeviceTypeLabel() + ' ' + text(Txt::Session) + QString::number(number);
}

/// When the session ends, its last picture stays.
void CDisplaySessionView::showSessionInProgress(const QByteArray &record)
{
    const CKestoAutoSettings &settings = m_data.currentSettings();
    auto session = decodeSession(m_data, static_cast<int>(settings.GetSessionCount()), record, m_headerWords,
                                 m_currentSessionSize);
    const bool hasEnded = !holdsSession(*session);
    const DeviceSession *shown = hasEnded ? m_session.get() : session.get();
    if (!shown)
        return;
    const bool isRecorded = !hasEnded && settings.IsComplianceActivated();
    const QString title = titleOf(static_cast<int>(shown->GetNumber())) + " - " +
                          text(isRecorded ? Txt::ComplianceON : Txt::ComplianceOFF);
    if (m_session && lengthOf(*m_session) == lengthOf(*shown) && title == m_caption.title)
        return;
    if (!hasEnded)
        m_session = std::move(session);
    m_caption.title = title;
    update();
}

void CDisplaySessionView::showStoredSession(const QByteArray &record)
{
    m_session = decodeSession(m_data, m_browser->number(), record, m_headerWords, 0);
    m_caption.title = titleOf(m_browser->number());
    if (m_session->GetState() != SESSION_STATE::Ok)
        m_caption.title += " !* " + text(Txt::InvalidData) + " *!";
    m_older->setEnabled(m_browser->hasOlder(*m_session));
    m_newer->setEnabled(m_browser->hasNewer());
    setWaiting(false);
    update();
    emit storedSessionShown(*m_session);
}

void CDisplaySessionView::paintEvent(QPaintEvent *event)
{
    Page_BaseView::paintEvent(event);
    const QRect sheet(1, 1, width() - 2, footTop() - 1);
    if (!m_session || !event->rect().intersects(sheet))
        return;
    QPainter painter(this);
    painter.fillRect(sheet, look::panel);
    painter.setClipRect(sheet);
    PainterCanvas canvas(painter, sheet.topLeft());
    const CDoubleRect area(0, 0, sheet.width() * 72.0 / logicalDpiX(), sheet.height() * 72.0 / logicalDpiY());
    drawSession(canvas, area, *m_session, m_caption);
}
