#include "app/patients/progress_box.h"

#include <QApplication>
#include <QPushButton>
#include <QThread>
#include <QTimer>
#include <gtest/gtest.h>

TEST(ProgressBox, AppearsWhenWorkTakesLongAndEndsItOnCancel)
{
    QTimer cancel;
    QObject::connect(&cancel, &QTimer::timeout, [] {
        if (QWidget *box = QApplication::activeModalWidget())
            box->findChild<QPushButton *>()->click();
    });
    cancel.start(10);

    ProgressBox box(nullptr);
    const Progress progress = box.progress();
    constexpr std::size_t total = 2000;
    std::size_t done = 0;
    while (done < total && progress(done, total)) {
        QThread::msleep(2);
        ++done;
    }
    EXPECT_GT(done, 1u) << "short work shows no box";
    EXPECT_LT(done, total);
}
