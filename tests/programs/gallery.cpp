// Shows every control with sample content, a page for each group. `gallery --shots FOLDER` writes a picture
// of each page and of each box that its buttons open. A new page is a function and a row in `pages`.
#include "common/controls/column_list.h"
#include "common/controls/group_check.h"
#include "common/controls/icons.h"
#include "common/controls/labelled_slider.h"
#include "common/controls/labels.h"
#include "common/controls/look.h"
#include "common/controls/marked_calendar.h"
#include "common/controls/message_boxes.h"
#include "common/controls/page_links.h"
#include "common/controls/picture_buttons.h"
#include "common/controls/progress_icon.h"
#include "common/controls/text_fields.h"
#include "common/controls/titled_form.h"
#include "common/foundation/clock.h"
#include "common/graphs/branded_frame.h"
#include "common/graphs/painter_canvas.h"
#include "common/graphs/text_group.h"

#include <QApplication>
#include <QCalendarWidget>
#include <QCheckBox>
#include <QComboBox>
#include <QDateEdit>
#include <QDir>
#include <QFormLayout>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableWidget>
#include <QTimer>

#include <cmath>

namespace
{

QVBoxLayout *column(QWidget *page)
{
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins(24, 24, 24, 24);
    layout->setSpacing(look::margin);
    return layout;
}

QHBoxLayout *row(QVBoxLayout *layout, std::initializer_list<QWidget *> widgets)
{
    auto *line = new QHBoxLayout;
    line->setSpacing(look::margin);
    for (QWidget *widget : widgets)
        line->addWidget(widget);
    line->addStretch(1);
    layout->addLayout(line);
    return line;
}

/// A button that opens a box; --shots presses it and keeps a picture of the box.
void opener(QVBoxLayout *layout, const QString &name, std::function<void()> open)
{
    auto *button = new QPushButton(name);
    button->setObjectName("open " + name);
    QObject::connect(button, &QPushButton::clicked, open);
    row(layout, {button});
}

template <typename Widget>
Widget *disabled(Widget *widget)
{
    widget->setEnabled(false);
    return widget;
}

QWidget *buttons()
{
    auto *page = new QWidget;
    auto *layout = column(page);
    auto *preferred = new QPushButton("Default");
    preferred->setDefault(true);
    row(layout, {preferred, new QPushButton("Plain"), disabled(new QPushButton("Disabled"))});

    auto *taskBar = row(layout, {});
    for (const char *name : {"connect-usb", "patient-manager", "memory-card"}) {
        auto *button = new MyButton;
        button->LoadButImage(name, {75, 50});
        button->setSelected(name == QString("patient-manager"));
        taskBar->insertWidget(taskBar->count() - 1, button);
    }
    for (const char *name : {"report-statistics", "report-waveforms", "print-report"}) {
        auto *button = new MyButton;
        button->LoadButImage(name, {41, 41});
        button->setEnabled(name != QString("print-report"));
        taskBar->insertWidget(taskBar->count() - 1, button);
    }

    auto *selected = new MyButton(BUTTON_WIDTH::W204, "Selected", "notes");
    selected->Selected();
    row(layout, {new MyButton(BUTTON_WIDTH::W38, {}, "choose-folder"),
                 new MyButton(BUTTON_WIDTH::W204, "New patient", "new-patient"), selected,
                 disabled(new MyButton(BUTTON_WIDTH::W204, "Disabled", "delete"))});
    row(layout,
        {new MyButton(BUTTON_WIDTH::W160, "Copy selection"), new MyButton(BUTTON_WIDTH::W256, "Copy all")});
    row(layout, {new MyButton(BUTTON_WIDTH::W348, "Download data from the memory card", "download-card")});
    row(layout, {new MyButton(BUTTON_WIDTH::W348, "General options", "general-options")});
    row(layout,
        {new MyButton(BUTTON_WIDTH::Flat90, "Flat"), disabled(new MyButton(BUTTON_WIDTH::Flat90, "Flat"))});
    auto *language = new CLanguageButton(Txt::English, "flag-english", 9, 2, true);
    language->show();
    row(layout, {language, new CSmartGfxButtonCtrl("DISPLAY ALL", "display-all")});
    layout->addStretch(1);
    return page;
}

QWidget *fields()
{
    auto *page = new QWidget;
    auto *form = new QFormLayout(page);
    form->setContentsMargins(24, 24, 24, 24);
    form->setSpacing(12);
    form->setLabelAlignment(Qt::AlignRight | Qt::AlignVCenter);
    auto *name = new CMyEdit;
    name->setText("Martin");
    form->addRow("Last name", name);
    auto *empty = new CBlueEdit;
    empty->setPlaceholderText("Search");
    form->addRow("Search", empty);
    auto *fixed = new CMyEdit;
    fixed->setText("/home/clinic/Patients");
    fixed->setReadOnly(true);
    form->addRow("Read only", fixed);
    auto *off = disabled(new CMyEdit);
    off->setText("Disabled");
    form->addRow("Disabled", off);
    auto *combo = new QComboBox;
    combo->addItems({"Last 7 days", "Last month", "Last 3 months"});
    form->addRow("Period", combo);
    form->addRow("Number", new QSpinBox);
    auto *date = new QDateEdit(QDate(2023, 3, 31));
    date->setCalendarPopup(true);
    date->setDisplayFormat("dd/MM/yyyy");
    form->addRow("Date", date);
    auto *notes = new QPlainTextEdit("Sleeps well since the pressure was raised.\nNext visit in March.");
    notes->setFixedHeight(80);
    form->addRow("Notes", notes);

    auto *ticked = new QCheckBox("Ticked");
    ticked->setChecked(true);
    auto *chosen = new QRadioButton("Chosen");
    chosen->setChecked(true);
    auto *choices = new QHBoxLayout;
    for (QWidget *choice : std::initializer_list<QWidget *>{ticked, new QCheckBox("Not ticked"),
                                                            disabled(new QCheckBox("Disabled")), chosen,
                                                            new QRadioButton("Not chosen")})
        choices->addWidget(choice);
    form->addRow("Choices", choices);
    auto *progress = new QProgressBar;
    progress->setValue(40);
    form->addRow("Progress", progress);

    auto *slider = new MySlider;
    slider->setRange(0, 10);
    slider->setValue(4);
    slider->setTickPosition(QSlider::TicksAbove);
    slider->setTickInterval(1);
    slider->setEndLabels("OFF", {});
    form->addRow("Humidifier", slider);
    auto *still = disabled(new MySlider);
    still->setRange(0, 6);
    form->addRow("Heated tube", still);

    auto *group = new CGroupCheck("Ramp");
    group->setTickShown(true);
    auto *inside = new QHBoxLayout(group);
    inside->addWidget(new QLabel("Duration"));
    inside->addWidget(new CMyEdit);
    auto *open = new CGroupCheck("Pressure");
    auto *content = new QHBoxLayout(open);
    content->addWidget(new QLabel("Maximum"));
    content->addWidget(new CMyEdit);
    auto *groups = new QHBoxLayout;
    groups->addWidget(group);
    groups->addWidget(open);
    form->addRow(groups);
    return page;
}

QWidget *labels()
{
    auto *page = new QWidget;
    auto *layout = column(page);
    row(layout, {new CTitleCtrl("settings", "Configuration"), new CTitleCtrl({}, "Without picture")});
    auto *small = new CSmartText("A small text");
    small->ChangeFont(1);
    auto *heading = new CSmartText("List of patients");
    heading->ChangeFont(3);
    row(layout, {heading, new CSmartText("A normal text"), small});

    auto *links = new CNavigationCtrl;
    const QStringList entries{"New patient", "Deleted patients", "Import files", "Not available",
                              "Configuration"};
    for (int i = 0; i < entries.size(); ++i)
        links->AddNavigationLabels(i, entries[i], i == 3 ? -1 : i);
    auto *message = new MyStaticCtrl;
    message->SetPadding(6);
    message->SetMessage("Obstructive apnoea\n12 s, 02:14:07");
    auto *warning = new MyStaticCtrl;
    warning->SetPadding(6);
    warning->SetTextcolor(look::bad);
    warning->SetMessage("The maximum is below the minimum.");
    message->setFixedSize(message->sizeHint());
    warning->setFixedSize(warning->sizeHint());
    auto *busy = new CStaticProgressIcon;
    busy->StartAnimation(100);
    row(layout, {links, message, warning, busy});

    auto *calendar = new CSmartCalendar;
    calendar->AddSymbolType("notes");
    calendar->AddSymbolType("checked");
    const auto today = Clock::now();
    for (int day : {2, 9, 10})
        calendar->AddSymbolPos(0, CMyOleDateTime(today.GetYear(), today.GetMonth(), day, 0, 0, 0));
    calendar->AddSymbolPos(1, CMyOleDateTime(today.GetYear(), today.GetMonth(), 10, 0, 0, 0));

    auto *view = new CBarTitledViewFormView("Treatment history");
    auto *list = new CMyCListCtrl;
    list->setStyleSheet("border: none");
    list->setHeaderLabels({"Date", "Origin", "Sessions"});
    for (int i = 1; i < 9; ++i)
        new QTreeWidgetItem(
            list, {QString("0%1/03/2023").arg(i), i % 3 ? "USB" : "Memory card", QString::number(i * 7)});
    list->AdjustColonneWidth(24);
    list->setCurrentItem(list->topLevelItem(2));
    view->setForm(list);
    view->setFixedSize(400, calendar->height());
    row(layout, {calendar, view});
    layout->addStretch(1);
    return page;
}

QWidget *lists()
{
    auto *page = new QWidget;
    auto *layout = new QGridLayout(page);
    layout->setContentsMargins(24, 24, 24, 24);
    layout->setSpacing(look::margin);
    auto *tree = new QTreeWidget;
    tree->setHeaderLabels({"Night", "Duration"});
    for (const char *night : {"30/03/2023", "31/03/2023"}) {
        auto *parent = new QTreeWidgetItem(tree, {night, "7 h 12"});
        parent->setCheckState(0, Qt::Checked);
        new QTreeWidgetItem(parent, {"23:10", "3 h 05"});
        parent->setExpanded(true);
    }
    tree->setColumnWidth(0, 170);
    tree->setMinimumWidth(270);
    layout->addWidget(tree, 0, 0);
    auto *table = new QTableWidget(4, 3);
    table->setHorizontalHeaderLabels({"Parameter", "Value", "Unit"});
    table->verticalHeader()->hide();
    for (int i = 0; i < 4; ++i)
        table->setItem(i, 0, new QTableWidgetItem("Pressure"));
    table->item(1, 0)->setCheckState(Qt::Checked);
    table->item(2, 0)->setCheckState(Qt::Unchecked);
    table->setCurrentCell(0, 0);
    layout->addWidget(table, 0, 1);
    auto *list = new QListWidget;
    list->addItems({"Last 7 days", "Last month", "Last 3 months"});
    list->setCurrentRow(1);
    layout->addWidget(list, 1, 0);
    layout->addWidget(new QCalendarWidget, 1, 1);
    return page;
}

QWidget *boxes()
{
    auto *page = new QWidget;
    auto *layout = column(page);
    opener(layout, "success", [page] { MsgDlg(page).DoModal(Txt::Successful, Txt::NoDataAvailable); });
    opener(layout, "warning", [page] {
        MsgDlg(page).DoModal(Txt::Warning, "The record of this patient could not be written.",
                             "There is no room left on the disk, and the old record stays as it was.",
                             "Free some room and try again.", Buttons::OkCancel);
    });
    opener(layout, "question", [page] {
        MsgDlg(page).DoModal(Txt::Confirmation, Txt::DoYouWantToContinue, Buttons::YesNoCancel);
    });
    opener(layout, "information", [page] {
        MsgDlg(page).DoModal(Txt::Information, "Martin_2023-03-31.pdf", "Martin_2023-03-31.txt", {});
    });
    opener(layout, "confirmation", [page] {
        CDlgConfirmation box(page);
        box.ShowTableDlg(Txt::WarningYouAreAboutToChangeDevice, Txt::DoYouWantToContinue,
                         {"Minimum pressure: 6 cmH2O", "Maximum pressure: 14 cmH2O", "Ramp: 20 min"},
                         "device-settings-warning", true);
    });
    opener(layout, "choice", [page] {
        CDlgConfirmation box(page);
        box.SetTextStr("Import / export report templates", {});
        box.SetBitmapID("report-templates");
        box.SetButton_YESNO_ID(Txt::Import, Txt::Export);
        box.DoModal();
    });
    opener(layout, "pages", [page] {
        CQDVPropSheet sheet("Settings", page);
        for (const char *caption : {"Parameters", "Circuit & mask", "Clock"}) {
            auto *tab = new CQDVPropPage(caption);
            auto *form = new QFormLayout(tab);
            form->setContentsMargins(24, 24, 24, 24);
            form->addRow("Minimum pressure", new CMyEdit);
            form->addRow("Maximum pressure", new CMyEdit);
            sheet.AddPage(tab);
        }
        sheet.exec();
    });
    opener(layout, "messages", [page] {
        CMultiMsgListDlg box("Import of the memory card", page);
        box.AddMessage(QString("Recording 1%1not complete").arg(CMultiMsgListDlg::SPLITCHAR), true);
        box.AddError(CError(CError::EErrorType::Warning, Txt::NoDataAvailable));
        box.DoModal();
    });
    layout->addStretch(1);
    return page;
}

/// What charts are drawn with, on the screen.
class CanvasSample : public QWidget
{
public:
    CanvasSample() { setFixedSize(820, 560); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::white);
        {
            PainterCanvas canvas(painter, {20, 20});
            drawShapes(canvas);
            drawTexts(canvas);
        }
        TextItemGroup group;
        group.SetTextItemGroupTitle(TextItem("Data available", look::font(10, true), Qt::AlignLeft, {10, 6}));
        group.AddTextItem(TextItem("Sessions: 31", look::font(), Qt::AlignLeft, {10, 36}));
        group.AddTextItem(TextItem("From 01/03/2023 to 31/03/2023", look::font(), Qt::AlignLeft, {10, 56}));
        group.Display(painter, QRect(QPoint(560, 440), group.GetTextExtent(painter)), true,
                      BorderStyle::Soft);
    }

private:
    static void drawShapes(Canvas &canvas)
    {
        canvas.setPen(BASIC_COLOR::Grey);
        canvas.rectangle({0, 0, 240, 120});
        canvas.lines({{0, 40, 240, 40}, {0, 80, 240, 80}});
        std::vector<QPointF> wave;
        for (int x = 0; x <= 240; x += 2)
            wave.emplace_back(x, 60 - 45 * std::sin(x / 12.0) * std::exp(-x / 160.0));
        canvas.setPen(BASIC_COLOR::DarkBlue, 1.5);
        canvas.polyline(wave);
        canvas.setPen(BASIC_COLOR::Orange, 1, 4, 3);
        canvas.polyline({{0, 100}, {240, 20}});

        canvas.setNoPen();
        for (int i = 0; i < 12; ++i) {
            canvas.setFill(i % 2 ? BASIC_COLOR::LightSteelBlue : BASIC_COLOR::DarkBlue);
            canvas.rectangle({260 + i * 10.3, 120 - 8.0 * (i % 5 + 3), 260 + (i + 1) * 10.3, 120});
        }
        canvas.setPen(BASIC_COLOR::DarkGrey);
        double x = 0;
        for (const Fill fill : {Fill::None, Fill::Solid, Fill::HatchedUp, Fill::HatchedDown}) {
            canvas.setFill(BASIC_COLOR::LightSteelBlue, fill);
            canvas.rectangle({x, 140, x + 50, 180}, x == 0 ? 8 : 0);
            canvas.ellipse({x, 190, x + 50, 230});
            x += 60;
        }
        canvas.polygon({{270, 140}, {300, 180}, {240, 180}});
        canvas.gradient({320, 140, 380, 230}, CColor(175, 211, 217), CColor(144, 173, 178));
        DrawCorvaneRect(canvas, {400, 140, 560, 230}, BASIC_COLOR::Blue);
        canvas.symbol("night-oximetry", {420, 160, 436, 176});
        canvas.setBlend(Blend::Multiply);
        canvas.setFill(BASIC_COLOR::Yellow);
        canvas.setNoPen();
        canvas.rectangle({360, 200, 430, 220});
    }

