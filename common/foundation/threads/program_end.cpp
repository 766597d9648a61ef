#include "common/foundation/threads/program_end.h"

#include <atomic>

namespace
{
std::atomic_int ends = 0;
} // namespace

ProgramEnd::ProgramEnd()
{
    ++ends;
}

ProgramEnd::~ProgramEnd()
{
    --ends;
}

bool ProgramEnd::isUnderWay()
{
    return ends > 0;
}
