#include "common/foundation/texts/error_record.h"

namespace
{

/// Fills "%s" only: everything else, and markers without an argument, stay as they are.
QString fill(const QString &pattern, const CError::Arguments &arguments)
{
    QString out;
    qsizetype from = 0;
    for (const QString &argument : arguments) {
        const qsizetype marker = pattern.indexOf("%s", from);
        if (marker < 0)
            break;
        out += QStringView(pattern).mid(from, marker - from);
        out += argument;
        from = marker + 2;
    }
    return out + pattern.mid(from);
}

} // namespace

void CError::SetError(Txt code, Txt messageId, const QString &technical)
{
    m_code = code;
    m_messageId = messageId;
    m_technical = technical;
}

QString CError::GetDesc() const
{
    if (m_code == Txt{}) // a sentence that came from elsewhere
        return m_descriptionArguments.empty() ? QString() : m_descriptionArguments.front();
    return fill(text(m_code), m_descriptionArguments);
}

QString CError::GetMsg() const
{
    if (m_messageId == Txt{} || m_messageId == m_code)
        return GetDesc();
    return fill(text(m_messageId), m_messageArguments);
}

QString CError::GetTypeStr() const
{
    switch (m_type) {
    case EErrorType::Warning:
        return text(Txt::ErrorTypeWarning);
    case EErrorType::Error:
        return text(Txt::ErrorTypeError);
    case EErrorType::NoError:
        return text(Txt::ErrorTypeNone);
    default:
        return text(Txt::ErrorTypeUndefined);
    }
}

void CError::Reset()
{
    const Txt code = m_code;
    *this = CError();
    m_code = code;
}
