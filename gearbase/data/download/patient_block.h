#pragma once

#include <QByteArray>
#include <QString>

/// The names with which a device's patient block begins: two bytes a character, the high one first.
struct PatientBlockNames {
    static constexpr qsizetype size = 220;

    QString lastName, firstName, generalPractitioner, specialist;

    /// What is missing at the end of the block reads as empty.
    static PatientBlockNames fromBlock(QByteArrayView block);
    /// Names too long for their place are cut.
    QByteArray toBlock() const;

    bool operator==(const PatientBlockNames &other) const = default;
};

/// Patient information in another layout, which no program code reads: one byte a character, texts as they
/// were typed, numbers included.
class PatientInformations
{
public:
    static constexpr qsizetype size = 484;

    PatientInformations() = default;
    /// From a block of 484 bytes; what is missing at its end reads as empty.
    explicit PatientInformations(const QByteArray &block);
    /// Texts too long for their field are cut.
    QByteArray toBuffer() const;

    QString lastName, firstName, age, weight, height;
    QString address, addressCode, town, phone;
    QString specialist, generalPractitioner, organism;
    QString humidifier, mask, comment, sex;
    QString weightUnit = "kg"; ///< "kg" or "lb"
    QString heightUnit = "cm"; ///< anything else means inches

    struct BodyMassIndex {
        float value = 0;
        QString text = "---";
        QString unit = "kg/m2";
    };
    BodyMassIndex bodyMassIndex() const;

    bool operator==(const PatientInformations &other) const = default;
};
