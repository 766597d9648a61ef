#include "plugin/reports/recording/polygraphy_groups.h"

#include "common/foundation/patient/patient_record.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "gearbase/analysis/recording/recording_base_groups.h"
#include "gearbase/data/download/device_data.h"
#include "plugin/device/settings/settings_record.h"
#include "plugin/reports/groups/report_styles.h"
#include "plugin/reports/recording/recording_calculator.h"

namespace
{

using Calculator = CKestoAutoOxyReportSrcCalculator;
using Cells = std::vector<std::vector<QString>>; ///< row by row

const CColor headerBlue{102, 221, 255}, grey{192, 192, 192}, mixedApnoeas{150, 199, 255};
constexpr double tableWidth = 600; // pixels: that of the widest, so that all end in line

Table &addTable(const RecordingReport &report, int group, const Cells &cells, double height)
{
    Table &table = report.writer.addTable(group);
    table.SetTableDimension(static_cast<int>(cells.front().size()), static_cast<int>(cells.size()));
    table.SetTableRect(0, 0, tableWidth, height);
    table.SetFromCELLTextProperties(0, 0, report.item);
    for (int row = 0; const std::vector<QString> &texts : cells)
        table.FillRow(row++, texts);
    return table;
}

/// A group of one table with borders.
Table &addGrid(const RecordingReport &report, Txt title, const Cells &cells, int headerRows, double height)
{
    Table &table = addTable(report, report.AddGroup(text(title)), cells, height);
    table.SetPDFRationW(1.25);
    CTextBox header = report.item;
    header.SetFontColor(BASIC_COLOR::Black);
    for (int row = 0; row < headerRows; ++row)
        table.SetOneRowTextProperties(row, header, headerBlue);
    return table;
}

/// Two columns of captions, each with its values; the first cell of `titleRow` names the table.
void addSynthesisTable(const RecordingReport &report, int group, const Cells &cells, int titleRow,
                       const QString &legend)
{
    Table &table = addTable(report, group, cells, 75);
    table.SetCellNoBorder();
    CTextBox value = report.item;
    value.SetFontColor(BASIC_COLOR::Black);
    value.SetFontStyle(CKestoReportChildWnd::emphasis());
    for (int row = 0; row < table.rowCount(); ++row)
        for (const int column : {1, 3})
            table.SetCELLTextProperties(column, row, value);
    table.SetCELLTextProperties(0, titleRow, reportStyle::keyValue());
    table.SetLegend(legend);
}

Cells polygraphySynthesis(RecordingAnalysis &recording, const Calculator &figures)
{
    const QString saturation = text(Txt::SPO2_2859) + ' ';
    return {{text(Txt::CORDIXPolygraphy), figures.GetRecordStart().FormatDateTime(true),
             text(Txt::AnalysisDuration), analysisDurationText(figures)},
            {totalIndexTitle(figures).remove('(').remove(')'),
             figures.GetAHByPositionString(AllPositions, true), text(Txt::OnBackAHI),
             figures.GetAHByPositionString(OnBack, true)},
            {text(Txt::OBSAHI), figures.GetObsAHString(true), text(Txt::CNTAHI),
             figures.GetCntAHByPositionString(AllPositions, true)},
            {figures.GetIDOstring(), desaturationIndexText(recording), text(Txt::TimeBelow90),
             timeBelow90Text(figures)},
            {saturation + text(Txt::Aver), figures.GetAvgSatString(), saturation + text(Txt::Min_2509),
             figures.GetMinSatString()}};
}

/// Names what has changed the figures and cannot be seen in them: unusual values of their automatic analysis,
/// but for the depth of desaturations, which stands beside the ODI, and the time left out.
QString synthesisLegend(RecordingAnalysis &recording)
{
    using P = AlgoAdvParameters;
    struct Value {
        Txt kind, name, unit;
        int (P::*isOn)() const, (P::*get)() const;
    };
    const Value values[] = {
        {Txt::Apnoeas, Txt::MinimalDuration, Txt::SecondsUnit, &P::getAPNDetector, &P::getAPNMinDuration},
        {Txt::Hypopnoeas, Txt::AmplitudeDecrease, Txt::PercentSign, &P::getHYPDetector,
         &P::getHYPDecreaseAmp},
        {Txt::Hypopnoeas, Txt::MinimalDuration, Txt::SecondsUnit, &P::getHYPDetector, &P::getHYPMinDuration},
        {Txt::LinkWithDesaturation, Txt::DelayAfterEvent, Txt::SecondsUnit, &P::getLinkWDesat,
         &P::getDurationLinkWDesat}};
    const P usual, used = recording.data().detection().value_or(usual);
    QStringList lines{text(Txt::UnqualifiedApneaAndHypopneaAreIncludedIn)};
    for (const auto &[kind, name, unit, isOn, get] : values)
        if ((used.*isOn)() != 0 && (used.*get)() != (usual.*get)())
            lines << formatText("%s: %s %d %s", text(kind), text(name).toLower(), (used.*get)(), text(unit));
    if (const QString excluded = excludedSaturationText(recording); !excluded.isEmpty())
        lines << excluded;
    return lines.join('\n');
}

Cells deviceSynthesis(const Calculator &figures, const CKestoAutoSettings &settings)
{
    const ReportRows pressure =
        pressureRows(settings, figures.GetPercentOfTimeAtPr(), figures.pressureSpread());
    const ReportRows leak = leakRows(figures.GetPercentOfTimeAtLk(), figures.leakSpread());
    return {{{}, {}, {}, {}},
            {text(Txt::NuvoData)},
            {figures.HasEvents() ? totalIndexTitle(figures) : text(Txt::AHI_2749), figures.GetAHIString()},
            {pressure[0].caption, pressure[0].value, text(Txt::AveragePressure), pressure[1].value},
            {leak[0].caption, leak[0].value, text(Txt::AverageUnintentionalLeak), leak[1].value}};
}

/// In two lines.
std::pair<QString, QString> headerOf(EventSubClass subClass)
{
    switch (subClass) {
    case EventSubClass::Obstructive:
        return {text(Txt::Obstructive), {}};
    case EventSubClass::Mixed:
        return {text(Txt::Mixed), {}};
    case EventSubClass::Central:
        return {text(Txt::Central), {}};
    case EventSubClass::None:
        if (isJapaneseInterface())
            return {text(Txt::Qualified), {}};
        return {text(Txt::Not), text(Txt::Qualified)};
    default:
        return {text(Txt::Total), {}};
    }
}

/// Two rows make one box; `columns` 2 joins that column with the next.
void drawBox(Table &table, int column, int row, int columns)
{
    for (int i = 0; i < columns; ++i) {
        const int inner = (i > 0 ? Table::Left : 0) | (i + 1 < columns ? Table::Right : 0);
        table.SetCellBorder(column + i, row, ~(Table::Bottom | inner));
        table.SetCellBorder(column + i, row + 1, ~(Table::Top | inner));
    }
}

/// The pale colours of events are too faint for figures: the same hue, dark enough to be read on white.
CColor legible(const CColor &colour)
{
    constexpr int lightest = 100;
    const QColor own(colour.rgb());
    return CColor(QColor::fromHsl(own.hslHue(), own.hslSaturation(), std::min(own.lightness(), lightest)));
}

void addPressureTable(const RecordingReport &report, const Calculator &figures)
{
    struct Row {
        Txt title;
        ScoredKind kind;
        CColor color;
    };
    const Row rows[] = {{Txt::OBSAPN, ScoredKind::ObstructiveApnoea, reportStyle::obstructiveApnoeas},
                        {Txt::MXDAPN, ScoredKind::MixedApnoea, mixedApnoeas},
                        {Txt::OBSHYP, ScoredKind::ObstructiveHypopnoea, reportStyle::obstructiveHypopnoeas},
                        {Txt::CNTAPN, ScoredKind::CentralApnoea, reportStyle::centralApnoeas},
                        {Txt::CNTHYP, ScoredKind::CentralHypopnoea, reportStyle::centralHypopnoeas},
                        {Txt::NotQAPN, ScoredKind::UnqualifiedApnoea, report.item.GetFontColor()},
                        {Txt::NotQHYP, ScoredKind::UnqualifiedHypopnoea, report.item.GetFontColor()}};
    constexpr std::size_t lowest = 4, highest = 20, ofFirstClass = 3; // cmH2O

    Cells cells{{text(Txt::PressureColumnTitle)}};
    for (const Row &row : rows)
        cells.push_back({text(row.title)});
    for (std::size_t pressure = lowest; pressure <= highest; ++pressure) {
        const bool isLowest = pressure == lowest, isHighest = pressure == highest;
        cells[0].push_back((isLowest ? "<=" : isHighest ? ">=" : "") + QString::number(pressure));
        const std::size_t own = pressure - ofFirstClass;
        for (std::size_t i = 0; i < std::size(rows); ++i) {
            cells[i + 1].push_back(figures.indexAtPressuresString(
                rows[i].kind, isLowest ? 0 : own, isHighest ? Calculator::pressureClasses - 1 : own));
        }
    }
    Table &table = addGrid(report, Txt::RespiratoryEventsIndexVersusPressure, cells, 1, 170);
    for (int i = 0; const Row &row : rows)
        table.SetOneRowTextClr(++i, legible(row.color));
}

} // namespace

