#pragma once

#include "common/foundation/patient/device_data_bases.h"

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <vector>

enum class SDCARD_CARD_TYPE : std::int32_t { Patient = 0, Maintenance = 1 };
/// What a card programs; the device families number their items.
enum class UPLOAD_ITEM : std::int32_t {};

/// What will be written to a device's memory card: the kind of card, its items and the settings groups to
/// program.
class CDeviceSDcard
{
public:
    explicit CDeviceSDcard(SDCARD_CARD_TYPE type) : m_type(type) {}
    virtual ~CDeviceSDcard() = default;

    void SetCardType(SDCARD_CARD_TYPE type) { m_type = type; }
    SDCARD_CARD_TYPE GetCardType() const { return m_type; }
    int getNBItems() const { return static_cast<int>(m_items.size()); }
    UPLOAD_ITEM getItem(int index) const { return m_items.at(static_cast<std::size_t>(index)); }
    std::uint16_t GetMask() const { return m_mask; }
    void SetEnableSerialNumber(bool on) { m_serialNumberEnabled = on; }
    bool IsEnableSerialNumber() const { return m_serialNumberEnabled; }

    /// Builds nothing partial: 0 when the whole file is on the card.
    virtual int SaveUploadFile(const QByteArray &content) = 0;
    virtual int getItemPosition(int) const { return 0; }
    virtual void SetMask(std::uint16_t bits) { m_mask |= bits; }
    virtual void ClearMask(std::uint16_t bits) { m_mask &= static_cast<std::uint16_t>(~bits); }
    virtual void UpdateDisplayItem(int, CPPCSettings *, QString &, QString &) {}
    virtual void ModifyItem(int, CPPCSettings *) {}
    /// 1 when the card has been written. Otherwise the user has been told why, unless he chose no card.
    virtual int UploadData(CPPCSettings *, const QString &, const QString &, const QString &, const QString &)
    {
        return 0;
    }

protected:
    std::vector<UPLOAD_ITEM> m_items;

private:
    SDCARD_CARD_TYPE m_type;
    std::uint16_t m_mask = 0;
    bool m_serialNumberEnabled = false;
};
