#include "common/controls/dates/date_fields.h"
#include "common/controls/dates/period_combo.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/group_check.h"
#include "common/controls/widgets/labelled_slider.h"
#include "common/controls/widgets/labels.h"
#include "common/controls/widgets/number_box.h"
#include "common/controls/widgets/page_links.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/controls/widgets/progress_icon.h"
#include "common/controls/widgets/text_fields.h"
#include "tests/support/gallery/gallery.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>

namespace gallery
{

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
    row(layout, {language, new CSmartGfxButtonCtrl("DISPLAY ALL", "display-all")});
    language->show();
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
    auto *period = new CComboPeriod;
    period->SelectPeriod("W4");
    form->addRow("Period", period);
    form->addRow("Number", new NumberBox);
    auto *date = new DateField("date");
    date->setDate({2023, 3, 31});
    form->addRow("Date", date);
    auto *time = new TimeField("time");
    time->setTime({22, 30});
    form->addRow("Time", time);
    auto *notes = new QPlainTextEdit("Sleeps well since the pressure was raised.\nNext visit in March.");
    notes->setFixedHeight(80);
    notes->setTabChangesFocus(true);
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
    auto *upright = new MySlider(Qt::Vertical);
    upright->setRange(4, 20);
    upright->setValue(8);
    row(layout, {links, message, warning, busy, upright});

    layout->addStretch(1);
    return page;
}

} // namespace

std::vector<Page> controlPages()
{
    return {{"buttons", buttons}, {"fields", fields}, {"labels", labels}};
}

} // namespace gallery
