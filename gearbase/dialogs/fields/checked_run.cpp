#include "gearbase/dialogs/fields/checked_run.h"

void CheckedRun::click(int row)
{
    if (isEmpty() || row < first - 1 || row > last + 1)
        *this = {row, row};
    else if (row < first)
        first = row;
    else if (row > last)
        last = row;
    else if (first == last)
        *this = {};
    else if (row - first < last - row)
        first = row + 1;
    else
        last = row - 1;
}
