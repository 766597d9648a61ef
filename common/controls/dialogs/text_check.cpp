#include "common/controls/dialogs/text_check.h"

#include "common/controls/dialogs/message_boxes.h"

#include <QLineEdit>

#include <algorithm>

bool refuseText(QLineEdit &field, const QString &sentence)
{
    MsgDlg(field.window()).DoModal(Txt::Warning, sentence, {}, {});
    field.setFocus();
    field.selectAll();
    return false;
}

bool checkText(QLineEdit &field, const TextLimits &limits)
{
    const QString typed = field.text().trimmed();
    const auto isRefused = [&](QChar character) {
        const bool isByte = character.row() == 0 && character.category() != QChar::Other_Control;
        return limits.refused.contains(character) || (limits.isForDevice && !isByte);
    };
    if (const auto refused = std::ranges::find_if(typed, isRefused); refused != typed.end())
        return refuseText(field,
                          formatText(Txt::CharacterNotPossible,
                                     typed.mid(refused - typed.begin(), refused->isSurrogate() ? 2 : 1)));
    if (limits.longest > 0 && typed.size() > limits.longest)
        return refuseText(field, formatText(Txt::TextTooLong, limits.longest));
    return true;
}
