#pragma once

#include <QCoreApplication>
#include <QFileInfo>
#include <QProcess>
#include <gtest/gtest.h>

/// Runs the present test once more, in a program of its own: some of the environment counts only at its
/// start. `program` may be a copy of this one.
inline void repeatTest(const QProcessEnvironment &environment,
                       const QString &program = QCoreApplication::applicationFilePath())
{
    const auto *test = testing::UnitTest::GetInstance()->current_test_info();
    QProcess repetition;
    repetition.setProcessEnvironment(environment);
    repetition.setProcessChannelMode(QProcess::MergedChannels);
    repetition.start(program, {QString("--gtest_filter=%1.%2").arg(test->test_suite_name(), test->name())});
    EXPECT_TRUE(repetition.waitForFinished(200000));
    EXPECT_EQ(repetition.exitCode(), 0) << repetition.readAll().toStdString();
}

/// False after the test has been run once more by `copy`, a copy of this program; true in the copy.
inline bool isRunBy(const QString &copy)
{
    if (QCoreApplication::applicationFilePath().endsWith('/' + QFileInfo(copy).fileName()))
        return true;
    EXPECT_TRUE(QFile::copy(QCoreApplication::applicationFilePath(), copy));
    repeatTest(QProcessEnvironment::systemEnvironment(), copy);
    return false;
}
