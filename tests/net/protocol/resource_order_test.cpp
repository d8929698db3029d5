/*
 * Turns sample resources from big-endian to little-endian and back, and compares all their bytes.
 * Each entry of kExamples has a function that writes the same values in the order its ByteWriter
 * was made with, so the expected bytes come from a second run of the writer and not from the
 * swapping code. Small numbers show a wrong turn, while runs of zeros look alike in both orders
 * and only test that the walk keeps its place. The other tests feed unknown types, broken tokens
 * and randomly damaged copies of the same samples.
 */
#include "net/protocol/resource_order.h"

#include <gtest/gtest.h>

#include <random>

#include "net/protocol/token_order.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "toolbox/core/password_scrambling.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

void Shorts(ByteWriter& out, int count) {
  for (int i = 1; i <= count; ++i) out.U16(static_cast<uint16_t>(i));
}
void Longs(ByteWriter& out, int count) {
  // The two halves differ, so turning a long as two shorts shows: 0x00010007 is 07 00 01 00 in
  // little-endian, but two turned shorts would give 01 00 07 00.
  for (int i = 1; i <= count; ++i) out.U32(static_cast<uint32_t>(i << 16 | 7));
}

// One token of each kind that holds numbers or a text.
std::string Tokens(std::endian order) {
  ByteWriter out(order);
  const auto begin = [&](uint8_t kind) {
    out.U8(kind);
    out.U8(0);
  };
  const auto literal = [&](uint8_t type) {
    begin(2);
    out.U8(type);
    out.U8(0);
  };
  begin(0), out.Zeros(2);
  begin(1), out.U16(300);
  // With its length byte the text takes 5 bytes and the zero makes them 6. The texts below take 4,
  // 8 and 6 bytes and need no such zero.
  literal(0), out.PString("text"), out.U8(0);
  literal(1), out.Zeros(10);
  literal(4), Shorts(out, 3);
  literal(9), out.U32(70000);
  literal(25), out.Zeros(8);
  begin(3), out.U16(4), out.U16(2), out.U16(2), Shorts(out, 2);
  begin(9), out.PString("odd");
  begin(23), out.U16(0), out.PString("comment");
  begin(22), out.U8(5), out.U8(2), Shorts(out, 2);  // a reference in place of a name
  begin(36), out.U8(7), out.U8(2), Shorts(out, 2), out.Zeros(2);
  begin(36), out.PString("name!");
  begin(8);
  return std::string(out.View());
}

// The order is needed here besides the writer, because the tokens are built by a writer of their
// own and copied in as finished bytes.
void Method(ByteWriter& out, std::endian order) {
  const std::string code = Tokens(order);
  Shorts(out, 4);
  // The number of lines is stored negative here: -2 for the two that follow.
  out.U16(static_cast<uint16_t>(-2));
  for (int line = 0; line < 2; ++line) {
    // The size counts what comes after itself: four shorts and the two zeros of the loop body make
    // 8 + 2 bytes less this short, so 8, then 8 from Shorts, which gives 16, and the code.
    out.U16(static_cast<uint16_t>(16 + code.size()));
    out.U16(9);
    out.U16(static_cast<uint16_t>(code.size()));
    out.U16(9);
    out.Zeros(2);
    Shorts(out, 4);
    out.Bytes(code);
  }
}

// Each part starts with its size in bytes. The text has 3 and a zero that isn't counted, the next
// part 2 + 2 + 16 + 4 = 24, and the last one two runs of 8 + 2 + 8 = 18, so 36.
void StyledHelp(ByteWriter& out, std::endian) {
  out.U32("TEXT"_4);
  out.U32(3);
  out.Bytes("abc\0", 4);
  out.U32(24);
  out.U16(1), out.U16(2), Longs(out, 4), Shorts(out, 2);
  out.U32(36);
  for (int run = 0; run < 2; ++run) Shorts(out, 4), out.Zeros(2), Shorts(out, 4);
}

