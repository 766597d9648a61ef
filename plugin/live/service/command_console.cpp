#include "plugin/live/service/command_console.h"

#include "common/controls/dialogs/text_dialogs.h"
#include "common/foundation/values/clock.h"
#include "plugin/device/download/accessory_lines.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/service/listing_box.h"

using namespace std::chrono_literals;

namespace
{

QString answerText(const QByteArray &answer)
{
    QString digits, characters;
    for (const char stored : answer.left(256)) {
        const auto byte = static_cast<uchar>(stored);
        digits += formatText(QStringLiteral(" %02X"), byte);
        characters += byte < ' ' ? QString::number(byte, 16) : QString(QChar(byte == ' ' ? '.' : byte));
    }
    return digits + "  " + characters;
}

} // namespace

void OnSendRSCommand(CommandContext &context)
{
    CDlgEdit dialog(text(Txt::EnterCommand), {}, {.isForDevice = true}, context.dialogParent());
    if (!context.accepts(dialog))
        return;
    const QByteArray command = dialog.text().toLatin1();
    if (!command.startsWith('@'))
        return context.tell(text(Txt::IncorrectFormat));
    QString shown;
    context.change([&](CKestoAutoProtocol &protocol) {
        if (command.startsWith("@M")) {
            shown = accessoryAnswerWithoutKey(protocol.ReadSPO2AndAccessoryProperty());
            return;
        }
        protocol.SendCommand(command);
        shown = answerText(protocol.GetDataReceived());
        if (command.startsWith("@A")) // the device measures the offsets of its sensors
            Clock::sleep(3s);
    });
    context.oweNothing();
    ListingBox answer(shown, context.dialogParent());
    context.accepts(answer);
}
