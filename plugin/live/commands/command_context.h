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

    /// From its first change on a command owes the device the rest, until it returns. When the system ends
    /// the program before, the next start tells of it: `sentence` takes the device, the time and `detail`.
    struct Owed {
        Txt sentence;
        QString detail;
    };
    std::optional<Owed> owed = {};
    /// Every change does so by itself.
    void owe() { owed = {Txt::ChangeFailedAtTheEnd, {}}; }
    /// All that was asked for has been carried out: said before a reading or a box that still follows.
    void oweNothing() { owed.reset(); }
    /// After an entry of a menu: the next one is a command of its own, with failures of its own.
    void beginAnew()
    {
        oweNothing();
        hold.forgetChange();
    }
    /// For the next start, when the command has ended with its last box.
    void leaveWord() const;

    /// After a box or a dialog, during which anything may have happened. Throws WindowGone, also when the
    /// program ends: that closes every box unread, which is no answer, and nothing follows from it.
    void requireWindow() const;
    /// The parent of boxes and dialogs on the stack: the main window, which outlives the view.
    QWidget *dialogParent() const;

    /// Runs a dialog while the worker goes on; true for OK.
    bool accepts(QDialog &dialog) const;

    /// Reads what is shown as this device's: from another one that has been plugged in meanwhile nothing is
    /// read, and the connection ends.
    void read(const LiveWorker::Exchanges &exchanges, bool canCancel = true) const;
    /// Before a page or a dialog that goes on reading the device.
    void requireSameDevice() const;

    /// The user can cancel neither: after a change of the device, old values would be shown as its own.
    void readIdentity();
    /// Everything that can be programmed. Before every dialog that edits settings.
    void readSettings();

    /// Every write and every erase: nothing reaches another device that has been plugged in meanwhile.
    void change(const LiveWorker::Exchanges &exchanges);
    /// For what follows an erase after which the device may have lost its serial number: change() would take
    /// it for another one. The erase itself, and all before it, belongs to exchanges from onSameDevice().
    void changeWithoutCheck(const LiveWorker::Exchanges &exchanges);
    /// Makes exchanges that reach only this device, for callers that run them by themselves, as a timer's
    /// tick does. Unlike change() it does not note that the device is owed the rest of a command.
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
    /// A failed exchange.
    void tellFailure(Txt error) { tell(noteFailure(error)); }
    /// The words for it, which ask to check the device once a change has begun. What is owed keeps the cause.
    QString noteFailure(Txt error);
    /// Nothing is owed any more, and the worker goes on behind the box.
    void ShowOperationDone(Txt message = Txt::OperationDone);
};

/// Not so when the device itself has reported what is wrong.
bool isLinkFailure(const ProtocolException &error);
/// What a user is told of an error's message: a cable that is pulled has none of its own.
QString errorText(Txt message);
