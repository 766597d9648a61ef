#include "common/controls/widgets/group_check.h"

void CGroupCheck::setTickShown(bool shown)
{
    const bool appears = shown && !isCheckable();
    setCheckable(shown);
    if (appears)
        setChecked(false); // a group box that becomes checkable is ticked
}
