#include "common/controls/dialogs/message_boxes.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

#include <algorithm>

namespace
{

constexpr int widestText = 620;

/// A label that is as wide as its text; beyond that width the text wraps, paths behind their separators,
/// anything else without blanks where it must.
void fill(QLabel &label, QString text)
{
    label.ensurePolished();
    const int width = label.fontMetrics().size(0, text).width() + 4;
    if (width > widestText) {
        text.replace(QRegularExpression("([/_-])(?=\\S)"), "\\1\u200B");
        text.replace(QRegularExpression("([^\\s\u200B]{32})(?=[^\\s\u200B])"), "\\1\u200B");
    }
    label.setTextFormat(Qt::PlainText);
    label.setWordWrap(true);
    label.setText(text);
    label.setMinimumWidth(std::max(std::min(width, widestText), label.minimumSizeHint().width()));
    label.setVisible(!text.isEmpty());
}

/// The box is always as large as its content needs.
QVBoxLayout *boxLayout(QWidget *box, int spacing, int narrowest)
{
    constexpr int margin = 24;
    auto *layout = new QVBoxLayout(box);
    layout->setContentsMargins(margin, margin, margin, margin);
    layout->setSpacing(spacing);
    layout->addStrut(narrowest - 2 * margin);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    return layout;
}

BoxResult answer(int code)
{
    return code == QDialog::Rejected ? BoxResult::Cancel : static_cast<BoxResult>(code);
}

QPushButton *answerButton(QDialog *box, const QString &caption, const char *name, BoxResult result)
{
    auto *button = new QPushButton(plainCaption(caption));
    button->setObjectName(name);
    QObject::connect(button, &QPushButton::clicked, box,
                     [box, result] { box->done(static_cast<int>(result)); });
    return button;
}

} // namespace

MsgDlg::MsgDlg(QWidget *parent)
    : CQDVDialog(parent), m_picture(new QLabel),
      m_top(new QLabel), m_lines{new QLabel, new QLabel, new QLabel},
      m_yes(answerButton(this, text(Txt::Yes_2073), "yes", BoxResult::Yes)),
      m_no(answerButton(this, text(Txt::No_2332), "no", BoxResult::No)),
      m_ok(answerButton(this, text(Txt::OK), "ok", BoxResult::Ok)),
      m_cancel(answerButton(this, text(Txt::Cancel), "cancel", BoxResult::Cancel))
{
    auto *layout = boxLayout(this, 6, 320);
    m_picture->setObjectName("picture");
    m_picture->setAlignment(Qt::AlignCenter);
    m_picture->setContentsMargins(0, 0, 0, look::gap);
    layout->addWidget(m_picture);
    m_top->setObjectName("top");
    m_top->setFont(look::font(look::headingText, true));
    m_top->setAlignment(Qt::AlignCenter);
    layout->addWidget(m_top);
    for (int i = 0; i < 3; ++i) {
        m_lines[i]->setObjectName(QString("line%1").arg(i + 1));
        m_lines[i]->setAlignment(Qt::AlignCenter);
        layout->addWidget(m_lines[i]);
    }
    layout->addSpacing(look::margin);
    layout->addStretch(1);
    auto *buttons = new QHBoxLayout;
    buttons->setSpacing(look::gap);
    buttons->addStretch(1);
    for (auto *button : {m_yes, m_no, m_ok, m_cancel}) {
        button->setMinimumWidth(96);
        buttons->addWidget(button);
    }
    buttons->addStretch(1);
    layout->addLayout(buttons);
}

BoxResult MsgDlg::DoModal(Txt title, Txt message, Buttons buttons)
{
    return DoModal(title, text(message), {}, {}, buttons);
}

BoxResult MsgDlg::DoModal(Txt title, const QString &first, const QString &second, const QString &third,
                          Buttons buttons)
{
    showTitle(title);
    fill(*m_lines[0], first);
    fill(*m_lines[1], second);
    fill(*m_lines[2], third);
    showButtons(buttons);
    return answer(exec());
}

