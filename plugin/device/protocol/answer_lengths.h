#pragma once

#include "wirelink/protocol.h"

/// How long the answers of a device of this type are, for SetDeviceDictionnary(). Answers hold binary values,
/// carriage returns among them: without their lengths some would end early. Empty for other families.
NewProtocol::Dictionary GetCommandDictionary(DeviceType type);
