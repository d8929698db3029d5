// Which keys accept and cancel an entry, and add a record to a subform.
#include <algorithm>
#include <array>
#include <string>

#include "lang/interp/scheduler/process_events.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menu_keys.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/shell/preferences.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Places in kKeyTexts: the two prompts. The names of keys start right after the first, at 2.
constexpr int16_t kPressKey = 1, kPressAnotherKey = 33;
constexpr int16_t kModifiers[] = {kCommandModifier, kShiftModifier, kOptionModifier,
                                  kControlModifier};

struct KeyAction {
  const char *text, *button, *modifier;
  DisplaySetting setting;
};
// The dialog's arrays follow the order of these rows; the stored order comes from `setting`
// instead.
constexpr KeyAction kActions[] = {
    {"keyaccept", "Btnaccept", "accmod", kAcceptKey},
    {"keycancel", "Btncancel", "cmod", kCancelKey},
    {"keyaddsub", "Btnaddsub", "addsubmod", kAddSubrecordKey},
};

std::array<int16_t, std::size(kActions)> gKeys;  // as the open dialog shows them

// Named keys follow the first text, in the order of their table.
PStr<255> NameOfKey(int16_t key) {
  constexpr uint8_t kFirstVisible = ' ' + 1;
  // A key is a key code in the high byte and a character in the low one, so 0x0061 is code 0 with
  // "a".
  const auto code = static_cast<uint8_t>(key >> 8), character = static_cast<uint8_t>(key);
  const auto named = std::ranges::find(kNamedKeys, code, &NamedKey::code);
  // A code from the table gets its name only if the character is below 33 or is the table's own.
  // The same code with another visible character shows that character.
  if (named != std::end(kNamedKeys) && (character < kFirstVisible || character == named->character))
    return GetIndexedString(kKeyTexts[named - std::begin(kNamedKeys) + kPressKey + 1]);
  return PStr<255>(std::string(1, static_cast<char>(character)));
}

// Gives accmod1 to accmod4 for the first action, in the order of kModifiers.
std::string ModifierVariable(const KeyAction& action, size_t i) {
  return action.modifier + std::to_string(i + 1);
}

void ShowModifiers(DialogContext& dialog, const KeyAction& action, int modifiers) {
  for (size_t i = 0; i < std::size(kModifiers); ++i)
    SetDialogNumVariable(dialog, ModifierVariable(action, i), (modifiers & kModifiers[i]) != 0);
}

// Collects just the four flags of kModifiers, so others that the event of the key press carried
// don't get into what is stored.
int16_t ModifiersOf(DialogContext& dialog, const KeyAction& action) {
  int modifiers = 0;
  for (size_t i = 0; i < std::size(kModifiers); ++i)
    if (GetDialogNumVariable(dialog, ModifierVariable(action, i)) != 0) modifiers |= kModifiers[i];
  return static_cast<int16_t>(modifiers);
}

struct KeyChoice {
  int16_t key = 0, modifiers = 0;

  uint8_t Code() const { return static_cast<uint8_t>(key >> 8); }
  // Key 0 is no key and equals nothing, not even itself, so two actions without keys don't clash.
  // The characters aren't compared: the key code and the modifiers decide.
  bool IsSameAs(const KeyChoice& other) const {
    return key != 0 && other.key != 0 && Code() == other.Code() && modifiers == other.modifiers;
  }
  bool TypesText() const {
    // Shift and Option don't exempt a key, as they still type characters; Command and Control do.
    const bool isCommand = modifiers & (kCommandModifier | kControlModifier);
    return key != 0 && !isCommand &&
           std::ranges::find(kTypingKeys, Code(), &TypingKey::code) != std::end(kTypingKeys);
  }
  bool IsOfMenu() const {
    return key != 0 && IsMenuKey({.what = kKeyDown,
                                  .message = static_cast<uint16_t>(key),
                                  .modifiers = static_cast<uint16_t>(modifiers)});
  }
  bool operator==(const KeyChoice&) const = default;
};
using KeyChoices = std::array<KeyChoice, std::size(kActions)>;

KeyChoices StoredKeys() {
  KeyChoices keys;
  for (size_t i = 0; i < keys.size(); ++i) {
    const auto setting = static_cast<size_t>(kActions[i].setting);
    // The modifiers sit in the element right after the key.
    keys[i] = {gDisplaySettings[setting], gDisplaySettings[setting + 1]};
  }
  return keys;
}

KeyChoices ChosenKeys(DialogContext& dialog) {
  KeyChoices keys;
  for (size_t i = 0; i < keys.size(); ++i) keys[i] = {gKeys[i], ModifiersOf(dialog, kActions[i])};
  return keys;
}

