#include "plugin/live/signals/recording_page.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/dialogs/text_dialogs.h"
#include "common/controls/style/look.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/notifier.h"
#include "plugin/device/download/download_data.h"

#include <QCoreApplication>
#include <QPointer>
#include <QPushButton>

namespace
{

void tellNotWritten(const QString &path)
{
    Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, path));
}

} // namespace

RecordingPage::RecordingPage(const CKestoAutoData &data, QWidget *parent)
    : Page_BaseView(data, parent), m_buttons(new QHBoxLayout)
{
    setFoot(m_buttons);
    m_buttons->setContentsMargins(look::margin, look::gap, look::margin, look::gap);
    m_buttons->setSpacing(look::gap);
    m_buttons->addStretch();

    connect(addButton(Txt::Cancel, "leave"), &QPushButton::clicked, this, &RecordingPage::cancelled);
    m_start = addButton(Txt::Start, "startRecording");
    m_stop = addButton(Txt::StopDataCollection, "stopRecording");
    connect(m_start, &QPushButton::clicked, this, &RecordingPage::StartRecording);
    connect(m_stop, &QPushButton::clicked, this, &RecordingPage::StopRecording);
    updateButtons();
}

QPushButton *RecordingPage::addButton(Txt caption, const char *name)
{
    auto *button = new QPushButton(text(caption));
    button->setObjectName(name);
    button->setAutoDefault(true); // Return presses it
    button->setMinimumWidth(96);
    m_buttons->insertWidget(m_buttons->count() - 1, button);
    return button;
}

void RecordingPage::offerRecording(bool offered)
{
    m_start->setVisible(offered);
    m_stop->setVisible(offered);
}

QRect RecordingPage::drawingArea() const
{
    return {0, 0, width(), footTop()};
}

void RecordingPage::updateButtons()
{
    m_start->setEnabled(!m_recording);
    m_stop->setEnabled(m_recording.has_value());
}

QString RecordingPage::presetName() const
{
    return m_data.currentSettings().GetPatientReference();
}

bool RecordingPage::agrees(Txt question, Preferred preferred)
{
    MsgDlg box(window());
    if (preferred == Preferred::No)
        box.preferCancel();
    return box.DoModal(Txt::Warning, question, Buttons::YesNo) == BoxResult::Yes;
}

/// None also when the page has been left under a box, as after a failed link.
std::optional<QString> RecordingPage::askName()
{
    const auto isOnShow = [page = QPointer(this)] { return page && !page->isHidden(); };
    QString preset = presetName();
    if (Recording::exists(preset.trimmed())) // devices can share a reference
        preset = m_data.GetSerialNumber().right(Recording::longestName);
    preset.removeIf([](QChar character) { return Recording::refusedCharacters.contains(character); });
    CDlgEdit dialog(text(Txt::PatientReference), preset,
                    {Recording::longestName, Recording::refusedCharacters}, window());
    if (dialog.exec() != QDialog::Accepted || !isOnShow())
        return {};
    const QString name = dialog.text().trimmed();
    if (name.isEmpty() || (Recording::exists(name) &&
                           !(agrees(Txt::SomeDataWithThisPatientRefAre, Preferred::No) && isOnShow())))
        return {};
    return name;
}

void RecordingPage::StartRecording()
{
    const std::optional<QString> name = askName();
    if (!name)
        return;
    try {
        m_recording.emplace(*name, recordingLayout());
        recordingChanged();
        updateButtons();
    } catch (const FileError &error) {
        closeRecording();
        tellNotWritten(error.path);
    }
}

bool RecordingPage::StopRecording()
{
    if (!m_recording)
        return true;
    if (std::exchange(m_asksToStop, true))
        return false;
    const QPointer page(this);
    const bool stops = agrees(Txt::RecordingInProcessDoYouWantTo, Preferred::Yes);
    if (!page)
        return false;
    m_asksToStop = false;
    if (stops)
        closeAndTell();
    return stops && page;
}

void RecordingPage::left()
{
    closeAndTell();
}

void RecordingPage::closeAndTell()
{
    if (const std::optional<QString> unwritten = closeRecording())
        tellNotWritten(*unwritten);
}

std::optional<QString> RecordingPage::closeRecording()
{
    std::optional<Recording> recording = std::exchange(m_recording, {});
    if (!recording)
        return {};
    updateButtons();
    recordingChanged();
    try {
        recording->close();
        return {};
    } catch (const FileError &error) {
        return error.path;
    }
}

void RecordingPage::record(const std::function<void(Recording &)> &write)
{
    if (!m_recording)
        return;
    try {
        write(*m_recording);
    } catch (const FileError &error) {
        closeRecording(); // if that fails too, it is for the same reason
        // Under a box, later results would overtake those that the view is just handing out.
        QMetaObject::invokeMethod(
            qApp, [path = error.path] { tellNotWritten(path); }, Qt::QueuedConnection);
    }
}
