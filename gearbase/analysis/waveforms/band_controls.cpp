#include "gearbase/analysis/waveforms/band_controls.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"

#include <QComboBox>
#include <QHBoxLayout>

namespace
{

constexpr int pictureSize = 18;

} // namespace

BandControls::BandControls(QWidget *view) : QWidget(view)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, look::gap, 0);
    row->setSpacing(look::gap);
}

void BandControls::add(QWidget *control, const QString &name)
{
    control->setObjectName(name);
    control->setFocusPolicy(Qt::TabFocus); // after a click the keys still move through the curves
    layout()->addWidget(control);
}

QComboBox *BandControls::addList(const QString &name, Txt purpose)
{
    auto *list = new QComboBox;
    list->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    list->setStyleSheet("QComboBox { min-height: 22px; max-height: 22px; }"); // to fit into the band
    list->setMaxVisibleItems(20);
    list->setToolTip(text(purpose));
    list->setAccessibleName(text(purpose));
    add(list, name);
    list->hide();
    return list;
}

MyButton *BandControls::addButton(const QString &name, const QString &picture, Txt purpose)
{
    auto *button = new MyButton;
    button->LoadButImage(picture, {pictureSize, pictureSize});
    button->setToolTip(text(purpose));
    button->setAccessibleName(text(purpose));
    add(button, name);
    button->hide();
    return button;
}

void BandControls::place()
{
    layout()->invalidate();
    const int needed = layout()->sizeHint().width();
    setGeometry(parentWidget()->width() - needed, 0, needed, look::bandHeight);
    parentWidget()->update();
}

QRect BandControls::titleRoom() const
{
    return parentWidget()->rect().adjusted(0, 0, -width(), 0);
}
