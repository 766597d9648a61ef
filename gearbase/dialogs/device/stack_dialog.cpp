#include "gearbase/dialogs/device/stack_dialog.h"

#include "common/controls/style/look.h"
#include "gearbase/data/download/device_data.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>

#include <functional>

namespace
{

QString lineOf(int number, const CKestoStackData &entry)
{
    QStringList parts{QString::number(number)};
    if (const CMyOleDateTime time = entry.GetDateTime(); time.isValid())
        parts += time.Format(text(Txt::DateHourPattern));
    parts += entry.GetDescription(false, true);
    return parts.join("    ");
}

QLayout *buildStack(Txt caption, const QString &name, int count,
                    const std::function<const CKestoStackData *(int)> &entryAt)
{
    constexpr int shownRows = CKestoStackData::_STACKDATA_SIZE, scrollBarAndFrame = 16;
    auto *list = new QListWidget;
    list->setObjectName(name);
    list->setMinimumHeight(shownRows * look::rowHeight + scrollBarAndFrame);
    for (int i = 0; i < count; ++i)
        list->addItem(lineOf(i + 1, *entryAt(i)));
    if (count == 0)
        list->addItem(text(Txt::NoMessage));
    auto *layout = new QVBoxLayout;
    layout->setSpacing(look::gap);
    layout->addWidget(new QLabel(text(caption)));
    layout->addWidget(list, 1);
    return layout;
}

QWidget *buildGroup(Txt title, std::initializer_list<QLayout *> stacks)
{
    auto *box = new QGroupBox(text(title));
    auto *row = new QHBoxLayout(box);
    row->setSpacing(2 * look::margin + look::gap / 2); // lines up with the lists of two groups
    for (QLayout *stack : stacks)
        row->addLayout(stack, 1);
    return box;
}

} // namespace

CKestoInfosErrorsDlg::CKestoInfosErrorsDlg(const CKestoBaseData &data, QWidget *parent, bool isKnown)
    : CQDVDialog(parent)
{
    QLayout *infos = buildStack(Txt::StackOfInformations, "infos", data.GetInfosStackCount(),
                                [&](int i) { return data.GetInfoAt(i); });
    QLayout *errors = buildStack(Txt::StackOfErrors, "errors", data.GetErrorsStackCount(),
                                 [&](int i) { return data.GetErrorAt(i); });
    QLayout *humidifier = buildStack(Txt::StackOfErrors, "humidifierErrors", data.GetHHErrorsStackCount(),
                                     [&](int i) { return data.GetHHErrorAt(i); });
    QLayout *accessories =
        buildStack(Txt::StackOfErrors, "accessoryErrors", data.GetAccessoriesErrorsStackCount(),
                   [&](int i) { return data.GetAccessoriesErrorAt(i); });

    auto *groups = new QGridLayout;
    groups->setSpacing(look::margin);
    groups->addWidget(buildGroup(Txt::Device_2088, {infos, errors}), 0, 0, 1, 2);
    groups->addWidget(buildGroup(Txt::Humidifier, {humidifier}), 1, 0);
    groups->addWidget(buildGroup(Txt::StackAccessories, {accessories}), 1, 1);
    auto *layout = columnWithMargins(this);
    layout->addLayout(groups, 1);
    layout->addWidget(addButtons(Txt::OK, Txt{}));
    resize(1000, 520);
    if (!isKnown)
        for (QListWidget *list : findChildren<QListWidget *>())
            list->clear();
}
