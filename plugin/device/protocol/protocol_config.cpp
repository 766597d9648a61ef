#include "plugin/device/protocol/device_protocol.h"

// Identity and settings. The settings record knows the order of the bytes, the commands only carry them.

using namespace std::chrono_literals;

namespace
{
constexpr int echo = 2; ///< "@" and the letter in front of an answer's payload
}

QString CKestoAutoProtocol::ReadInventoryNumber()
{
    NewProtocol::ReadInventoryNumber();
    return QString::fromLatin1(answerBytes(echo, 10));
}

void CKestoAutoProtocol::WriteInventoryNumber(const QString &number)
{
    SendCommand("@R" + textField(number, 10));
}

/// An answer that is too short leaves the record as it was.
void CKestoAutoProtocol::take(CKestoAutoSettings &settings, Decode decode, const QByteArray &bytes)
{
    const DeviceType before = settings.GetDeviceType();
    settings.SetDeviceType(GetDeviceType());
    if ((settings.*decode)(bytes))
        return;
    settings.SetDeviceType(before);
    ThrowProtocolException(ProtocolError::CommandFormat);
}

void CKestoAutoProtocol::requireSendable(const CKestoAutoSettings &settings, bool encoded)
{
    if (!encoded || settings.IsBilevel() != isBilevel(GetDeviceType()))
        refuse();
}

void CKestoAutoProtocol::ReadDeviceCurrentConfiguration(CKestoAutoSettings &settings)
{
    ReadDeviceConfiguration();
    take(settings, &CKestoAutoSettings::SetCurrentConfiguration, GetDataReceived().mid(echo));
}

void CKestoAutoProtocol::WriteConfiguration(CKestoAutoSettings &settings)
{
    QByteArray block;
    requireSendable(settings, settings.Get(block));
    WriteSettings(block);
}

bool CKestoAutoProtocol::WriteDeviceOnline(bool online)
{
    CKestoAutoSettings settings;
    ReadDeviceCurrentConfiguration(settings);
    const bool before = settings.IsOnline();
    settings.SetOnline(online);
    WriteConfiguration(settings);
    return before;
}

void CKestoAutoProtocol::ReadDefaultParameters(CKestoAutoSettings &defaults)
{
    ReadDefaultSettings();
    take(defaults, &CKestoAutoSettings::SetDefaultValues, GetDataReceived());
}

void CKestoAutoProtocol::ReadDeviceUserSettings(CKestoAutoSettings &settings)
{
    SendCommand("@d");
    take(settings, &CKestoAutoSettings::SetUserSettings, GetDataReceived().mid(echo));
}

void CKestoAutoProtocol::WriteUserConfig(const CKestoAutoSettings &settings)
{
    QByteArray block;
    requireSendable(settings, settings.GetUserSettings(block));
    SendCommand("@c" + hex(block));
}

void CKestoAutoProtocol::ReadAdvancedSettings(CKestoAutoSettings &settings)
{
    QByteArray parameters;
    ReadAdvancedParameters(parameters);
    ReadIFLAdvancedParameters(parameters);
    if (!isBilevel(GetDeviceType()))
        ReadTitrationAdvancedParameters(parameters);
    take(settings, &CKestoAutoSettings::SetAdvancedSettings, parameters);
}

void CKestoAutoProtocol::WriteAdvancedSettings(const CKestoAutoSettings &settings)
{
    QByteArray advanced, flowLimitation, titration;
    requireSendable(settings, settings.GetAdvancedSettings(advanced, flowLimitation, titration));
    WriteAdvancedParameters(advanced);
    WriteIFLAdvancedParameters(flowLimitation);
    if (!titration.isEmpty())
        WriteTitrationAdvancedParameters(titration);
}

void CKestoAutoProtocol::writeAllSettings(CKestoAutoSettings &settings)
{
    QByteArray configuration, user;
    requireSendable(settings, settings.Get(configuration) && settings.GetUserSettings(user));
    WriteAdvancedSettings(settings);
    writeConfigurationKeepingTherapy(settings);
    WriteUserConfig(settings);
}

/// The block holds what the patient may change at any time: sent again as it was, it would undo that.
void CKestoAutoProtocol::writeConfigurationKeepingTherapy(CKestoAutoSettings &settings)
{
    for (int triesLeft = 3;;) {
        CKestoAutoSettings present;
        ReadDeviceCurrentConfiguration(present);
        settings.SetOnline(present.IsOnline());
        settings.SetRampActivated(present.IsRampActivated());
        try {
            SetSpecificTryCount(1);
            return WriteConfiguration(settings);
        } catch (const ProtocolException &) {
            if (--triesLeft == 0 || !pause(250ms))
                throw;
        }
        checkBeforeRepeating();
    }
}

ProgrammedSettings CKestoAutoProtocol::ReadConfigReglageProgrammee()
{
    SendCommand("@/");
    return {.entryWords = unsignedHex(2, 4),
            .address = unsignedHex(6, 6),
            .count = answerHex(12, 2),
            .current = answerHex(14, 2)};
}

void CKestoAutoProtocol::WriteConfigReglage(int number, const CKestoAutoSettings &settings)
{
    QByteArray first, second;
    requireSendable(settings, settings.GetProgrammedSet(number, first, second));
    SendCommand("@]A" + hex(first));
    SendCommand("@]B" + hex(second));
}
