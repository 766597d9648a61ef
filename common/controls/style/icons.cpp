#include "common/controls/style/icons.h"

#include <QFile>
#include <QPainter>
#include <QSvgRenderer>

namespace
{

QString resource(const QString &name)
{
    const QString path = ":/icons/" + name + ".svg";
    if (name.isEmpty() || QFile::exists(path))
        return name.isEmpty() ? QString() : path;
    qWarning("There is no picture \"%s\".", qPrintable(name));
    return {};
}

} // namespace

QIcon icon(const QString &name)
{
    const QString path = resource(name);
    return path.isEmpty() ? QIcon() : QIcon(path);
}

QImage iconImage(const QString &name, const QSize &pixels)
{
    QImage image(pixels, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    const QString path = resource(name);
    if (path.isEmpty() || pixels.isEmpty())
        return image;
    QSvgRenderer picture(path);
    picture.setAspectRatioMode(Qt::KeepAspectRatio);
    QPainter painter(&image);
    picture.render(&painter, QRectF(QPointF(), QSizeF(pixels)));
    return image;
}
