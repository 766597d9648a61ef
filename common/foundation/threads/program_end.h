#pragma once

/// While one lives, the system ends the program although somebody works with it: every box closes unread.
/// That is no answer: whatever waited for one is left as it is.
class ProgramEnd
{
public:
    ProgramEnd();
    ~ProgramEnd();
    ProgramEnd(const ProgramEnd &) = delete;
    ProgramEnd &operator=(const ProgramEnd &) = delete;

    static bool isUnderWay();
};
