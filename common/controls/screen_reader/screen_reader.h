#pragma once

/// Lets a screen reader say what the program paints itself, and gives every control a name for it. Called
/// once, at the start. As long as no screen reader runs, it costs nothing.
void setUpScreenReader();
