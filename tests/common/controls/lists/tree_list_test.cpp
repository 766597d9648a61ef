#include "common/controls/lists/tree_list.h"
#include "tests/support/keys_and_clicks.h"

#include <QTreeWidget>
#include <gtest/gtest.h>

TEST(TreeList, TicksFollowTheRulesAndOutliveARebuild)
{
    COxyPeriodsListTreeNavCtrl list;
    EXPECT_FALSE(list.AddRoot("a", "Night a")) << "no columns yet";
    list.SetColumns({"Start", "End"});
    list.AddRoot("a", "Night a");
    list.AddRoot("b", "Night b");
    for (const char *key : {"1", "2", "3"})
        EXPECT_TRUE(list.AddDetail("a", key, {"22:00", "23:00", "ends"}, false));
    EXPECT_TRUE(list.AddDetail("b", "1", {"22:00", "23:00"}, true));
    EXPECT_FALSE(list.AddDetail("a", "4", {"1", "2", "3", "4"}, false)) << "more texts than columns";
    EXPECT_TRUE(list.Build(false));
    EXPECT_FALSE(list.Build(true));
    EXPECT_FALSE(list.AddRoot("c", "Night c"));

    auto *tree = list.findChild<QTreeWidget *>();
    list.resize(500, 400);
    list.show();
    tree->expandAll();
    QTreeWidgetItem *night = tree->topLevelItem(0);
    tree->setCurrentItem(night->child(1));
    QTest::keyClick(tree, Qt::Key_Space);
    EXPECT_EQ(list.GetCheck("a", "3"), true) << "the run reaches to the next night";
    EXPECT_EQ(night->child(2)->checkState(0), Qt::Checked);
    EXPECT_EQ(night->checkState(0), Qt::Unchecked);
    tree->setCurrentItem(night);
    QTest::keyClick(tree, Qt::Key_Space);
    EXPECT_EQ(night->child(0)->checkState(0), Qt::Checked);
    EXPECT_EQ(tree->topLevelItem(1)->checkState(0), Qt::Unchecked);

    EXPECT_TRUE(list.ChangeItem("a", "3", 1, "23:30"));
    EXPECT_FALSE(list.ChangeItem("a", "3", 3, "x"));
    EXPECT_TRUE(list.Unbuild());
    EXPECT_TRUE(list.Build(true));
    EXPECT_EQ(tree->topLevelItem(0)->text(0), "Night b");
    EXPECT_EQ(tree->topLevelItem(1)->checkState(0), Qt::Checked);
    EXPECT_EQ(tree->topLevelItem(1)->child(0)->text(1), "23:30");
    list.SetCheckAll(false);
    EXPECT_EQ(list.GetCheck("a"), false);
}

TEST(TreeList, OpensWhereOnlyAPartOfANightIsTicked)
{
    CListTreeNavCtrl list;
    list.SetColumns({"Start"});
    for (const QString night : {"none", "part", "whole"}) {
        list.AddRoot(night, night);
        list.AddDetail(night, "1", {"22:00"}, night == "whole");
        list.AddDetail(night, "2", {"23:00"}, night != "none");
    }
    list.Build(true);
    auto *tree = list.findChild<QTreeWidget *>();
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(tree->topLevelItem(i)->isExpanded(), tree->topLevelItem(i)->text(0) == "part") << i;
}
