#include "gearbase/analysis/recording/signal_views.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "common/pdf_report/document/title_box.h"
#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "gearbase/analysis/waveforms/band_controls.h"
#include "gearbase/data/download/device_data.h"

#include <QApplication>
#include <QComboBox>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

#include <array>
#include <set>

namespace
{

CDisplayPresentation presentation;

constexpr std::array pageDurations{30, 60, 120, 300, 600, 1800};
constexpr int stepsOfPage = 5;

CColor background()
{
    return CColor(CColor::GetRGB(presentation.first.backgroundColour));
}

QMenu *passingMenu(QWidget *parent)
{
    auto *menu = new QMenu(parent);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    return menu;
}

/// What a person can score.
std::vector<Event> eventKinds(DeviceType device)
{
    std::vector<Event> kinds;
    const auto add = [&](EventClass eventClass, std::initializer_list<EventSubClass> subClasses) {
        for (const EventSubClass subClass : subClasses) {
            kinds.emplace_back().eventClass = eventClass;
            kinds.back().subClass = subClass;
        }
    };
    using enum EventSubClass;
    add(EventClass::Apnoea, {Obstructive, Mixed, Central, None});
    add(EventClass::Hypopnoea, {Obstructive, Central, None});
    if (isBilevel(device))
        add(EventClass::Asynchrony, {None});
    return kinds;
}

} // namespace

CDisplayPresentation *const SignalsView::m_pPresentation = &presentation;

// Both views

SignalsView::SignalsView(SignalScope scope, QWidget *parent)
    : CBarTitledView({}, 10, TXT_FONT_STYLE::Bold, HAlign::Left, VAlign::Centre, parent), m_scope(scope),
      m_band(new BandControls(this))
{
    setMouseTracking(true);
}

void SignalsView::setRecording(RecordingAnalysis *recording)
{
    m_recording = recording;
    m_rows = recording ? signalRows(recording->data(), presentation, m_scope) : SignalRows();
    m_picture = {};
    update();
}

void SignalsView::showStretch(SignalStretch stretch)
{
    m_stretch = stretch;
    m_picture = {};
    SetTitle(titleOf(stretch));
}

QString SignalsView::titleOf(SignalStretch stretch) const
{
    const auto timeAt = [&](double second) {
        return m_recording->data().GetStartRecordTime() + CMyOleDateTimeSpan::fromSeconds(second);
    };
    const bool isPage = m_scope == SignalScope::Page;
    return text(isPage ? Txt::LargerView : Txt::WholeNight) + " : " +
           timeAt(stretch.start).Format(text(isPage ? Txt::DateTimePattern : Txt::DateHourPattern)) + " / " +
           timeAt(stretch.end()).Format(text(isPage ? Txt::TimePattern : Txt::DateHourPattern));
}

QPointF SignalsView::pointOf(const QPointF &pixel) const
{
    return (pixel - GetWorkingRect().topLeft()) * 72 / logicalDpiX();
}

SignalDrawing SignalsView::drawing() const
{
    const QPointF corner = pointOf(QRectF(GetWorkingRect()).bottomRight());
    return {m_recording->data(), m_rows, m_stretch, {0, 0, corner.x(), corner.y()}};
}

void SignalsView::print(Canvas &canvas, CDoubleRect area, SignalStretch stretch) const
{
    constexpr double columnWidth = 0.3, gap = 3;
    CTextBox box(CKestoReportChildWnd::GetLanguageFont(), 10, BASIC_COLOR::Black, HAlign::Left,
                 VAlign::Centre);
    box.SetFontStyle(CKestoReportChildWnd::emphasis());
    const QString title = titleOf(stretch);
    const double bandEnd = area.top + GetHeightTitleBox(canvas, title, box);
    DrawTitleBox(canvas, title, {area.left, area.top, area.right, bandEnd}, box);
    area.top = bandEnd + gap;
    SignalDrawing(m_recording->data(), m_rows, stretch, area).draw(canvas, background(), columnWidth);
}

void SignalsView::DrawOutLine(QPainter &painter, const QRect &client)
{
    painter.fillRect(client, look::panel);
    CBarTitledView::DrawOutLine(painter, client);
}

void SignalsView::DrawTitledBar(QPainter &painter, const QRect &)
{
    CBarTitledView::DrawTitledBar(painter, m_band->titleRoom());
}

