#include "app/patients/filing/card_recordings.h"

#include "app/patients/filing/patient_document.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/card/card_import.h"
#include "gearbase/data/download/device_data.h"

#include <QFileInfo>

#include <algorithm>
#include <set>
#include <utility>

namespace
{

constexpr double hour = 1.0 / 24;

/// By what a patient's own recordings are known.
struct KnownNights {
    std::vector<std::pair<double, double>> sessions; ///< from an hour before each to an hour behind it
    std::vector<const CSLDataOxyIndex *> indices;    ///< of what is filed

    void add(const CKestoBaseData &reading)
    {
        for (const CKestoBaseSession *session : reading.recorded()) {
            const double start = session->GetDateTime().value(), end = session->GetEndDateTime().value();
            const bool isDamaged = session->GetState() != SESSION_STATE::Ok; // and may seem to last for days
            if (session->GetDateTime().isSet())
                sessions.emplace_back(start - hour, (isDamaged ? std::min(end, start + 0.5) : end) + hour);
        }
        if (reading.HasOxyData())
            indices.push_back(reading.GetOxyIndex());
    }
};

/// A card can stay in the device when that goes to its next patient, with recordings of the one before. The
/// patient's own lie at one of his sessions: both have the same clock, even where that is wrong. In the hour
/// before a session only what begins there is his: the last night of the one before may end there. Of a night
/// in `refused`, which the user did not add, not even that: the one before may have got up and slept on.
bool isUnknown(const COxySet &recording, const KnownNights &known,
               const std::set<CMyOleDateTime> &refused = {})
{
    const auto [start, end] = recording.period();
    const bool isRefused = refused.contains(start.GetNCDate());
    const auto isAt = [isRefused, from = start.value(), to = end.value()](const auto &session) {
        return ((!isRefused && session.first <= from) || session.first + hour <= to) &&
               session.second >= from;
    };
    const auto isListed = [&](const auto *index) { return recording.isListedIn(*index); };
    return std::ranges::none_of(known.sessions, isAt) && std::ranges::none_of(known.indices, isListed);
}

std::set<CMyOleDateTime> unknownNights(const std::vector<COxySet> &recordings, const KnownNights &known)
{
    std::set<CMyOleDateTime> nights;
    for (const COxySet &recording : recordings)
        if (isUnknown(recording, known))
            nights.insert(recording.period().first.GetNCDate());
    return nights;
}

QString listOf(const std::set<CMyOleDateTime> &nights)
{
    QStringList dates;
    for (const CMyOleDateTime &night : nights)
        dates += night.Format(text(Txt::DatePattern));
    if (constexpr qsizetype most = 12; dates.size() > most) // the box must fit the screen
        dates = dates.first(most - 2) << "..." << dates.last();
    return dates.join(", ");
}

} // namespace

QString cardArchive(const CKestoBaseData &download)
{
    if (download.GetComplianceOrigin() != COMPLIANCE_ORIGIN::SdCard)
        return {};
    const auto folder = safeChild(SDFileMgr::GetSDFileMgr().GetDestArchDir(), download.GetSerialNumber());
    return folder && QFileInfo(*folder).isDir() ? *folder : QString();
}

void askForUnknownRecordings(const CKestoBaseData &download, const std::vector<StoredDownload> &readings,
                             const std::function<bool(const QString &nights)> &addsRecordings)
{
    KnownNights known;
    known.add(download);
    for (const auto &[fileName, data] : readings)
        if (data->GetSerialNumber() == download.GetSerialNumber())
            known.add(*data);

    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
    const std::set<CMyOleDateTime> nights = unknownNights(card.recordings(), known);
    if (!nights.empty() && !addsRecordings(listOf(nights)))
        card.leaveOnCard([&](const COxySet &recording) { return isUnknown(recording, known, nights); });
}

/// The patient is locked for one at a time, so that others get their turn.
std::optional<bool> moveRecordings(const CSLDataPatient &patient, CKestoBaseData &download,
                                   const std::function<Progress()> &showProgress,
                                   const std::function<bool(std::optional<PatientLock> &)> &holdPatient)
{
    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
    card.ClearErrors();
    bool hasGone = false, isComplete = false;
    {
        const Progress progress = showProgress();
        std::optional<PatientLock> lock;
        std::stop_source stop;
        const auto lockAnew = [&](std::size_t done, std::size_t total) {
            lock.reset();
            const bool isWanted = progress(done, total);
            hasGone = isWanted && !holdPatient(lock);
            if (!isWanted || hasGone)
                stop.request_stop();
        };
        isComplete = card.SetDataToPatient(patient.patientRoot(), patient.GetPUID(), download,
                                           {lockAnew, stop.get_token()});
    }
    if (hasGone)
        return std::nullopt;
    const bool isStopped = card.GetLastResult() == SDFileMgr::OXYBASE_USERCANCEL;
    if (isStopped)
        card.RollbackCopiedFiles(); // the card still has all
    std::vector<CError> errors = card.GetErrors();
    if (!isComplete) {
        errors.emplace_back(CError::EErrorType::Error,
                            isStopped ? Txt::OperationAborted : Txt::CardFilesKept);
        errors.back().AddDescArg(cardArchive(download));
    }
    if (!errors.empty())
        Notifier::current().tell(errors);
    return isComplete;
}
