#include "gearbase/data/download/patient_block.h"

#include <algorithm>
#include <array>

namespace
{

/// In the order of the block.
constexpr struct {
    QString PatientBlockNames::*name;
    qsizetype characters;
} names[] = {{&PatientBlockNames::lastName, 30},
             {&PatientBlockNames::firstName, 20},
             {&PatientBlockNames::generalPractitioner, 30},
             {&PatientBlockNames::specialist, 30}};

struct Field {
    QString PatientInformations::*text;
    qsizetype width;
};

/// In the order of the block.
constexpr std::array fields{
    Field{&PatientInformations::lastName, 30},
    Field{&PatientInformations::firstName, 20},
    Field{&PatientInformations::age, 3},
    Field{&PatientInformations::weight, 3},
    Field{&PatientInformations::height, 3},
    Field{&PatientInformations::address, 50},
    Field{&PatientInformations::addressCode, 10},
    Field{&PatientInformations::town, 20},
    Field{&PatientInformations::phone, 20},
    Field{&PatientInformations::specialist, 30},
    Field{&PatientInformations::generalPractitioner, 30},
    Field{&PatientInformations::organism, 30},
    Field{&PatientInformations::humidifier, 15},
    Field{&PatientInformations::mask, 15},
    Field{&PatientInformations::comment, 200},
    Field{&PatientInformations::sex, 1},
    Field{&PatientInformations::weightUnit, 2},
    Field{&PatientInformations::heightUnit, 2},
};

/// The whole number a text begins with, 0 when there is none.
int leadingNumber(const QString &text)
{
    const QString trimmed = text.trimmed();
    const auto end = std::ranges::find_if_not(trimmed, [](QChar c) { return c >= '0' && c <= '9'; });
    return trimmed.first(end - trimmed.begin()).toInt();
}

} // namespace

PatientBlockNames PatientBlockNames::fromBlock(QByteArrayView block)
{
    PatientBlockNames read;
    for (const auto &[name, characters] : names) {
        const QByteArrayView bytes = block.first(std::min(2 * characters, block.size()));
        for (qsizetype i = 0; i + 1 < bytes.size(); i += 2) {
            const QChar character(static_cast<uchar>(bytes[i + 1]), static_cast<uchar>(bytes[i]));
            if (character.isNull())
                break;
            read.*name += character;
        }
        block = block.sliced(bytes.size());
    }
    return read;
}

QByteArray PatientBlockNames::toBlock() const
{
    QByteArray block;
    for (const auto &[name, characters] : names)
        for (const QChar character : (this->*name).leftJustified(characters, QChar::Null, true))
            block.append(static_cast<char>(character.row())).append(static_cast<char>(character.cell()));
    return block;
}

PatientInformations::PatientInformations(const QByteArray &block)
{
    qsizetype offset = 0;
    for (const Field &field : fields) {
        const QByteArray bytes = block.mid(offset, field.width);
        this->*field.text = QString::fromLatin1(bytes.first(std::ranges::find(bytes, '\0') - bytes.begin()));
        offset += field.width;
    }
}

QByteArray PatientInformations::toBuffer() const
{
    QByteArray block;
    for (const Field &field : fields)
        block += (this->*field.text).toLatin1().leftJustified(field.width, '\0', true);
    return block;
}

PatientInformations::BodyMassIndex PatientInformations::bodyMassIndex() const
{
    constexpr double inchesPerCentimetre = 0.3937, poundsPerKilogram = 2.2046, rounding = 0.05;
    BodyMassIndex index;
    int kilograms = leadingNumber(weight), centimetres = leadingNumber(height);
    if (heightUnit != "cm")
        centimetres = static_cast<int>(centimetres / inchesPerCentimetre + rounding);
    if (weightUnit == "lb")
        kilograms = static_cast<int>(kilograms / poundsPerKilogram + rounding);
    if (centimetres <= 0)
        return index;
    const auto metres = static_cast<float>(centimetres) / 100;
    index.value = static_cast<float>(kilograms) / (metres * metres) + static_cast<float>(rounding);
    index.text = ' ' + QString::number(index.value, 'f', 1);
    return index;
}