void ListedHelp(ByteWriter& out, std::endian) {
  out.U32("H001"_4);
  Longs(out, 2);
  out.U16(2);
  for (int place = 0; place < 2; ++place) Longs(out, 1), Shorts(out, 8);
}

// The numbers are written in the wanted order first and the whole block is scrambled afterwards. A
// swap that turned the scrambled bytes directly would not give the expected result; it has to
// reach the numbers beneath.
void Users(ByteWriter& out, std::endian order) {
  ByteWriter users(order);
  users.U16(0xA0A0);
  users.U16(1);
  users.U16(2);
  Longs(users, 1), users.Zeros(80), Shorts(users, 12), Longs(users, 1);
  for (int group = 0; group < 2; ++group) {
    users.U16(3);
    users.PStringSlot("Group", 32);
    users.U16(3);
    Shorts(users, 4);
  }
  std::vector<char> bytes = users.Take();
  ScramblePasswordBlock(bytes);
  out.Bytes(bytes.data(), bytes.size());
}

// Items follow each other without a count, so one wrong length throws off all the later ones. The
// picture's 12 covers its five shorts and two zeros. The first 99 ends the group and the second
// one the list.
void OldForm(ByteWriter& out, std::endian) {
  out.U8(3), out.U8(3);
  out.U16(1);                                                                        // one list:
  out.U8(10), out.U8(0), Shorts(out, 4), out.U32(12), Shorts(out, 5), out.Zeros(2);  // a picture,
  out.U8(18), out.U8(0), Shorts(out, 4);                                             // a group
  out.U8(5), out.U8(0), out.Zeros(28), out.U16(3), out.Zeros(4);                     // with a text
  out.U8(99), out.U8(0);
  out.U8(1), out.U8(0), out.Zeros(28), out.PString("Field"), out.U16(0xFFFE), out.U16(8),
      out.U16(0);
  out.U8(99), out.U8(0);
}

// A sheet takes 32 + 2 + 2 + 5 * 68 = 376 bytes with five platforms and 32 + 2 + 3 * 68 = 238 with
// three. After the 4 bytes in front, 119 large sheets and 188 small ones both take 44744 bytes,
// which is the least length that both sizes divide. There the length alone can't tell the sizes
// apart, and the count must decide.
void StyleSheets(ByteWriter& out, int count, int platforms) {
  out.U16(static_cast<uint16_t>(count)), out.U16(1);
  for (int sheet = 0; sheet < count; ++sheet) {
    out.PStringSlot("Title", 32);
    out.U16(7);
    if (platforms == 5) out.U16(5);
    out.Zeros(static_cast<size_t>(68 * platforms));
  }
}