void MsgDlg::showTitle(Txt title)
{
    setWindowTitle(text(Txt::KVO) + " : " + text(title));
    const QString picture = title == Txt::Successful     ? "success"
                            : title == Txt::Confirmation ? "question"
                            : title == Txt::Information  ? ""
                                                         : "warning";
    m_picture->setPixmap(icon(picture).pixmap(QSize(look::largeIcon, look::largeIcon), devicePixelRatio()));
    m_picture->setVisible(!picture.isEmpty());
    fill(*m_top, title == Txt::Information ? text(Txt::CreatedFiles) + ":" : QString());
}

void MsgDlg::showButtons(Buttons buttons)
{
    m_buttons = buttons;
    const bool asks = buttons == Buttons::YesNo || buttons == Buttons::YesNoCancel;
    m_yes->setVisible(asks);
    m_no->setVisible(asks);
    m_ok->setVisible(!asks);
    m_cancel->setVisible(buttons == Buttons::OkCancel || buttons == Buttons::YesNoCancel);
    QPushButton *preferred = asks ? m_yes : m_ok;
    if (m_prefersCancel)
        preferred = asks ? m_no : m_cancel;
    preferred->setDefault(true);
    preferred->setFocus();
}

void MsgDlg::reject()
{
    if (m_buttons != Buttons::YesNo)
        CQDVDialog::reject();
}

CDlgConfirmation::CDlgConfirmation(QWidget *parent) : CQDVDialog(parent) {}

BoxResult CDlgConfirmation::ShowConfirmationDlg(Txt first, Txt second, const QString &picture,
                                                bool showCancel, Txt ok, Txt cancel)
{
    SetTextID(first, second);
    return ShowConfirmationDlg(QString(), QString(), picture, showCancel, ok, cancel);
}

BoxResult CDlgConfirmation::ShowConfirmationDlg(const QString &first, const QString &second,
                                                const QString &picture, bool showCancel, Txt ok, Txt cancel)
{
    SetTextStr(first, second);
    SetBitmapID(picture);
    SetCancelState(showCancel);
    SetButtonTextID(ok, cancel);
    return DoModal();
}

BoxResult CDlgConfirmation::ShowTableDlg(Txt first, Txt second, const std::vector<QString> &lines,
                                         const QString &picture, bool showCancel, std::size_t boldLines)
{
    SetStrings(lines);
    m_boldLines = boldLines;
    return ShowConfirmationDlg(first, second, picture, showCancel);
}

void CDlgConfirmation::SetTextID(Txt first, Txt second)
{
    m_firstId = first;
    m_secondId = second;
}

void CDlgConfirmation::SetTextStr(const QString &first, const QString &second)
{
    m_first = first;
    m_second = second;
}

void CDlgConfirmation::SetButtonTextID(Txt ok, Txt cancel)
{
    m_ok = ok;
    m_cancel = cancel;
}

void CDlgConfirmation::SetButton_YESNO_ID(Txt yes, Txt no)
{
    m_yes = yes;
    m_no = no;
}

BoxResult CDlgConfirmation::DoModal()
{
    build();
    return answer(exec());
}

void CDlgConfirmation::reject()
{
    if (m_showCancel || !hasChoices())
        CQDVDialog::reject();
}

void CDlgConfirmation::build()
{
    qDeleteAll(findChildren<QWidget *>(Qt::FindDirectChildrenOnly));
    delete layout();
    if (!m_plainGround)
        SetBackgroungColor(look::question);

    auto *layout = boxLayout(this, 24, 480);
    auto *content = new QHBoxLayout;
    content->setSpacing(32);
    content->addWidget(buildText(), 1);
    if (!m_picture.isEmpty()) {
        auto *picture = new QLabel;
        picture->setObjectName("picture");
        picture->setPixmap(icon(m_picture).pixmap(QSize(96, 96), devicePixelRatio()));
        content->addWidget(picture, 0, Qt::AlignVCenter);
    }
    layout->addLayout(content, 1);
    layout->addWidget(buildButtons());
    for (auto *button : findChildren<QPushButton *>())
        if (button->isDefault())
            button->setFocus(); // the button with the focus is the one that Return presses
}

