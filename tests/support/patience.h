#pragma once

/// How long a test waits for what must come, in ms. Only a stuck program needs as much, however busy the
/// machine is.
inline constexpr int patience = 100000;
