#include "tests/support/gallery.h"
#include "tests/support/linked_wave_views.h"

namespace gallery
{

namespace
{

QWidget *minutes()
{
    auto *views = new LinkedWaveViews;
    views->setFixedSize(1340, 720);
    views->showMinutes(3);
    views->larger->excludeInvalidData(true);
    views->larger->centreOn(400);
    return views;
}

QWidget *flow()
{
    auto *views = new LinkedWaveViews(170, 290);
    views->setFixedSize(1340, 720);
    views->showFlow(420);
    views->larger->centreOn(48 * 600 + 100);
    return views;
}

void memorisedViews(QWidget *parent)
{
    MemorisedViews views{{{2024, 3, 5, 23, 12, 0, 0}, {0, 0, 3, 0}},
                         {{2024, 3, 6, 2, 41, 30, 0}, {0, 0, 15, 0}},
                         {{2024, 3, 6, 22, 41, 0, 0}, {0, 8, 0, 0}}};
    chooseMemorisedView(views, parent);
}

} // namespace

std::vector<Page> waveformPages()
{
    return {{"waveforms-minutes", minutes}, {"waveforms-flow", flow}};
}

std::vector<Box> waveformDialogs()
{
    return {{"memorised-views", memorisedViews}};
}

} // namespace gallery
