#pragma once

#include "plugin/analysis/analysis_view.h"
#include "tests/support/recording_shell.h"

/// An analysis view with a main window that presses the report button which the view names.
class AnalysisShell : public RecordingShell
{
public:
    CKestoAutoAnalysis view{*this, nullptr};
    std::optional<ReportCommand> tools;

    void showReports(std::optional<ReportCommand> open) override
    {
        if (open)
            view.runReport(*open);
    }
    void showReportTools(ReportCommand report) override { tools = report; }
};
