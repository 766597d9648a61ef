#pragma once

#include <functional>

class QWidget;

/// The window of a command has been deleted while the command waited: it must not be touched any more.
struct WindowGone {
};

/// Runs `work` on a thread of its own. Meanwhile the windows live but take no input, and after a moment a box
/// asks for patience, with a Cancel button if there is something to call for it. When the program ends, work
/// that can be cancelled is, and the other is waited for.
/// Throws what `work` throws, or WindowGone.
void workAside(QWidget *window, const std::function<void()> &work, const std::function<void()> &cancel = {});

/// Meanwhile the windows take no input, although no box may be seen yet.
bool isWorkingAside();
