#include "common/controls/style/picture_file.h"

#include "common/foundation/texts/texts.h"

#include <QImageReader>

QString pictureFilter(const QStringList &extensions)
{
    QStringList patterns;
    for (const QString &extension : extensions)
        patterns << "*." + extension << "*." + extension.toUpper();
    return text(Txt::AllPicturesFiles) + " (" + patterns.join(' ') + ')';
}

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
