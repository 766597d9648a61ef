#include "common/controls/widgets/text_fields.h"

#include <QKeyEvent>
#include <QValidator>

#include <algorithm>

namespace
{

/// Sees every change of a field's text, the one by setText included, and lets pass what the field keeps.
class Filter : public QValidator
{
public:
    explicit Filter(CMyEdit *field) : QValidator(field), m_field(*field) {}

    State validate(QString &text, int &cursor) const override
    {
        // What was inserted ends at the cursor: that is where a text that is too long is cut.
        QString before = m_field.filtered(text.left(cursor));
        const QString behind = m_field.filtered(text.mid(cursor));
        before.truncate(m_field.filtered(before + behind).size() - behind.size());
        text = before + behind;
        cursor = static_cast<int>(before.size());
        return Acceptable;
    }

private:
    const CMyEdit &m_field;
};

/// Programs put such marks around a copied text, to tell its direction for one. Those that join letters or
/// emoji count.
bool isUnseenMark(QChar character)
{
    constexpr QChar nonJoiner(0x200c), joiner(0x200d);
    return character.category() == QChar::Other_Format && character != nonJoiner && character != joiner;
}

} // namespace

CMyEdit::CMyEdit(QWidget *parent) : QLineEdit(parent)
{
    setValidator(new Filter(this));
}

QString CMyEdit::filtered(const QString &text) const
{
    QString kept = text;
    return kept.replace('\n', ' ').remove('"').removeIf(isUnseenMark);
}

/// A refused key must not replace the selected text with nothing.
void CMyEdit::keyPressEvent(QKeyEvent *event)
{
    const QString typed = event->text();
    const bool isShortcut = event->modifiers() & Qt::ControlModifier;
    if (isShortcut || typed.isEmpty() || !typed.front().isPrint() || !filtered(typed).isEmpty())
        QLineEdit::keyPressEvent(event);
}

void CLocEdit::setRefused(const QString &characters)
{
    m_refused = characters;
    filterAgain();
}

void CLocEdit::setDigitsOnly(bool on)
{
    m_digitsOnly = on;
    filterAgain();
}

void CLocEdit::setMaximumLength(int characters)
{
    m_maximumLength = characters;
    filterAgain();
}

QString CLocEdit::filtered(const QString &text) const
{
    const auto isRefused = [this](QChar character) {
        const char16_t c = character.unicode();
        if (c >= '0' && c <= '9')
            return false;
        const bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
        return m_digitsOnly || character.category() == QChar::Other_Control ||
               (!isLetter && m_refused.contains(character));
    };
    QString kept = CMyEdit::filtered(text);
    kept.removeIf(isRefused);
    return m_maximumLength > 0 ? kept.left(m_maximumLength) : kept;
}

CBlueEdit::CBlueEdit(QWidget *parent) : CMyEdit(parent) {}

void CBlueEdit::focusInEvent(QFocusEvent *event)
{
    CMyEdit::focusInEvent(event);
    emit focused();
}

void CBlueEdit::mousePressEvent(QMouseEvent *event)
{
    emit focused();
    CMyEdit::mousePressEvent(event);
}

void CBlueEdit::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key() == Qt::Key_Enter ? int(Qt::Key_Return) : event->key();
    constexpr int moving[] = {Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Return, Qt::Key_Up, Qt::Key_Down};
    if (std::find(std::begin(moving), std::end(moving), key) != std::end(moving))
        emit keyMoved(key);
    else
        CMyEdit::keyPressEvent(event);
}

bool CBlueEdit::focusNextPrevChild(bool next)
{
    return !m_ownerMovesFocus && CMyEdit::focusNextPrevChild(next);
}
