#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/values/clock.h"
#include "tests/support/simulation/data_server.h"
#include "tests/support/simulation/device_options.h"
#include "tests/support/simulation/sample_recordings.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/simulation/simulated_device.h"

#include <QCoreApplication>
#include <QDate>
#include <QDir>
#include <QJsonDocument>
#include <QProcess>
#include <QStandardPaths>

namespace
{

/// From then on the device keeps its nights and the card its recordings; each day adds a night.
QDate firstStart()
{
    const QString today = QDate::currentDate().toString(Qt::ISODate);
    const QString first = appProfile().text("SimulatedDevice", "FirstStart", today);
    appProfile().setText("SimulatedDevice", "FirstStart", first);
    return QDate::fromString(first, Qt::ISODate);
}

bool offerDevice(const SimulatedDevice &device)
{
    CIniMgr profile;
    CIniMgr::Connection connection = profile.GetConnectionSection();
    connection.type = "EXT"; // the one kind of line without an echo that takes any name of a port
    connection.extPort = device.port();
    return profile.StoreConnectionSection(connection);
}

bool offerCard(const MemoryCard &card)
{
    const QString folder = AppFolders::inHome("Memory card");
    QDir(folder).removeRecursively();
    card.write(folder + Clock::now().Format("/%Y%m%d")); // data are sought below eight digits
    return appProfile().setText("Dovozeraro", "SDSourceDir", folder);
}

bool offerServer(DataServer &server)
{
    const QString folder = AppFolders::inHome("Data server");
    server.onDocument = [folder](const QJsonObject &document) {
        writeWholeFile(folder + Clock::now().Format("/%Y%m%d-%H%M%S.json"), QJsonDocument(document).toJson());
    };
    return QDir().mkpath(folder) && appProfile().setText("DataServer", "Host", server.url().toString());
}

/// The server lives on the event loop meanwhile.
int runProgram(const QStringList &arguments)
{
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    QObject::connect(&program, &QProcess::finished, &QCoreApplication::exit);
    program.start(QCoreApplication::applicationDirPath() + "/KVOMain", arguments);
    return program.waitForStarted() ? QCoreApplication::exec() : 1;
}

} // namespace

/// Starts the program with a simulated device, its memory card and a data server, for whoever has no real
/// one. Its patients and settings stay apart from the real ones, and are still there the next time.
int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("The program with a simulated device that holds four months of nights.");
    parser.addHelpOption();
    const DeviceOptions asked;
    parser.addOptions({asked.type, asked.running});
    parser.process(application);
    const std::optional<DeviceType> model = asked.model(parser);
    if (!model)
        return 2;

    if (qEnvironmentVariableIsEmpty("KVO_HOME")) {
        const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
        qputenv("KVO_HOME", (data + "/kvomain-simulated").toUtf8());
    }
    // The last stored night has ended when the one in progress begins.
    const QDate lastEvening = QDate::currentDate().addDays(parser.isSet(asked.running) ? -2 : -1);
    const QDate eveningBefore = firstStart().addDays(-1);
    DeviceDescription description =
        sampleTherapy(*model, lastEvening, 120, static_cast<int>(eveningBefore.daysTo(lastEvening)));
    if (parser.isSet(asked.running))
        putToSleep(description);
    MemoryCard card = sampleCard(sampleTherapy(*model, eveningBefore));
    card.device = description;
    const SimulatedDevice device(description);
    DataServer server;
    if (!offerDevice(device) || !offerCard(card) || !offerServer(server)) {
        std::fprintf(stderr, "Cannot write to %s\n", qPrintable(AppFolders::home()));
        return 1;
    }
    return runProgram(parser.positionalArguments());
}
