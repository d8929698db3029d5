/*
 * Holds the state shared by all callers for screens and the cursor, and makes palettes, colour
 * tables and colour conversions. The screen list is built at first use with one default screen,
 * and later changes describe the existing devices anew. The current device is kept apart from that
 * list and falls back to the first screen when null. Colour tables and cursors come from resources
 * first and from built-in data otherwise. A cursor's id is known to SetCursor only if GetCursor
 * has fetched the same bytes before.
 */
#include "platform/draw/draw_screen.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_cursor_images.h"
#include "platform/draw/draw_image.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_stored.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

constexpr int kScreenDepth = 32;
// Top, left, bottom, right: 1280 wide and 800 high.
constexpr Rect kDefaultScreen{0, 0, 800, 1280};

// The first device is the main screen. The gray region is the union of all screen rectangles, and
// one depth holds for all of them.
struct Screens {
  std::vector<GDHandle> devices;
  OwnedRegion gray = MakeRegion();
  int depth = kScreenDepth;
};

void DescribeScreen(GDHandle device, const Rect& rect, int depth) {
  (*device)->rect = rect;
  (*device)->flags = 1;
  PixMap& map = **(*device)->map;
  // The old table goes first, since the assignment below replaces the whole map and with it the
  // only pointer to the table held here.
  DisposeCTable(map.table);
  map = DescribePixMap(depth, rect);
  map.table = GetCTable(map.pixelSize);  // none for direct pixels
}

// Devices are reused by position, so a handle stays valid as long as its place in the list does.
// Going from three screens to one disposes of the third, then the second. At least one rectangle
// is needed, because GetMainDevice takes the front of the list.
void SetScreens(Screens& screens, std::span<const Rect> rects) {
  while (screens.devices.size() > rects.size()) {
    GDHandle device = screens.devices.back();
    // A current device must not outlive its handle; null brings back the main screen. During the
    // first setup the list is empty, so this loop does not run and GetGDevice cannot enter
    // AllScreens from within its own initialiser.
    if (GetGDevice() == device) SetGDevice(nullptr);
    // From the inside out, as the table is reached through the map and the map through the device.
    DisposeCTable((**(*device)->map).table);
    DisposeHandle(reinterpret_cast<Handle>((*device)->map));
    DisposeHandle(reinterpret_cast<Handle>(device));
    screens.devices.pop_back();
  }
  SetEmptyRgn(screens.gray.get());
  for (size_t i = 0; i < rects.size(); ++i) {
    if (i == screens.devices.size()) {
      // Both records start zeroed, so DescribeScreen finds a null table in the new map and has
      // nothing to dispose of.
      auto device = reinterpret_cast<GDHandle>(NewHandleClear(sizeof(GDevice)));
      (*device)->map = reinterpret_cast<PixMapHandle>(NewHandleClear(sizeof(PixMap)));
      screens.devices.push_back(device);
    }
    DescribeScreen(screens.devices[i], rects[i], screens.depth);
    UnionRgn(screens.gray.get(), MakeRegion(rects[i]).get(), screens.gray.get());
  }
}

// Made on the first call and kept until the process ends, so references and the gray region stay
// usable throughout.
Screens& AllScreens() {
  static Screens* screens = [] {
    auto* made = new Screens;
    SetScreens(*made, {&kDefaultScreen, 1});
    return made;
  }();
  return *screens;
}

bool IsScreen(GDHandle device) {
  const auto& devices = AllScreens().devices;
  return std::find(devices.begin(), devices.end(), device) != devices.end();
}

GDHandle currentDevice = nullptr;  // null: the main screen

}  // namespace

void DrawSetScreens(std::span<const Rect> screens) { SetScreens(AllScreens(), screens); }

// Each screen keeps its rectangle; only its map and colour table are made anew.
void DrawTestScreenDepth(int depth) {
  Screens& screens = AllScreens();
  screens.depth = depth;
  for (GDHandle device : screens.devices) DescribeScreen(device, (*device)->rect, depth);
}

