/*
 * Asks for the key that presses a variable of the form, and writes such keys as text. AskShortcut
 * hands a copy of the selected variable's shortcut to AskKey, which runs a modal dialog on it.
 * There key presses replace the copy, Take applies clicks to it, and Show brings the dialog in
 * line after either. The copy goes back into the form only when the dialog ends without being
 * cancelled.
 */
#include "design/formeditor/shortcut_dialog.h"

#include <memory>

#include "lang/interp/scheduler/process_events.h"
#include "platform/ui/ui_events.h"
#include "resources/toolbox/system.h"
#include "shell/dialogs.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// The order is that of the modifiers in NameOfShortcut. A name of 0 has no item there and is
// written as "Super".
constexpr struct {
  uint16_t modifier;
  const char* box;
  int16_t name;  // item of the names of keys
} kModifiers[] = {{kCommandModifier, "mod1", 2},
                  {kShiftModifier, "mod2", 4},
                  {kOptionModifier, "mod3", 3},
                  {kControlModifier, "mod4", 0}};
// Other modifier bits of an event are masked out; otherwise IsSame could miss the second press of
// a key.
constexpr uint16_t kCounting =
    kCommandModifier | kShiftModifier | kOptionModifier | kControlModifier;

// VKeySwitch names keys from events, so one is made up, without modifiers, to get the key alone.
// The key code lies above the character: 0x28 and 0x6B make 0x286B, which ShortcutOf takes apart
// again. Character 0 means that there is no key.
std::string NameOfKey(const ObjectShortcut& shortcut) {
  if (shortcut.character == 0) return {};
  const EventRecord event{
      .what = kKeyDown,
      .message = static_cast<uint32_t>(shortcut.keyCode << 8 | shortcut.character)};
  VStr<63> name;
  VKeySwitch(event).GetKeyText(name);
  PStr<63> text;
  name.ToPString(text);
  return std::string(text.View());
}

std::shared_ptr<const VarObject> SelectedVariable(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  return selected.size() == 1 ? std::dynamic_pointer_cast<const VarObject>(selected[0]) : nullptr;
}

void Show(DialogContext& dialog, const ObjectShortcut& shortcut) {
  SetDialogTextVariable(dialog, "key", NameOfKey(shortcut));
  for (const auto& each : kModifiers)
    SetDialogNumVariable(dialog, each.box, (shortcut.modifiers & each.modifier) != 0);
}

// Clearing drops the modifiers along with the key, and the Show at the end then empties their
// boxes too.
void Take(DialogContext& dialog, PView hit, ObjectShortcut& shortcut) {
  if (DialogNameEquals(hit, "bNone5")) shortcut = {};
  for (const auto& each : kModifiers) {
    if (!DialogNameEquals(hit, each.box)) continue;
    const bool isOn = GetDialogNumVariable(dialog, each.box) != 0;
    shortcut.modifiers = static_cast<uint16_t>(isOn ? shortcut.modifiers | each.modifier
                                                    : shortcut.modifiers & ~each.modifier);
  }
  Show(dialog, shortcut);
}

ObjectShortcut ShortcutOf(const EventRecord& event) {
  return {.character = static_cast<uint8_t>(event.message),
          .keyCode = static_cast<uint8_t>(event.message >> 8),
          .modifiers = static_cast<uint16_t>(event.modifiers & kCounting)};
}

bool IsSame(const ObjectShortcut& a, const ObjectShortcut& b) {
  return a.character == b.character && a.keyCode == b.keyCode && a.modifiers == b.modifiers;
}

// All keys are taken as the new one. When that is pressed once more, it does in the dialog what it
// does in others: so Return and Escape end it, too. False: cancelled.
bool AskKey(ObjectShortcut& shortcut) {
  constexpr int32_t kPause = 10;
  const OwnedDialog dialog = OpenDialogByName("GetKeys", {.mode = DialogMode::kModal});
  if (!dialog) return false;
  Show(*dialog, shortcut);
  // When the process must stop or a quit message waits, the loop ends as if cancelled, and the
  // form keeps its shortcut.
  while (!gProcesses.MustStop() && !HasProcessMessage(kQuitMessage)) {
    EventRecord event;
    // Without an event the dialog still gets a null event in each round.
    if (!ProcGetNextEvent(kEveryEvent, event, kPause)) event.what = kNullEvent;
    const bool isKey = event.what == kKeyDown || event.what == kAutoKey;
    // With K set, the first Return becomes the shortcut and never reaches the dialog. The second
    // one equals it, falls through and is handled there.
    if (isKey && !IsSame(ShortcutOf(event), shortcut)) {
      shortcut = ShortcutOf(event);
      BeginDialogUpdate(*dialog);
      Show(*dialog, shortcut);
      EndDialogUpdate(*dialog);
      continue;
    }
    const DialogEventResult result = DialogHandleEvent(*dialog, event);
    if (result.isHit && result.pass.ended) return !result.pass.cancelled;
    if (result.isHit) Take(*dialog, result.pass.hitName, shortcut);
  }
  return false;
}

}  // namespace

std::string NameOfShortcut(const ObjectShortcut& shortcut) {
  const std::string key = NameOfKey(shortcut);
  if (key.empty()) return {};
  std::string name;
  for (const auto& each : kModifiers) {
    if (!(shortcut.modifiers & each.modifier)) continue;
    name += each.name ? TextOf(kKeyNameTexts[each.name]) : "Super";
    name += "+";
  }
  return name + key;
}

// Tells whether the selection can take a shortcut, even when none is set yet.
bool HasShortcut(const LayoutEditor& editor) { return SelectedVariable(editor) != nullptr; }

void AskShortcut(LayoutEditor& editor) {
  const auto variable = SelectedVariable(editor);
  if (!variable) return;
  ObjectShortcut shortcut = variable->shortcut;
  if (!AskKey(shortcut)) return;
  FormEdit edit(editor, UndoKind::kProperty);
  edit.Change(variable->key,
              [&](LayoutObject& object) { static_cast<VarObject&>(object).shortcut = shortcut; });
}

}  // namespace zv
