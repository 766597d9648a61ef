#pragma once

#include "common/controls/dialogs/dialog_base.h"

class CLocEdit;
class QLineEdit;

/// Asks for one line of text. Characters that the text must not hold cannot be entered.
class CDlgEdit : public CQDVDialog
{
    Q_OBJECT
public:
    /// maximumLength 0 is no limit.
    CDlgEdit(const QString &label, const QString &text, int maximumLength = 0, const QString &refused = {},
             QWidget *parent = nullptr);

    QString text() const;

private:
    CLocEdit *m_text;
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
