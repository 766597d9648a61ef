#pragma once

#include <QLineEdit>

/// A password or key, shown as dots. A line end that was pasted behind it is dropped: nobody would see it.
class SecretField : public QLineEdit
{
public:
    explicit SecretField(const QString &text = {}, QWidget *parent = nullptr);
};
