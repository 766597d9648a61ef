#pragma once

#include "common/controls/widgets/painted_button.h"

#include <QImage>

/// A patient's photo, or the invitation to add one.
class PhotoButton : public PaintedButton
{
public:
    explicit PhotoButton(QWidget *parent = nullptr);

    /// False, with the former photo still shown, when the file is no picture.
    bool load(const QString &file);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QImage m_photo;
};
