#include "plugin/settings/pages/settings_page.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/group_check.h"
#include "plugin/settings/pages/setting_bar.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QRadioButton>

// Only signals that a user causes are connected: showing the record must never edit it.

CKestoDLGBase::CKestoDLGBase(SettingsEdit &edit, QWidget *parent) : QWidget(parent), m_edit(edit) {}

void CKestoDLGBase::showRecord()
{
    for (const auto &show : m_shows)
        show();
}

CKestoDLGBase::Box CKestoDLGBase::box(Txt title, const QString &name, Group group)
{
    auto *frame = new CGroupCheck(text(title));
    frame->setObjectName(name);
    // One child only: whatever is enabled inside it, the tick has the last word.
    auto *content = new QWidget;
    auto *around = new QVBoxLayout(frame);
    around->setContentsMargins(look::margin, look::gap, look::margin, look::margin - 4);
    around->addWidget(content, 0, Qt::AlignTop);
    auto *rows = new QVBoxLayout(content);
    rows->setContentsMargins({});
    rows->setSpacing(look::gap);

    frame->setTickShown(m_edit.isForCard());
    connect(frame, &QGroupBox::clicked, this, [this, group](bool ticked) {
        m_edit.setTicked(group, ticked);
        emit edited();
    });
    whenShown([this, frame, group] { frame->setChecked(m_edit.isTicked(group)); });
    return {frame, rows};
}

ValueBar *CKestoDLGBase::bar(Value value, const QString &caption, const QString &name)
{
    auto *bar = new SettingBar(caption, m_edit, value);
    bar->setObjectName(name);
    bar->setFixedHeight(look::controlHeight);
    connect(bar, &SettingBar::edited, this, &CKestoDLGBase::edited);
    whenShown([bar] { bar->showSetting(); });
    return bar;
}

QComboBox *CKestoDLGBase::list(const QString &name, std::function<std::vector<Entry>()> entries,
                               Choice choice)
{
    auto *list = new QComboBox;
    list->setObjectName(name);
    list->setMaxVisibleItems(12);
    connect(list, &QComboBox::activated, this, [this, list, choose = choice.choose](int index) {
        choose(list->itemData(index).toInt());
        emit edited();
    });
    whenShown([list, entries, current = choice.current, listed = std::vector<Entry>()]() mutable {
        if (std::vector<Entry> wanted = entries(); wanted != listed) {
            listed = std::move(wanted);
            list->clear();
            for (const Entry &entry : listed)
                list->addItem(entry.text, entry.key);
        }
        list->setCurrentIndex(list->findData(current()));
    });
    return list;
}

QWidget *CKestoDLGBase::radios(const std::vector<Entry> &entries, Choice choice, Qt::Orientation orientation)
{
    const bool isRow = orientation == Qt::Horizontal;
    auto *area = new QWidget;
    auto *layout = new QBoxLayout(isRow ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, area);
    layout->setContentsMargins({});
    layout->setSpacing(isRow ? look::margin : look::gap);
    area->setMinimumHeight(isRow ? look::controlHeight : 0);
    for (const Entry &entry : entries) {
        auto *radio = new QRadioButton(entry.text);
        radio->setObjectName(entry.name);
        layout->addWidget(radio);
        connect(radio, &QRadioButton::clicked, this, [this, key = entry.key, choose = choice.choose] {
            choose(key);
            emit edited();
        });
        whenShown([radio, key = entry.key, current = choice.current] {
            if (current() == key)
                radio->setChecked(true);
        });
    }
    if (isRow)
        layout->addStretch();
    return area;
}

QCheckBox *CKestoDLGBase::checkBox(const QString &caption, const QString &name, Choice choice)
{
    auto *box = new QCheckBox(caption);
    box->setObjectName(name);
    connect(box, &QCheckBox::clicked, this, [this, choose = choice.choose](bool on) {
        choose(on);
        emit edited();
    });
    whenShown([box, current = choice.current] { box->setChecked(current() != 0); });
    return box;
}

QWidget *CKestoDLGBase::row(Txt caption, QWidget *control)
{
    auto *area = new QWidget;
    auto *layout = new QHBoxLayout(area);
    layout->setContentsMargins({});
    layout->setSpacing(look::gap);
    layout->addWidget(rowCaption(text(caption)));
    layout->addWidget(control, 1);
    control->setAccessibleName(text(caption));
    return area;
}
