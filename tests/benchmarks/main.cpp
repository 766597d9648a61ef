#include "tests/support/test_home.h"

#include <QApplication>
#include <benchmark/benchmark.h>

/// Runs all benchmarks: without a screen unless one is asked for, and never on a user's own data.
int main(int argc, char **argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const TestHome home;
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
}
