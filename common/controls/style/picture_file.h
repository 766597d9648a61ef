#pragma once

#include <QImage>
#include <QStringList>

/// For a file chooser. Some desktops tell "JPG" from "jpg".
QString pictureFilter(const QStringList &extensions);

/// A picture read from a file of the user, of any format that is known here.
class CAdvBitmap
{
public:
    /// False when it holds a picture already or the file is none.
    bool LoadPictureFile(const QString &path);
    const QImage &image() const { return m_image; }

private:
    QImage m_image;
};
