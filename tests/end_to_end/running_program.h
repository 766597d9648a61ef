#pragma once

#include "app/shell/application.h"
#include "app/shell/main_window.h"
#include "tests/end_to_end/person.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

/// The program after its first start, with its real windows and plug-in, and a person who works it.
class RunningProgram : public testing::Test
{
public:
    enum class Place { Start, CardPage, DevicePanel, Analysis, Elsewhere };

    /// Without a folder for its patients it gets an empty one.
    explicit RunningProgram(const QString &patientRoot = {});
    ~RunningProgram() override;

    static void plugIn(const QString &port);
    static void insertCard(const QString &folder);

    /// The button must be there for a person.
    void press(const char *button);
    /// From the start page to the analysis of what the device holds.
    void download();
    /// Elsewhere while a box is open.
    Place place() const;
    /// Waits until the program has come to rest there.
    bool restsAt(Place where) const;

    /// The value of that row of the report that is shown; empty without one.
    QString figureOnScreen(Txt caption) const;
    /// As the page of global information says, which it opens.
    int sessionsOnScreen();
    /// Of the largest download in the folders of the patients.
    int sessionsOnDisk() const;
    /// These, and nothing else; the files that they name may be any of a patient or the registry.
    void expectTold(const std::vector<Txt> &sentences) const;

    const TestHome home;
    const QString root;
    CKVOMainApp program;
    std::unique_ptr<CMainFrame> window;
    Person person;
    QStringList opened; ///< the documents that the program has offered for viewing

private:
    template <typename Control>
    Control *seen(const char *name) const;
};

/// Names the cases of a test that runs with several kinds of device; none stands for somebody's own.
std::string deviceName(const testing::TestParamInfo<DeviceType> &test);
