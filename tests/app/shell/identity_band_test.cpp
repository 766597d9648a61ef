#include "app/shell/identity_band.h"

#include "common/controls/widgets/picture_buttons.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

TEST(IdentityBand, KeepsThePhotosProportions)
{
    const struct {
        QSize picture;
        QRect frame;
    } cases[] = {
        {{200, 100}, {QPoint(7, 31), QPoint(102, 78)}},
        {{100, 200}, {QPoint(31, 7), QPoint(78, 102)}},
        {{50, 50}, {QPoint(7, 7), QPoint(102, 102)}},
    };
    for (const auto &[picture, frame] : cases)
        EXPECT_EQ(CIdentityPanel::photoFrame(picture), frame);
}

TEST(IdentityBand, OffersOnlyWhatCanBeDone)
{
    const TestHome home;
    ASSERT_TRUE(makePatient(home.path(), "P1", "Dupont"));
    CSLDataPatient patient("P1", home.path());
    ASSERT_EQ(patient.Load(), 0);
    CIdentityWnd band;
    band.show();
    CIdentityPanel &panel = band.panel();
    const auto offered = [&] {
        QStringList names;
        for (const char *name : {"editPatient", "deletePatient", "notes", "history"})
            if (panel.findChild<MyButton *>(name)->isVisible())
                names += name;
        return names.join(' ');
    };

    panel.ShowButtons(true);
    EXPECT_EQ(offered(), "");
    EXPECT_TRUE(panel.SetIdentity(CPUIDIdentity::of(patient), patient));
    EXPECT_EQ(offered(), "editPatient deletePatient notes history");
    panel.ShowButtons(false);
    EXPECT_EQ(offered(), "notes");
    panel.clear();
    EXPECT_EQ(offered(), "");

    // They make room for a long name as long as the band has it.
    panel.ShowButtons(true);
    const auto *first = panel.findChild<MyButton *>("editPatient");
    const auto *last = panel.findChild<MyButton *>("history");
    const auto *fold = band.findChild<MyButton *>("fold");
    band.resize(1200, band.height());
    const int usual = first->x();
    patient.info.lastName = QString(60, 'W');
    panel.SetIdentity(CPUIDIdentity::of(patient), patient);
    EXPECT_GT(first->x(), usual);
    band.resize(760, band.height());
    EXPECT_LE(last->geometry().right(), fold->x());

    // Another one's record is not shown under this name.
    CPUIDIdentity other = CPUIDIdentity::of(patient);
    other.puid = "P2";
    EXPECT_FALSE(panel.SetIdentity(other, patient));
}

} // namespace
