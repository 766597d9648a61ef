#include "gearbase/data/download/patient_block.h"

#include <gtest/gtest.h>

TEST(PatientBlock, NamesTakeTwoBytesACharacter)
{
    const PatientBlockNames names{QStringLiteral("Łukasz"), "Zoé", QString(40, 'G'), "Dr Blanc"};
    const QByteArray block = names.toBlock();
    ASSERT_EQ(block.size(), PatientBlockNames::size);
    EXPECT_EQ(block.first(4), QByteArray("\x01\x41\0u", 4));
    EXPECT_EQ(block.mid(60, 8), QByteArray("\0Z\0o\0\xE9\0\0", 8));

    PatientBlockNames expected = names;
    expected.generalPractitioner = QString(30, 'G');
    EXPECT_EQ(PatientBlockNames::fromBlock(block.leftJustified(512, '\xFF')), expected);
    EXPECT_EQ(PatientBlockNames::fromBlock(block.first(63)),
              (PatientBlockNames{QStringLiteral("Łukasz"), "Z", "", ""}));
}

TEST(PatientBlock, FillsItsFields)
{
    PatientInformations patient;
    patient.lastName = QString(40, 'L');
    patient.firstName = QStringLiteral("Zoé");
    patient.comment = "last nights\nwithout mask";
    patient.weightUnit = "lb";
    const QByteArray block = patient.toBuffer();
    ASSERT_EQ(block.size(), PatientInformations::size);
    EXPECT_EQ(block.mid(30, 5), QByteArray("Zo\xE9\0\0", 5));
    EXPECT_EQ(block.mid(480), "lbcm");

    PatientInformations read(block);
    EXPECT_EQ(read.lastName, QString(30, 'L'));
    read.lastName = patient.lastName;
    EXPECT_EQ(read, patient);
    EXPECT_EQ(PatientInformations(block.first(33)).firstName, QStringLiteral("Zoé"));
    EXPECT_EQ(PatientInformations(QByteArray()).heightUnit, "");
}

TEST(PatientBlock, ComputesTheBodyMassIndex)
{
    const struct {
        const char *weight, *weightUnit, *height, *heightUnit, *index;
    } cases[] = {
        {"80", "kg", "180", "cm", " 24.7"}, {"176", "lb", "71", "in", " 24.4"},
        {"80", "kg", "0", "cm", "---"},     {"80", "kg", "", "cm", "---"},
        {"80", "kg", "tall", "cm", "---"},  {"80 kg", "kg", "180", "cm", " 24.7"},
    };
    for (const auto &[weight, weightUnit, height, heightUnit, index] : cases) {
        PatientInformations patient;
        patient.weight = weight;
        patient.weightUnit = weightUnit;
        patient.height = height;
        patient.heightUnit = heightUnit;
        EXPECT_EQ(patient.bodyMassIndex().text, index) << weight << " " << height;
    }
}
