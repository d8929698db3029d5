/*
 * Converts colours between packed numbers and RGB values, then follows colour numbers through a
 * palette, the current port, the interface colours and the look handlers. Many results depend on
 * the look in the settings, which the tests change as they go. The palette fixture adds a resource
 * whose entries tell their own number, so an expected colour shows which entry was taken.
 */
#include "toolbox/screen/colours.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/core/scopes.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

constexpr RGBColor kRed{0xFFFF, 0, 0};

TEST(ColoursTest, PackedInBothOrders) {
  // Each byte is doubled to fill 16 bits, so 0x80 becomes 0x8080. The way back keeps the high
  // byte: 0x80FF gives 0x80.
  EXPECT_EQ(LongToRGB(0x00FF8000), (RGBColor{0xFFFF, 0x8080, 0}));
  EXPECT_EQ(RGBToLong({0xFFFF, 0x8080, 0x80FF}), 0x00FF8080);
  // In this order red sits in the lowest byte, where LongToRGB has blue.
  EXPECT_EQ(RGBFromLong(0x000000FF), kRed);
  EXPECT_EQ(LongFromRGB(kRed), 0x000000FF);
  EXPECT_EQ(DarkenColor(kRed), (RGBColor{0x7FFF, 0, 0}));
  EXPECT_EQ(DarkenColor({0x8000, 0x8000, 0x8000}), (RGBColor{0x4000, 0x4000, 0x4000}));
  // The strongest part is halved and the weaker two are quartered here: 0x1000 becomes 0x400. The
  // equal parts of the grey above are all just halved.
  EXPECT_EQ(DarkenColor({0x1000, 0x2000, 0x8000}), (RGBColor{0x400, 0x800, 0x4000}));
}

class PaletteColours : public testing::Test {
 protected:
  // Entry n is the grey n, but for the last, which is red.
  void SetUp() override {
    OpenTestResources();
    ByteWriter palette;
    // The header takes 16 bytes, the count and 14 zeros. Each entry takes 16 too, three colour
    // parts of 2 bytes and 10 zeros.
    palette.U16(256);
    palette.Zeros(14);
    for (int i = 0; i < 256; ++i) {
      // Times 257 repeats the byte: 16 becomes 0x1010, which packs back to 0x10.
      const uint16_t level = static_cast<uint16_t>(i * 257);
      for (const uint16_t part :
           {level, uint16_t(i < 255 ? level : 0), uint16_t(i < 255 ? level : 0)})
        palette.U16(part);
      palette.Zeros(10);
    }
    AddResource(NewHandleOf(palette.Data(), palette.Size()), "pltt"_4, 1010, nullptr);
  }
};

TEST_F(PaletteColours, NumbersOfTheDatabase) {
  // Number 0 gives black as foreground but white as background, and 1 the reverse. Numbers from
  // 256 on name palette entries, so 272 is entry 16. The last entry is 511, and 600 beyond it gets
  // that red too.
  const struct {
    int32_t foreground, background;
    ColourPair expected;
  } cases[] = {{0, 0, {0x000000, 0xFFFFFF}},
               {1, 1, {0xFFFFFF, 0x000000}},
               {2, 2, {0xDD0806, 0xDD0806}},
               {1000, 1001, {-1, -2}},
               {256 + 16, 256 + 17, {0x101010, 0x111111}},
               {600, 511, {0xFF0000, 0xFF0000}}};
  for (const auto& c : cases) {
    const ColourPair colours = GetColorByIndex(c.foreground, c.background);
    EXPECT_EQ(colours.foreground, c.expected.foreground) << c.foreground;
    EXPECT_EQ(colours.background, c.expected.background) << c.background;
  }
  EXPECT_EQ(FindPaletteColorIndex(0x101010), 16);
  // The search wants an exact match and gives -1 without one, whereas FindPaletteEntry falls back
  // to 0.
  EXPECT_EQ(FindPaletteColorIndex(0x123456), -1);
  EXPECT_EQ(FindPaletteEntry(LongToRGB(0x123456), 7), 0);
}

TEST_F(PaletteColours, ThePortTakesThem) {
  const StPort port(CreateNewPort());
  SetStandardColor(0, 0);
  EXPECT_EQ(SavePortColors().foreground, LongToRGB(0));
  EXPECT_EQ(SavePortColors().background, LongToRGB(0xFFFFFF));
  SetStandardColor(256 + 16, kLookBackground);
  EXPECT_EQ(SavePortColors().foreground, LongToRGB(0x101010));
  EXPECT_EQ(SavePortColors().background, LongToRGB(0xFFFFFF));
  gSettings.look = 2;
  SetStandardColor(kLookForeground, kLookBackground);
  EXPECT_EQ(SavePortColors().background, (RGBColor{0xC000, 0xC000, 0xC000}));
  // On a printed page the background stays white although look 2 is still set and gave grey in the
  // port before.
  const DrawTestPage page({0, 0, 10, 10});
  const StPort onPaper(page.Port());
  SetStandardColor(kLookForeground, kLookBackground);
  EXPECT_EQ(SavePortColors().background, LongToRGB(0xFFFFFF));
}

TEST_F(PaletteColours, TheInterfaceTakesThoseOfItsResources) {
  EXPECT_EQ(GetInterfaceColorEntry(2), 0xDDDDDD);
  AddResource(NewHandleOf("\xC0\0\xC0\0\xC1\0", 6), "RGB "_4, 0, nullptr);
  gSettings.look = 3;
  UpdateInterfaceColors();
  // The resource holds red, green and blue as 16-bit parts. The entry has blue in its highest
  // byte, so 0xC1 comes first.
  EXPECT_EQ(GetInterfaceColorEntry(2), 0xC1C0C0);
  gSettings.look = 6;
  UpdateInterfaceColors();
  EXPECT_EQ(GetInterfaceColorEntry(2), 0xDDDDDD);
  EXPECT_EQ(GetInterfaceColorEntry(7), 0);
}

TEST(LookHandlerTest, NumbersThatAreNoneGiveTheTheme) {
  struct Look final : VLookHandler {
    // Every handler answers with its own number as the colour, which shows which one was chosen.
    explicit Look(int32_t number) : fNumber(number) {}
    int32_t DrawElement(VPainter&, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t,
                        const VString*, const void*) override {
      return 1;
    }
    int32_t GetColor(int32_t) override { return fNumber; }
    bool GetFont(int32_t, VString&, int16_t&, bool&, bool&) override { return false; }
    int32_t GetMetric(int32_t) override { return 0; }
    int32_t fNumber;
  };
  EXPECT_EQ(GetDefaultColor(0), 0xFFFFFF);
  EXPECT_EQ(GetDefaultColor(11), 0x0000FF);
  EXPECT_EQ(GetDefaultColor(17), -1);
  for (const int32_t look : {1, 6}) SetLookHandler(look, std::make_unique<Look>(look));
  // Handlers stand at 1 and 6. The numbers 0, 8 and -1 have none and all end at handler 6.
  for (const int32_t look : {0, 6, 8, -1}) EXPECT_EQ(GetLookHandler(look)->GetColor(0), 6);
  gSettings.look = 1;
  EXPECT_EQ(GetDefaultColor(0), 1);
}

}  // namespace
}  // namespace zv