GDHandle GetMainDevice() { return AllScreens().devices.front(); }
GDHandle GetDeviceList() { return GetMainDevice(); }

// Null both after the last screen and for a device that is not in the list, such as an offscreen
// one.
GDHandle GetNextDevice(GDHandle device) {
  const auto& devices = AllScreens().devices;
  auto at = std::find(devices.begin(), devices.end(), device);
  return at == devices.end() || at + 1 == devices.end() ? nullptr : at[1];
}

Boolean TestDeviceAttribute(GDHandle device, int16_t attribute) {
  switch (attribute) {
    case kDeviceIsMain: return device == GetMainDevice();
    case kDeviceIsScreen:
    case kDeviceIsActive: return IsScreen(device);
    default: return false;
  }
}

GDHandle GetGDevice() { return currentDevice ? currentDevice : GetMainDevice(); }
void SetGDevice(GDHandle device) { currentDevice = device; }

// Bit 0 of flags asks for colour, and it counts only when bit 0 of whichFlags is set. So
// whichFlags 1 with flags 0 asks for no colour and gets 0, while whichFlags 0 accepts the screen's
// depth whatever flags holds.
int16_t HasDepth(GDHandle device, int16_t depth, int16_t whichFlags, int16_t flags) {
  const bool wantsColor = !(whichFlags & 1) || (flags & 1);
  return IsScreen(device) && depth == AllScreens().depth && wantsColor;
}

// Changes nothing: it succeeds only for the depth that the screens already have.
OSErr SetDepth(GDHandle device, int16_t depth, int16_t whichFlags, int16_t flags) {
  return HasDepth(device, depth, whichFlags, flags) ? 0 : kDrawDepthError;
}

RgnHandle GetGrayRgn() { return AllScreens().gray.get(); }

// --- Colours ---

namespace {

// A stored 'pltt': a count and 14 bytes, then the entries.
struct StoredPaletteEntry {
  StoredRGB rgb;
  be16 usage, tolerance;
  be16 spare[3];
};
// GetEntryColor steps through the raw bytes by this size.
static_assert(sizeof(StoredPaletteEntry) == 16);

constexpr RGBColor Gray(int level) {
  const auto part = static_cast<uint16_t>(level);
  return {part, part, part};
}

// White first and black last, as every standard table has them.
std::vector<RGBColor> StandardColors(int depth) {
  constexpr uint16_t kCube[] = {0xFFFF, 0xCCCC, 0x9999, 0x6666, 0x3333, 0};
  constexpr uint16_t kRamp[] = {0xEEEE, 0xDDDD, 0xBBBB, 0xAAAA, 0x8888,
                                0x7777, 0x5555, 0x4444, 0x2222, 0x1111};
  switch (depth) {
    case 1: return {Gray(0xFFFF), Gray(0)};
    case 2: return {Gray(0xFFFF), Gray(0xAAAA), Gray(0x5555), Gray(0)};
    case 4:
      return {
          Gray(0xFFFF),        {0xFFFF, 0xFFFF, 0}, {0xFFFF, 0x6666, 0}, {0xDDDD, 0, 0},
          {0xFFFF, 0, 0x9999}, {0x3333, 0, 0x9999}, {0, 0, 0xCCCC},      {0, 0x9999, 0xFFFF},
          {0, 0xAAAA, 0},      {0, 0x6666, 0},      {0x6666, 0x3333, 0}, {0x9999, 0x6666, 0x3333},
          Gray(0xBBBB),        Gray(0x8888),        Gray(0x4444),        Gray(0)};
    default: break;
  }
  std::vector<RGBColor> colors;
  for (uint16_t red : kCube)
    for (uint16_t green : kCube)
      for (uint16_t blue : kCube) colors.push_back({red, green, blue});
  // The cube's last colour is 0, 0, 0; it is taken out here and added again at the very end, as
  // index 255.
  colors.pop_back();  // black
  for (uint16_t part : kRamp) colors.push_back({part, 0, 0});
  for (uint16_t part : kRamp) colors.push_back({0, part, 0});
  for (uint16_t part : kRamp) colors.push_back({0, 0, part});
  for (uint16_t part : kRamp) colors.push_back(Gray(part));
  colors.push_back(Gray(0));
  return colors;
}

}  // namespace

