// Colours as one number, and fonts by name.

#include <algorithm>
#include <cstdlib>

#include "chart/commands/chart_commands.h"
#include "chart/editor/chart_call.h"
#include "platform/base/bytes.h"
#include "platform/draw/fonts.h"
#include "platform/files/resources.h"
#include "resources/lang/chart_commands.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

enum ColourError : int16_t {
  kWrongPart = 41,
  kNoSuchColour = 42,
  kNoSuchEntry = 43,
  kNoPalette = 61,
  kNoSuchFont = 64,
};

// The program's own; empty: there is none.
std::vector<uint32_t> PaletteColours() {
  constexpr int16_t kChartPalette = 2000, kUsualPalette = 0;
  constexpr size_t kRestOfHeader = 14, kRestOfEntry = 10;
  // The palette for charts comes first; the usual one is read only if that is absent.
  Handle palette = GetResource("pltt"_4, kChartPalette);
  if (!palette) palette = GetResource("pltt"_4, kUsualPalette);
  std::vector<uint32_t> colours;
  if (!palette) return colours;
  ByteReader bytes(*palette, static_cast<size_t>(GetHandleSize(palette)));
  // The count and the 14 bytes skipped make a header of 16 bytes. Each entry is also 16 bytes
  // long: three colour parts of two bytes, then 10 that are skipped.
  const uint16_t count = bytes.U16();
  bytes.Skip(kRestOfHeader);
  for (uint16_t i = 0; i < count; ++i) {
    RGBColor colour;
    colour.red = bytes.U16();
    colour.green = bytes.U16();
    colour.blue = bytes.U16();
    bytes.Skip(kRestOfEntry);
    // If the count promises more entries than the resource holds, reading ends here, before a
    // half-read colour is added. The colours already read are still returned.
    if (!bytes.Ok()) break;
    colours.push_back(PackedColour(colour));
  }
  return colours;
}

int16_t CtMakeColour(ChartCall& call) {
  constexpr ChoiceRange kParts{0, UINT16_MAX};
  // The range is tested before the cast below, which would turn 65536 into 0 without a sign of it.
  for (int n = 1; n <= 3; ++n)
    if (!kParts.Holds(call.Long(n))) return kWrongPart;
  const auto part = [&](int n) { return static_cast<uint16_t>(call.Long(n)); };
  call.Answer(static_cast<int32_t>(PackedColour({part(1), part(2), part(3)})));
  return 0;
}

int16_t CtSplitColour(ChartCall& call) {
  // Tested before the cast, which would make a large colour number of a negative one.
  if (call.Long(1) < 0) return kNoSuchColour;
  const RGBColor colour = ColourOfPacked(static_cast<uint32_t>(call.Long(1)));
  call.PutAll(2, {double(colour.red), double(colour.green), double(colour.blue)});
  return 0;
}

int16_t CtPaletteColour(ChartCall& call) {
  const std::vector<uint32_t> colours = PaletteColours();
  if (colours.empty()) return kNoPalette;
  const int32_t entry = call.Long(1);
  // Entries count from 1, so in a palette of 256 colours 1 and 256 are valid and 0 is not.
  if (entry < 1 || entry > std::ssize(colours)) return kNoSuchEntry;
  call.Answer(static_cast<int32_t>(colours[static_cast<size_t>(entry - 1)]));
  return 0;
}

// Adds up the differences of the three low bytes and ignores the top one. 0x102030 and 0x112040
// are 16 + 0 + 1 = 17 apart. The casts to signed numbers keep a negative difference from wrapping.
int32_t DistanceOf(uint32_t a, uint32_t b) {
  int32_t distance = 0;
  for (const int shift : {0, 8, 16})
    distance +=
        std::abs(static_cast<int32_t>(a >> shift & 0xFF) - static_cast<int32_t>(b >> shift & 0xFF));
  return distance;
}

int16_t CtNearestPaletteIndex(ChartCall& call) {
  const std::vector<uint32_t> colours = PaletteColours();
  if (colours.empty()) return kNoPalette;
  if (call.Long(1) < 0) return kNoSuchColour;
  const auto wanted = static_cast<uint32_t>(call.Long(1));
  // Of equally near colours the first wins. The palette isn't empty here, so there is one to find,
  // and the 1 added below makes its index an entry number that CtPaletteColour accepts.
  const auto nearest = std::ranges::min_element(
      colours, {}, [wanted](uint32_t colour) { return DistanceOf(colour, wanted); });
  call.Answer(static_cast<int32_t>(nearest - colours.begin()) + 1);
  return 0;
}

int16_t CtGetFontName(ChartCall& call) {
  const int32_t font = call.Long(1);
  Str255 name = {0};
  // A number outside the range leaves the name empty, and so ends in the same error as a font
  // without a name.
  if (font >= 0 && font <= INT16_MAX) GetFontName(static_cast<FMFontFamily>(font), name);
  if (name[0] == 0) return kNoSuchFont;
  call.AnswerText(PView(name));
  return 0;
}

// 0 is the system's font, and also what there is no font for.
int16_t CtGetFontNumber(ChartCall& call) {
  const PStr<255> name(call.Text(1));
  Str255 systemFont = {0};
  GetFontName(0, systemFont);
  const FMFontFamily family = FMGetFontFamilyFromName(name.bytes);
  // Family 0 counts only if the text asked for is the name of the system's font; otherwise it
  // means that nothing was found.
  const bool exists = family != kInvalidFontFamily &&
                      (family != 0 || AreTextsEqual(name.View(), PView(systemFont)));
  if (!exists || name.IsEmpty()) return kNoSuchFont;
  call.Answer(family);
  return 0;
}

// The entries marked false have routines that use only their parameters and resources, and no
// page.
constexpr ChartCommand kCommands[] = {
    {kChartColourCommand, CtMakeColour, 0, false},
    {kSplitChartColourCommand, CtSplitColour, 2, false},
    {kChartPaletteColourCommand, CtPaletteColour, 0, false},
    {kChartPaletteNumberCommand, CtNearestPaletteIndex, 0, false},
    {kChartFontNameCommand, CtGetFontName, 0, false},
    {kChartFontNumberCommand, CtGetFontNumber, 0, false},
};

}  // namespace

std::span<const ChartCommand> ColourCommands() { return kCommands; }

}  // namespace zv