void Load(DialogContext& dialog) {
  const KeyChoices stored = StoredKeys();
  for (size_t i = 0; i < stored.size(); ++i) {
    gKeys[i] = stored[i].key;
    SetDialogTextVariable(dialog, kActions[i].text, NameOfKey(gKeys[i]));
    ShowModifiers(dialog, kActions[i], stored[i].modifiers);
  }
}

void AskForKey(DialogContext& dialog, size_t i, int16_t text) {
  BeginDialogUpdate(dialog);
  SetDialogTextVariable(dialog, kActions[i].text, GetIndexedString(kKeyTexts[text]));
  EndDialogUpdate(dialog);
}

// Those that open menus would never reach an entry.
bool OpensMenu(const EventRecord& event) {
  // A key that opens the menu bar arrives as a mouse press there; the last test tells it from a
  // real click.
  WindowRef window;
  return event.what == kMouseDown && FindWindow(event.where, &window) == kInMenuBar &&
         IsMenuBarPressedByKey();
}

// A click leaves the key as it is.
void CaptureKey(DialogContext& dialog, size_t i) {
  constexpr uint16_t kMask =
      EventMaskOf(kMouseDown) | EventMaskOf(kKeyDown) | EventMaskOf(kUpdateEvent);
  EndDialogUpdate(dialog);  // whoever was told of the click has begun one
  AskForKey(dialog, i, kPressKey);
  EventRecord event;
  for (;;) {
    // Stopping and quitting are tested before `came`, so that a wait without events can end, too.
    const bool came = ProcGetNextEvent(kMask, event, 10);
    if (gProcesses.MustStop() || HasProcessMessage(kQuitMessage)) break;
    if (!came) continue;
    if (event.what == kUpdateEvent) {
      DialogHandleEvent(dialog, event);
    } else if (OpensMenu(event)) {
      AskForKey(dialog, i, kPressAnotherKey);
    } else {
      break;
    }
  }
  // Makes up for the update ended at the start; whoever began it still expects it to be open.
  BeginDialogUpdate(dialog);
  if (event.what == kKeyDown) {
    gKeys[i] = static_cast<int16_t>(event.message);
    ShowModifiers(dialog, kActions[i], event.modifiers);
  }
  // After a click this puts the old name back in place of the prompt.
  SetDialogTextVariable(dialog, kActions[i].text, NameOfKey(gKeys[i]));
}

void Hit(DialogContext& dialog, PView object) {
  for (size_t i = 0; i < std::size(kActions); ++i)
    if (DialogNameEquals(object, kActions[i].button)) CaptureKey(dialog, i);
}

// Who accepts with "a" can't type it any more. Keys that stay as they were stored are left alone.
bool Check(DialogContext& dialog) {
  const KeyChoices keys = ChosenKeys(dialog), stored = StoredKeys();
  TextId message;
  for (size_t i = 0; i < keys.size(); ++i) {
    // Only the unchanged key itself is skipped here. A changed one is still compared with it
    // below, so it can't take over a stored key unnoticed.
    if (keys[i] == stored[i]) continue;
    const auto isSame = [&](const KeyChoice& other) { return keys[i].IsSameAs(other); };
    // Later tests overwrite earlier ones, so for one action "taken" goes before "types text", and
    // that before "of a menu". The user gets a single alert.
    if (keys[i].IsOfMenu()) message = kKeyIsOfMenuText;
    if (keys[i].TypesText()) message = kKeyTypesTextText;
    if (std::ranges::count_if(keys, isSame) > 1) message = kKeyIsTakenText;  // it is one of them
  }
  if (message) Alert(message);
  return !message;
}

void Store(DialogContext& dialog) {
  const KeyChoices chosen = ChosenKeys(dialog);
  if (chosen == StoredKeys()) return;
  // Laid out like the settings from kAddSubrecordKey on, two values for each action, key first.
  // Even one change writes the whole table, so the other actions go along as the dialog shows
  // them.
  std::array<be16, 2 * std::size(kActions)> keys;
  for (size_t i = 0; i < chosen.size(); ++i) {
    const auto place = static_cast<size_t>(kActions[i].setting - kAddSubrecordKey);
    keys[place] = chosen[i].key;
    keys[place + 1] = chosen[i].modifiers;
  }
  WritePrefResource("KEYS"_4, -1, keys.data(), sizeof keys, kStructurePreferences);
}

}  // namespace

void InstallKeySettings() {
  RegisterPreferencePage(
      {.formPage = kKeyPreferences, .Load = Load, .Hit = Hit, .Check = Check, .Store = Store});
}

}  // namespace zv
