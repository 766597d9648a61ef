#include "common/controls/style/picture_file.h"

#include <QImageReader>

bool CAdvBitmap::LoadPictureFile(const QString &path)
{
    if (!m_image.isNull())
        return false;
    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);
    m_image = reader.read();
    return !m_image.isNull();
}
