#pragma once

#include "plugin/live/pages/live_page.h"

class QProgressBar;

/// Stands in the place of the panel while the memory of the device is read.
class DownloadPage : public Page_BaseView
{
    Q_OBJECT
public:
    explicit DownloadPage(const CKestoAutoData &data, QWidget *parent = nullptr);

    void setSteps(int steps);
    void OnWorkerData(const WorkerResult &result) override;
    void PreparePage() override {}

private:
    QProgressBar *m_progress;
};