    static void drawTexts(Canvas &canvas)
    {
        CTextBox box("Roboto", 10, BASIC_COLOR::NearBlack, HAlign::Centre, VAlign::Centre);
        box.SetBkColor(BASIC_COLOR::PaleBlueGrey);
        canvas.text("Centred", {0, 250, 120, 280}, box);
        canvas.text("Too long for its small box", {130, 250, 230, 280}, box);
        box.SetHighLight(true);
        canvas.text("Highlight", {240, 250, 340, 280}, box);
        box.RemoveBkColor();
        box.SetHAlign(HAlign::Left);
        box.SetVAlign(VAlign::Top);
        canvas.text("A longer text is broken at its blanks when the box has room for two lines or more.",
                    {0, 290, 150, 340}, box, Fit::Wrap);
        canvas.text("Pressure\t12.5\tcmH2O", {170, 290, 400, 310}, box);
        box.SetFontStyle(TXT_FONT_STYLE::Bold);
        canvas.text("Παπαδόπουλος, 山田太郎, Müller", {170, 310, 400, 330}, box);
        box.SetFont("MS Mincho", 12);
        canvas.text("治療レポート", {170, 328, 400, 350}, box);
        box.SetFont("Arial", 9);
        box.SetOrientation(TXT_ORIENTATION::Degrees90);
        canvas.text("Upwards", {450, 245, 470, 315}, box);
        box.SetOrientation(TXT_ORIENTATION::Degrees270);
        canvas.text("Downwards", {480, 245, 500, 315}, box);
    }
};

