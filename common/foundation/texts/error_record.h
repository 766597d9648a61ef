#pragma once

#include "common/foundation/texts/texts.h"

#include <vector>

/// One problem met by an operation that works through many items and goes on: built where the problem is
/// found, put into words in the user's language when the list is shown.
class CError
{
public:
    enum class EErrorType { Undefined = 0, Warning = 1, Error = 2, NoError = 3 };
    using Arguments = std::vector<QString>;

    CError() = default;
    CError(EErrorType type, Txt id) : m_type(type), m_messageId(id), m_code(id) {}
    CError(EErrorType type, Txt code, Txt messageId) : m_type(type), m_messageId(messageId), m_code(code) {}
    CError(EErrorType type, Txt code, const QString &technical, Txt messageId)
        : m_type(type), m_messageId(messageId), m_code(code), m_technical(technical)
    {
    }

    EErrorType GetType() const { return m_type; }
    void SetType(EErrorType type) { m_type = type; }
    Txt GetErrCode() const { return m_code; }
    const QString &GetTechDesc() const { return m_technical; }
    void SetTechDesc(const QString &text) { m_technical = text; }
    void SetError(Txt id, const QString &technical) { SetError(id, id, technical); }
    void SetError(Txt code, Txt messageId, const QString &technical);

    void AddMsgArg(const QString &argument) { m_messageArguments.push_back(argument); }
    void AddMsgArg(Txt id) { m_messageArguments.push_back(text(id)); }
    void AddDescArg(const QString &argument) { m_descriptionArguments.push_back(argument); }
    void AddDescArg(Txt id) { m_descriptionArguments.push_back(text(id)); }
    void SetMsgArgs(const Arguments &arguments) { m_messageArguments = arguments; }
    void SetDescArgs(const Arguments &arguments) { m_descriptionArguments = arguments; }

    bool HasTechDesc() const { return !m_technical.isEmpty(); }
    bool HasDesc() const { return m_code != m_messageId; }
    QString GetDesc() const;
    QString GetMsg() const;
    QString GetTypeStr() const;

    bool operator==(const CError &other) const = default;
    bool operator==(Txt code) const { return m_code == code; }
    /// Keeps the error code.
    void Reset();

private:
    EErrorType m_type = EErrorType::Undefined;
    Txt m_messageId{};
    Txt m_code{};
    QString m_technical;
    Arguments m_messageArguments;
    Arguments m_descriptionArguments;
};
