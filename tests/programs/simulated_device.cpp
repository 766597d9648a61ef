#include "tests/support/simulation/simulated_device.h"

#include <QCommandLineParser>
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
    const QCommandLineOption type("type", "2700 or 2730 (auto-CPAP), 2710 or 2720 (bilevel).", "model",
                                  "2700");
    const QCommandLineOption echo("echo",
                                  "Answer like the serial line of a device, which returns every byte.");
    const QCommandLineOption running("running", "Somebody sleeps at the device: a session is in progress.");
    const QCommandLineOption serialNumber("serial-number", "Of the device.", "number", "SIM0000123");
    parser.addOptions({type, echo, running, serialNumber});
    parser.process(application);

    const auto model = static_cast<DeviceType>(parser.value(type).toInt());
    if (!isAutoCpap(model) && !isBilevel(model)) {
        std::fprintf(stderr, "Unknown model: %s\n", qPrintable(parser.value(type)));
        return 2;
    }
    const QDate evening = QDate::currentDate().addDays(parser.isSet(running) ? -2 : -1);
    DeviceDescription description =
        describeNights(model, 30, {evening.year(), evening.month(), evening.day()});
    if (parser.isSet(running))
        putToSleep(description);
    description.serialNumber = parser.value(serialNumber).toLatin1();
    const SimulatedDevice device(description, {.echo = parser.isSet(echo)});
    std::printf("%s\n", qPrintable(device.port()));
    std::fflush(stdout);
    int signal = 0;
    sigwait(&ending, &signal);
    return 0;
}
