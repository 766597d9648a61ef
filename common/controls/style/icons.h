#pragma once

#include <QIcon>
#include <QImage>
#include <QString>

/// A picture of resources/icons by its name, sharp at every size; none for an empty or unknown name.
QIcon icon(const QString &name);

/// The same as an image of that many pixels on a transparent ground, as large as fits and centred.
QImage iconImage(const QString &name, const QSize &pixels);
