// Which keys accept and cancel an entry, and add a record to a subform.
#include <algorithm>
#include <array>
#include <string>

#include "lang/interp/scheduler/process_events.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

constexpr int16_t kKeyNames = 1018, kPressKey = 1, kPressAnotherKey = 33;
constexpr int16_t kModifiers[] = {kCommandModifier, kShiftModifier, kOptionModifier,
                                  kControlModifier};

struct KeyAction {
  const char *text, *button, *modifier;
  DisplaySetting setting;
};
constexpr KeyAction kActions[] = {
    {"keyaccept", "Btnaccept", "accmod", kAcceptKey},
    {"keycancel", "Btncancel", "cmod", kCancelKey},
    {"keyaddsub", "Btnaddsub", "addsubmod", kAddSubrecordKey},
};

std::array<int16_t, std::size(kActions)> gKeys;  // as the open dialog shows them

// Named keys follow the first text, in the order of their table.
PStr<255> NameOfKey(int16_t key) {
  constexpr uint8_t kFirstVisible = ' ' + 1;
  const auto code = static_cast<uint8_t>(key >> 8), character = static_cast<uint8_t>(key);
  const auto named = std::ranges::find(kNamedKeys, code, &NamedKey::code);
  if (named != std::end(kNamedKeys) && (character < kFirstVisible || character == named->character))
    return GetIndexedString(kKeyNames,
                            static_cast<int16_t>(named - std::begin(kNamedKeys) + kPressKey + 1));
  return PStr<255>(std::string(1, static_cast<char>(character)));
}

std::string ModifierVariable(const KeyAction& action, size_t i) {
  return action.modifier + std::to_string(i + 1);
}

void ShowModifiers(DialogContext& dialog, const KeyAction& action, int modifiers) {
  for (size_t i = 0; i < std::size(kModifiers); ++i)
    SetDialogNumVariable(dialog, ModifierVariable(action, i), (modifiers & kModifiers[i]) != 0);
}

int16_t ModifiersOf(DialogContext& dialog, const KeyAction& action) {
  int modifiers = 0;
  for (size_t i = 0; i < std::size(kModifiers); ++i)
    if (GetDialogNumVariable(dialog, ModifierVariable(action, i)) != 0) modifiers |= kModifiers[i];
  return static_cast<int16_t>(modifiers);
}

void Load(DialogContext& dialog) {
  for (size_t i = 0; i < std::size(kActions); ++i) {
    const auto setting = static_cast<size_t>(kActions[i].setting);
    gKeys[i] = gDisplaySettings[setting];
    SetDialogTextVariable(dialog, kActions[i].text, NameOfKey(gKeys[i]));
    ShowModifiers(dialog, kActions[i], gDisplaySettings[setting + 1]);
  }
}

void AskForKey(DialogContext& dialog, size_t i, int16_t text) {
  BeginDialogUpdate(dialog);
  SetDialogTextVariable(dialog, kActions[i].text, GetIndexedString(kKeyNames, text));
  EndDialogUpdate(dialog);
}

// Those that open menus would never reach an entry.
bool IsMenuKey(const EventRecord& event) {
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
    const bool came = ProcGetNextEvent(kMask, event, 10);
    if (gProcesses.MustStop() || HasProcessMessage(kQuitMessage)) break;
    if (!came) continue;
    if (event.what == kUpdateEvent) {
      DialogHandleEvent(dialog, event);
    } else if (IsMenuKey(event)) {
      AskForKey(dialog, i, kPressAnotherKey);
    } else {
      break;
    }
  }
  BeginDialogUpdate(dialog);
  if (event.what == kKeyDown) {
    gKeys[i] = static_cast<int16_t>(event.message);
    ShowModifiers(dialog, kActions[i], event.modifiers);
  }
  SetDialogTextVariable(dialog, kActions[i].text, NameOfKey(gKeys[i]));
}

void Hit(DialogContext& dialog, PView object) {
  for (size_t i = 0; i < std::size(kActions); ++i)
    if (DialogNameEquals(object, kActions[i].button)) CaptureKey(dialog, i);
}

void Store(DialogContext& dialog) {
  std::array<be16, 2 * std::size(kActions)> keys;
  bool isOther = false;
  for (size_t i = 0; i < std::size(kActions); ++i) {
    const auto setting = static_cast<size_t>(kActions[i].setting);
    const int16_t modifiers = ModifiersOf(dialog, kActions[i]);
    isOther |= gKeys[i] != gDisplaySettings[setting] || modifiers != gDisplaySettings[setting + 1];
    keys[setting - kAddSubrecordKey] = gKeys[i];
    keys[setting - kAddSubrecordKey + 1] = modifiers;
  }
  if (isOther) WritePrefResource("KEYS"_4, -1, keys.data(), sizeof keys, kStructurePreferences);
}

}  // namespace

void InstallKeySettings() {
  RegisterPreferencePage({.formPage = kKeyPreferences, .Load = Load, .Hit = Hit, .Store = Store});
}

}  // namespace zv
