#include "plugin/live/pages/download_page.h"

#include "common/controls/style/look.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

DownloadPage::DownloadPage(const CKestoAutoData &data, QWidget *parent)
    : Page_BaseView(data, parent), m_progress(new QProgressBar)
{
    auto *title = new QLabel(text(Txt::DownloadingCompliance));
    title->setFont(look::font(look::headingText, true));
    m_progress->setObjectName("progress");
    m_progress->setFixedWidth(320);
    m_progress->setTextVisible(false);
    auto *cancel = new QPushButton(text(Txt::Cancel));
    cancel->setObjectName("cancel");
    cancel->setAutoDefault(true); // Return presses it
    connect(cancel, &QPushButton::clicked, this, &DownloadPage::cancelled);

    auto *layout = new QVBoxLayout(this);
    layout->setSpacing(look::margin);
    layout->addStretch();
    for (QWidget *part :
         {static_cast<QWidget *>(title), static_cast<QWidget *>(m_progress), static_cast<QWidget *>(cancel)})
        layout->addWidget(part, 0, Qt::AlignHCenter);
    layout->addStretch();
}

void DownloadPage::setSteps(int steps)
{
    m_progress->setRange(0, steps);
    m_progress->setValue(0);
}

void DownloadPage::OnWorkerData(const WorkerResult &result)
{
    if (const auto *progress = std::get_if<MemoryProgress>(&result))
        m_progress->setValue(progress->stepsDone);
}
