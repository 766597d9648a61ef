#include "gearbase/analysis/waveforms/larger_view.h"

#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/texts/notifier.h"
#include "common/pdf_report/document/pdf_document.h"
#include "gearbase/analysis/waveforms/band_controls.h"

#include <QCheckBox>
#include <QComboBox>
#include <QMenu>
#include <QMouseEvent>
#include <QScrollBar>
#include <QToolTip>

CZoomedBarTitledWaveForm::CZoomedBarTitledWaveForm(QWidget *parent)
    : CBarTitledWaveForm(text(Txt::LargerView), 10, TXT_FONT_STYLE::Bold, HAlign::Left, VAlign::Centre,
                         parent),
      m_band(new BandControls(this)), m_excludeInvalid(new QCheckBox(text(Txt::ExcludeInvalidData))),
      m_scrollBar(new QScrollBar(Qt::Horizontal, this)), m_plainTitle(title())
{
    setObjectName("largerView");
    setFocusPolicy(Qt::StrongFocus);
    m_band->add(m_excludeInvalid, "excludeInvalidData");
    m_offsets = m_band->addList("offset", Txt::VerticalOffset);
    m_factors = m_band->addList("scaleFactor", Txt::VerticalScale);
    m_timeScales = m_band->addList("timeScale", Txt::TimeScale);
    m_withdraw = m_band->addButton("withdraw", "toggle-report", Txt::ShowOrHideTheReport);
    m_scrollBar->setObjectName("timeScroll");
    m_scrollBar->setRange(0, 0);
    setScrollRoom(m_scrollBar->sizeHint().height());
    showControls();

    using View = CZoomedBarTitledWaveForm;
    connect(m_excludeInvalid, &QCheckBox::toggled, this, [this](bool exclude) {
        m_Graph.SetDisableMask(exclude);
        showWindow(shownWindow());
    });
    connect(m_offsets, &QComboBox::currentIndexChanged, this, &View::applyOffsetAndScale);
    connect(m_factors, &QComboBox::currentIndexChanged, this, &View::applyOffsetAndScale);
    connect(m_timeScales, &QComboBox::currentIndexChanged, this, &View::OnComboPageSizeChange);
    connect(m_withdraw, &MyButton::clicked, this, &View::withdrawClicked);
    connect(m_scrollBar, &QScrollBar::valueChanged, this,
            [this](int start) { moveWindow(&WaveformWindow::scrollTo, start); });
}

// Title and controls

void CZoomedBarTitledWaveForm::SetTitle(const QString &title, Txt datePattern)
{
    m_plainTitle = title;
    m_datePattern = datePattern;
    QString dates;
    if (const SampleRange shown = m_Graph.shownSamples(); datePattern != Txt{} && shown.count() > 0)
        dates = " : " + GetTimeAt(shown.first).Format(text(datePattern)) + " / " +
                GetTimeAt(shown.end - 1).Format(text(datePattern));
    CBarTitledWaveForm::SetTitle(title + dates);
}

void CZoomedBarTitledWaveForm::DrawTitledBar(QPainter &painter, const QRect &)
{
    CBarTitledWaveForm::DrawTitledBar(painter, m_band->titleRoom());
}

void CZoomedBarTitledWaveForm::addChoice(QComboBox &list, const QString &caption, const QVariant &value,
                                         bool isDefault)
{
    const QSignalBlocker filling(list);
    list.addItem(caption, value);
    if (isDefault)
        list.setCurrentIndex(list.count() - 1);
    showControls();
}

void CZoomedBarTitledWaveForm::AddZoomPageSize(const QString &caption, int samples, bool isDefault)
{
    addChoice(*m_timeScales, caption, samples, isDefault);
}

void CZoomedBarTitledWaveForm::AddOffsetValue(const QString &caption, double offset, bool isDefault)
{
    addChoice(*m_offsets, caption, offset, isDefault);
    applyOffsetAndScale();
}

void CZoomedBarTitledWaveForm::AddScaleFactor(const QString &caption, double factor, bool isDefault)
{
    if (!(factor > 0))
        throw std::invalid_argument("larger view: a scale factor is above 0");
    addChoice(*m_factors, caption, factor, isDefault);
    applyOffsetAndScale();
}

void CZoomedBarTitledWaveForm::SetScaleOffsetSensibleChannel(int channel)
{
    restoreValueRange();
    m_scaledChannel = channel;
    applyOffsetAndScale();
}

void CZoomedBarTitledWaveForm::SetWaveFormControlType(Controls controls)
{
    m_controls = controls;
    showControls();
    applyOffsetAndScale();
}

void CZoomedBarTitledWaveForm::restoreValueRange()
{
    if (const auto own = std::exchange(m_ownRange, std::nullopt))
        m_Graph.GetChannel(m_scaledChannel).SetYAxisRange(own->min, own->max);
}

