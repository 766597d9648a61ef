#pragma once

#include "gearbase/main_pane.h"
#include "plugin/device/download/download_data.h"
#include "plugin/live/link/link_hold.h"

class QDialog;

/// What a command of the live window works with. Commands are functions over it; a device error leaves them
/// as an exception, which the view shows.
struct CommandContext {
    LinkHold &hold;
    CKestoAutoData &data;
    Shell &shell;
    QPointer<QWidget> window;
    bool hasLeftWord = false; ///< by leaveWord()

    /// After a box or a dialog, during which anything may have happened. Throws WindowGone, also when the
    /// program ends: that closes every box unread, which is no answer, and nothing follows from it.
    void requireWindow() const;
    /// The same after a box that stands while the device lacks a part of what was asked for. Nobody completes
    /// it when the program ends, which is told when it starts again.
    void requireUser();
    /// The parent of boxes and dialogs on the stack: the main window, which outlives the view.
    QWidget *dialogParent() const;

    /// Runs a dialog while the worker goes on; true for OK.
    bool accepts(QDialog &dialog) const;

    /// Reads what is shown as this device's: from another one that has been plugged in meanwhile nothing is
    /// read, and the connection ends.
    void read(const LiveWorker::Exchanges &exchanges, bool canCancel = true) const;
    /// Before a page or a dialog that goes on reading the device.
    void requireSameDevice() const;

    /// Neither can be cancelled: after a change of the device, old values would be shown as its own.
    void readIdentity();
    /// Everything that can be programmed. Before every dialog that edits settings.
    void readSettings();

    /// Every write and every erase: nothing reaches another device that has been plugged in meanwhile. One
    /// that fails while the program ends is told when it starts again.
    void change(const LiveWorker::Exchanges &exchanges);
    /// The same for an erase that takes the device its number: what comes before it is made by
    /// onSameDevice().
    void changeWithoutCheck(const LiveWorker::Exchanges &exchanges);
    /// Leaves the message for that, once for each command.
    void leaveWordOfFailure(const QString &cause = {});
    /// The same with a sentence that takes the device, the time and `detail`.
    void leaveWord(Txt sentence, const QString &detail);
    /// The same for a tick.
    LiveWorker::Exchanges onSameDevice(LiveWorker::Exchanges exchanges) const;
    /// The one way to program settings: what differs between `before` and `after` goes over what the device
    /// holds at this moment. The current settings become what has been written when all of it has succeeded.
    void writeSettings(const CKestoAutoSettings &before, const CKestoAutoSettings &after);

    /// The two lines, then "Do you want to continue ?"; true for OK. Return cancels what erases sessions.
    enum class Change { Keeps, Erases };
    bool ConfirmDeviceChange(const QString &first, const QString &second,
                             Change change = Change::Keeps) const;
    /// The table of what writeSettings() would write over the current settings, which the panel's readings
    /// keep up to date; true for OK. What the device does not hold yet stands out, and what differs from
    /// `opening`, to which Cancel goes back.
    bool confirmSettings(const CKestoAutoSettings &before, const CKestoAutoSettings &after,
                         const CKestoAutoSettings &opening) const;
    /// A plain box: with a warning, or with what has succeeded.
    void tell(const QString &message) const;
    void confirm(const QString &message) const;
    /// A failed exchange. Once a change has begun, the user is asked to check the device. What the device is
    /// owed when the program ends over the box is told at the next start.
    void tellFailure(Txt error);
    void ShowOperationDone() const { confirm(text(Txt::OperationDone)); }
};

/// Not so when the device itself has reported what is wrong.
bool isLinkFailure(const ProtocolException &error);
/// What a user is told of an error's message: a cable that is pulled has none of its own.
QString errorText(Txt message);