// The function runs once for each byte order, so it must write the same values both times. The
// lambdas in the table capture nothing, which lets them become this plain pointer.
struct Example {
  const char* name;
  ResType type;
  void (*write)(ByteWriter&, std::endian);
};
// All entries must come back as kSwapped, also those too short for their structure, whose odd
// bytes stay as they are: "ab" is no long, and a PIC# entry of 32 bytes instead of 34 isn't turned
// though the count before it is. FOZv has two forms, and the one that starts with FORM stays
// untouched. A clut stores one less than its number of colours, so 1 stands for two colours of
// four shorts. SheetsOfNoSize has 250 bytes for each sheet, which fits neither size, so just its
// first two shorts turn.
const Example kExamples[] = {
    {"Shorts", "schd"_4, [](auto& out, auto) { Shorts(out, 9), out.U8(1); }},
    {"Longs", "ZvZv"_4, [](auto& out, auto) { Longs(out, 3), out.Zeros(3); }},
    {"FirstLong", "creg"_4, [](auto& out, auto) { Longs(out, 1), out.Bytes("rest", 4); }},
    {"TooShortForItsLong", "creg"_4, [](auto& out, auto) { out.Bytes("ab", 2); }},
    {"Picture", "PICT"_4, [](auto& out, auto) { Shorts(out, 5), out.Bytes("\x11\x01", 2); }},
    {"MovieSettings", "QTab"_4,
     [](auto& out, auto) { Longs(out, 5), Shorts(out, 1), Longs(out, 4); }},
    {"PictureWindow", "PIWZ"_4, [](auto& out, auto) { Longs(out, 2), Shorts(out, 4); }},
    {"PluginPrefs", "plpr"_4,
     [](auto& out, auto) { Longs(out, 1), Shorts(out, 2), Longs(out, 2); }},
    {"ShortStructure", "PRZv"_4, [](auto& out, auto) { out.Zeros(8); }},
    {"MethodList", "TPZv"_4,
     [](auto& out, auto) {
       // An entry takes 32 + 2 + 2 + 8 = 44 bytes. The two bytes after the last entry are too few
       // for another and must stay in place.
       for (int i = 0; i < 2; ++i) out.Zeros(32), Shorts(out, 1), out.Zeros(2), Shorts(out, 4);
       out.Bytes("xy", 2);
     }},
    {"ChoiceLists", "LEZv"_4,
     [](auto& out, auto) {
       out.U16(1), Longs(out, 1), out.Zeros(32), Shorts(out, 1), out.Zeros(4);
     }},
    {"Method", "CCZv"_4, Method},
    {"StyledHelp", "MEHE"_4, StyledHelp},
    {"ListedHelp", "FIHE"_4, ListedHelp},
    {"Users", "PAZv"_4, Users},
    {"OldForm", "FOZv"_4, OldForm},
    {"Form", "FOZv"_4, [](auto& out, auto) { out.Bytes("FORM\0\0\0\x04rest", 12); }},
    {"Fonts", "FON#"_4,
     [](auto& out, auto) {
       // Names are filled up to an even length: "Geneva" takes 7 bytes with its length and gets a
       // zero, "Ab!" takes 4 and gets none.
       out.U16(2), out.U16(3), out.PString("Geneva"), out.U8(0), out.U16(4), out.PString("Ab!");
     }},
    {"Names", "NAM#"_4,
     [](auto& out, auto) {
       out.U32(1), out.U32("List"_4), out.U32(2), out.U16(5), out.Zeros(32), out.U16(6),
           out.Zeros(32);
     }},
    {"Pictures", "PIC#"_4, [](auto& out, auto) { out.U16(1), out.Zeros(32), out.U16(900); }},
    {"PicturesOfWrongSize", "PIC#"_4,
     [](auto& out, auto) { out.U16(1), out.Zeros(30), out.Bytes("ab", 2); }},
    {"Colours", "clut"_4,
     [](auto& out, auto) { Longs(out, 1), out.U16(0), out.U16(1), Shorts(out, 8); }},
    {"LargeSheets", "Styl"_4, [](auto& out, auto) { StyleSheets(out, 4, 5); }},
    {"SmallSheets", "Styl"_4, [](auto& out, auto) { StyleSheets(out, 4, 3); }},
    {"SheetsOfEitherSize", "Styl"_4, [](auto& out, auto) { StyleSheets(out, 119, 5); }},
    {"SmallSheetsOfEitherSize", "Styl"_4, [](auto& out, auto) { StyleSheets(out, 188, 3); }},
    {"SheetsOfNoSize", "Styl"_4, [](auto& out, auto) { out.U16(4), out.U16(1), out.Zeros(1000); }},
    {"Lists", "List"_4, [](auto& out, auto) { out.Bytes("as it is", 8); }},
};

class ResourceOrderTest : public testing::Test {
 protected:
  void SetUp() override {
    // The templates are loaded after the program's resources are open; without either, the tests
    // stop here instead of failing one by one.
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
  }

  static std::string Written(const Example& example, std::endian order) {
    ByteWriter out(order);
    example.write(out, order);
    return std::string(out.View());
  }
};