void CZoomedBarTitledWaveForm::applyOffsetAndScale()
{
    restoreValueRange();
    update();
    if (m_controls != Controls::OffsetAndScale || m_scaledChannel < 0 || m_scaledChannel >= GetChannelCount())
        return;
    CWaveFormChannel &channel = m_Graph.GetChannel(m_scaledChannel);
    const double offset = m_offsets->currentData().toDouble();
    const double factor = m_factors->count() > 0 ? m_factors->currentData().toDouble() : 1;
    m_ownRange = ValueRange{channel.design().min, channel.design().max};
    channel.SetYAxisRange(m_ownRange->min / factor + offset, m_ownRange->max / factor + offset);
}

void CZoomedBarTitledWaveForm::showControls()
{
    m_excludeInvalid->setVisible(m_controls == Controls::InvalidData);
    for (QComboBox *list : {m_offsets, m_factors})
        list->setVisible(m_controls == Controls::OffsetAndScale && list->count() > 0);
    m_timeScales->setVisible(m_timeScales->count() > 0);
    m_band->place();
}

void CZoomedBarTitledWaveForm::showWithdrawButton()
{
    m_withdraw->show();
    m_band->place();
}

void CZoomedBarTitledWaveForm::SetGraphWidth(int pixels)
{
    m_graphWidth = pixels;
    DefineControlsRect();
}

QRect CZoomedBarTitledWaveForm::GetWorkingRect() const
{
    QRect working = CBarTitledWaveForm::GetWorkingRect();
    if (m_graphWidth)
        working.setWidth(std::min(working.width(), std::max(*m_graphWidth - 2 * m_snMargin, 0)));
    return working;
}

void CZoomedBarTitledWaveForm::DefineControlsRect()
{
    m_band->place();
    const WaveLayout layout = waveLayout();
    m_scrollBar->setGeometry(layout.scrollArea.toRectF().toRect());
    m_scrollBar->setVisible(layout.hasRoom());
}

void CZoomedBarTitledWaveForm::AdjustControlsToData()
{
    const WaveformWindow window = shownWindow();
    const QSignalBlocker following(m_scrollBar);
    m_scrollBar->setRange(0, window.lastStart());
    m_scrollBar->setPageStep(std::max(window.count() - 1, 1));
    m_scrollBar->setSingleStep(std::max(window.count() / 30, 1));
    m_scrollBar->setValue(window.start());
    SetTitle(m_plainTitle, m_datePattern);
}

// The window

WaveformWindow CZoomedBarTitledWaveForm::shownWindow() const
{
    return {GetTotalValueCount(), GetStartOfDisplayDC(), GetDisplayedPointCountDC(), GetCursorPosInDtArray()};
}

void CZoomedBarTitledWaveForm::showWindow(const WaveformWindow &window)
{
    m_Graph.SetStartOfDisplayDC(window.start());
    m_Graph.SetDiplayedPointCountDC(window.count(), true);
    m_Graph.SetCursorPosInDtArray(window.cursor());
    windowWasSet();
}

void CZoomedBarTitledWaveForm::windowWasSet()
{
    AdjustControlsToData();
    update();
    emit windowMoved();
    emit displayChanged();
}

void CZoomedBarTitledWaveForm::moveWindow(void (WaveformWindow::*move)(int), int argument)
{
    WaveformWindow window = shownWindow();
    (window.*move)(argument);
    if (window != shownWindow())
        showWindow(window);
}

void CZoomedBarTitledWaveForm::SetPageSize(int samples)
{
    // Told also when the window stays: the page calls this after it has brought other samples.
    WaveformWindow window = shownWindow();
    window.zoom(samples);
    showWindow(window);
}

void CZoomedBarTitledWaveForm::SetCurPageSizeId(int id)
{
    if (m_timeScales->count() > 0)
        m_timeScales->setCurrentIndex(std::clamp(id, 0, m_timeScales->count() - 1));
}

void CZoomedBarTitledWaveForm::OnComboPageSizeChange()
{
    SetPageSize(m_timeScales->currentData().toInt());
}

void CZoomedBarTitledWaveForm::OnMouseWheel(int delta)
{
    if (delta != 0)
        SetCurPageSizeId(m_timeScales->currentIndex() + (delta > 0 ? -1 : 1));
}

bool CZoomedBarTitledWaveForm::OnKeyDown(int key)
{
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Right:
        moveWindow(&WaveformWindow::moveCursorTo, shownWindow().cursor() + (key == Qt::Key_Left ? -1 : 1));
        return true;
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        moveWindow(&WaveformWindow::turnPages, key == Qt::Key_PageUp ? -1 : 1);
        return true;
    case Qt::Key_Home:
    case Qt::Key_End:
        moveWindow(&WaveformWindow::moveCursorTo, key == Qt::Key_Home ? 0 : GetTotalValueCount());
        return true;
    default:
        return false;
    }
}

bool CZoomedBarTitledWaveForm::SetCenterPos(const CMyOleDateTime &time)
{
    const std::optional<int> sample = m_Graph.times().nearest(WaveTimes::instant(time));
    if (sample)
        centreOn(*sample);
    return sample.has_value();
}