QString totalIndexTitle(const Calculator &figures)
{
    return text(figures.GetIgnoreRamp() ? Txt::AHITotalWORamp : Txt::AHITotal);
}

QString analysisDurationText(const Calculator &figures)
{
    return CDM::DurationToString(figures.GetAnalysisDuration(),
                                 static_cast<unsigned>(figures.GetAnalysisDurationInMin()));
}

void AddReportCDXSynthesisGroup(const RecordingReport &report, RecordingAnalysis &recording,
                                const Calculator &figures, const CKestoAutoSettings &settings)
{
    const int group = report.AddGroup(text(Txt::Synthesis), RecordingReport::Border::Frame);
    addSynthesisTable(report, group, polygraphySynthesis(recording, figures), 0, synthesisLegend(recording));
    addSynthesisTable(
        report, group, deviceSynthesis(figures, settings), 1,
        text(Txt::AHITotal) + ": " +
            indexPartsText(settings.IsBilevel(), figures.GetIgnoreCntApn(), figures.GetIgnoreCntHyp()));
}

void AddReportCDXConclusionGroup(const RecordingReport &report, const CSLDataPatient &patient)
{
    report.addNotes(text(Txt::Conclusion), patient.info.GetCDXConclusionNotes());
}

void AddReportCDXDoctorGroup(const RecordingReport &report, const CSLDataPatient &patient)
{
    report.addNotes(text(Txt::AnalystDoctor), patient.info.GetCDXAnalystNotes());
}

