#pragma once

#include "plugin/live/pages/live_page.h"
#include "plugin/live/signals/recording_files.h"

#include <optional>

class QHBoxLayout;
class QPushButton;

/// A page whose signals the user can record: the row of buttons at its foot, the questions at the start and
/// at the end, and a recording that is closed on every way out.
class RecordingPage : public Page_BaseView
{
    Q_OBJECT
public:
    void PreparePage() override {}
    bool mayLeave() override { return StopRecording(); }
    void left() override;

protected:
    RecordingPage(const CKestoAutoData &data, QWidget *parent);

    virtual RecordingLayout recordingLayout() const = 0;
    virtual QString presetName() const;
    /// A recording has begun or ended. It is refused when this throws FileError at its beginning.
    virtual void recordingChanged() = 0;

    /// At the end of the row.
    QPushButton *addButton(Txt caption, const char *name);
    void offerRecording(bool offered);
    /// What the buttons leave of the page.
    QRect drawingArea() const;

    /// Asks. True: no recording runs any more. False: the page may be gone.
    bool StopRecording();
    /// Nothing while no recording runs. An error is told once and ends it.
    void record(const std::function<void(Recording &)> &write);

    std::optional<Recording> m_recording;

private:
    void StartRecording();
    std::optional<QString> askName();
    /// The button that Return presses.
    enum class Preferred { Yes, No };
    bool agrees(Txt question, Preferred preferred);
    /// Answers the file that could not be written, if there is one.
    std::optional<QString> closeRecording();
    void closeAndTell();
    void updateButtons();

    QHBoxLayout *m_buttons;
    QPushButton *m_start, *m_stop;
    bool m_asksToStop = false;
};
