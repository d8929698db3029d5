/*
 * Carries the properties of one menu item from its record into a dialog's boxes, pop-ups and
 * fields, and back. Show fills and enables them; Take reads boxes, pop-ups and key into the
 * record, while the method comes in through TakeTyped alone. fOwners and fPictures, filled by
 * Show, translate pop-up elements into numbers and remember what was selected, so Take must follow
 * a Show for the same item.
 */
#include "design/toolkit/menu_item_details.h"

#include <algorithm>
#include <climits>
#include <iterator>
#include <optional>
#include <string>
#include <utility>

#include "data/assets/picture_library.h"
#include "design/toolkit/named_objects_page.h"
#include "forms/model/records/standard_action.h"
#include "lang/values/array_value.h"
#include "resources/design/toolkit.h"
#include "shell/dialogs.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/views/lists/icon_ref.h"

namespace zv {
namespace {

constexpr char kAction[] = "vStandardAct22", kAccess[] = "tAccess18", kPicture[] = "_bat_me_pict";

// Check boxes, each a bit of one of the item's two bytes.
constexpr struct {
  const char* name;
  uint8_t MenuItemRecord::*byte;
  uint8_t bit;
} kBoxes[] = {{"cbEnabled8", &MenuItemRecord::flags, 0x01},
              {"cbLine6", &MenuItemRecord::flags, 0x02},
              {"cbFace10", &MenuItemRecord::flags, 0x80},
              {"cbFace11", &MenuItemRecord::flags, 0x40},
              {"cbFace12", &MenuItemRecord::flags, 0x20},
              {"cbNewProcess15", &MenuItemRecord::moreFlags, 0x01},
              {"cbShiftMod", &MenuItemRecord::moreFlags, 0x20},
              {"cbSansValid24", &MenuItemRecord::moreFlags, 0x40}};
constexpr uint8_t kEnabled = 0x01, kLine = 0x02, kHasKey = 0x04, kChecked = 0x80;
constexpr char kTextOfLine[] = "(-";

// In the order of the pop-up, whose texts are kStandardActionTexts; two of them are for buttons
// alone.
constexpr int16_t kActions[] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13,
                                14, 17, 31, 18, 19, 20, 21, 22, 23, 32, 24, 25, 26, 27};
// Up to item 15 the number of the text is that of the item; behind it the two texts for buttons
// are skipped. So item 16 shows text 18 and stands for action 17. This must be kept in step with
// kActions.
constexpr int16_t kBeforeButtonActions = 15, kButtonActions = 2;

constexpr size_t kLongestItem = 31;

void SetBit(uint8_t& byte, uint8_t bit, bool isOn) {
  byte = static_cast<uint8_t>(isOn ? byte | bit : byte & ~bit);
}

void SetKey(MenuItemRecord& item, PView key) {
  constexpr char kUnbreakableSpace = '\xCA';
  // Only the first character counts. Without a key the bit is cleared, but the old character stays
  // in item.key.
  const bool hasKey = !key.empty() && key[0] != kUnbreakableSpace;
  SetBit(item.flags, kHasKey, hasKey);
  if (hasKey) item.key = static_cast<uint8_t>(key[0]);
}

bool IsLine(PView text) { return text.empty() || text == "-" || text.starts_with(kTextOfLine); }

// None: the user has left it as it was. What the menu doesn't offer shows as its first item, and
// stays.
std::optional<int16_t> ChosenOf(const NameChoice& choice, int32_t element) {
  // Elements count from 1. An element of 0 wraps to a huge place, so the test of the size turns it
  // away too.
  const auto place = static_cast<size_t>(element) - 1;
  if (element == choice.names.array.current || place >= choice.numbers.size()) return {};
  return choice.numbers[place];
}

// An action that the pop-up lacks gives element 1. Take compares with this same result, so such an
// action survives unless another element is chosen.
int16_t ElementOfAction(int16_t action) {
  const auto* found = std::ranges::find(kActions, action);
  return static_cast<int16_t>(found == std::end(kActions) ? 1 : found - kActions + 1);
}
constexpr int32_t kKept = INT32_MIN;  // a bit beside the picture's number

}  // namespace

void SetTextOfItem(MenuItemRecord& item, PView text) {
  const bool isLine = IsLine(text), wasLine = IsLine(item.text);
  SetBit(item.flags, kLine, isLine);
  // Enabled follows only when the item becomes a line or stops being one. A disabled item that is
  // merely renamed stays disabled. `wasLine` must be found before the text is replaced.
  if (isLine || wasLine) SetBit(item.flags, kEnabled, !isLine);
  item.text = isLine ? std::string_view(kTextOfLine) : text.substr(0, kLongestItem);
}

