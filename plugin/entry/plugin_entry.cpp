#include "common/foundation/texts/interface_language.h"
#include "plugin/analysis/analysis_view.h"
#include "plugin/live/view/device_view.h"
#include "plugin/reports/recording/recording_calculator.h"
#include "plugin/settings/editor/settings_view.h"

// What the application finds in this library by name. All entries but the first hand out a view and answer 0.

namespace
{

template <typename View>
MainPaneView *create(Shell &shell, QWidget *parent)
{
    return new View(shell, parent);
}

} // namespace

extern "C" {

Q_DECL_EXPORT void SetDLLLanguage(unsigned language)
{
    InterfaceLanguage::use(static_cast<quint16>(language));
}

Q_DECL_EXPORT int InitDll(CreateView *view)
{
    *view = create<CKestoAutoDevice>;
    return 0;
}

Q_DECL_EXPORT int InitDllAnalysis(CreateView *view)
{
    CKestoAutoOxyReportSrcCalculator::install();
    *view = create<CKestoAutoAnalysis>;
    return 0;
}

Q_DECL_EXPORT int InitDllSettings(CreateView *view)
{
    *view = create<CKestoViewDLGSet>;
    return 0;
}
}
