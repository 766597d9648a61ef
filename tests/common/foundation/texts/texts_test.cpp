#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/error_record.h"
#include "common/foundation/texts/texts.h"

#include <QFile>

#include <gtest/gtest.h>

TEST(FormatText, FillsWhatFitsAndLeavesTheRest)
{
    const std::pair<QString, const char *> cases[] = {
        {formatText(QStringLiteral("%s: %d of %u"), "Zoé", -3, 7U), "Zoé: -3 of 7"},
        {formatText(QStringLiteral("[%5s|%-5s|%.2s]"), "ab", "cd", "efg"), "[   ab|cd   |ef]"},
        {formatText(QStringLiteral("%03d %3u %+d %02X %x"), 7, 8, 9, 255, -1), "007   8 +9 FF ffffffff"},
        {formatText(QStringLiteral("%01.0f s, %.1f%%, %lu%c"), 12.4F, 99.17, 5, 'm'), "12 s, 99.2%, 5m"},
        {formatText(QStringLiteral("%s and %s"), "%d %s"), "%d %s and %s"},
        {formatText(QStringLiteral("%d %s"), "text first"), "%d text first"},
        {formatText(QStringLiteral("100 % of %f"), 1.5), "100 % of 1.500000"},
        {formatText(QStringLiteral("%"), 1.5), "%"},
        {formatText(QStringLiteral("%€ %.1f"), 1.5), "%€ 1.5"},
        {formatText(QStringLiteral("%n%p%123456789d"), 1), "%n%p%123456789d"},
    };
    for (const auto &[shown, expected] : cases)
        EXPECT_EQ(shown.toStdString(), expected);
}

TEST(Texts, AnotherLanguageLiesOverEnglish)
{
    const QString file = AppFolders::besideProgram("Glossaxyz.tsv");
    writeWholeFile(file, "id\tname\ttext\r\n2083\tUnknown\tInconnu\\nici\r\n2036\tApnoea\t\r\n");
    EXPECT_TRUE(setTextLanguage("xyz"));
    EXPECT_EQ(text(Txt::Unknown_2083), "Inconnu\nici");
    EXPECT_EQ(text(Txt::Apnoea), "Apnoea");
    QFile::remove(file);
    EXPECT_FALSE(setTextLanguage("xyz"));
    EXPECT_TRUE(setTextLanguage({}));
    EXPECT_EQ(text(Txt::Unknown_2083), "<Unknown>");
    EXPECT_EQ(text(Txt{}), "");
}

TEST(ErrorRecord, PutsItsTextsIntoWords)
{
    using Type = CError::EErrorType;
    CError error(Type::Error, Txt::CantCopyFileTo, "disk full", Txt::FileIsMissing);
    error.AddDescArg("a %s");
    error.AddMsgArg("night.dat");
    error.AddMsgArg("one too many");
    EXPECT_TRUE(error.HasDesc());
    EXPECT_EQ(error.GetMsg(), "File night.dat is missing");
    EXPECT_EQ(error.GetDesc(), "Can't copy file a %s to %s");
    EXPECT_EQ(error.GetTypeStr(), "Error");

    CError same = error;
    EXPECT_TRUE(same == error);
    same.SetTechDesc("Disk full");
    EXPECT_FALSE(same == error);
    error.Reset();
    EXPECT_TRUE(error == Txt::CantCopyFileTo);
    EXPECT_EQ(error.GetMsg(), "Can't copy file %s to %s") << "without a message id the description speaks";
    EXPECT_FALSE(error.HasTechDesc());
    EXPECT_FALSE(CError(Type::Warning, Txt::FileIsMissing).HasDesc());
}
