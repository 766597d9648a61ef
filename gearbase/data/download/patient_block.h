#pragma once

#include <QByteArray>
#include <QString>

/// The patient information that a device keeps in its memory: texts as they were typed, numbers included.
class PatientInformations
{
public:
    static constexpr qsizetype size = 484;

    PatientInformations() = default;
    /// From the device's block of 484 bytes; what is missing at its end reads as empty.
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
