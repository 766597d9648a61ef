#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/values/date_time.h"
#include "gearbase/dialogs/fields/checked_run.h"

#include <optional>
#include <vector>

class CheckedRunList;
class CKestoBaseSettings;

/// Chooses the period of an analysis by the settings that were in force, one row for each change.
class DlgAnalysisPeriodOnSettings : public CQDVDialog
{
    Q_OBJECT
public:
    struct Period {
        CMyOleDateTime start, end; ///< night dates
    };

    /// Oldest first, at least one; read during the call only.
    DlgAnalysisPeriodOnSettings(const std::vector<const CKestoBaseSettings *> &settings, CheckedRun preset,
                                QWidget *parent = nullptr);

    CheckedRun GetItemsChecked() const;
    /// Ends the day before the next settings of another date; without such, on the date of the last checked
    /// row. Nothing when no row is checked.
    std::optional<Period> period() const;

private:
    std::vector<CMyOleDateTime> m_nights;
    CheckedRunList *m_list;
};

/// Chooses among the dates that have a recorded flow.
class SelectFLWDatesDlg : public CQDVDialog
{
    Q_OBJECT
public:
    SelectFLWDatesDlg(const std::vector<CMyOleDateTime> &dates, CheckedRun preset, QWidget *parent = nullptr);

    CheckedRun GetItemsChecked() const;

private:
    CheckedRunList *m_list;
};