TEST_F(ResourceOrderTest, NumbersTurnAndNothingElse) {
  for (const Example& example : kExamples) {
    const std::string ours = Written(example, std::endian::big);
    const std::string other = Written(example, std::endian::little);
    std::string data = ours;
    // Out takes big-endian data to little-endian, and SwapResourceData takes it back. The second
    // call works on the result of the first, so it must find counts and sizes that are now in the
    // other order.
    EXPECT_EQ(SwapResourceDataOut(example.type, data), SwapResult::kSwapped) << example.name;
    EXPECT_EQ(data, other) << example.name;
    EXPECT_EQ(SwapResourceData(example.type, data), SwapResult::kSwapped) << example.name;
    EXPECT_EQ(data, ours) << example.name;
  }
}

TEST_F(ResourceOrderTest, UnknownTypesStayAsTheyAre) {
  for (const ResType type : {"what"_4, "fxyz"_4, "lxyz"_4}) {
    std::string data(40, 'x');
    EXPECT_EQ(SwapResourceData(type, data), SwapResult::kUnknownType);
    EXPECT_EQ(data, std::string(40, 'x'));
  }
}

TEST_F(ResourceOrderTest, DamagedMethodKeepsItsFirstLines) {
  // The first line is whole: its size of 16 covers 2 + 2 + 12 bytes. The second claims 9999 bytes
  // where the data ends.
  ByteWriter method;
  method.Zeros(8);
  method.U16(2);
  method.U16(16);
  Shorts(method, 1), method.U16(0), method.Zeros(12);
  method.U16(9999);
  std::string data(method.View());
  EXPECT_EQ(SwapResourceDataOut("CCZv"_4, data), SwapResult::kDamaged);
  // Offset 12 lies behind 8 zeros, the count and the first size. The 1 there reads 01 00, so the
  // first line was turned before the damage was found.
  EXPECT_EQ(data.substr(12, 2), std::string("\1\0", 2));
}

TEST_F(ResourceOrderTest, TokensThatMakeNoSense) {
  // The views have explicit lengths because of the zeros inside. In turn they hold kind 10 (octal
  // 12), kind 37, a literal of type 7, a name that claims 31 characters but has 5, and a number
  // with one of its two bytes.
  for (const std::string_view tokens :
       {std::string_view("\12\0", 2), std::string_view("\x25\0", 2),
        std::string_view("\2\0\7\0", 4), std::string_view("\x9\0\x1f name", 8),
        std::string_view("\1\0\0", 3)}) {
    std::string data(tokens);
    EXPECT_FALSE(SwapTokenStream(true, data));
  }
}

// Whatever a server sends, nothing beside the data is touched, and it comes to an end.
TEST_F(ResourceOrderTest, AnyBytesAreWalkedSafely) {
  // The fixed seed repeats the same damage in each run, so a failure can be found again. Each
  // round cuts a sample at a random length, from nothing to the whole, and overwrites up to three
  // bytes.
  std::mt19937 random(5);
  for (const Example& example : kExamples) {
    const std::string sound = Written(example, std::endian::little);
    for (int round = 0; round < 300; ++round) {
      std::string data = sound.substr(0, random() % (sound.size() + 1));
      for (int i = random() % 4; i > 0 && !data.empty(); --i)
        data[random() % data.size()] = static_cast<char>(random());
      // The copy has exactly the size of the data, so that a memory checker notices one byte too
      // far. A string has a terminator and often spare room behind its text, which would hide
      // that. The results don't matter here, since damaged data may still make sense.
      const std::unique_ptr<char[]> exact(new char[data.size()]);
      std::copy(data.begin(), data.end(), exact.get());
      SwapResourceData(example.type, {exact.get(), data.size()});
      SwapResourceDataOut(example.type, {exact.get(), data.size()});
    }
  }
}

}  // namespace
}  // namespace zv
