#pragma once

#include "common/graphs/canvas/text_group.h"

#include <QPoint>
#include <QRect>

class CKestoAutoData;
class CKestoAutoSettings;
class CMyOleDateTime;
class QPainter;

// What the device panel shows of the device. Places are pixels of the page.

inline constexpr QRect deviceFront(50, 50, 330, 280);
/// The round keys.
inline constexpr QRect deviceSwitches(280, 180, 40, 90);

/// Display, clock and lights as the device shows them.
void paintDeviceFront(QPainter &painter, const CKestoAutoSettings &settings, const CMyOleDateTime &clock);
/// Beside the device, while it is connected over Bluetooth.
void paintBluetoothLight(QPainter &painter, bool isLinkGood);

/// The mask by which the device knows the key at that place; 0 where there is none.
int deviceKeyAt(const QPoint &place, Qt::KeyboardModifiers modifiers);
/// The key at that place, under the pointer.
void paintDeviceKeyAt(QPainter &painter, const QPoint &place, bool isPressed);
/// Has the code of the key: what it does is the device's own business. Empty where there is no key.
QString deviceKeyTip(const QPoint &place);

/// A communication box reports its sections in turn, and keeps its own name meanwhile.
QString accessoryName(const CKestoAutoData &data);
/// `bluetooth` says how the link is, when it is one.
TextItemGroup deviceTexts(const CKestoAutoData &data, const QString &bluetooth);
TextItemGroup settingsTexts(const CKestoAutoData &data);
