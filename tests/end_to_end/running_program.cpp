#include "tests/end_to_end/running_program.h"

#include "app/patients/filing/device_data_file.h"
#include "app/patients/pages/patient_manager.h"
#include "app/shell/box_notifier.h"
#include "common/controls/dialogs/background_work.h"
#include "common/controls/style/look.h"
#include "common/foundation/files/profile_file.h"
#include "common/pdf_report/reports/report_window.h"
#include "gearbase/data/download/device_data.h"
#include "plugin/settings/editor/card_dialogs.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"

#include <QAbstractButton>
#include <QDirIterator>
#include <QRegularExpression>

#include <algorithm>

namespace
{

/// No viewer starts.
class NotifierWithoutViewer : public BoxNotifier
{
public:
    explicit NotifierWithoutViewer(QStringList &opened) : m_opened(opened) {}
    void open(const QString &path) override { m_opened += path; }

private:
    QStringList &m_opened;
};

} // namespace

RunningProgram::RunningProgram(const QString &patientRoot)
    : root(patientRoot.isEmpty() ? home.file("patients") : patientRoot)
{
    QDir().mkpath(root);
    look::setUp(*qApp);
    Notifier::install(std::make_shared<NotifierWithoutViewer>(opened));
    installDeviceHooks();
    program.start({"KVOMain", "INIT_DIR_PAT", root});
    window = std::make_unique<CMainFrame>(program);
    window->showAsBefore();
    press("language2057"); // asked for at the first start
}

RunningProgram::~RunningProgram()
{
    window.reset();
    Notifier::install(nullptr);
    for (const QString &document : opened)
        if (QFileInfo(document).dir() == QDir::temp()) // it stays for a viewer
            QFile::remove(document);
}

void RunningProgram::plugIn(const QString &port)
{
    appProfile().setText("CONNECTION", "Type", "EXT"); // takes any name of a port
    appProfile().setText("CONNECTION", "EXTPort", port);
}

void RunningProgram::insertCard(const QString &folder)
{
    appProfile().setText("Dovozeraro", "SDSourceDir", folder);
}

template <typename Control>
Control *RunningProgram::seen(const char *name) const
{
    const auto controls = window->findChildren<Control *>(name);
    const auto found = std::ranges::find_if(controls, &QWidget::isVisible);
    return found == controls.end() ? nullptr : *found;
}

void RunningProgram::press(const char *button)
{
    auto *control = seen<QAbstractButton>(button);
    ASSERT_TRUE(control && control->isEnabled() && !QApplication::activeModalWidget()) << button;
    QTest::mouseClick(control, Qt::LeftButton);
}

void RunningProgram::download()
{
    press("connection");
    ASSERT_TRUE(restsAt(Place::DevicePanel));
    press("download");
    ASSERT_TRUE(restsAt(Place::Analysis));
}

RunningProgram::Place RunningProgram::place() const
{
    if (QApplication::activeModalWidget() || isWorkingAside())
        return Place::Elsewhere;
    if (seen<QAbstractButton>("globalInfo"))
        return Place::Analysis;
    if (const auto *download = seen<QAbstractButton>("download"); download && download->isEnabled())
        return Place::DevicePanel;
    if (!dynamic_cast<PatientMgrView *>(&window->activeView()))
        return Place::Elsewhere;
    const Page page = window->pages().current;
    return page == Page::Start           ? Place::Start
           : page == Page::CardUtilities ? Place::CardPage
                                         : Place::Elsewhere;
}

bool RunningProgram::restsAt(Place where) const
{
    constexpr int rest = 300; // ms
    const auto rests = [&] {
        if (place() != where)
            return false;
        QTest::qWait(rest);
        return place() == where;
    };
    return QTest::qWaitFor(rests, patience);
}

QString RunningProgram::figureOnScreen(Txt caption) const
{
    if (const auto *report = seen<CReportWnd>("report"))
        for (const ReportGroup &group : report->reportData().groups)
            for (const auto &entry : group.entries)
                if (const auto *row = std::get_if<CReportWndItem>(&entry);
                    row && row->caption == text(caption))
                    return row->value;
    return {};
}

int RunningProgram::sessionsOnScreen()
{
    if (!seen<QAbstractButton>("globalInfo"))
        return 0;
    press("globalInfo");
    return figureOnScreen(Txt::DownloadedSessions).toInt();
}

int RunningProgram::sessionsOnDisk() const
{
    int most = 0;
    QDirIterator file(root, {"*.kv2"}, QDir::Files, QDirIterator::Subdirectories);
    while (file.hasNext()) {
        const QString path = file.next();
        const auto header = ReadDataFileHeader(path);
        const auto data = header ? CKVOMainDoc::CreateDeviceData(header->deviceType) : nullptr;
        if (data && LoadDataFile(*data, path))
            most = std::max(most, data->GetSessionCount());
    }
    return most;
}

void RunningProgram::expectTold(const std::vector<Txt> &sentences) const
{
    QStringList told, expected;
    const QString advice = text(Txt::CheckWhatDeviceHolds); // in the box of an error
    for (const QString &sentence : person.told)
        told += QString(sentence)
                    .replace(QRegularExpression(root + "/[\\w/]+\\.kv\\d"), "FILE")
                    .replace('\n' + advice, '|' + advice);
    for (const Txt sentence : sentences)
        expected += formatText(sentence, QStringLiteral("FILE"));
    EXPECT_EQ(told.join('|').toStdString(), expected.join('|').toStdString());
}

std::string deviceName(const testing::TestParamInfo<DeviceType> &test)
{
    return test.param == DeviceType::None ? "OwnDevice"
                                          : "Device" + std::to_string(static_cast<int>(test.param));
}
