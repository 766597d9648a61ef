#pragma once

class QWidget;

/// The window that a box belongs to when its caller has none on the screen: the one in use, also while the
/// user is at another program, so that the box does not open behind ours. Null before the first window.
QWidget *boxOwner();
