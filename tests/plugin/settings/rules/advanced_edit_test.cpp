#include "plugin/settings/rules/advanced_edit.h"

#include "tests/plugin/settings/records.h"

#include <gtest/gtest.h>

namespace
{

/// For each row, the lowest and the highest number that can be stored.
std::string storedRanges(DeviceType type)
{
    AdvancedEdit edit(prescribed(type), Settings(type));
    QStringList ranges;
    for (const AdvancedRow &row : edit.rows()) {
        edit.drag(row, 999);
        const int highest = row.get(edit.result());
        edit.drag(row, 0);
        edit.step(row, -1);
        ranges << QString("%1 %2-%3").arg(row.name).arg(row.get(edit.result())).arg(highest);
    }
    return ranges.join(", ").toStdString();
}

TEST(AdvancedEdit, EachFamilyHasItsRowsWithinTheirLimits)
{
    EXPECT_EQ(storedRanges(DeviceType::Bilevel2710),
              "TpsPause 5-100, PourcentDimAmpPause 1-100, SeuilDetPauseCentrale 0-100, "
              "TempsMiniRonfHaut 0-100, PourcentDimAmplHypop 1-100, TpsMiniHypop 10-250, NormalLimit 20-100, "
              "FlowLimit 0-100, ExpertLimit 0-100, SurfaceLimit 0-100");
    EXPECT_EQ(storedRanges(DeviceType::Auto2700),
              "TpsPause 5-100, IncrePause 1-100, SeuilDetPauseCentrale 0-100, DeltaTpsAug 0-60, "
              "TpsAttenteRonfl 1-90, TempsMiniRonfHaut 0-100, IncreRonfl 1-100, MaxCmdOnSnoring 1-100, "
              "IncremHypop 1-100, PourcentDimAmplHypop 1-100, TpsMiniHypop 10-250, IncremRonflHyp 1-100, "
              "DeltaTpsDim 0-30, DecremConsigne 1-100, DecremConsSlow 1-100, DeltaTmpEvent 1-30, "
              "MaskPressureLimit 40-200, DureePressionHaute 1-100, PressionHauteMaxi 40-200, "
              "NormalLimit 20-100, FlowLimit 0-100, ExpertLimit 0-100, SurfaceLimit 0-100, IncremFl 0-100, "
              "RunRefractoryPeriode 1-255, CmdSurXiemeRun 1-100, CmdSurNiemeCycleEnRun 1-100, "
              "NbreCycleMaxRunBas 1-255, Coefficient_A_fuite 0-100, Coefficient_B_fuite 0-100, "
              "SensibiliteInspi 0-10, SensibiliteExpi 0-10");
}

TEST(AdvancedEdit, EveryRowOfABilevelDeviceReachesTheEditor)
{
    const Settings record = prescribed(DeviceType::Bilevel2720), defaults(DeviceType::Bilevel2720);
    AdvancedEdit advanced(record, defaults);
    for (const AdvancedRow &row : advanced.rows())
        advanced.step(row, -1);
    SettingsEdit editor(record, defaults);
    editor.takeAdvanced(advanced.result());
    EXPECT_EQ(editor.result().GetPourcentDimAmpPause(), record.GetPourcentDimAmpPause() - 1);
    EXPECT_TRUE(isSame(editor.result(), advanced.result()));
}

TEST(AdvancedEdit, DefaultLeavesAFixedPressureFixed)
{
    Settings record = prescribed(DeviceType::Auto2700);
    record.SetModeAutoCPAP(0, false);
    AdvancedEdit edit(record, Settings(DeviceType::Auto2700));
    edit.restoreDefaults();
    EXPECT_EQ(edit.result().GetModeAutoCPAP(), 0);
}

} // namespace
