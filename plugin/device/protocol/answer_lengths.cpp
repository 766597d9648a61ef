#include "plugin/device/protocol/answer_lengths.h"

namespace
{

using Dictionary = NewProtocol::Dictionary;

/// The letter, then the lengths of command and answer with their carriage return. Answers of 0 have no fixed
/// length.
const Dictionary commonCommands{
    {"A", {3, 5}},  {"B", {3, 18}}, {"C", {11, 3}},   {"D", {7, 3}},  {"F", {3, 11}},  {"G", {3, 4}},
    {"H", {7, 3}},  {"I", {0, 3}},  {"J", {3, 21}},   {"K", {3, 7}},  {"L", {195, 3}}, {"M", {3, 0}},
    {"N", {7, 3}},  {"O", {3, 17}}, {"P", {31, 3}},   {"Q", {3, 13}}, {"R", {13, 3}},  {"S", {11, 3}},
    {"T", {3, 5}},  {"U", {0, 0}},  {"V", {5, 3}},    {"W", {3, 3}},  {"X", {-2, -2}}, {"Y", {3, 30}},
    {"a", {23, 3}}, {"b", {3, 23}}, {"c", {13, 3}},   {"d", {3, 8}},  {"e", {3, 63}},  {"f", {5, 3}},
    {"h", {61, 3}}, {"i", {3, 16}}, {"j", {5, 3}},    {"k", {3, 23}}, {"l", {3, 3}},   {"m", {3, 26}},
    {"n", {3, 63}}, {"o", {7, 3}},  {"p", {3, 3009}}, {"q", {3, 3}},  {"r", {3, 12}},  {"s", {21, 3}},
    {"u", {3, 18}}, {"v", {33, 3}}, {"w", {3, 67}},   {"x", {3, 15}}, {"y", {3, 13}},  {"%", {3, 11}},
    {"&", {3, 23}}, {"*", {23, 3}}, {"+", {3, 6}},    {"-", {9, 3}},  {".", {5, 3}},   {"/", {3, 17}},
    {"[", {3, 3}},  {"{", {63, 3}}, {"}", {3, 36}},   {"?", {3, 19}}, {"=", {3, 34}}};

const Dictionary autoCommands{{"t", {3, 58}},  {"!", {3, 34}},  {"#", {25, 3}},
                              {"]A", {62, 3}}, {"]B", {62, 3}}, {":", {5, 3}}};

const Dictionary bilevelCommands{{"t", {3, 36}},  {"!", {3, 37}},  {"#", {33, 3}},
                                 {"]A", {56, 3}}, {"]B", {16, 3}}, {":", {5, 3}}};

} // namespace

NewProtocol::Dictionary GetCommandDictionary(DeviceType type)
{
    if (!isAutoCpap(type) && !isBilevel(type))
        return {};
    Dictionary dictionary = isBilevel(type) ? bilevelCommands : autoCommands;
    dictionary.insert(commonCommands.begin(), commonCommands.end());
    return dictionary;
}
