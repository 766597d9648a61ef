#pragma once

#include <QByteArray>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>

using Random = std::mt19937;

/// One to four changes, half of them among the first bytes, where headers stand.
inline QByteArray damaged(QByteArray bytes, Random &random)
{
    constexpr std::array<char, 8> telling{'\0', '\x01', '\x7F', '\x80', '\xFF', '0', 'F', '\n'};
    for (auto changes = random() % 4 + 1; changes > 0 && !bytes.isEmpty(); --changes) {
        const auto range = static_cast<std::uint32_t>(
            random() % 2 == 0 ? std::min<qsizetype>(bytes.size(), 256) : bytes.size());
        const auto at = static_cast<qsizetype>(random() % range);
        const auto length = static_cast<qsizetype>(random() % 16);
        switch (random() % 8) {
        case 0:
            bytes.truncate(at);
            break;
        case 1:
            bytes.remove(at, length);
            break;
        case 2:
            bytes.replace(at, length, bytes.mid(static_cast<qsizetype>(random() % range), length));
            break;
        case 3:
            bytes.replace(at, length, QByteArray(length, telling[random() % telling.size()]));
            break;
        default:
            bytes[at] = random() % 2 == 0 ? telling[random() % telling.size()] : static_cast<char>(random());
        }
    }
    return bytes;
}

/// A right checksum lets the damage in a card's memory dump through.
inline QByteArray withRightDumpSum(QByteArray dump)
{
    constexpr qsizetype summed = 153;
    if (dump.size() < summed + 2)
        return dump;
    unsigned sum = 0;
    for (const char byte : QByteArrayView(dump).first(summed))
        sum += static_cast<unsigned char>(byte);
    dump[summed] = static_cast<char>(sum >> 8);
    dump[summed + 1] = static_cast<char>(sum);
    return dump;
}

/// KVO_FUZZ_ROUNDS asks for another number.
inline int damageRounds(int usual)
{
    const int asked = qEnvironmentVariableIntValue("KVO_FUZZ_ROUNDS");
    return asked > 0 ? asked : usual;
}

/// Lets so many random lives go on for some days each, until one fails: then its story is told.
template <class Life>
void live(int lives, int days, void (Life::*lastDeed)() = nullptr)
{
    for (int number = 0; number < damageRounds(lives) && !testing::Test::HasFailure(); ++number) {
        Life life(static_cast<unsigned>(number));
        for (int day = 0; day < days && !testing::Test::HasFailure(); ++day)
            life.goOn();
        if (lastDeed)
            (life.*lastDeed)();
        if (testing::Test::HasFailure())
            ADD_FAILURE() << "life " << number << ": " << life.story();
    }
}
