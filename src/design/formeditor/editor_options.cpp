/*
 * Keeps designers' choices in two stores. The preferences are read once, at first use, into one
 * shared copy; setting them writes the values that differ, replaces the copy and then tells the
 * open areas. What a user left of a single form is a 48-byte resource in the structure file, whose
 * type carries the user and whose number is the form's. A form with nothing stored starts from the
 * preferences, and one table ties the display flags to both stores.
 */
#include "design/formeditor/editor_options.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string_view>
#include <tuple>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/formeditor/editor_area.h"
#include "toolbox/core/preferences.h"
#include "toolbox/screen/window_help.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr ResType kOptions = "FOpt"_4;
enum OptionNumber : int16_t { kSnaps = 1000, kBandColour = 1002, kStep = 1003, kMarks = 1021 };

// Each with its option and its bit in what is stored for a form.
constexpr struct {
  // A pointer to the member lets a single loop read, compare or write the flags. A new flag needs
  // a free option number and a free bit here.
  bool EditorDisplay::*shows;
  int16_t option;
  uint8_t bit;
} kDisplays[] = {
    {&EditorDisplay::margin, 1005, 0x20},     {&EditorDisplay::rulers, 1006, 0x01},
    {&EditorDisplay::pageBreaks, 1007, 0x40}, {&EditorDisplay::inheritedForm, 1008, 0x80},
    {&EditorDisplay::bands, 1009, 0x08},      {&EditorDisplay::backgroundPage, 1010, 0x02},
    {&EditorDisplay::bandLabels, 1011, 0x10},
};

struct StoredColour {
  be16 red, green, blue;
};

FormEditorOptions ReadOptions() {
  FormEditorOptions options;
  StoredColour colour{};
  if (!OpenPrefsResFile()) return options;
  options.snaps = ReadPrefByte(kOptions, kSnaps, 1) != 0;
  options.step = ReadPrefShort(kOptions, kStep, options.step);
  // Only a result of 0 sets the colour; otherwise the default stays.
  if (ReadPrefResource(kOptions, kBandColour, &colour, sizeof colour, kPreferencesFile) == 0)
    options.bandColour = {static_cast<uint16_t>(colour.red), static_cast<uint16_t>(colour.green),
                          static_cast<uint16_t>(colour.blue)};
  for (const auto& each : kDisplays)
    options.display.*each.shows = ReadPrefByte(kOptions, each.option, 1) != 0;
  options.display.marks = static_cast<uint8_t>(ReadPrefByte(kOptions, kMarks, 0));
  ClosePrefsResFile();
  return options;
}

// The file is read at the first call. Later calls share the same object, so what
// SetFormEditorOptions assigns is seen by later readers.
FormEditorOptions& Options() {
  static FormEditorOptions options = ReadOptions();
  return options;
}

// A resource for each user and form.
struct StoredState {
  // The order and sizes of these fields are the stored format: the format number lies at byte 30
  // and the display bits at byte 47.
  be16 top, left, bottom, right;
  uint8_t unit;
  uint8_t unused1[21];
  be16 format;
  uint8_t unused2[15];
  uint8_t display;
};
// The struct is copied to and from the resource as a whole, so padding would shift its fields.
static_assert(sizeof(StoredState) == 48);
constexpr int16_t kFormat = 2004, kOlderFormat = 13877;

// The user's number fills the lower 24 bits under the tag: user 5 gives 0x66000005. The mask keeps
// the sign bits of a negative number out of the tag. User 0 shares the state of user 1.
ResType TypeOfStates() {
  constexpr uint32_t kTag = 0x66000000, kUser = 0xFFFFFF;
  const int16_t user = GetCurrentUserId();
  return kTag | (static_cast<uint32_t>(user == 0 ? 1 : user) & kUser);
}

}  // namespace

namespace {

// In the order of the menu, not of the bits: the position plus 1 is the menu's choice.
constexpr uint8_t kMarkChoices[] = {0,          kResizingMark, kMethodMark, kTipMark,   kOrderMark,
                                    kLayerMark, kActionMark,   kStyleMark,  kFilterMark};

}  // namespace