QWidget *CDlgConfirmation::buildText()
{
    auto *texts = new QWidget;
    auto *layout = new QVBoxLayout(texts);
    layout->setContentsMargins(0, 0, 0, 0);
    // The longest table must leave its buttons on a small screen.
    layout->setSpacing(m_lines.size() > 24 ? 1 : 4);
    const auto add = [&](const QString &line, const QString &name, bool isBold = false) {
        auto *label = new QLabel;
        label->setObjectName(name);
        if (isBold)
            label->setFont(look::font(10, true));
        layout->addWidget(label);
        fill(*label, line);
        return label;
    };
    layout->addStretch(1);
    QLabel *first = add(m_firstId != Txt{} ? text(m_firstId) : m_first, "first");
    first->setAlignment(m_centred ? Qt::AlignCenter : Qt::AlignLeft | Qt::AlignVCenter);
    add(m_secondId != Txt{} ? text(m_secondId) : m_second, "second");
    add(m_note, "note");
    if (!m_lines.empty())
        layout->addSpacing(look::gap);
    for (std::size_t i = 0; i < m_lines.size(); ++i)
        add(m_lines[i], QString("row%1").arg(i), i < m_boldLines);
    layout->addStretch(1);
    return texts;
}

QWidget *CDlgConfirmation::buildButtons()
{
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(look::gap);
    layout->addStretch(1);
    const auto add = [&](Txt caption, const char *name, BoxResult result) {
        auto *button = answerButton(this, text(caption), name, result);
        button->setMinimumWidth(96);
        layout->addWidget(button);
        return button;
    };
    QPushButton *preferred = nullptr;
    if (hasChoices()) {
        preferred = add(m_yes, "yes", BoxResult::Yes);
        add(m_no, "no", BoxResult::No);
    } else {
        preferred = add(m_ok, "ok", BoxResult::Ok);
    }
    if (m_showCancel) {
        QPushButton *cancel = add(m_cancel, "cancel", BoxResult::Cancel);
        if (hasChoices() || m_prefersCancel)
            preferred = cancel; // with two choices Return chooses neither
    }
    preferred->setDefault(true);
    return row;
}

bool mayLoseChanges(QWidget *parent)
{
    CDlgConfirmation question(parent);
    question.preferCancel();
    return question.ShowConfirmationDlg(Txt::WarningYouWillLoseTheCurrentChanges, Txt::DoYouWantToContinue,
                                        "edit-warning", true) == BoxResult::Ok;
}

CMultiMsgListDlg::CMultiMsgListDlg(const QString &label, QWidget *parent)
    : CQDVDialog(parent), m_label(new QLabel), m_messages(new QPlainTextEdit)
{
    auto *layout = columnWithMargins(this);
    m_label->setObjectName("label");
    m_label->setFont(look::font(look::headingText, true));
    layout->addWidget(m_label);
    m_messages->setObjectName("messages");
    m_messages->setReadOnly(true);
    layout->addWidget(m_messages, 1);
    layout->addWidget(addButtons(Txt::OK, Txt{}));
    SetLabel(label);
    resize(760, 400);
}

void CMultiMsgListDlg::SetLabel(const QString &label)
{
    fill(*m_label, label);
}

void CMultiMsgListDlg::AddMessage(const QString &message, bool split)
{
    QString lines = message;
    if (split)
        lines.replace(SPLITCHAR, '\n');
    m_messages->appendPlainText(lines);
}

void CMultiMsgListDlg::AddMessageTab(const std::vector<QString> &messages)
{
    for (const QString &message : messages)
        AddMessage(message, true);
}

void CMultiMsgListDlg::AddError(const CError &error)
{
    AddMessage("*** " + error.GetTypeStr() + " ***", true);
    AddMessage(error.GetMsg(), true);
}

void CMultiMsgListDlg::AddErrorTab(const std::vector<CError> &errors)
{
    for (const CError &error : errors)
        AddError(error);
}

BoxResult CMultiMsgListDlg::DoModal()
{
    m_messages->moveCursor(QTextCursor::Start);
    return answer(exec());
}
