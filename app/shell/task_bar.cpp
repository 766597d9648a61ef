#include "app/shell/task_bar.h"

#include "app/patients/app_shell.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/controls/style/steady_hand.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/profile_settings.h"

#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QScreen>

#include <algorithm>

namespace
{

constexpr int columnWidth = 85, buttonWidth = 77;
constexpr int smallGap = 4, groupGap = 18;

/// A large picture with its caption below, on as many lines as that needs.
class TaskButton : public MyButton
{
public:
    explicit TaskButton(QWidget *parent) : MyButton(parent) { setFont(look::font(look::smallText)); }

    void setPicture(const QString &picture)
    {
        m_picture = ::icon(picture);
        update();
    }
    void setCaption(const QString &caption)
    {
        QStringList words = caption.split(' ');
        for (QString &word : words)
            word = fontMetrics().elidedText(word, Qt::ElideRight, buttonWidth);
        m_caption = words.join(' ');
        setAccessibleName(caption);
        resize(sizeHint());
        update();
    }
    QSize sizeHint() const override
    {
        const QRect lines =
            fontMetrics().boundingRect(QRect(0, 0, buttonWidth, 0), Qt::TextWordWrap, m_caption);
        return {buttonWidth, 46 + lines.height()};
    }

protected:
    void paintEvent(QPaintEvent *event) override
    {
        MyButton::paintEvent(event);
        QPainter painter(this);
        m_picture.paint(&painter, QRect((width() - 54) / 2, 4, 54, 36), Qt::AlignCenter,
                        isEnabled() ? QIcon::Normal : QIcon::Disabled);
        painter.setPen(isEnabled() ? look::text : look::disabledText);
        painter.drawText(rect().adjusted(0, 40, 0, -3), Qt::AlignCenter | Qt::TextWordWrap, m_caption);
    }

private:
    QIcon m_picture;
    QString m_caption;
};

using enum ReportCommand;

struct ReportButton {
    ReportCommand command;
    const char *name;
    const char *picture;
    Txt tip;
    std::vector<ReportCommand> tools = {}; ///< of a page, which stays open beside them; others act once
};

const ReportButton reports[] = {
    {Synthesis, "synthesis", "report-statistics", Txt::StatisticalReport, {Period, ReportSettings}},
    {Pressure, "pressure", "report-treatment", Txt::TreatmentEvolutionProfile, {Period, ReportSettings}},
    {Waveforms,
     "waveforms",
     "report-waveforms",
     Txt::Waveforms,
     {Period, AddScreenCopy, ViewScreenCopies, PrintScreen}},
    {Flow, "flow", "report-flow", Txt::Flow, {Period, AddScreenCopy, ViewScreenCopies, PrintScreen}},
    {Oximetry,
     "oximetry",
     "report-oximetry",
     Txt::AccessHDSignals,
     {Period, AddScreenCopy, ViewScreenCopies, PrintScreen, ReportSettings}},
    {GlobalInfo, "globalInfo", "report-information", Txt::GlobalInformation, {Period}},
    {Print, "print", "print-report", Txt::AnalysisComplianceReport},
    {Upload, "upload", "upload", Txt::SendComplianceDataToTheDataServer},
    {PatientCard, "patientCard", "patient-card", Txt::PatientCard},
};
const ReportButton tools[] = {
    {Period, "period", "select-period", Txt::PeriodSelection},
    {AddScreenCopy, "addScreenCopy", "add-screen-copy", Txt::AddAScreenCopyInMemory},
    {ViewScreenCopies, "viewScreenCopies", "view-screen-copies", Txt::ViewScreenshotsInMemory},
    {PrintScreen, "printScreen", "print-page", Txt::DirectPrintOfScreenPage},
    {ReportSettings, "reportSettings", "report-settings", Txt::Settings},
};

std::vector<ReportCommand> toolsOf(ReportCommand command)
{
    const auto report = std::ranges::find(reports, command, &ReportButton::command);
    return report != std::end(reports) ? report->tools : std::vector<ReportCommand>();
}

bool staysOpen(ReportCommand command)
{
    return !toolsOf(command).empty();
}

QLabel *groupLabel(QWidget *parent)
{
    auto *label = new QLabel(parent);
    label->setFont(look::font(look::smallText, true));
    label->setAlignment(Qt::AlignCenter);
    QPalette colors = label->palette();
    colors.setColor(QPalette::WindowText, look::accent);
    label->setPalette(colors);
    label->hide();
    return label;
}

/// Places widgets from the top of the bar downwards, row by row.
struct Column {
    int bottom = 0;