QWidget *canvas()
{
    return new CanvasSample;
}

QWidget *pictures()
{
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    grid->setContentsMargins(24, 24, 24, 24);
    const QStringList names = QDir(":/icons").entryList();
    constexpr int columns = 10;
    for (int i = 0; i < names.size(); ++i) {
        const QString name = names[i].section('.', 0, 0);
        auto *label = new QLabel;
        label->setPixmap(icon(name).pixmap(QSize(32, 32), qApp->devicePixelRatio()));
        label->setToolTip(name);
        grid->addWidget(label, i / columns, i % columns, Qt::AlignCenter);
    }
    return page;
}

struct Page {
    const char *name;
    QWidget *(*make)();
};

const Page pages[] = {
    {"buttons", buttons}, {"fields", fields}, {"labels", labels},     {"lists", lists},
    {"boxes", boxes},     {"canvas", canvas}, {"pictures", pictures},
};

/// Presses the button and keeps a picture of the box that opens.
void shootBox(QPushButton &button, const QString &file)
{
    QTimer::singleShot(50, qApp, [file] {
        if (auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget())) {
            box->grab().save(file);
            box->done(0);
        }
    });
    button.click();
}

void shoot(const Page &page, const QDir &folder)
{
    const std::unique_ptr<QWidget> widget(page.make());
    widget->show();
    widget->resize(widget->sizeHint()); // also on a screen that is too small
    QApplication::processEvents();
    widget->grab().save(folder.filePath(QString("%1.png").arg(page.name)));
    for (auto *button : widget->findChildren<QPushButton *>())
        if (button->objectName().startsWith("open "))
            shootBox(*button,
                     folder.filePath(QString("%1-%2.png").arg(page.name, button->objectName().mid(5))));
}

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    look::setUp(application);
    const QStringList arguments = QApplication::arguments();
    if (arguments.size() == 3 && arguments[1] == "--shots") {
        const QDir folder(arguments[2]);
        folder.mkpath(".");
        for (const Page &page : pages)
            shoot(page, folder);
        return 0;
    }

    QTabWidget window;
    for (const Page &page : pages) {
        auto *area = new QScrollArea;
        area->setWidget(page.make());
        window.addTab(area, page.name);
    }
    window.resize(1000, 760);
    window.show();
    return QApplication::exec();
}
