#pragma once

#include "gearbase/data/download/device_data.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

/// Decodes the record with that number, given without its marks; `previous` becomes the address that it holds
/// of the session before. Null when it cannot be decoded.
using DecodeRecord = std::function<std::unique_ptr<CKestoBaseSession>(int number, const QByteArray &record,
                                                                      std::uint32_t &previous)>;

struct RingSessions {
    std::vector<std::unique_ptr<CKestoBaseSession>> newestFirst;
    std::vector<std::unique_ptr<CKestoBaseSession>> lost; ///< nothing but their numbers is known
};

/// The sessions in the ring of a download; `counted` is the number of the newest one. Nothing when the ring
/// or the newest record does not lie where it should.
std::optional<RingSessions> readSessionRing(const QByteArray &download,
                                            const CKestoBaseData::SessionRing &ring, unsigned counted,
                                            const DecodeRecord &decode);