    void addRow(std::initializer_list<QWidget *> row, int gap)
    {
        int free = columnWidth, tallest = 0;
        for (const QWidget *widget : row) {
            free -= widget->width();
            tallest = std::max(tallest, widget->height());
        }
        const int space = std::max(0, free / (static_cast<int>(row.size()) + 1));
        int left = space;
        for (QWidget *widget : row) {
            widget->move(left, bottom + gap);
            left += widget->width() + space;
        }
        bottom += gap + tallest;
    }

    void addReportButtons(const std::vector<MyButton *> &buttons, int columns)
    {
        for (std::size_t i = 0; i < buttons.size(); i += static_cast<std::size_t>(columns))
            if (columns == 2 && i + 1 < buttons.size())
                addRow({buttons[i], buttons[i + 1]}, 1);
            else
                addRow({buttons[i]}, columns == 2 ? 1 : smallGap);
    }

    void addLabel(QLabel *label)
    {
        label->resize(columnWidth, label->sizeHint().height());
        addRow({label}, 10);
    }
};

} // namespace

CTaskWnd::CTaskWnd(AppShell &shell, QWidget *parent)
    : QWidget(parent), m_shell(shell), m_back(addPicture("back", "back", 28)),
      m_settings(addPicture("settings", "settings", 28)), m_help(addPicture("help", "help", 28)),
      m_reportsLabel(groupLabel(this)), m_toolsLabel(groupLabel(this))
{
    setObjectName("taskBar");
    setFixedWidth(columnWidth);
    connect(m_back, &MyButton::clicked, this, &CTaskWnd::goBack);
    connect(m_help, &MyButton::clicked, this, [this] { m_shell.showAbout(); });
    m_tasks[Request::Configuration] = m_settings;
    connect(m_settings, &MyButton::clicked, this, [this] { request(Request::Configuration); });
    addTask(Request::PatientManager, "patients", "patient-manager");
    addTask(Request::ConnectDevice, "connection", "connect-usb");
    addTask(Request::CardUtilities, "memoryCard", "memory-card");
    addReports();
    UpdateConnectionButton();
    languageChanged();
}

MyButton *CTaskWnd::addPicture(const char *name, const QString &picture, int size)
{
    auto *button = new MyButton(this);
    button->setObjectName(name);
    button->LoadButImage(picture, {size, size});
    SteadyHand::takeDoubleClickAsOne(*button);
    return button;
}

void CTaskWnd::addTask(Request task, const char *name, const QString &picture)
{
    auto *button = new TaskButton(this);
    button->setObjectName(name);
    button->setPicture(picture);
    SteadyHand::takeDoubleClickAsOne(*button);
    connect(button, &MyButton::clicked, this, [this, task] { request(task); });
    m_tasks[task] = button;
}

void CTaskWnd::addReports()
{
    const QSize area = screen()->availableSize();
    const int size = area.width() > 1024 && area.height() > 768 ? 33 : 24;
    const auto add = [&](const ReportButton &report) {
        MyButton *button = addPicture(report.name, report.picture, size);
        button->hide();
        if (!staysOpen(report.command))
            button->setFocusPolicy(Qt::TabFocus); // a click leaves the keys to the page
        connect(button, &MyButton::clicked, this, [this, command = report.command] { run(command); });
        m_reports[report.command] = button;
    };
    std::ranges::for_each(reports, add);
    std::ranges::for_each(tools, add);
    m_toolMenu = addPicture("toolMenu", "report-settings", size);
    m_toolMenu->hide();
    m_toolMenu->setFocusPolicy(Qt::TabFocus);
    connect(m_toolMenu, &MyButton::clicked, this, &CTaskWnd::openToolMenu);
}

