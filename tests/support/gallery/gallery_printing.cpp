#include "common/pdf_report/dialogs/pdf_options_dialog.h"
#include "common/pdf_report/dialogs/report_dialog.h"
#include "common/pdf_report/reports/report_window.h"
#include "tests/support/gallery/example_report.h"
#include "tests/support/gallery/gallery.h"

namespace gallery
{

namespace
{

class FilledReport : public CReportWnd
{
public:
    FilledReport()
    {
        showWithdrawButton();
        resize(600, 900);
    }
    QSize sizeHint() const override { return size(); }

private:
    example::Report m_report{*this};
};

} // namespace

std::vector<Page> printingPages()
{
    return {{"report", [] { return new FilledReport; }}};
}

std::vector<Box> printingDialogs()
{
    return {{"print-report",
             [](QWidget *parent) {
                 DlgEditionReport("Auto_", {2022, 6, 1, 12, 0, 0}, {2022, 6, 30, 12, 0, 0}, parent).exec();
             }},
            {"pdf-options", [](QWidget *parent) { CDlgPDFOptions(parent).exec(); }}};
}

} // namespace gallery