void SignalsView::DrawContent(QPainter &painter, const QRect &working)
{
    if (!m_recording || working.isEmpty())
        return;
    const SignalDrawing signalsShown = drawing();
    if (const double ratio = devicePixelRatioF(); m_picture.size() != working.size() * ratio) {
        m_picture = QPixmap(working.size() * ratio);
        m_picture.setDevicePixelRatio(ratio);
        m_picture.fill(look::panel);
        QPainter onPicture(&m_picture);
        PainterCanvas canvas(onPicture);
        signalsShown.draw(canvas, background(), 72.0 / logicalDpiX() / ratio);
    }
    painter.drawPixmap(working.topLeft(), m_picture);
    PainterCanvas canvas(painter, working.topLeft());
    drawMarks(canvas, signalsShown);
    if (m_mouse && signalsShown.channelAt(*m_mouse))
        signalsShown.drawValuesAt(canvas, signalsShown.secondAt(m_mouse->x()));
}

QString SignalsView::descriptionAt(const QPointF &point) const
{
    if (const std::optional<Event> event = drawing().eventAt(point))
        return event->getEventDescription(true);
    const std::optional<int> index = drawing().zoneAt(point);
    if (!index)
        return {};
    const Event &zone = m_recording->data().zones().at(*index);
    return formatText(QStringLiteral("%s : %.0f %s"),
                      text(zone.origin == EventOrigin::Manual ? Txt::ExcludedZone : Txt::InvalidData),
                      zone.duration, text(Txt::SecondsUnit));
}

bool SignalsView::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip || !m_recording)
        return CBarTitledView::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    QToolTip::showText(help->globalPos(), descriptionAt(pointOf(help->pos())), this);
    return true;
}

void SignalsView::resizeEvent(QResizeEvent *)
{
    m_band->place();
}

void SignalsView::mouseMoveEvent(QMouseEvent *event)
{
    m_mouse = pointOf(event->position());
    update();
}

void SignalsView::leaveEvent(QEvent *)
{
    m_mouse.reset();
    update();
}

void SignalsView::contextMenuEvent(QContextMenuEvent *event)
{
    if (!m_recording)
        return;
    QMenu *menu = passingMenu(this);
    const auto add = [&](Txt caption, auto action) { // queued: the menu is gone when a dialog opens
        connect(menu->addAction(text(caption)), &QAction::triggered, this, action, Qt::QueuedConnection);
    };
    add(Txt::SignalChannels, &SignalsView::channelsRequested);
    add(Txt::LaunchAutomaticAnalysis, &SignalsView::automaticAnalysisRequested);
    add(Txt::Export, [this] {
        if (m_recording)
            m_recording->data().ExportVUREvents();
    });
    menu->popup(event->globalPos());
}

// The page

PVarnSignalsView::PVarnSignalsView(QWidget *parent)
    : SignalsView(SignalScope::Page, parent), m_durations(band().addList("timeScale", Txt::TimeScale)),
      m_scrollBar(new QScrollBar(Qt::Horizontal, this))
{
    setObjectName("signalPage");
    setFocusPolicy(Qt::StrongFocus);
    m_scrollBar->setObjectName("timeScroll");
    for (const int seconds : pageDurations)
        m_durations->addItem(seconds < 60 ? QString::number(seconds) + ' ' + text(Txt::SecondsUnit)
                                          : QString::number(seconds / 60) + ' ' + text(Txt::Min_2284),
                             seconds);
    m_durations->show();

    connect(m_durations, &QComboBox::currentIndexChanged, this, [this] {
        const double duration = m_durations->currentData().toInt();
        showPage({stretch().start + (stretch().duration - duration) / 2, duration});
    });
    // The keys go on turning pages.
    connect(m_durations, &QComboBox::activated, this, [this] { setFocus(); });
    connect(m_scrollBar, &QScrollBar::valueChanged, this, [this](double start) {
        showPage({start, stretch().duration});
    });
}

void PVarnSignalsView::setRecording(RecordingAnalysis *recording)
{
    SignalsView::setRecording(recording);
    clearSelection();
    showPage({stretch().start, static_cast<double>(presentation.first.pageDuration)});
}