void CZoomedBarTitledWaveForm::centreOn(int sample)
{
    moveWindow(&WaveformWindow::centreOn, sample);
}

void CZoomedBarTitledWaveForm::excludeInvalidData(bool exclude)
{
    m_excludeInvalid->setChecked(exclude);
}

// Mouse and keys

bool CZoomedBarTitledWaveForm::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return CBarTitledWaveForm::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    QToolTip::showText(help->globalPos(), GetValueTagAt(m_Graph, waveLayout(), help->pos()), this);
    return true;
}

void CZoomedBarTitledWaveForm::mousePressEvent(QMouseEvent *event)
{
    mouseMoveEvent(event);
}

void CZoomedBarTitledWaveForm::mouseMoveEvent(QMouseEvent *event)
{
    const WaveLayout layout = waveLayout();
    if (event->buttons().testFlag(Qt::LeftButton) && layout.rowAt(event->position()))
        moveWindow(&WaveformWindow::moveCursorTo, layout.sampleAt(event->position().x()));
}

void CZoomedBarTitledWaveForm::keyPressEvent(QKeyEvent *event)
{
    if (!OnKeyDown(event->key()))
        CBarTitledWaveForm::keyPressEvent(event);
}

void CZoomedBarTitledWaveForm::contextMenuEvent(QContextMenuEvent *event)
{
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QAction *print = menu->addAction(text(Txt::Printing));
    print->setEnabled(GetTotalValueCount() > 0);
    // Queued: the menu is gone when the print's dialogs open.
    connect(print, &QAction::triggered, this, &CZoomedBarTitledWaveForm::printRequested,
            Qt::QueuedConnection);
    menu->popup(event->globalPos());
}

// Memorised views

void CZoomedBarTitledWaveForm::memoriseView()
{
    const SampleRange shown = m_Graph.shownSamples();
    if (shown.count() == 0)
        return;
    // The time of treatment that is shown: the pauses between sessions have no samples.
    const int stepMs = m_Graph.times().runs(shown.first, shown.end).front().stepMs;
    m_memorised.push_back({m_Graph.GetMilliSecTimeAt(shown.first),
                           CMyOleDateTimeSpan::fromSeconds((shown.count() - 1.0) * stepMs / 1000),
                           shown.first, shown.count()});
    emit viewMemorised();
    tellMemorised(m_memorised, this);
}

void CZoomedBarTitledWaveForm::AddPDFSelectionSupp(const Days &days)
{
    if (!m_memorised.empty())
        m_memorised.back().days = days;
}

/// The page tells them for a view that has just been memorised, and in no other way.
Days CZoomedBarTitledWaveForm::presentDays()
{
    m_memorised.emplace_back();
    emit viewMemorised();
    const Days days = m_memorised.back().days;
    m_memorised.pop_back();
    return days;
}

void CZoomedBarTitledWaveForm::bringDays(const Days &days)
{
    m_chosenDays = days;
    emit memorisedViewChosen();
}

/// False when the page no longer has its first sample.
bool CZoomedBarTitledWaveForm::display(const MemorisedView &view)
{
    bringDays(view.days);
    // After a clock was set back a time occurs twice: its former place comes first.
    const bool inPlace =
        view.firstSample < GetTotalValueCount() && m_Graph.GetMilliSecTimeAt(view.firstSample) == view.start;
    const int start = inPlace ? view.firstSample : m_Graph.GetPosInDtArray(view.start);
    if (start < 0 || GetTotalValueCount() == 0)
        return false;
    if (const int id = m_timeScales->findData(view.sampleCount); id >= 0) {
        const QSignalBlocker following(m_timeScales);
        m_timeScales->setCurrentIndex(id);
    }
    showWindow({GetTotalValueCount(), start, view.sampleCount, start + view.sampleCount / 2});
    return true;
}

void CZoomedBarTitledWaveForm::openMemorisedViews()
{
    const std::optional<MemorisedView> chosen = chooseMemorisedView(m_memorised, this);
    if (chosen && !display(*chosen))
        Notifier::current().tell(text(Txt::NoDataAvailable));
}

void CZoomedBarTitledWaveForm::ExportPDFWithMemoSelection(CPDFDocument &document, double &y)
{
    if (m_memorised.empty())
        return;
    const WaveformWindow window = shownWindow();
    const int timeScale = m_timeScales->currentIndex();
    const bool excluded = excludesInvalidData();
    const auto putBack = [&, days = presentDays()] {
        bringDays(days);
        SetCurPageSizeId(timeScale);
        excludeInvalidData(excluded);
        showWindow({GetTotalValueCount(), window.start(), window.count(), window.cursor()});
    };
    try {
        const CPDFPageSize size = document.GetPageSize();
        for (const MemorisedView &view : m_memorised) {
            if (!display(view))
                continue;
            document.startPage(size);
            DrawWaveFormPartPDF(document);
            y = size.printable().bottom;
        }
    } catch (...) {
        putBack();
        throw;
    }
    putBack();
}
