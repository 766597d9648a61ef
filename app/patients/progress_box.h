#pragma once

#include "app/patients/registry/progress.h"

#include <QElapsedTimer>
#include <QProgressDialog>

/// Shows how far work on the user-interface thread is, once it takes longer than a moment, and lets the user
/// end it. Hand progress() to the work; the box must outlive it.
class ProgressBox
{
public:
    explicit ProgressBox(QWidget *parent);

    Progress progress();

private:
    void tell(std::size_t done, std::size_t total);

    QProgressDialog m_dialog;
    std::stop_source m_stop;
    QElapsedTimer m_sinceLast;
};
