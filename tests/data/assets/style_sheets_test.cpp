/*
 * Builds style sheet tables byte by byte, stores them in the structure and checks what font, size
 * and face a lookup gives. Each style holds several fonts, and the one not meant to be read is
 * Courier, so a read from the wrong slot shows. Storing again under the same number replaces the
 * table, and lookups must follow.
 */
#include "data/assets/style_sheets.h"

#include "platform/base/bytes.h"
#include "platform/draw/fonts.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

struct Style {
  const char* name;
  int16_t id;
  std::string font;  // as it is stored here, with its length or mark
  uint8_t size, face;
};

// The first byte is the length. Courier is split in two literals because a hex escape takes in
// every hex digit after it, and C is one.
const std::string kHelvetica = "\x09Helvetica", kCourier =
                                                    "\x07"
                                                    "Courier";

// A font takes 68 bytes: the name filled up to 64 with zeros, two zero bytes, size and face. A
// name longer than 64 bytes would make the count of zeros wrap around.
void PutFont(ByteWriter& bytes, const Style& style) {
  const size_t end = bytes.View().size() + 64;
  bytes.Bytes(style.font);
  bytes.Zeros(end - bytes.View().size());
  bytes.U16(0);
  bytes.U8(style.size);
  bytes.U8(style.face);
}

// The first `others` fonts and those behind the one that is used here are Courier.
std::string TableOf(const std::vector<Style>& styles, int fonts, int used) {
  ByteWriter bytes;
  bytes.U16(static_cast<uint16_t>(styles.size()));
  bytes.U16(0);
  for (const Style& style : styles) {
    bytes.PStringSlot(style.name, 32);
    bytes.U16(static_cast<uint16_t>(style.id));
    // Entries with three fonts go straight from the number to the fonts, without this mark.
    if (fonts == 5) bytes.U16(kStyleSheetMark);
    for (int i = 0; i < fonts; ++i)
      PutFont(bytes, i == used ? style : Style{"", 0, kCourier, 1, 0});
  }
  return std::string(bytes.View());
}

class StyleSheetsTest : public StructureResourcesTest {
 protected:
  static void Store(std::string_view table, ResType type = "Stlx"_4) {
    const StPseudoResFile structure(StructurePseudoResFile());
    ASSERT_TRUE(PutPseudoResource(table, type, 128));
  }
  static void ExpectStyle(int16_t id, int16_t font, int16_t size, uint8_t face) {
    const SheetFont found = GetStyleSheet(id);
    EXPECT_EQ(found.font, font) << id;
    EXPECT_EQ(found.size, size) << id;
    EXPECT_EQ(found.face, face) << id;
  }
};

TEST_P(StyleSheetsTest, FormsFindTheStylesOfTheirDatabaseAndFollowChanges) {
  // In two styles a mark stands where the length would be, and they give fonts 0 and 1. Number 7
  // occurs twice: both are listed, but a lookup finds the later.
  Store(TableOf({{"Heading", 7, kHelvetica, 14, kFaceBold},
                 {"System", 8, "\xFE", 12, 0},
                 {"Program", 9, "\xFD", 10, 0},
                 {"Gone", 10, "\x09NoSuchOne", 10, 0},
                 {"Heading", 7, kCourier, 9, kFaceItalic}},
                5, kHere));
  ExpectStyle(7, 22, 9, kFaceItalic);  // of two with one number the later one
  ExpectStyle(8, 0, 12, 0);
  ExpectStyle(9, 1, 10, 0);
  EXPECT_NE(GetStyleSheet(10).font, 0);  // something like it
  ExpectStyle(kNoStyleSheet, 1, 0, 0);
  ExpectStyle(99, 1, 0, 0);
  ASSERT_EQ(ListStyleSheets().size(), 5u);
  EXPECT_EQ(ListStyleSheets()[1].name, "System");
  const int16_t small = GetStyleSheetFontInfo(7);

  // The same number now has size 20 instead of 9, so a height remembered from the old table would
  // show.
  Store(TableOf({{"Heading", 7, kHelvetica, 20, 0}}, 5, kHere));
  ExpectStyle(7, 21, 20, 0);
  EXPECT_GT(GetStyleSheetFontInfo(7), small);
}

TEST_P(StyleSheetsTest, OldTablesKeepTheirStylesAndDamagedOnesTheSoundPart) {
  Store(TableOf({{"A", 1, kHelvetica, 14, 0}, {"B", 2, kHelvetica, 15, 0}}, 3, kMacClassic),
        "Styl"_4);
  ExpectStyle(2, 21, 15, 0);
  // The length is given because the text begins with a zero byte, which would end it at once.
  Store(std::string("\0\1\0\0damaged", 11), "Styl"_4);
  EXPECT_EQ(ListStyleSheetEntries().size(), GetFirstStyleSheet().mark == kStyleSheetMark ? 1u : 0u);

  const std::string table =
      TableOf({{"A", 1, kHelvetica, 10, 0}, {"B", 2, kHelvetica, 11, 0}}, 5, kHere);
  // The full length is never reached, so the second style is always cut and must not be found. The
  // first must be found as soon as the header of 4 bytes and one entry are there. Steps of 23 also
  // cut inside fields.
  for (size_t size = 0; size < table.size(); size += 23) {
    Store(table.substr(0, size));
    ExpectStyle(2, 1, 0, 0);
    if (size > sizeof(StyleSheetEntry) + 4) ExpectStyle(1, 21, 10, 0);
  }
}

INSTANTIATE_TEST_SUITE_P(Server, StyleSheetsTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
