#include "gearbase/dialogs/analysis/compliance_sheet.h"
#include "gearbase/dialogs/analysis/detection_sheet.h"
#include "gearbase/dialogs/analysis/event_keys_dialog.h"
#include "gearbase/dialogs/analysis/period_dialogs.h"
#include "gearbase/dialogs/card/card_check_list.h"
#include "gearbase/dialogs/card/card_writing.h"
#include "gearbase/dialogs/device/clock_dialog.h"
#include "gearbase/dialogs/device/maintenance_dialogs.h"
#include "gearbase/dialogs/device/ramp_chart.h"
#include "gearbase/dialogs/device/stack_dialog.h"
#include "gearbase/dialogs/preferences/general_values_sheet.h"
#include "gearbase/dialogs/preferences/preference_dialogs.h"
#include "plugin/device/settings/card_file.h"
#include "plugin/device/settings/settings_record.h"
#include "tests/support/gallery/gallery.h"
#include "tests/support/plain_device.h"

#include <QGridLayout>
#include <QTabBar>
#include <QTabWidget>

namespace gallery
{

namespace
{

using Entry = std::array<std::uint8_t, CKestoStackData::entryBytes>;

template <typename Dialog, typename... Arguments>
std::function<void(QWidget *)> opens(Arguments... arguments)
{
    return [=](QWidget *parent) { Dialog(arguments..., parent).exec(); };
}

void stacks(QWidget *parent)
{
    PlainDeviceData data;
    for (std::uint8_t i = 1; i <= 5; ++i)
        data.AddInfoToStack(CKestoDeviceInfo(Entry{i, i, 3, 24, 14, 7}));
    data.AddErrorToStack(CKestoDeviceError(Entry{2, 9, 2, 24, 3, 41}));
    data.AddHHErrorToStack(CKestoDeviceHHError(Entry{1, 12, 2, 24, 23, 5}));
    CKestoInfosErrorsDlg(data, parent).exec();
}

void complianceValues(QWidget *parent)
{
    // Texts of the table that stand on both sides of a field.
    for (const Txt sentence : {Txt::PressureEfficientOfTime, Txt::LeakReachedOfTime})
        for (const QString &half : formatText(sentence, 90).split(" 90 "))
            sample(half);
    CSetComplianceValuesPSh({}, {}, parent).exec();
}

void oximetryValues(QWidget *parent)
{
    CSetComplianceValuesPSh sheet({}, {.cpapOnly = false}, parent);
    auto *pages = sheet.findChild<QTabWidget *>();
    pages->tabBar()->moveTab(1, 0);
    pages->setCurrentIndex(0);
    sheet.exec();
}

void detectorPages(QWidget *parent)
{
    AlgoAdvParameters parameters;
    for (const auto &[name, value] : parameters.getContainer())
        sample(name);
    CQDVPropSheet sheet(text(Txt::AnalysisModule), parent);
    sheet.AddPage(new AlgoAdvParam(parameters));
    sheet.AddPage(new AlgoLinkEvent(parameters));
    sheet.exec();
}

void periodOfSettings(QWidget *parent)
{
    std::vector<CKestoAutoSettings> history(4, CKestoAutoSettings(DeviceType::Auto2700));
    std::vector<const CKestoBaseSettings *> rows;
    for (int i = 0; i < 4; ++i) {
        history[i].SetDate({2024, 1 + i, 3 + 5 * i, 22, 0, 0});
        history[i].SetMinPressure(50 + 5 * i);
        rows.push_back(&history[i]);
    }
    DlgAnalysisPeriodOnSettings(rows, {1, 2}, parent).exec();
}

void datesWithFlow(QWidget *parent)
{
    SelectFLWDatesDlg({{2024, 3, 1, 22, 41, 0}, {2024, 3, 2, 23, 5, 0}, {2024, 3, 4, 0, 12, 0}}, {}, parent)
        .exec();
}

std::shared_ptr<CDeviceSDcard> sampleCard()
{
    auto card = std::make_shared<CKestoAutoSDCard>(SDCARD_CARD_TYPE::Maintenance, true);
    card->SetMask(CKestoAutoSettings::Pressures | CKestoAutoSettings::Humidifier |
                  CKestoAutoSettings::BluetoothGroup);
    return card;
}

QWidget *cardCheckList()
{
    return new CMgrFormUpldCheckList(sampleCard(),
                                     std::make_shared<CKestoAutoSettings>(DeviceType::Auto2700));
}

void cardConfirmation(QWidget *parent)
{
    CKestoAutoSettings settings(DeviceType::Auto2700);
    sample(settings.GetRampeString());
    CKestoAutoSettings former = settings;
    former.SetMaxPressure(settings.GetMaxPressure() - 10);
    writeMemoryCard(*sampleCard(), settings, &former, nullptr, parent);
}

QWidget *rampCharts()
{
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    for (int kind = 0; kind < 4; ++kind) {
        auto *chart = new Rampe;
        chart->SetTextX(text(Txt::Min_2284));
        chart->SetTextY(text(Txt::CmH2O));
        chart->SetMaxRampTimeLimit(45);
        chart->SetMaxPressureLimit(200);
        chart->SetRampTime(15);
        chart->SetMaxRampTime(30);
        chart->SetInitPressure(40);
        chart->SetPressure(kind < 2 ? 100 : 40);
        chart->SetDeltaPressure(kind == 1 ? 150 : 0);
        if (kind >= 2) {
            chart->SetOtherRamp();
            chart->SetMinPressure(80);
            chart->SetMaxPressure(160);
        }
        chart->SetAutoRamp(kind == 3);
        grid->addWidget(chart, kind / 2, kind % 2);
    }
    return page;
}

} // namespace

std::vector<Page> maintenancePages()
{
    return {{"card-check-list", cardCheckList}, {"ramp-charts", rampCharts}};
}

std::vector<Box> maintenanceDialogs()
{
    return {
        {"device-clock", opens<SetHourDlg>(CMyOleDateTime(2024, 3, 14, 21, 5, 0), true)},
        {"device-stacks", stacks},
        {"technical-support", opens<CBDDSAV>()},
        {"hidden-options", opens<CDlgHiddenOptions>()},
        {"erase-device", opens<CDeviceDataConfigurationDlg>()},
        {"serial-number", opens<CDlgSNandCounterChange>(QString("NV2024000123"), 1480U)},
        {"streaming", opens<CDlgSetStreamingMode>(true)},
        {"sampled-channels", opens<CBDDChannelDisplaySelect>(std::uint8_t{0x85})},
        {"compliance-values", complianceValues},
        {"oximetry-values", oximetryValues},
        {"detection-parameters", opens<AlgoSelection>(AlgoAdvParameters())},
        {"detector-pages", detectorPages},
        {"period-of-settings", periodOfSettings},
        {"dates-with-flow", datesWithFlow},
        {"card-confirmation", cardConfirmation},
        {"event-keys", opens<CDlgEvtCreation>()},
        {"pressure-unit", opens<CSetPressureUnitsDlg>(CPAP_PRESSURE_UNIT::HPa)},
        {"general-values-alone", opens<CSetGeneralValuesDlg>(GeneralValues())},
    };
}

} // namespace gallery
