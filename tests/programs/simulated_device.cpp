#include "tests/support/simulation/simulated_device.h"
#include "tests/support/simulation/device_options.h"

#include <QCoreApplication>
#include <QDate>

#include <csignal>
#include <cstdio>

/// A device for whoever has none: prints the terminal to connect to and answers there until it is ended.
int main(int argc, char **argv)
{
    // The signals that end it are waited for below, the device's thread must not get them.
    sigset_t ending;
    sigemptyset(&ending);
    sigaddset(&ending, SIGINT);
    sigaddset(&ending, SIGTERM);
    sigaddset(&ending, SIGHUP);
    pthread_sigmask(SIG_BLOCK, &ending, nullptr);

    const QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("A simulated device with thirty nights in its memory.");
    parser.addHelpOption();
    const DeviceOptions device;
    const QCommandLineOption echo("echo",
                                  "Answer like the serial line of a device, which returns every byte.");
    const QCommandLineOption serialNumber("serial-number", "Of the device.", "number", "SIM0000123");
    parser.addOptions({device.type, echo, device.running, serialNumber});
    parser.process(application);

    const std::optional<DeviceType> model = device.model(parser);
    if (!model)
        return 2;
    const QDate evening = QDate::currentDate().addDays(parser.isSet(device.running) ? -2 : -1);
    DeviceDescription description =
        describeNights(*model, 30, {evening.year(), evening.month(), evening.day()});
    if (parser.isSet(device.running))
        putToSleep(description);
    description.serialNumber = parser.value(serialNumber).toLatin1();
    const SimulatedDevice simulation(description, {.echo = parser.isSet(echo)});
    std::printf("%s\n", qPrintable(simulation.port()));
    std::fflush(stdout);
    int signal = 0;
    sigwait(&ending, &signal);
    return 0;
}