void addPolygraphyHeading(const RecordingReport &report)
{
    CTextBox heading = reportStyle::keyValue();
    heading.SetFontSize(15);
    const int group = report.writer.content().AddGroup({});
    report.writer.content().AddPageBreak(group);
    report.addBlankRow(group);
    report.writer.addRow(group, text(Txt::PolygraphicAnalysis), {}, heading);
    report.addBlankRow(group);
}

void addEventTable(const RecordingReport &report, const Calculator &figures,
                   const std::vector<EventColumn> &columns)
{
    constexpr int firstColumn = 2, totalRow = 6;
    const QString linked = text(Txt::WithDesat);
    Cells cells{{text(Txt::IndexEvtsH), {}}, {{}, {}},     {text(Txt::Apnoeas), {}},  {{}, linked},
                {text(Txt::Hypopnoeas), {}}, {{}, linked}, {text(Txt::AHITotal), {}}, {{}, linked}};
    std::vector<QPoint> gaps;
    for (const EventColumn &column : columns) {
        const auto [upper, lower] = headerOf(column.subClass);
        const auto place = static_cast<int>(cells[0].size());
        cells[0].push_back(upper);
        cells[1].push_back(lower);
        const auto add = [&](int row, EventClass eventClass, const std::optional<QString> &index) {
            cells[row].push_back(index.value_or(QString()));
            cells[row + 1].push_back(index ? figures.GetDesatLinkedString(eventClass, column.subClass)
                                           : QString());
            if (!index)
                gaps.emplace_back(place, row);
        };
        add(2, EventClass::Apnoea, column.apnoeas);
        add(4, EventClass::Hypopnoea, column.hypopnoeas);
        add(totalRow, EventClass::Desaturation, column.both);
    }

    Table &table = addGrid(report, Txt::RespiratoryEvents, cells, 2, 136);
    for (int row = 0; row < table.rowCount(); row += 2) {
        drawBox(table, 0, row, firstColumn);
        for (int column = firstColumn; column < table.columnCount(); ++column)
            drawBox(table, column, row, 1);
    }
    for (const QPoint &gap : gaps) {
        if (gap.y() == totalRow && columns[gap.x() - firstColumn].subClass == EventSubClass::Mixed) {
            drawBox(table, gap.x() - 1, totalRow, 2);
            continue;
        }
        table.SetCELLTextBkGndClr(gap.x(), gap.y(), grey);
        table.SetCELLTextBkGndClr(gap.x(), gap.y() + 1, grey);
    }
    table.SetLegend(text(Txt::IndexEventsAnalyzeDurationDesaturationCriteria) +
                    formatText(" = %d%%", figures.GetAnalyseValDesat()));
}

