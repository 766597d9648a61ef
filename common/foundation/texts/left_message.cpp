#include "common/foundation/texts/left_message.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/threads/program_end.h"

namespace
{
const QString section = QStringLiteral("General"), key = QStringLiteral("MessageLeft");
} // namespace

void leaveMessage(const QString &message)
{
    const QString earlier = appProfile().text(section, key);
    appProfile().setText(section, key, earlier.isEmpty() ? message : earlier + "\n\n" + message);
}

void tellLeftMessage()
{
    const QString message = appProfile().text(section, key);
    if (message.isEmpty())
        return;
    Notifier::current().tell(message);
    if (!ProgramEnd::isUnderWay())
        appProfile().remove(section, key);
}
