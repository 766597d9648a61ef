#include "gearbase/data/card/card_errors.h"

CError fileProblem(Txt code, const char *where, const QString &file, const QString &folder)
{
    CError error(CError::EErrorType::Error, code, where, code);
    error.AddDescArg(file);
    if (!folder.isEmpty())
        error.AddDescArg(folder);
    return error;
}

CError incorrectFile(Txt reason, const char *where, const QString &file)
{
    CError error(CError::EErrorType::Error, reason, where, Txt::FileIsIncorrect);
    error.AddMsgArg(file);
    return error;
}
