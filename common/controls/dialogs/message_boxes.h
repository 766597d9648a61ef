#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/texts/error_record.h"

#include <vector>

class QLabel;
class QPlainTextEdit;
class QPushButton;

enum class BoxResult { Ok = 1, Cancel = 2, Yes = 6, No = 7 };
enum class Buttons { Ok, OkCancel, YesNoCancel, YesNo };

/// A message of up to three lines, with the picture of its title: success, question, nothing for an
/// information, a warning for every other.
class MsgDlg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit MsgDlg(QWidget *parent = nullptr);

    /// Return answers No or Cancel: for questions whose Yes or OK takes something away.
    void preferCancel() { m_prefersCancel = true; }
    BoxResult DoModal(Txt title, Txt text, Buttons buttons = Buttons::Ok);
    BoxResult DoModal(Txt title, const QString &first, const QString &second, const QString &third,
                      Buttons buttons = Buttons::Ok);

    /// Escape and the close button: Cancel, but nothing where only Yes and No are offered.
    void reject() override;

private:
    void showTitle(Txt title);
    void showButtons(Buttons buttons);

    QLabel *m_picture, *m_top;
    QLabel *m_lines[3];
    QPushButton *m_yes, *m_no, *m_ok, *m_cancel;
    Buttons m_buttons = Buttons::Ok;
    bool m_prefersCancel = false;
};

/// A larger question: two lines, perhaps a table of lines and a picture; OK and Cancel, or two choices.
class CDlgConfirmation : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CDlgConfirmation(QWidget *parent = nullptr);

    BoxResult ShowConfirmationDlg(Txt first, Txt second, const QString &picture, bool showCancel,
                                  Txt ok = Txt::OK, Txt cancel = Txt::Cancel);
    BoxResult ShowConfirmationDlg(const QString &first, const QString &second, const QString &picture,
                                  bool showCancel, Txt ok = Txt::OK, Txt cancel = Txt::Cancel);
    /// The first lines can stand out in bold.
    BoxResult ShowTableDlg(Txt first, Txt second, const std::vector<QString> &lines, const QString &picture,
                           bool showCancel, std::size_t boldLines = 0);
    /// Stands above the table.
    void setNote(const QString &note) { m_note = note; }

    /// Or set what is wanted and run it. Texts by id win over those by value.
    void SetTextID(Txt first, Txt second);
    void SetTextStr(const QString &first, const QString &second);
    void SetBitmapID(const QString &picture) { m_picture = picture; }
    void SetCancelState(bool shown) { m_showCancel = shown; }
    /// Return cancels: for questions whose OK takes something away.
    void preferCancel() { m_prefersCancel = true; }
    void SetButtonTextID(Txt ok, Txt cancel);
    /// Two choices in place of OK; they answer Yes and No.
    void SetButton_YESNO_ID(Txt yes, Txt no);
    void SetStrings(const std::vector<QString> &lines) { m_lines = lines; }
    void ClearStrings() { m_lines.clear(); }
    void CenterS1() { m_centred = true; }
    /// The plain ground of all dialogs in place of the box's own.
    void setQDVDlgBKGDcolor() { m_plainGround = true; }
    BoxResult DoModal();

    void reject() override;

private:
    void build();
    QWidget *buildText();
    QWidget *buildButtons();
    bool hasChoices() const { return m_yes != Txt{} || m_no != Txt{}; }

    Txt m_firstId{}, m_secondId{};
    QString m_first, m_second, m_picture, m_note;
    std::vector<QString> m_lines;
    std::size_t m_boldLines = 0;
    Txt m_ok = Txt::OK, m_cancel = Txt::Cancel, m_yes{}, m_no{};
    bool m_showCancel = true, m_prefersCancel = false, m_centred = false, m_plainGround = false;
};

/// Asks before what was typed is thrown away; Return goes back to it.
bool mayLoseChanges(QWidget *parent);

/// The messages and errors that a long operation has collected, in one scrolling text.
class CMultiMsgListDlg : public CQDVDialog
{
    Q_OBJECT
public:
    /// Stands for a line break inside a message.
    static constexpr QChar SPLITCHAR{0x00A7};

    explicit CMultiMsgListDlg(const QString &label, QWidget *parent = nullptr);

    void SetLabel(const QString &label);
    void AddMessage(const QString &message, bool split);
    void AddMessageTab(const std::vector<QString> &messages);
    void AddError(const CError &error);
    void AddErrorTab(const std::vector<CError> &errors);
    BoxResult DoModal();

private:
    QLabel *m_label;
    QPlainTextEdit *m_messages;
};
