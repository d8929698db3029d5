/*
 * Builds the Mac and Windows conversion tables of a language from the system, packs both into the
 * bytes of one conversion file, reads them back and compares what they yield with the tables the
 * program ships. A second test pins entries where the builder departs from the system, and a
 * dialect for which it yields no table. Both tests pass a log along that gathers the builder's
 * remarks.
 */
#include "toolbox/system/intl/table_builder.h"

#include "tests/toolbox/system/intl/intl_fixture.h"
#include "toolbox/system/intl/code_page_table.h"

namespace zv {
namespace {

using TableBuilderTest = IntlTest;

TEST_F(TableBuilderTest, FilesConvertAsTheSystemDoes) {
  for (const int32_t dialect : {1036, 1041}) {
    std::string log;
    ConversionFile file{.family = DialectToFamily(dialect),
                        .mac = *BuildConversionTables({.dialect = dialect, .forMac = true}, log),
                        .windows = *BuildConversionTables({.dialect = dialect}, log)};
    EXPECT_TRUE(log.starts_with("MAC \r\n")) << log;
    const std::string bytes = WriteConversionFile(file);
    // The tables of both systems have the same size, with 44 bytes beside them: 524900 bytes in
    // all for 1041, 132198 for 1036.
    EXPECT_EQ(bytes.size(),
              dialect == 1041 ? 44 + 2 * (131342u + 131086u) : 44 + 2 * (526u + 65551u));
    EXPECT_EQ(FamilyOfConversionFile(bytes), file.family);
    const auto read = ReadConversionFile(bytes);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->mac.codes, file.mac.codes);
    EXPECT_EQ(read->windows.isTrail, file.windows.isTrail);

    // The program's own resources come from the same system.
    const CodePageTable table(read->windows);
    const VIntlConverterData shipped(file.family);
    const std::u16string text = dialect == 1041 ? u"\u65E5\u672C\uFF71a" : u"\u00E9\u20ACa";
    char own[10], other[10];
    const size_t length = table.FromUnicode(text, own).written;
    // The lengths have to agree first, since the views below take that many bytes from both
    // buffers.
    ASSERT_EQ(length, shipped.Table(kAnsiCharSet).FromUnicode(text, other).written);
    EXPECT_EQ(std::string_view(own, length), std::string_view(other, length));

    // Whatever the system says of them.
    UniChar ascii[2];
    CodePageTable(read->mac).ToUnicode("\\~", ascii);
    EXPECT_EQ(std::u16string_view(ascii, 2), u"\\~");
  }
}

TEST_F(TableBuilderTest, CorrectsWhatSystemsDisagreeAbout) {
  std::string log;
  const auto roman =
      BuildConversionTables({.dialect = 1033, .forMac = true, .encoding = 10000}, log);
  ASSERT_TRUE(roman);
  EXPECT_EQ(roman->characters[0xC3], 0x00B2);
  EXPECT_EQ(roman->characters[0xDA], 0x00BD);
  EXPECT_EQ(roman->characters[0xDB], 0x20AC);
  // Two characters share this code: 0xC3 reads as U+00B2, yet U+221A still becomes 0xC3, so the
  // two directions are not inverse.
  EXPECT_EQ(roman->codes[0x221A], 0xC3);
  EXPECT_NE(log.find("found exposant 2\r\n"), std::string::npos);

  const auto windows = BuildConversionTables({.dialect = 1033, .fixEuro = true}, log);
  // The euro is added on the way to bytes alone; 0x80 still reads as 0.
  EXPECT_EQ(windows->codes[0x20AC], 0x80);
  EXPECT_EQ(windows->characters[0x80], 0);
  EXPECT_FALSE(BuildConversionTables({.dialect = 1064}, log));
}

}  // namespace
}  // namespace zv
