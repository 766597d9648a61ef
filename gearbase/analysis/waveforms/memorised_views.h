#pragma once

#include "common/foundation/values/date_time.h"

#include <optional>
#include <vector>

class QWidget;

/// A stretch of signals that the user has put aside, to see it again or to print it.
struct MemorisedView {
    CMilliSecDateTime start;
    CMyOleDateTimeSpan duration;
    /// Of waveforms: which samples were shown, and the days that were selected.
    int firstSample = 0, sampleCount = 0;
    std::vector<CMyOleDateTime> days = {};
};

using MemorisedViews = std::vector<MemorisedView>;

/// Says beside the pointer how many there are now: nothing else shows that one has been added.
void tellMemorised(const MemorisedViews &views, QWidget *view);
/// Opens the list, from which the user may delete views. Answers the one to display, if any.
std::optional<MemorisedView> chooseMemorisedView(MemorisedViews &views, QWidget *parent);
