#pragma once

#include <QRectF>

#include <cmath>
#include <utility>

/// A rectangle in points, y growing downwards. It may lie upside down: Width and Height are never negative.
struct CDoubleRect {
    double left = 0, right = 0, top = 0, bottom = 0;

    CDoubleRect() = default;
    CDoubleRect(double l, double t, double r, double b) : left(l), right(r), top(t), bottom(b) {}
    explicit CDoubleRect(const QRectF &rect)
        : CDoubleRect(rect.left(), rect.top(), rect.right(), rect.bottom())
    {
    }

    double Width() const { return std::abs(right - left); }
    double Height() const { return std::abs(bottom - top); }
    /// In order: the corner is the upper left one.
    QRectF toRectF() const { return QRectF(QPointF(left, top), QPointF(right, bottom)).normalized(); }

    void InitMembers() { *this = CDoubleRect(); }
    void SetRect(double l, double t, double r, double b) { *this = CDoubleRect(l, t, r, b); }
    void DeflateRect(double l, double t, double r, double b)
    {
        SetRect(left + l, top + t, right - r, bottom - b);
    }
    void InflateRect(double l, double t, double r, double b) { DeflateRect(-l, -t, -r, -b); }
    void OffsetRect(double dx, double dy) { SetRect(left + dx, top + dy, right + dx, bottom + dy); }
    void MoveToX(double x) { MoveToXY(x, top); }
    void MoveToY(double y) { MoveToXY(left, y); }
    void MoveToXY(double x, double y) { SetRect(x, y, x + Width(), y + Height()); }
    void NormalizeRect()
    {
        if (left > right)
            std::swap(left, right);
        if (top > bottom)
            std::swap(top, bottom);
    }

    bool operator==(const CDoubleRect &other) const = default;
};
