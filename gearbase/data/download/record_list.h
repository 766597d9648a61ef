#pragma once

#include "common/foundation/patient/device_data_bases.h"

#include <memory>
#include <utility>
#include <vector>

/// T is a TimeStampedElement.
template <typename T>
std::unique_ptr<T> copyOf(const T &record)
{
    std::unique_ptr<TimeStampedElement> copy = static_cast<const TimeStampedElement &>(record).clone();
    return std::unique_ptr<T>(dynamic_cast<T *>(copy.release()));
}

/// Owns records of one kind; a copy of the list owns copies of them.
template <typename T>
class RecordList : public std::vector<std::unique_ptr<T>>
{
public:
    RecordList() = default;
    RecordList(const RecordList &other) : std::vector<std::unique_ptr<T>>()
    {
        this->reserve(other.size());
        for (const auto &record : other)
            this->push_back(copyOf(*record));
    }
    RecordList(RecordList &&) noexcept = default;
    RecordList &operator=(RecordList other) noexcept
    {
        this->swap(other);
        return *this;
    }
    ~RecordList() = default;
};
