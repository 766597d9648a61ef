#pragma once

#include "common/foundation/therapy/respiratory_event.h"

#include <vector>

class ChannelSpec;

/// The falls of the SpO2 by `depth` percent or more, each up to its lowest point; none for a depth of 0.
/// Their origin and display channel are the caller's to set.
std::vector<Event> findDesaturations(const ChannelSpec &saturation, int depth);
