#pragma once

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/date_time.h"

#include <vector>

enum class PRINT_ITEM_TYPE {
    PatientInformation = 1,
    Notes,
    NightCalendar,
    Usage,
    Statistics,
    Evolution,
    RespiratoryParameters,
    RateGraph,
    WaveFormReport,
    Waveforms,
    Flow,
    SettingsList,
    GlobalInformation,
    None
};

/// One part of a printed report, with its dates.
struct PrintItem {
    /// The values of periodKind.
    static constexpr int noPeriod = -1, memorisedSelection = 0, allData = 1, lastPeriod = 2;

    PRINT_ITEM_TYPE type = PRINT_ITEM_TYPE::None;
    CMyOleDateTime first, last;
    int periodKind = noPeriod;
};

/// Which parts a printed report has, and in which order.
struct ReportModel {
    struct Item {
        PRINT_ITEM_TYPE type;
        bool isPrinted;
        bool operator==(const Item &) const = default;
    };

    QString name;
    std::vector<Item> items; ///< each that can be chosen, once

    /// Patient, notes and statistics.
    static ReportModel standard();
    static Txt caption(PRINT_ITEM_TYPE type);
    /// Whether a model can be stored under it.
    static bool isValidName(const QString &name);
    bool operator==(const ReportModel &) const = default;
};

/// The report models of the profile, by device family: "Auto_", "Std_" or "Bil_". Names ignore case.
/// What cannot be read or written is told to the user, and the answer is false.
class CReportTemplateManager
{
public:
    std::vector<ReportModel> models(const QString &family) const;
    /// A family without one gets the standard model first.
    ReportModel currentModel(const QString &family);
    bool setCurrentModel(const QString &family, const QString &name);
    /// Replaces the model of that name, and makes it the current one.
    bool saveModel(const QString &family, const ReportModel &model);

    /// The number of models of all families.
    int readLocalReport() const;
    bool ExportReportModelinFile(const QString &path) const;
    /// Models of the same name are replaced. A file without a valid model changes nothing.
    bool ImportReportModelfromFile(const QString &path);
};