void CTaskWnd::languageChanged()
{
    const auto describe = [](MyButton *button, const QString &caption) {
        button->setToolTip(caption);
        button->setAccessibleName(caption);
    };
    describe(m_back, text(Txt::Back));
    describe(m_settings, text(Txt::Configuration_2030));
    describe(m_help, text(Txt::TaskHelp));
    const auto caption = [this](Request task, Txt caption) {
        static_cast<TaskButton *>(m_tasks[task])->setCaption(text(caption));
    };
    caption(Request::PatientManager, Txt::TaskPatients);
    caption(Request::ConnectDevice, Txt::Device_2088);
    caption(Request::CardUtilities, Txt::TaskMemoryCard);
    describeReports();
    arrange();
}

void CTaskWnd::describeReports()
{
    m_reportsLabel->setText(text(Txt::Analysis));
    m_toolsLabel->setText(text(Txt::Tools));
    const auto describe = [this](const ReportButton &report) {
        QString tip = text(report.tip).trimmed();
        if (report.command == Pressure)
            tip += " / " + text(Txt::StatisticalReport);
        if (report.command == PrintScreen && m_report == Oximetry)
            tip = text(Txt::Printing);
        m_reports[report.command]->setToolTip(tip);
        m_reports[report.command]->setAccessibleName(tip);
    };
    std::ranges::for_each(reports, describe);
    std::ranges::for_each(tools, describe);
    m_toolMenu->setToolTip(text(Txt::Tools));
    m_toolMenu->setAccessibleName(text(Txt::Tools));
}

void CTaskWnd::UpdateConnectionButton()
{
    const QString type = CIniMgr().GetConnectionType();
    static_cast<TaskButton *>(m_tasks[Request::ConnectDevice])
        ->setPicture(type == "BT"    ? "connect-bluetooth"
                     : type == "USB" ? "connect-usb"
                                     : "connect-serial");
}

// Tasks

void CTaskWnd::request(Request task)
{
    Answer answer = Answer::Refused;
    switch (task) {
    case Request::None:
        return;
    case Request::Configuration:
        answer = m_shell.showConfiguration();
        break;
    case Request::PatientManager:
        answer = m_shell.showPatientManager(Page::PatientList);
        break;
    case Request::ConnectDevice:
        answer = m_shell.toggleConnection();
        break;
    case Request::CardUtilities:
        answer = m_shell.showCardUtilities();
        break;
    }
    if (answer != Answer::Refused)
        select(answer == Answer::Done ? task : Request::None);
}

void CTaskWnd::select(Request task)
{
    for (const auto &[which, button] : m_tasks)
        button->setSelected(which == task);
}

void CTaskWnd::goBack()
{
    const Back step = m_shell.goBack();
    if (step != Back::Stayed && step != Back::Stepped)
        select(Request::None);
}

// Reports

void CTaskWnd::ShowReportButtons(std::optional<ReportCommand> open)
{
    m_reportsShown = true;
    m_settings->LoadButImage("analysis-settings", m_settings->iconSize());
    select(Request::None);
    describeReports();
    arrange();
    if (open)
        run(*open);
}

void CTaskWnd::HideReportButtons()
{
    m_reportsShown = false;
    m_settings->LoadButImage("settings", m_settings->iconSize());
    arrange();
}

bool CTaskWnd::isAvailable(ReportCommand command) const
{
    return command == Oximetry ? m_oximetry : command != Upload || m_uploadAllowed;
}

void CTaskWnd::run(ReportCommand command)
{
    if (!isAvailable(command))
        return;
    // These two are open only when the view has found something to show, and asks for their tools.
    if (staysOpen(command) && command != Flow && command != Oximetry)
        ShowTools(command);
    selectReport(command);
    m_shell.activeView().runReport(command);
}

