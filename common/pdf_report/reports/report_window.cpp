#include "common/pdf_report/reports/report_window.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "common/pdf_report/reports/report_layout.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>

namespace
{

constexpr int margin = 12, buttonMargin = 5;   // pixels
constexpr double narrowest = 60, widest = 640; // points; in longer lines the eye loses the row

} // namespace

/// What scrolls in the window; the window paints it.
class CReportWnd::Sheet : public QWidget
{
public:
    explicit Sheet(CReportWnd &window) : m_window(window) {}

protected:
    void paintEvent(QPaintEvent *event) override { m_window.paintSheet(event->rect()); }

private:
    CReportWnd &m_window;
};

CReportWnd::CReportWnd(QWidget *parent) : QScrollArea(parent), m_withdrawButton(new MyButton(this))
{
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
    setWidgetResizable(true);
    setWidget(new Sheet(*this));
    widget()->setBackgroundRole(QPalette::Base);

    m_withdrawButton->setObjectName("withdraw");
    m_withdrawButton->LoadButImage("toggle-report", {look::icon, look::icon});
    m_withdrawButton->move(buttonMargin, buttonMargin);
    m_withdrawButton->hide();
    connect(m_withdrawButton, &MyButton::clicked, this, &CReportWnd::withdrawClicked);

    m_refit.setSingleShot(true);
    connect(&m_refit, &QTimer::timeout, this, [this] {
        m_layout.reset(); // a table may have been filled since a resize laid it out
        setAccessibleName(reportData().title);
        fitSheet();
    });
}

CReportWnd::~CReportWnd() = default;

void CReportWnd::showWithdrawButton(bool shown)
{
    m_withdrawButton->setVisible(shown);
    setViewportMargins(0, shown ? m_withdrawButton->sizeHint().height() + buttonMargin : 0, 0, 0);
}

void CReportWnd::contentChanged()
{
    m_layout.reset();
    if (!m_refit.isActive())
        m_refit.start(0);
}

const ReportLayout &CReportWnd::reportLayout()
{
    // The scroll bar's room is always left free: else its coming would change the height that called for it.
    const int pixels =
        width() - margin - std::max(margin, verticalScrollBar()->sizeHint().width() + buttonMargin);
    const double room = std::clamp(pixels / pixelsPerPoint(), narrowest, widest);
    if (!m_layout || m_layout->width() != room) {
        QPixmap measuring(1, 1);
        QPainter painter(&measuring);
        PainterCanvas canvas(painter);
        m_layout = std::make_unique<ReportLayout>(reportData(), canvas, ReportRoom{room});
    }
    return *m_layout;
}

void CReportWnd::fitSheet()
{
    widget()->setMinimumHeight(qCeil(reportLayout().height() * pixelsPerPoint()) + 2 * margin);
    widget()->update();
}

void CReportWnd::paintSheet(const QRect &area)
{
    const ReportLayout &report = reportLayout();
    QPainter painter(widget());
    PainterCanvas canvas(painter, QPointF(margin, margin));
    const QRect reached = area.adjusted(0, -2, 0, 2).translated(0, -margin); // lines have a width
    report.draw(canvas, reached.top() / pixelsPerPoint(), reached.bottom() / pixelsPerPoint());
}

void CReportWnd::resizeEvent(QResizeEvent *event)
{
    fitSheet();
    QScrollArea::resizeEvent(event);
}

void CReportWnd::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::RightButton)
        emit rightClicked();
    else
        QScrollArea::mousePressEvent(event);
}
