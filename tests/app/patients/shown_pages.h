#pragma once

#include "app/patients/pages/patient_manager.h"
#include "common/controls/lists/paged_list.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/fake_shell.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

/// A patient manager on the screen, with a root of its own.
class ShownPages : public testing::Test
{
protected:
    ShownPages()
    {
        QDir().mkpath(root);
        shell.view = &view;
        view.resize(1100, 900);
        view.show();
        view.firstShown();
    }
    ~ShownPages() override { RecordingNotifier::restore(); }

    template <typename Widget = QWidget>
    Widget &find(const QString &name)
    {
        auto *widget = view.findChild<Widget *>(name);
        return widget ? *widget : throw std::logic_error("There is no " + name.toStdString());
    }
    /// Also handles what the click has queued.
    void click(const QString &name)
    {
        QTest::mouseClick(&find(name), Qt::LeftButton);
        QCoreApplication::processEvents();
    }
    QPoint line(const QString &list, int number)
    {
        return find<CSmartList2Ctrl>(list).lineRect(number).center();
    }

    const TestHome home;
    const QString root = home.file("Patients");
    const std::shared_ptr<RecordingNotifier> told = RecordingNotifier::install();
    FakeShell shell{root};
    PatientMgrView view{shell};
};