void PVarnSignalsView::showPage(SignalStretch page)
{
    if (!recording())
        return;
    const int duration =
        std::ranges::min(pageDurations, {}, [&](int offered) { return std::abs(offered - page.duration); });
    if (std::exchange(presentation.first.pageDuration, duration) != duration)
        presentation.SavePresentationCFG();
    const QSignalBlocker list(m_durations), bar(m_scrollBar);
    m_durations->setCurrentIndex(m_durations->findData(duration));
    m_scrollBar->setRange(0, std::max(recording()->data().GetRecordDuration() - duration, 0));
    m_scrollBar->setPageStep(duration);
    m_scrollBar->setSingleStep(duration / stepsOfPage);
    m_scrollBar->setValue(qRound(page.start));
    showStretch({static_cast<double>(m_scrollBar->value()), static_cast<double>(duration)});
    if (m_selectedEvent || m_selectedZone) // nobody deletes what he does not see
        clearSelection();
    emit pageMoved();
}

void PVarnSignalsView::centreOn(double second)
{
    showPage({second - stretch().duration / 2, stretch().duration});
}

QRect PVarnSignalsView::GetWorkingRect() const
{
    return SignalsView::GetWorkingRect().adjusted(0, 0, 0, -m_scrollBar->sizeHint().height());
}

void PVarnSignalsView::resizeEvent(QResizeEvent *event)
{
    SignalsView::resizeEvent(event);
    const QRect above = GetWorkingRect();
    m_scrollBar->setGeometry(above.left(), above.bottom() + 1, above.width(),
                             m_scrollBar->sizeHint().height());
}

void PVarnSignalsView::drawMarks(Canvas &canvas, const SignalDrawing &drawing) const
{
    if (m_dragged)
        drawing.drawMark(canvas, *m_dragged);
    if (m_selectedEvent)
        drawing.drawSelected(canvas, *m_selectedEvent);
    if (m_selectedZone) {
        const Event &zone = recording()->data().zones().at(*m_selectedZone);
        drawing.drawMark(canvas, {zone.start, zone.duration});
    }
}

void PVarnSignalsView::keyPressEvent(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_Left:
    case Qt::Key_PageUp:
        return moveBy(-1);
    case Qt::Key_Right:
    case Qt::Key_PageDown:
        return moveBy(1);
    case Qt::Key_Home:
        return m_scrollBar->setValue(0);
    case Qt::Key_End:
        return m_scrollBar->setValue(m_scrollBar->maximum());
    case Qt::Key_Delete:
        return removeSelected();
    default:
        SignalsView::keyPressEvent(event);
    }
}

void PVarnSignalsView::turnWheel(const QWheelEvent &event)
{
    const int seconds =
        m_wheel.steps(event, event.angleDelta().x() + event.angleDelta().y(), m_scrollBar->singleStep());
    m_scrollBar->setValue(m_scrollBar->value() - seconds);
}

void PVarnSignalsView::clearSelection()
{
    m_press.reset();
    m_dragged.reset();
    m_selectedEvent.reset();
    m_selectedZone.reset();
    update();
}

void PVarnSignalsView::removeSelected()
{
    if (const std::optional<Event> event = m_selectedEvent)
        recording()->removeEvent(*event);
    else if (m_selectedZone)
        recording()->removeZone(*m_selectedZone);
}

void PVarnSignalsView::mousePressEvent(QMouseEvent *event)
{
    if (!recording() || event->button() != Qt::LeftButton)
        return;
    clearSelection();
    const QPointF point = pointOf(event->position());
    if (const std::optional<int> channel = drawing().channelAt(point))
        m_press = Press{event->position().x(), drawing().secondAt(point.x()), *channel};
}

void PVarnSignalsView::mouseMoveEvent(QMouseEvent *event)
{
    SignalsView::mouseMoveEvent(event);
    if (m_press && !event->buttons().testFlag(Qt::LeftButton))
        clearSelection(); // a box has kept the release to itself
    else
        dragTo(event->position());
}

void PVarnSignalsView::dragTo(const QPointF &place)
{
    if (!m_press)
        return;
    const double second = drawing().secondAt(pointOf(place).x());
    m_dragged.reset();
    if (std::abs(place.x() - m_press->x) >= QApplication::startDragDistance() / 2)
        m_dragged = {std::min(second, m_press->second), std::abs(second - m_press->second)};
}

