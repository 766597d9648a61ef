#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/dialogs/text_check.h"

class CLocEdit;
class QLineEdit;

/// Asks for one line of text. OK refuses one that is not within the limits.
class CDlgEdit : public CQDVDialog
{
    Q_OBJECT
public:
    CDlgEdit(const QString &label, const QString &text, const TextLimits &limits = {},
             QWidget *parent = nullptr);

    QString text() const;

protected:
    bool takeBack() override;

private:
    CLocEdit *m_text;
    const TextLimits m_limits;
};

/// Asks for a password; comparing it is the caller's business.
class CEditPassWord : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CEditPassWord(const QString &caption = {}, QWidget *parent = nullptr);

    /// What was typed; the dialog forgets it.
    QString takeText();

private:
    QLineEdit *m_text;
};
