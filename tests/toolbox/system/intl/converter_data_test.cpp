/*
 * Tests where the conversion tables of a language family come from: a file in the extensions
 * folder, else the resources, else plain ASCII. The tests build small but complete files,
 * differing in the meaning of one byte, 0xE9, so that a single lookup tells which source was used.
 * Damaged files and resources are tried as well; a file must then be passed over, and resources
 * must not cause reads or writes out of bounds.
 */
#include "toolbox/system/intl/converter_data.h"

#include <filesystem>
#include <fstream>

#include "tests/support/damage.h"
#include "tests/toolbox/system/intl/intl_fixture.h"
#include "toolbox/core/extensions_folder.h"
#include "toolbox/system/intl/range_table.h"

namespace zv {
namespace {

constexpr int32_t kFamily = 16;  // Turkish: no other test reads it
// The header is three numbers, four places and 16 spare bytes: 12 + 16 + 16 = 44. A table starts
// with a tag and eight bytes, then come 514 bytes for 256 two-byte characters, or 65539 for 65536
// single bytes, both slightly more than the entries need.
constexpr size_t kHeader = 44, kToUnicode = 526, kFromUnicode = 65551;

void WriteTables(ByteWriter& file, uint32_t toTag, uint32_t fromTag, UniChar letter) {
  std::string toUnicode(kToUnicode - 12, 0), fromUnicode(kFromUnicode - 12, 0);
  // Characters are stored with the high byte first, so the low byte of entry n is at 2n + 1.
  toUnicode[2 * 'A' + 1] = 'A';
  toUnicode[2 * 0xE9 + 1] = static_cast<char>(letter);
  fromUnicode['A'] = 'A';
  fromUnicode[letter] = '\xE9';
  for (const auto& [tag, body] : {std::pair(toTag, toUnicode), {fromTag, fromUnicode}}) {
    file.U32(tag);
    // The length is given because the text contains zero bytes.
    file.Bytes(std::string_view("\1\1\0\0\0\1\0\2", 8));
    file.Bytes(body);
  }
}

// A conversion file of a family whose sets have "A" and, at 0xE9, a letter.
std::string MakeFile(char letter, int32_t family = kFamily) {
  ByteWriter file;
  file.U32("UCVT"_4);
  file.U32(0);
  file.U32(static_cast<uint32_t>(family));
  // The four tables follow each other without gaps, at 44, 570, 66121 and 66647. WriteTables must
  // write them in this order.
  for (const size_t place : {kHeader, kHeader + kToUnicode, kHeader + kToUnicode + kFromUnicode,
                             kHeader + 2 * kToUnicode + kFromUnicode})
    file.U32(static_cast<uint32_t>(place));
  file.Zeros(16);
  WriteTables(file, "macu"_4, "umac"_4, letter);
  WriteTables(file, "winu"_4, "uwin"_4, letter);
  return std::string(file.View());
}

class ConverterDataTest : public IntlTest {
 protected:
  void SetUp() override {
    IntlTest::SetUp();
    fFolder = ExtensionsFolder() + "/Language Support";
    std::filesystem::create_directories(fFolder);
  }
  void Write(const char* name, const std::string& bytes) const {
    std::ofstream(fFolder + "/" + name, std::ios::binary) << bytes;
  }
  // What 0xE9 means.
  static UniChar Letter() {
    // Builds the data anew each time, so it sees the files as they are at that moment.
    return VIntlConverterData(kFamily).Table(kMacCharSet).Characters()[0xE9];
  }
  static constexpr UniChar kOfResources = u'\u00C8';