PaletteHandle GetNewPalette(int16_t id) {
  Handle palette = GetResource("pltt"_4, id);
  // HandToHand puts a copy in place of the resource's handle, so the caller's changes don't reach
  // the resource.
  if (!palette || HandToHand(&palette)) return nullptr;
  return palette;
}

void GetEntryColor(PaletteHandle palette, int16_t index, RGBColor* out) {
  *out = {};
  if (!palette || index < 0) return;
  // Entry 2 starts at 16 + 2 * 16 = 48. The sum is 32-bit because high indexes pass the int16_t
  // range. What is left of the handle goes along as the limit and may be negative.
  const int32_t at = 16 + index * static_cast<int32_t>(sizeof(StoredPaletteEntry));
  DrawReadRGB(*palette + at, GetHandleSize(palette) - at, out);
}

CTabHandle GetCTable(int16_t id) {
  if (Handle stored = GetResource("clut"_4, id)) {
    // A resource that can't be read as a table falls through to the standard ones, just like a
    // missing one.
    if (CTabHandle table = DrawReadColorTable(*stored, GetHandleSize(stored))) return table;
  }
  if (id != 1 && id != 2 && id != 4 && id != 8) return nullptr;
  const std::vector<RGBColor> colors = StandardColors(id);
  // Eight bytes of header, then the entries. The size field holds the last index, not the count:
  // 255 for 256 colours.
  auto table = reinterpret_cast<CTabHandle>(
      NewHandle(static_cast<Size>(8 + colors.size() * sizeof(ColorSpec))));
  if (!table) return nullptr;
  (*table)->seed = id;
  (*table)->flags = 0;
  (*table)->size = static_cast<int16_t>(colors.size() - 1);
  for (size_t i = 0; i < colors.size(); ++i)
    (*table)->table[i] = {static_cast<int16_t>(i), colors[i]};
  return table;
}

void DisposeCTable(CTabHandle table) {
  if (table) DisposeHandle(reinterpret_cast<Handle>(table));
}

void RGB2HSL(const RGBColor* rgb, HSLColor* hsl) {
  const double red = rgb->red, green = rgb->green, blue = rgb->blue;
  const double most = std::max({red, green, blue}), least = std::min({red, green, blue});
  const double range = most - least, sum = most + least;
  double hue = 0, saturation = 0;
  // Grays skip this and keep hue and saturation at 0, which avoids dividing by zero. With a range
  // above 0, neither divisor below can be zero.
  if (range > 0) {
    saturation = range / (sum <= 65535 ? sum : 131070 - sum);
    // Counted in sixths of the circle: red at 0, green at 2, blue at 4. Pure blue gives 4, stored
    // as 4 / 6 * 65535 = 43690.
    hue = most == red     ? (green - blue) / range
          : most == green ? 2 + (blue - red) / range
                          : 4 + (red - green) / range;
    // Reds with more blue than green come out negative: full red with full blue gives -1, which
    // becomes 5.
    if (hue < 0) hue += 6;
  }
  hsl->hue = static_cast<uint16_t>(std::lround(hue / 6 * 65535));
  hsl->saturation = static_cast<uint16_t>(std::lround(saturation * 65535));
  hsl->lightness = static_cast<uint16_t>(std::lround(sum / 2));
}

