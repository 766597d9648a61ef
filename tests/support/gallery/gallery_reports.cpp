#include "plugin/reports/pages/information_page.h"
#include "plugin/reports/pages/settings_page.h"
#include "plugin/reports/pages/synthesis_page.h"
#include "plugin/reports/pages/treatment_page.h"
#include "tests/support/gallery/gallery.h"
#include "tests/support/page_of_nights.h"

namespace gallery
{

namespace
{

template <typename Kind, DeviceType type>
QWidget *page()
{
    return new PageOfNights<Kind>(type);
}

} // namespace

std::vector<Page> reportPages()
{
    return {{"synthesis", page<CKestoAutoSynthesisReport, DeviceType::Auto2700>},
            {"treatment", page<CKestoAutoTreatmentReport, DeviceType::Bilevel2720>},
            {"global-information", page<CKestoAutoGlobalInfoReport, DeviceType::Auto2700>},
            {"settings-history", page<CKestoAutoSettingsReport, DeviceType::Bilevel2710>}};
}

} // namespace gallery
