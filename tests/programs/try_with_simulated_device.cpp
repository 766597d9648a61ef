#include "common/foundation/device_type.h"
#include "common/foundation/profile_settings.h"
#include "tests/support/simulated_device.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDate>
#include <QDir>
#include <QProcess>
#include <QStandardPaths>

#include <cstdio>

/// Starts the program with a simulated device to connect to, for whoever has no real one. Its patients and
/// settings stay apart from the real ones, and are still there the next time.
int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("The program with a simulated device that holds thirty nights.");
    parser.addHelpOption();
    const QCommandLineOption type("type", "2700 or 2730 (auto-CPAP), 2710 or 2720 (bilevel).", "model", "2700");
    parser.addOption(type);
    parser.process(application);
    const auto model = static_cast<DeviceType>(parser.value(type).toInt());
    if (!isAutoCpap(model) && !isBilevel(model)) {
        std::fprintf(stderr, "Unknown model: %s\n", qPrintable(parser.value(type)));
        return 2;
    }

    if (qEnvironmentVariableIsEmpty("KVO_HOME")) {
        const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
        qputenv("KVO_HOME", (data + "/kvomain-simulated").toUtf8());
    }
    const QDate evening = QDate::currentDate().addDays(-1);
    const SimulatedDevice device(describeNights(model, 30, {evening.year(), evening.month(), evening.day()}));
    CIniMgr profile;
    CIniMgr::Connection connection = profile.GetConnectionSection();
    connection.type = "EXT"; // the one kind of line without an echo that takes any name of a port
    connection.extPort = device.port();
    if (!profile.StoreConnectionSection(connection))
        return 1;
    return QProcess::execute(QCoreApplication::applicationDirPath() + "/KVOMain", parser.positionalArguments());
}
