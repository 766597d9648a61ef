#include "gearbase/analysis/waveforms/memorised_views.h"
#include "plugin/reports/waveforms/flow_page.h"
#include "plugin/reports/waveforms/waveform_page.h"
#include "tests/support/gallery/gallery.h"
#include "tests/support/page_of_nights.h"

namespace gallery
{

namespace
{

template <DeviceType type>
QWidget *minutes()
{
    auto *page = new PageOfNights<CKestoAutoWaveFormsReport>(type);
    page->nights.select({2024, 3, 15, 0, 0, 0}, {2024, 3, 17, 0, 0, 0});
    page->UpdateSelection(page->nights.selectedDays());
    page->OnWithdrawReport();
    return page;
}

template <DeviceType type>
QWidget *flow()
{
    auto *page = new PageOfNights<CKestoAutoFlowHRReport>(type);
    page->UpdateSelection(page->nights.selectedDays());
    return page;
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
    return {{"waveforms-auto", minutes<DeviceType::Auto2700>},
            {"waveforms-bilevel", minutes<DeviceType::Bilevel2720>},
            {"flow-auto", flow<DeviceType::Auto2700>},
            {"flow-bilevel", flow<DeviceType::Bilevel2720>}};
}

std::vector<Box> waveformDialogs()
{
    return {{"memorised-views", memorisedViews}};
}

} // namespace gallery
