#pragma once

#include <memory>
#include <vector>

class CKestoBaseData;

// Which of several readings of one device is the latest. No single clock or counter tells it alone: a
// device's hour meter and its date can be set, and so can the date of the computer that reads it.

/// Two of three decide: the hour meter, the last session, the date of the download. That date also stands in
/// for the session of a device that holds none.
bool isEarlier(const CKestoBaseData &a, const CKestoBaseData &b);
/// The latest last. Takes them in the order in which they were filed.
std::vector<std::shared_ptr<CKestoBaseData>>
inReadingOrder(const std::vector<std::shared_ptr<CKestoBaseData>> &filed);