// Works back from lightness: the parts spread evenly around it, from least to least + range. The
// spread is widest at half lightness and zero at black and white.
void HSL2RGB(const HSLColor* hsl, RGBColor* rgb) {
  const double lightness = hsl->lightness / 65535.0, saturation = hsl->saturation / 65535.0;
  const double range = saturation * (1 - std::fabs(2 * lightness - 1));
  const double least = lightness - range / 2;
  // The part is full within 1/6 of its own hue and gone beyond 1/3.
  auto part = [&](double ownHue) {
    double distance = std::fabs(hsl->hue / 65535.0 - ownHue);
    // Hue is a circle, so 0.95 lies 0.05 from red at 0, not 0.95.
    distance = std::min(distance, 1 - distance);
    // At a distance of 1/4 the share is 2 - 1.5 = 0.5.
    const double share = std::clamp(2 - 6 * distance, 0.0, 1.0);
    return static_cast<uint16_t>(std::lround((least + range * share) * 65535));
  };
  *rgb = {part(0), part(1 / 3.0), part(2 / 3.0)};
}

// --- Cursors ---

namespace {

// The default state is the arrow with id 0, which InitCursor restores by assigning an empty value.
struct ShownCursor {
  Cursor image = BuiltInCursor(CursorImage::arrow);
  int id = 0;
};
ShownCursor shownCursor;

// SetCursor gets an image only; its id is that of the cursor last fetched with these bytes.
std::map<std::string, int>& FetchedCursors() {
  static auto* cursors = new std::map<std::string, int>;
  return *cursors;
}

std::string BytesOf(const Cursor& cursor) {
  return {reinterpret_cast<const char*>(&cursor), sizeof cursor};
}

// Each image gets one handle, made at the first request and shared by later ones. A failed
// allocation leaves the slot null, so the next call tries again. Slot 0 stays unused, as ids start
// at 1.
CursHandle BuiltInCursorHandle(int16_t id) {
  static CursHandle handles[kCursorWatch + 1] = {};
  if (id < kCursorIBeam || id > kCursorWatch) return nullptr;
  CursHandle& handle = handles[id];
  if (!handle) {
    handle = reinterpret_cast<CursHandle>(NewHandle(sizeof(Cursor)));
    if (!handle) return nullptr;
    **handle = BuiltInCursor(static_cast<CursorImage>(id));
  }
  return handle;
}

}  // namespace

const Cursor& DrawCurrentCursor() { return shownCursor.image; }

void InitCursor() { shownCursor = {}; }

// An image that no fetch has recorded gets id -1.
void SetCursor(const Cursor* cursor) {
  const auto fetched = FetchedCursors().find(BytesOf(*cursor));
  shownCursor = {*cursor, fetched == FetchedCursors().end() ? -1 : fetched->second};
}

CursHandle GetCursor(int16_t id) {
  Handle resource = GetResource("CURS"_4, id);
  // A resource shorter than a Cursor is treated as missing, since reading the record would run
  // past its end.
  const bool whole = resource && GetHandleSize(resource) >= static_cast<Size>(sizeof(Cursor));
  CursHandle cursor = whole ? reinterpret_cast<CursHandle>(resource) : BuiltInCursorHandle(id);
  if (cursor) FetchedCursors()[BytesOf(**cursor)] = id;
  return cursor;
}

OSStatus SetThemeCursor(int16_t cursor) {
  CursorImage image;
  switch (cursor) {
    case kThemeArrow: image = CursorImage::arrow; break;
    case kThemeCopyArrow: image = CursorImage::copyArrow; break;
    case kThemeClosedHand: image = CursorImage::closedHand; break;
    case kThemeOpenHand: image = CursorImage::openHand; break;
    case kThemeResizeLeftRight: image = CursorImage::resizeLeftRight; break;
    // An unknown theme cursor leaves the shown one as it was.
    default: return -50;
  }
  // Theme ids lie apart from resource lookups by image: cursor 17 is reported as -1017, and the
  // theme arrow as -1000, not 0.
  shownCursor = {BuiltInCursor(image), -1000 - cursor};
  return 0;
}

int DrawTestCursor() { return shownCursor.id; }

}  // namespace zv
