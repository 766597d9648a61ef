#pragma once

#include <cstddef>
#include <functional>
#include <stop_token>

/// How a long operation tells how far it is, and how its user ends it early. Where nobody has to look after
/// the screen meanwhile, a stop token alone will do.
struct Progress {
    std::function<void(std::size_t done, std::size_t total)> tell = {};
    std::stop_token stop = {};

    /// False when the operation is to end.
    bool operator()(std::size_t done, std::size_t total) const
    {
        if (tell)
            tell(done, total);
        return !stop.stop_requested();
    }
};
