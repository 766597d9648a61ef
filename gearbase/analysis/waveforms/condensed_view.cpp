#include "gearbase/analysis/waveforms/condensed_view.h"

#include "common/controls/widgets/picture_buttons.h"
#include "gearbase/analysis/waveforms/band_controls.h"
#include "gearbase/analysis/waveforms/larger_view.h"

#include <QComboBox>
#include <QLabel>
#include <QMouseEvent>

#include <algorithm>

CTabloidBarTitledWaveForm::CTabloidBarTitledWaveForm(int height, int otherHeight, QWidget *parent)
    : CBarTitledWaveForm(text(Txt::CondensedView), 10, TXT_FONT_STYLE::Bold, HAlign::Left, VAlign::Centre,
                         parent),
      m_band(new BandControls(this)), m_legendTitle(new QLabel), m_height(height), m_otherHeight(otherHeight)
{
    setObjectName("condensedView");
    setFocusPolicy(Qt::ClickFocus);
    m_legendTitle->setTextFormat(Qt::PlainText);
    m_band->add(m_legendTitle, "legendTitle");
    m_signals = m_band->addList("signals", Txt::Display);
    m_resize = m_band->addButton("switchHeight", "chevron-up", Txt::SwitchViewHeight);
    showButtonPicture();
    SetButtonVisibility(true);

    connect(m_signals, &QComboBox::currentIndexChanged, this, &CTabloidBarTitledWaveForm::showSignal);
    connect(m_resize, &MyButton::clicked, this, &CTabloidBarTitledWaveForm::resizeClicked);
}

void CTabloidBarTitledWaveForm::SetLegendTitle(const QString &title)
{
    m_legendTitle->setText(title);
    m_band->place();
}

void CTabloidBarTitledWaveForm::SetButtonVisibility(bool visible)
{
    m_resize->setVisible(visible);
    m_band->place();
}

void CTabloidBarTitledWaveForm::AddSelectableSignal(const QString &caption, std::vector<int> curves)
{
    m_curvesOfSignals.push_back(std::move(curves));
    m_signals->addItem(caption);
    m_signals->show();
    m_band->place();
}

void CTabloidBarTitledWaveForm::showSignal(int entry)
{
    const std::vector<int> &shown = m_curvesOfSignals.at(entry);
    for (int row = 0; row < GetChannelCount(); ++row) {
        CWaveFormChannel &channel = m_Graph.GetChannel(row);
        if (channel.GetType() != CHANNEL_TYPE::CHANNEL_CURVE)
            continue;
        // A curve that was added hidden gets the importance of the first.
        const int ofFirst = m_importanceOfCurves.empty() ? 1 : m_importanceOfCurves.begin()->second;
        m_importanceOfCurves.emplace(row, channel.GetImportance() > 0 ? channel.GetImportance() : ofFirst);
        channel.SetImportance(std::ranges::count(shown, row) > 0 ? m_importanceOfCurves[row] : 0);
    }
    update();
}

void CTabloidBarTitledWaveForm::SetSlaveZoomedGraph(CZoomedBarTitledWaveForm *larger)
{
    if (m_larger)
        m_larger->disconnect(this);
    m_larger = larger;
    if (larger)
        connect(larger, &CZoomedBarTitledWaveForm::windowMoved, this,
                &CTabloidBarTitledWaveForm::SynchronizeWithSlaveWF);
    SynchronizeWithSlaveWF();
}

void CTabloidBarTitledWaveForm::SynchronizeWithSlaveWF()
{
    update();
    if (!m_larger) {
        m_Graph.SetSelectionInDtArray(0, 0);
        return;
    }
    m_Graph.SetSelectionInDtArray(m_larger->GetStartOfDisplayDC(), m_larger->GetDisplayedPointCountDC());
    m_Graph.SetCursorPosInDtArray(m_larger->GetCursorPosInDtArray());
    // Hours of samples that are so dense would otherwise have no time scale at all.
    if (m_larger->getWaveFormGraph().marksEachMinute())
        m_Graph.SetAbsGradEachMinute();
}

void CTabloidBarTitledWaveForm::switchHeight()
{
    std::swap(m_height, m_otherHeight);
    showButtonPicture();
    updateGeometry();
}

void CTabloidBarTitledWaveForm::showButtonPicture()
{
    m_resize->LoadButImage(m_height > m_otherHeight ? "chevron-up" : "chevron-down", m_resize->iconSize());
}

QSize CTabloidBarTitledWaveForm::sizeHint() const
{
    return {m_band->width(), m_height};
}

void CTabloidBarTitledWaveForm::DefineControlsRect()
{
    m_band->place();
}

void CTabloidBarTitledWaveForm::DrawTitledBar(QPainter &painter, const QRect &)
{
    CBarTitledWaveForm::DrawTitledBar(painter, m_band->titleRoom());
}

void CTabloidBarTitledWaveForm::mousePressEvent(QMouseEvent *event)
{
    m_steering = GetWorkingRect().contains(event->pos()) && event->position().x() <= waveLayout().curveRight;
    mouseMoveEvent(event);
}

void CTabloidBarTitledWaveForm::mouseMoveEvent(QMouseEvent *event)
{
    if (m_steering && m_larger && event->buttons().testFlag(Qt::LeftButton))
        m_larger->centreOn(waveLayout().sampleAt(event->position().x()));
}

void CTabloidBarTitledWaveForm::keyPressEvent(QKeyEvent *event)
{
    if (!m_larger || !m_larger->OnKeyDown(event->key()))
        CBarTitledWaveForm::keyPressEvent(event);
}
