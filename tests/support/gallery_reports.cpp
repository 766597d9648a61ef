#include "plugin/reports/information_page.h"
#include "plugin/reports/settings_page.h"
#include "plugin/reports/synthesis_page.h"
#include "plugin/reports/treatment_page.h"
#include "tests/support/gallery.h"
#include "tests/support/sample_therapy.h"
#include "tests/support/small_week.h"

namespace gallery
{

namespace
{

/// A page with the analysis that it shows, which is made first and goes last.
struct Analysed {
    PeriodAnalysis nights;
};

template <typename Kind>
struct PageOfNights : Analysed, Kind {
    explicit PageOfNights(DeviceType type)
        : Analysed{{downloadOf(sampleTherapy(type, {2024, 3, 17})), nullptr}}, Kind(nights)
    {
        this->UpdateReport();
        this->setFixedSize(1200, 640);
    }
};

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