void addPositionTable(const RecordingReport &report, const Calculator &figures,
                      const PositionRow &obstructive, const PositionRow &central, const QString &legendEnd)
{
    constexpr std::pair<POSITION_FILTER, Txt> positions[] = {
        {OnBack, Txt::Back},   {NotOnBack, Txt::NotOnBack}, {OnLeft, Txt::Left},
        {OnRight, Txt::Right}, {Prone, Txt::Stomach},       {Standing, Txt::Up}};
    Cells cells{{text(Txt::IndexEvtsH)},   {text(Txt::PercentSign) + text(Txt::AnalysisDuration)},
                {text(obstructive.title)}, {text(central.title)},
                {text(Txt::NotQAH)},       {text(Txt::TotAHI)}};
    for (const auto &[key, title] : positions)
        for (std::size_t row = 0;
             const QString &cell :
             {text(title), figures.GetPositionTimeString(key), obstructive.cell(key), central.cell(key),
              figures.GetNotQAHByPositionString(key), figures.GetAHByPositionString(key)})
            cells[row++].push_back(cell);
    addGrid(report, Txt::RespiratoryEventsVersusBodyPosition, cells, 1, 119)
        .SetLegend(text(Txt::IndexEventsDurationPassedOnBodyPosition) + legendEnd);
}

void AddCORDIXEventTables(const RecordingReport &report, const Calculator &figures)
{
    using enum EventSubClass;
    addEventTable(report, figures,
                  {{Obstructive, figures.GetApObsString(AllPositions), figures.GetHypObsString(),
                    figures.GetObsAHString()},
                   {Mixed, figures.GetApMixString(), {}, {}},
                   {Central, figures.GetApCntString(AllPositions), figures.GetHypCntString(),
                    figures.GetCntAHByPositionString(AllPositions)},
                   {None, figures.GetApNotQString(), figures.GetHypNotQString(),
                    figures.GetNotQAHByPositionString(AllPositions)},
                   {All, figures.GetApTotString(), figures.GetHypTotString(),
                    figures.GetAHByPositionString(AllPositions)}});
    addPositionTable(report, figures,
                     {Txt::OBSAH, [&](POSITION_FILTER key) { return figures.GetObsAHByPositionString(key); }},
                     {Txt::CNTAH, [&](POSITION_FILTER key) { return figures.GetCntAHByPositionString(key); }},
                     formatText(" (%s = %s + %s + %s)", text(Txt::OBSAH), text(Txt::OBSAPN),
                                text(Txt::MXDAPN), text(Txt::OBSHYP)));
    addPressureTable(report, figures);
}