// --- Showing ---

void MenuItemDetails::Show(const MenuItemRecord* selected) {
  const MenuItemRecord item = selected ? *selected : MenuItemRecord{};
  ShowActions(item.action);
  fOwners = MakeOwnerChoice(item.accessGroup);
  ShowNames(kAccess, fOwners.names);
  ShowPictures(item.picture);
  for (const auto& [name, byte, bit] : kBoxes) {
    SetDialogNumVariable(fDialog, name, (item.*byte & bit) != 0);
    EnableDialogVariableObjects(fDialog, name, selected != nullptr);
  }
  const bool acts = selected && !item.IsSeparator();
  // Must come after the loop over the boxes, which enables "cbEnabled8" for a dividing line as
  // well; here it is disabled again.
  for (const char* part : {kMenuItemMethod, kAction, kAccess, kPicture, kMenuItemKey, "cbEnabled8"})
    EnableDialogVariableObjects(fDialog, part, acts);
}

void MenuItemDetails::ShowNames(PView variable, const TypedValue& names) {
  // The dialog takes over a copy, because ChosenOf later needs the original's current element to
  // tell whether the user chose another.
  OwnedValue copy;
  DuplicateValue(names, copy);
  DefineDialogVariable(fDialog, variable, std::move(copy), true);
}

void MenuItemDetails::ShowActions(int16_t action) {
  OwnedValue names;
  InitTextArrayValue(names);
  for (size_t i = 0; i < std::size(kActions); ++i) {
    const auto item = static_cast<int16_t>(i + 1);
    const bool isBehind = item > kBeforeButtonActions;
    AppendTextArrayElement(
        names, GetIndexedString(kStandardActionTexts[item + (isBehind ? kButtonActions : 0)]));
  }
  names.array.current = ElementOfAction(action);
  DefineDialogVariable(fDialog, kAction, std::move(names), true);
}

void MenuItemDetails::ShowPictures(int32_t picture) {
  // Emptied first, or each Show would add the library's pictures again.
  fPictures = {};
  fPictures.Add(GetIndexedString(kNothingChosenText), 0);
  for (const LibraryPicture& each : ListLibraryPictures()) fPictures.Add(each.name, each.id);
  fPictures.SelectNumber(static_cast<int16_t>(picture & 0xFFFF));  // as menus show it
  ShowNames(kPicture, fPictures.names);
}

// --- Taking ---

void MenuItemDetails::Take(MenuItemRecord& item) const {
  // Must be asked before the loop below changes the bits.
  const bool wasLine = item.IsSeparator();
  for (const auto& [name, byte, bit] : kBoxes)
    SetBit(item.*byte, bit, GetDialogNumVariable(fDialog, name) != 0);
  // When the box for a line was switched, the text has to follow. SetTextOfItem still sees the old
  // text and so also sets or clears the enabled bit, overriding what its box said.
  if (wasLine != item.IsSeparator())
    SetTextOfItem(item, wasLine ? TextOf(kNewMenuItemText) : std::string(kTextOfLine));
  const int32_t action = GetDialogNumVariable(fDialog, kAction);
  if (action >= 1 && action <= std::ssize(kActions) && action != ElementOfAction(item.action))
    item.action = kActions[action - 1];
  // Comes after the action is settled, so that the check mark matches the new one.
  SetBit(item.moreFlags, kChecked, item.action == kApplicationModeAction);
  if (const auto group = ChosenOf(fOwners, GetDialogNumVariable(fDialog, kAccess)))
    item.accessGroup = *group;
  // Number 0 is stored as plain 0, others on top of kStructurePictureIcon: 12 gives
  // kStructurePictureIcon + 12. The bit in kKept is carried over in both cases.
  if (const auto picture = ChosenOf(fPictures, GetDialogNumVariable(fDialog, kPicture)))
    item.picture = (item.picture & kKept) | (*picture == 0 ? 0 : kStructurePictureIcon + *picture);
  SetKey(item, GetDialogTextVariable(fDialog, kMenuItemKey));
}

void MenuItemDetails::TakeTyped(MenuItemRecord& item, PView variable, PView text) {
  if (DialogNameEquals(variable, kMenuItemKey)) SetKey(item, text);
  if (DialogNameEquals(variable, kMenuItemMethod)) item.method = text.substr(0, kLongestItem);
}

}  // namespace zv
