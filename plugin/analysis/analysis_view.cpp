#include "plugin/analysis/analysis_view.h"

#include "common/controls/column_list.h"
#include "common/controls/look.h"
#include "common/controls/message_boxes.h"
#include "common/controls/waiting_box.h"
#include "common/foundation/notifier.h"
#include "common/foundation/profile_file.h"
#include "gearbase/data/card_import.h"
#include "plugin/device/download_data.h"

#include <QApplication>
#include <QHeaderView>
#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QStackedWidget>
#include <QVBoxLayout>

#include <utility>

namespace
{

/// The user is not told of warnings, nor of files that a recorder has not finished.
std::vector<CError> worthTelling(std::vector<CError> errors)
{
    std::erase_if(errors, [](const CError &error) {
        return error.GetType() == CError::EErrorType::Warning || error == Txt::TheSizeOfFileIsIncorrect;
    });
    return errors;
}

/// Erases what has been read from the card, if the user agrees.
void eraseCard()
{
    if (appProfile().number("GeneralDovozeraro", "ActionAfterSDCardDownload", 1) != 1)
        return;
    QWidget *window = QApplication::activeWindow();
    if (MsgDlg(window).DoModal(Txt::Warning, Txt::DoYouWantToEraseFromSD, Buttons::YesNo) != BoxResult::Yes)
        return;
    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
    card.ClearErrors();
    CWaitingDlg box(window);
    box.setMessage(text(Txt::PleaseWait));
    box.showMessageOnly();
    box.showBeside();
    const bool isErased = card.EraseSourceFiles();
    box.hide();
    if (!isErased)
        Notifier::current().tell(card.GetErrors());
}

/// The parts one below the other, in the middle.
QWidget *centred(std::initializer_list<QWidget *> parts)
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->setSpacing(look::margin);
    layout->addStretch();
    for (QWidget *part : parts)
        layout->addWidget(part, 0, Qt::AlignHCenter);
    layout->addStretch();
    return page;
}

} // namespace

CKestoAutoAnalysis::CKestoAutoAnalysis(Shell &shell, QWidget *parent)
    : QWidget(parent), m_shell(shell), m_sessionsPage(buildSessions()), m_noDataPage(buildNoData()),
      m_readingPage(buildReading()), m_pages(new QStackedWidget)
{
    for (QWidget *page : {new QWidget, m_sessionsPage, m_noDataPage, m_readingPage})
        m_pages->addWidget(page);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->addWidget(m_pages);
}

QWidget *CKestoAutoAnalysis::buildSessions()
{
    m_device = new QLabel;
    m_device->setObjectName("device");
    m_device->setTextFormat(Qt::PlainText);
    m_device->setFont(look::font(look::headingText, true));
    m_sessions = new CMyCListCtrl;
    m_sessions->setObjectName("sessions");
    m_sessions->setHeaderLabels({text(Txt::Start), text(Txt::Duration), text(Txt::State)});

    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->setSpacing(look::gap);
    layout->addWidget(m_device);
    layout->addWidget(m_sessions);
    return page;
}

QWidget *CKestoAutoAnalysis::buildNoData()
{
    auto *message = new QLabel(text(Txt::NoDataAvailable));
    message->setObjectName("noData");
    return centred({message});
}

QWidget *CKestoAutoAnalysis::buildReading()
{
    auto *title = new QLabel(text(Txt::DownloadingCompliance));
    title->setFont(look::font(look::headingText, true));
    auto *progress = new QProgressBar;
    progress->setRange(0, 0); // nobody knows how much there is
    progress->setFixedWidth(320);
    progress->setTextVisible(false);
    m_cancel = new QPushButton(text(Txt::Cancel));
    m_cancel->setObjectName("cancel");
    connect(m_cancel, &QPushButton::clicked, this, &CKestoAutoAnalysis::stopReading);
    return centred({title, progress, m_cancel});
}

// Data

void CKestoAutoAnalysis::showData(std::shared_ptr<CKestoBaseData> data,
                                  std::shared_ptr<CSLDataPatient> patient)
{
    m_data = std::move(data);
    m_patient = std::move(patient);
    fillSessions();
    if (!isReading())
        showWhatThereIs();
}

void CKestoAutoAnalysis::openDataFile()
{
    if (m_shell.loadSelectedDownload(std::make_shared<CKestoAutoData>()))
        return;
    m_data.reset();
    m_patient.reset();
    showWhatThereIs();
}

/// The newest first.
void CKestoAutoAnalysis::fillSessions()
{
    m_sessions->clear();
    if (!m_data)
        return;
    m_device->setText(m_data->GetDeviceTypeLabel() + "  " + m_data->GetSerialNumber());
    QList<QTreeWidgetItem *> rows;
    for (int i = m_data->GetSessionCount() - 1; i >= 0; --i) {
        const CKestoBaseSession &session = *m_data->GetSession(i);
        const int minutes = static_cast<int>(session.GetGlobalDuration().GetTotalMinutes());
        rows.push_back(
            new QTreeWidgetItem({session.GetDateTime().Format(text(Txt::DateTimePattern)),
                                 formatText(QStringLiteral("%d h %02d"), minutes / 60, minutes % 60),
                                 session.SessionStateToString()}));
    }
    m_sessions->addTopLevelItems(rows);
    m_sessions->AdjustColonneWidth(2 * look::margin);
}

void CKestoAutoAnalysis::showWhatThereIs()
{
    m_pages->setCurrentWidget(m_data && m_data->GetSessionCount() > 0 ? m_sessionsPage : m_noDataPage);
}

// Memory card

void CKestoAutoAnalysis::readMemoryCard(CardReading reading)
{
    if (isReading())
        return;
    m_heldBack = Request::None;
    m_cancel->setEnabled(true);
    m_pages->setCurrentWidget(m_readingPage);
    m_reader = std::make_unique<CardReader>();
    connect(m_reader.get(), &CardReader::ended, this, &CKestoAutoAnalysis::endReading);
    m_reader->start(reading);
}

void CKestoAutoAnalysis::stopReading()
{
    if (!isReading())
        return;
    m_cancel->setEnabled(false);
    m_reader->stop();
}

bool CKestoAutoAnalysis::holdBack(Request request)
{
    if (!isReading())
        return false;
    m_heldBack = request;
    stopReading();
    return true;
}

Back CKestoAutoAnalysis::goBack()
{
    if (!isReading())
        return Back::Analysis;
    stopReading();
    return Back::Stepped;
}

void CKestoAutoAnalysis::endReading()
{
    const QPointer<CKestoAutoAnalysis> view(this);
    const CardReader::Result result = m_reader->takeResult();
    m_reader.reset();
    showWhatThereIs();
    if (const std::vector<CError> errors = worthTelling(result.errors); !errors.empty())
        Notifier::current().tell(errors);
    if (result.hasNoSession)
        Notifier::current().tell(text(Txt::NoValidSession));
    if (!view)
        return;
    if (result.data)
        m_shell.fileDownload({result.data, &eraseCard});
    else
        m_shell.cardReadingEnded(m_heldBack);
}