/// Printing never shows as pressed: the report before it stays open.
void CTaskWnd::selectReport(ReportCommand command)
{
    if (command == Print)
        return;
    for (const auto &[which, button] : m_reports)
        button->setSelected(which == command);
}

void CTaskWnd::ShowTools(ReportCommand report)
{
    m_report = report;
    describeReports();
    arrange();
}

void CTaskWnd::restoreReportSelection()
{
    selectReport(m_report);
}

void CTaskWnd::openToolMenu()
{
    QMenu menu;
    for (const ReportCommand command : toolsOf(m_report)) {
        const QString caption =
            command == PrintScreen ? text(Txt::PrintReport) : m_reports[command]->toolTip();
        menu.addAction(m_reports[command]->icon(), caption, this, [this, command] { run(command); });
    }
    menu.exec(mapToGlobal(QPoint(width(), m_toolMenu->y())));
}

// Layout

void CTaskWnd::resizeEvent(QResizeEvent *)
{
    arrange();
}

/// In a low window first the tools fold into a menu, then the reports stand in two columns, last the menu
/// among them.
void CTaskWnd::arrange()
{
    for (const Request task : {Request::ConnectDevice, Request::CardUtilities})
        m_tasks[task]->setVisible(!m_reportsShown);
    m_reportsLabel->setVisible(m_reportsShown);
    for (const ReportButton &report : reports)
        m_reports[report.command]->setVisible(m_reportsShown && isAvailable(report.command));
    for (const Room room : {Room::Ample, Room::ToolsInMenu, Room::TwoColumns, Room::MenuAmongReports})
        if (place(room) <= height())
            break;
    update();
}

/// Answers how high the column has become.
int CTaskWnd::place(Room room)
{
    Column column;
    m_separators.clear();
    column.addRow({m_back}, smallGap);
    column.addRow({m_settings, m_help}, smallGap);
    m_separators.push_back(column.bottom + groupGap / 2);
    column.addRow({m_tasks[Request::PatientManager]}, groupGap);
    const std::vector<ReportCommand> wanted =
        m_reportsShown ? toolsOf(m_report) : std::vector<ReportCommand>();
    const bool showsMenu = !wanted.empty() && room != Room::Ample;
    const bool hasToolGroup = !wanted.empty() && room != Room::MenuAmongReports;
    if (!m_reportsShown) {
        column.addRow({m_tasks[Request::ConnectDevice]}, smallGap);
        column.addRow({m_tasks[Request::CardUtilities]}, smallGap);
    } else {
        column.addLabel(m_reportsLabel);
        std::vector<MyButton *> buttons;
        for (const ReportButton &report : reports)
            if (isAvailable(report.command))
                buttons.push_back(m_reports[report.command]);
        if (showsMenu && !hasToolGroup)
            buttons.push_back(m_toolMenu);
        column.addReportButtons(buttons, room < Room::TwoColumns ? 1 : 2);
    }
    m_separators.push_back(column.bottom + groupGap / 2);

    m_toolsLabel->setVisible(hasToolGroup);
    m_toolMenu->setVisible(showsMenu);
    for (const ReportButton &tool : tools)
        m_reports[tool.command]->setVisible(!showsMenu && std::ranges::count(wanted, tool.command) > 0);
    if (!hasToolGroup)
        return column.bottom;
    column.bottom += smallGap;
    column.addLabel(m_toolsLabel);
    if (showsMenu)
        column.addRow({m_toolMenu}, smallGap);
    else
        for (const ReportCommand command : wanted)
            column.addRow({m_reports[command]}, smallGap);
    return column.bottom;
}

void CTaskWnd::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    QLinearGradient gradient(0, 0, 0, height());
    gradient.setColorAt(0, look::window);
    gradient.setColorAt(1, look::softBorder);
    painter.fillRect(rect(), gradient);
    for (const int line : m_separators) {
        painter.fillRect(0, line, columnWidth, 1, look::border);
        painter.fillRect(0, line + 1, columnWidth, 1, look::panel);
    }
    painter.fillRect(columnWidth - 1, 0, 1, height(), look::border);
}