  std::string fFolder;
};

TEST_F(ConverterDataTest, AFileComesBeforeTheResources) {
  EXPECT_EQ(Letter(), kOfResources);
  // The family stored in the file decides, not its name: this one is for 15 and is ignored.
  Write("other", MakeFile('o', 15));
  EXPECT_EQ(Letter(), kOfResources);
  Write("b.uni", MakeFile('b'));
  EXPECT_EQ(Letter(), u'b');
  // The bare prefix wins nothing over "b.uni", while the longer name two lines down does.
  Write("mac_", MakeFile('x'));
  EXPECT_EQ(Letter(), u'b');
  Write("Mac_turkish", MakeFile('m'));
  EXPECT_EQ(Letter(), u'm');

  const VIntlConverterData data(kFamily);
  EXPECT_TRUE(data.IsFromFile());
  char bytes[4];
  ASSERT_TRUE(data.Table(kAnsiCharSet).FromUnicode({u"\0Amz", 4}, bytes).done);
  // "z" has an empty entry and becomes a question mark, but the zero character itself is kept. The
  // other way, the missing "B" becomes U+FFFD.
  EXPECT_EQ(std::string_view(bytes, 4), std::string_view("\0A\xE9?", 4));
  UniChar characters[3];
  ASSERT_TRUE(data.Table(kAnsiCharSet).ToUnicode({"\0AB", 3}, characters).done);
  EXPECT_EQ(std::u16string_view(characters, 3), std::u16string_view(u"\0A\uFFFD", 3));
}

TEST_F(ConverterDataTest, ADamagedFileCountsAsAbsent) {
  const std::string whole = MakeFile('m');
  const auto changed = [&](size_t place, char byte) {
    std::string file = whole;
    file[place] = byte;
    return file;
  };
  const size_t widthOfFirst = kHeader + 9, widthOfSecond = widthOfFirst + kToUnicode;
  // In turn: cut within the header, cut within the last table, a wrong signature, a place far
  // beyond the end, a wrong tag, and a changed number in the head of each of the first two tables.
  for (const std::string& file : {whole.substr(0, 30), whole.substr(0, whole.size() - 10),
                                  changed(0, 'X'), changed(12, '\x7F'), changed(kHeader, 'X'),
                                  changed(widthOfFirst, 2), changed(widthOfSecond, 3)}) {
    Write("file", file);
    EXPECT_EQ(Letter(), kOfResources);
  }
}

TEST_F(ConverterDataTest, WithoutTablesAsciiIsLeft) {
  // One empty resource is enough to put the other character set on plain ASCII too. Accented
  // letters then lose their accent, and bytes above ASCII mean nothing.
  AddResource(NewHandle(0), "uwin"_4, kFamily, nullptr);
  const VIntlConverterData data(kFamily);
  char bytes[2];
  ASSERT_TRUE(data.Table(kMacCharSet).FromUnicode(u"a\u00E9", bytes).done);
  EXPECT_EQ(std::string_view(bytes, 2), "ae");
  EXPECT_EQ(data.Table(kMacCharSet).Characters()[0x8E], 0xFFFD);
}

std::string BytesOf(ResType type, int16_t id) {
  // The size is passed on because tables contain zero bytes.
  const Handle resource = GetResource(type, id);
  return {*resource, static_cast<size_t>(GetHandleSize(resource))};
}

TEST_F(ConverterDataTest, DamagedResourcesDoNoHarm) {
  // A fixed seed, so a failing round can be repeated.
  std::mt19937 random(1);
  const std::string toUnicode = BytesOf("macu"_4, 1), fromUnicode = BytesOf("umac"_4, 1),
                    letters = BytesOf("upra"_4, 0);
  std::string allPairs;
  // As 37 is odd, the 512 products hold every byte value exactly twice, in mixed order.
  for (int byte = 0; byte < 512; ++byte) allPairs += static_cast<char>(byte * 37);
  for (int round = 0; round < 200; ++round) {
    const CodePageTable table =
        CodePageTable::FromResources(Damaged(toUnicode, random), Damaged(fromUnicode, random));
    // A byte gives at most one character, and a character at most two bytes, which sets the sizes
    // of both buffers.
    std::u16string text(allPairs.size(), 0);
    text.resize(table.ToUnicode(allPairs, text).written);
    std::string back(2 * text.size(), 0);
    EXPECT_TRUE(table.FromUnicode(text, back).done);

    const std::string damaged = Damaged(letters, random);
    ByteReader stored(damaged);
    const RangeTable cases(stored, true);
    // The numbers found don't matter here, just that a damaged table can be searched. Steps of 7
    // cover the whole range in less time.
    for (uint32_t character = 0; character < 0x10000; character += 7)
      cases.NumberOf(static_cast<UniChar>(character));
  }
}

}  // namespace
}  // namespace zv
