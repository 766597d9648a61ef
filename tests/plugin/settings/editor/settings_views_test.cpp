#include "plugin/settings/editor/settings_form_view.h"
#include "tests/plugin/settings/worked_editor.h"
#include "tests/support/recording_shell.h"

#include <gtest/gtest.h>

extern "C" int InitDllSettings(CreateView *view);

namespace
{

class SettingsViews : public testing::Test, protected RecordingShell
{
protected:
    SettingsViews() { useStep(10); }

    void open(MainPaneView &view, bool withCard)
    {
        record = std::make_shared<Settings>(prescribed(DeviceType::Auto2700));
        card = withCard ? std::make_shared<CKestoAutoSDCard>(SDCARD_CARD_TYPE::Patient, false) : nullptr;
        closed = 0;
        view.setSettings(record);
        view.setMemoryCard(card);
        view.pane()->show();
        view.firstShown();
        pressKey(*view.pane(), "pressureGroup", Qt::Key_Space);
        pressKey(*view.pane(), "maximum", Qt::Key_Right);
    }
    void settingsEditorClosed() override { ++closed; }

    std::shared_ptr<Settings> record;
    std::shared_ptr<CKestoAutoSDCard> card;
    int closed = 0;
};

TEST_F(SettingsViews, WithACardOkHandsBackRecordAndGroupsAndCancelNothing)
{
    CreateView host = nullptr;
    ASSERT_EQ(InitDllSettings(&host), 0);
    const CreateView form = [](Shell &shell, QWidget *) -> MainPaneView * {
        return new CKestoAutoSettingsView(shell);
    };
    for (const CreateView create : {host, form})
        for (const bool accepts : {true, false}) {
            const std::unique_ptr<MainPaneView> view(create(*this, nullptr));
            open(*view, true);
            EXPECT_EQ(closed, 0);
            giveCode("pebble");
            view->runExpertKey(ExpertKey::ExpertSettings);
            EXPECT_FALSE(part(*view->pane(), "expertGroup").isHidden());
            press(*view->pane(), accepts ? "ok" : "cancel");
            EXPECT_EQ(closed, 1);
            EXPECT_EQ(record->GetMaxPressure(), accepts ? 150 : 140);
            EXPECT_EQ(card->GetMask(), accepts ? 0x0004 : 0);
        }
}

TEST_F(SettingsViews, WithoutACardTheFormKeepsItsRecordAndStoresTheStep)
{
    CKestoAutoSettingsView form(*this);
    open(form, false);
    giveCode("pebble");
    form.runExpertKey(ExpertKey::ExpertSettings);
    EXPECT_FALSE(part(form, "expertGroup").isHidden());
    press(form, "default");
    press(form, "ok");
    EXPECT_EQ(form.GetNewSettings().GetMaxPressure(), 200);
    EXPECT_EQ(record->GetMaxPressure(), 140);
    EXPECT_EQ(profileStep(10), 5);
    EXPECT_EQ(closed, 0);
}

} // namespace