uint8_t MarksOfChoice(int32_t choice) {
  const bool isKnown = choice >= 1 && choice <= std::ssize(kMarkChoices);
  return isKnown ? kMarkChoices[choice - 1] : uint8_t{0};
}

// Marks that aren't exactly one of the choices, such as two bits at once, show as 1. kLayerMark is
// at position 5 and gives 6.
int32_t ChoiceOfMarks(uint8_t marks) {
  const auto found = std::ranges::find(kMarkChoices, marks);
  return found == std::end(kMarkChoices)
             ? 1
             : static_cast<int32_t>(found - std::begin(kMarkChoices)) + 1;
}

const FormEditorOptions& GetFormEditorOptions() { return Options(); }

void SetFormEditorOptions(const FormEditorOptions& options) {
  FormEditorOptions& now = Options();
  if (options.snaps != now.snaps) WritePrefByte(kOptions, kSnaps, options.snaps);
  if (options.step != now.step) WritePrefShort(kOptions, kStep, options.step);
  if (!(options.bandColour == now.bandColour)) {
    StoredColour colour;
    // Through the signed type the bits stay the same: 65535 is stored as -1, and the cast in
    // ReadOptions makes it 65535 again.
    colour.red = static_cast<int16_t>(options.bandColour.red);
    colour.green = static_cast<int16_t>(options.bandColour.green);
    colour.blue = static_cast<int16_t>(options.bandColour.blue);
    WritePrefResource(kOptions, kBandColour, &colour, sizeof colour, kPreferencesFile);
  }
  for (const auto& each : kDisplays)
    if (options.display.*each.shows != now.display.*each.shows)
      WritePrefByte(kOptions, each.option, options.display.*each.shows);
  if (options.display.marks != now.display.marks)
    WritePrefByte(kOptions, kMarks, static_cast<int8_t>(options.display.marks));
  // Must come before the areas are told, as GetFormEditorOptions would still give them the old
  // values.
  now = options;
  EditorArea::UseOptionsEverywhere();
}

FormWindowState ReadFormWindowState(int16_t form) {
  FormWindowState state{.display = GetFormEditorOptions().display};
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(TypeOfStates(), form);
  StoredState found;
  // A resource that is too short counts as none; of a longer one the first 48 bytes are read.
  if (!stored || GetHandleSize(stored) < static_cast<Size>(sizeof found)) return state;
  std::memcpy(&found, *stored, sizeof found);
  const Rect content{found.top, found.left, found.bottom, found.right};
  // A place whose title can't be reached, perhaps on a screen that is gone, is dropped. The
  // content then stays empty, which means the usual place.
  if (!EmptyRect(&content) && TitleStripOnScreen(content)) state.content = content;
  if (found.unit <= static_cast<uint8_t>(CanvasUnit::kInches))
    state.display.unit = static_cast<CanvasUnit>(found.unit);
  // The display bits count only in a known format; the place and the unit have been taken by then
  // in either case.
  if (found.format != kFormat && found.format != kOlderFormat) return state;
  for (const auto& each : kDisplays) state.display.*each.shows = (found.display & each.bit) != 0;
  return state;
}

void SaveFormWindowState(int16_t form, const FormWindowState& state) {
  // Zeroed, so that the unused bytes are equal each time and the comparison below sees real
  // differences only. With just rulers and bands shown, display becomes 0x01 | 0x08 = 0x09.
  StoredState stored{};
  stored.top = state.content.top;
  stored.left = state.content.left;
  stored.bottom = state.content.bottom;
  stored.right = state.content.right;
  stored.unit = static_cast<uint8_t>(state.display.unit);
  stored.format = kFormat;
  for (const auto& each : kDisplays)
    if (state.display.*each.shows) stored.display |= each.bit;
  const std::string_view bytes(reinterpret_cast<const char*>(&stored), sizeof stored);
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle before = GetPseudoResource(TypeOfStates(), form);
  // An unchanged state isn't written again.
  if (before && std::string_view(*before, static_cast<size_t>(GetHandleSize(before))) == bytes)
    return;
  // Where the window stood is no loss.
  std::ignore = PutPseudoResource(bytes, TypeOfStates(), form);
}

}  // namespace zv