void PVarnSignalsView::mouseReleaseEvent(QMouseEvent *event)
{
    if (!m_press || event->button() != Qt::LeftButton)
        return;
    SignalsView::mouseMoveEvent(event);
    dragTo(event->position());
    const int channel = std::exchange(m_press, std::nullopt)->channel;
    if (m_dragged)
        return offerToMark(*m_dragged, channel, event->globalPosition().toPoint());
    const QPointF point = pointOf(event->position());
    m_selectedEvent = drawing().eventAt(point);
    if (!m_selectedEvent)
        m_selectedZone = drawing().zoneAt(point);
}

/// During a drag it would keep the release to itself.
void PVarnSignalsView::contextMenuEvent(QContextMenuEvent *event)
{
    if (!m_press)
        SignalsView::contextMenuEvent(event);
}

/// An event belongs on the flow, where those of the automatic analysis give way to it, else under the mouse.
/// It is only seen on a row that its recording has.
std::optional<int> PVarnSignalsView::channelFor(SignalStretch part, int draggedChannel) const
{
    auto start = static_cast<float>(part.start), duration = static_cast<float>(part.duration);
    if (!recording()->cutToOneRecording(start, duration))
        return {};
    const CKestoBaseData &data = recording()->data();
    std::set<int> recorded;
    for (const SignalRow &row : rows())
        if (data.hasChannelAt(start, row.channel))
            recorded.insert(row.channel);
    for (const int channel : {data.GetChannelIndex(ChannelSpec::GetFlowCH_Name()), draggedChannel})
        if (recorded.contains(channel))
            return channel;
    return recorded.empty() ? std::nullopt : std::optional(*recorded.begin());
}

void PVarnSignalsView::offerToMark(SignalStretch part, int draggedChannel, const QPoint &globalPlace)
{
    const auto start = static_cast<float>(part.start), duration = static_cast<float>(part.duration);
    const std::optional<int> channel = channelFor(part, draggedChannel);

    QMenu *menu = passingMenu(this);
    menu->addAction(text(Txt::ExcludeFromTheAnalysis), this,
                    [this, start, duration] { recording()->addZone(start, duration); });
    QMenu *kinds = menu->addMenu(text(Txt::AddEvent));
    kinds->setEnabled(channel.has_value());
    for (const Event &kind : eventKinds(recording()->data().GetDeviceType())) {
        const QString name = kind.getShortEventDescription(true);
        kinds->addAction(name.left(1).toUpper() + name.mid(1), this, [=, this] {
            recording()->addEvent(kind.eventClass, kind.subClass, *channel, start, duration);
        });
    }
    connect(menu, &QMenu::aboutToHide, this, &PVarnSignalsView::clearSelection);
    menu->popup(globalPlace);
}

// The whole night

WholeNightView::WholeNightView(PVarnSignalsView &page, QWidget *parent)
    : SignalsView(SignalScope::WholeNight, parent), m_page(page),
      m_withdraw(band().addButton("withdraw", "toggle-report", Txt::ShowOrHideTheReport))
{
    setObjectName("wholeNight");
    m_withdraw->setCheckable(true);
    m_withdraw->setFocusPolicy(Qt::TabFocus);
    m_withdraw->show();
    connect(m_withdraw, &MyButton::clicked, this, &WholeNightView::withdrawClicked);
    connect(&page, &PVarnSignalsView::pageMoved, this, qOverload<>(&QWidget::update));
}

void WholeNightView::setRecording(RecordingAnalysis *recording)
{
    SignalsView::setRecording(recording);
    if (recording)
        showStretch({0, static_cast<double>(recording->data().GetRecordDuration())});
}

void WholeNightView::reportPanelShown(bool shown)
{
    m_withdraw->setChecked(shown);
}

void WholeNightView::drawMarks(Canvas &canvas, const SignalDrawing &drawing) const
{
    drawing.drawMark(canvas, m_page.stretch());
}

void WholeNightView::mousePressEvent(QMouseEvent *event)
{
    m_page.setFocus();
    mouseMoveEvent(event);
}

void WholeNightView::mouseMoveEvent(QMouseEvent *event)
{
    SignalsView::mouseMoveEvent(event);
    const QPointF point = pointOf(event->position());
    if (recording() && event->buttons().testFlag(Qt::LeftButton) &&
        drawing().plot().toRectF().contains(point))
        m_page.centreOn(drawing().secondAt(point.x()));
}
