#pragma once

#include <random>

/// The same numbers with every library, which the standard's distributions do not promise.
class Dice
{
public:
    explicit Dice(int seed) : m_engine(static_cast<unsigned>(seed)) {}
    double between(double low, double high)
    {
        return low + (high - low) * static_cast<double>(m_engine()) / 0x1p32;
    }
    int from(int low, int high) { return static_cast<int>(between(low, high + 1)); }
    bool happens(double chance) { return between(0, 1) < chance; }

private:
    std::mt19937 m_engine;
};
