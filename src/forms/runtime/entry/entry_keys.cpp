// A key presses a button, ends the entry, moves the focus, is typed, or chooses from a menu.
#include "data/structure/help_topic.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/help_hook.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/standard_actions.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/keyboard_layouts.h"
#include "platform/ui/ui_windows.h"
#include "shell/menu_commands.h"
#include "shell/save_question.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/keys.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

uint8_t CharacterOf(const EventRecord& event) { return static_cast<uint8_t>(event.message); }
bool IsControlCharacter(const EventRecord& event) { return CharacterOf(event) < ' '; }

uint8_t KeyCodeOf(const EventRecord& event) { return static_cast<uint8_t>(event.message >> 8); }

// "/" for the key 7 of a German keyboard: with the command key it types the plain character.
uint8_t ShiftedCharacterOf(const EventRecord& event) {
  uint32_t state = 0;
  return KeyTranslate(KeyTableOfLayout(0), KeyCodeOf(event) | kShiftModifier, &state);
}

bool MatchesKeySetting(const EventRecord& event, DisplaySetting setting) {
  const auto stored = static_cast<uint16_t>(gDisplaySettings[setting]);
  ActiveObjectBody::Shortcut key{.character = static_cast<uint8_t>(stored),
                                 .keyCode = static_cast<uint8_t>(stored >> 8),
                                 .modifiers = static_cast<uint16_t>(gDisplaySettings[setting + 1])};
  // Settings name a key by its plain character, which Shift turns into another one. Where keyboards
  // differ, the place of the key counts, and so does the character that it gives.
  const bool isIt = key.keyCode == KeyCodeOf(event) ||
                    (key.character && key.character == ShiftedCharacterOf(event));
  if (key.character != 0 && key.modifiers & kShiftModifier && isIt)
    key.character = CharacterOf(event);
  return KeyEventMatchesShortcut(event, key);
}

// --- Shortcuts ---

bool IsDisplayedAs(const VFormObject* object, DisplayType type) {
  const ActiveObjectRecord* active = object ? AsActiveRecord(&object->GetRecord()) : nullptr;
  return active && active->displayType == type;
}

bool PressesButton(saisierec& entry, const EventRecord& event) {
  constexpr uint16_t kModifiers =
      kCommandModifier | kShiftModifier | kOptionModifier | kControlModifier;
  if (event.modifiers & kModifiers || IsDisplayedAs(entry.GetCurrentObject(), kAreaDisplay))
    return false;
  const VFrameTextEdit* editor = entry.focus.GetTextEditor();
  const bool typesReturn = editor && editor->GetOption(kTextMultiLine);
  const uint8_t key = CharacterOf(event);
  return key == kEnterCharacter || (key == kReturnCharacter && !typesReturn);
}

VFormObject* FindTargetOfKey(saisierec& entry, const EventRecord& event) {
  const bool defaultAllowed = PressesButton(entry, event);
  const auto formOf = [](EntryList* list) { return list ? &list->Context() : nullptr; };
  std::vector<VFormContext*> forms{formOf(entry.focus.GetFocusedSubform()), &entry};
  for (FormObjectRecord& record : entry.CurrentChain())
    forms.push_back(formOf(ListOfSubform(ObjectOf(&record))));
  for (VFormContext* form : forms) {
    if (VFormObject* found = form ? form->FindObjectForKey(event, defaultAllowed) : nullptr)
      return found;
  }
  return nullptr;
}

// By a button of the form, or in the preferences.
bool HasOwnUse(saisierec& entry, const EventRecord& event) {
  return FindTargetOfKey(entry, event) || MatchesKeySetting(event, kCancelKey) ||
         MatchesKeySetting(event, kAddSubrecordKey) ||
         (!entry.GetDialogContext() && MatchesKeySetting(event, kAcceptKey));
}

// Where Return has another use, Return with the command key does what Enter does, which some
// keyboards lack.
EventRecord AsEnter(saisierec& entry, const EventRecord& event) {
  EventRecord key = event;
  if (!(event.modifiers & kCommandModifier) || CharacterOf(event) != kReturnCharacter ||
      HasOwnUse(entry, event))
    return key;
  key.message = kKeyEnter << 8 | kEnterCharacter;
  key.modifiers &= ~kCommandModifier;
  return key;
}

bool IsForBrowsing(const VFormObject* object) {
  const auto* button = dynamic_cast<const VFormObject_Control*>(object);
  const uint8_t action = button ? button->GetStandardAction() : uint8_t{0};
  return action == kNextRecordAction || action == kPreviousRecordAction ||
         action == kNextPageAction || action == kPreviousPageAction;
}

// Held, the key presses no button again but those for browsing, and accepts no record that has
// opened meanwhile.
bool ActsOnce(saisierec& entry, const EventRecord& event) {
  const EventRecord key = AsEnter(entry, event);
  if (IsForBrowsing(FindTargetOfKey(entry, key))) return false;
  return HasOwnUse(entry, event) || PressesButton(entry, key);
}

// Who sees the ring around "Cancel" must not get "OK". With the command key it is the default
// button wherever the focus is.
VFormObject* FindShortcutTarget(saisierec& entry, const EventRecord& event) {
  VFormObject* focus = entry.GetCurrentObject();
  const bool isButton = focus && IsMomentaryControl(*focus) && !focus->IsDisabled();
  if (isButton && PressesButton(entry, event)) return focus;
  return FindTargetOfKey(entry, AsEnter(entry, event));
}

// --- Other keys ---

bool MovesFocus(VFormObject* focus, uint8_t key) {
  if (focus) return focus->GetKeySet().test(key);
  return key == kTabCharacter || key == kReturnCharacter || key == kEnterCharacter;
}

bool OpensRow(saisierec& entry, uint8_t key) {
  EntryList* list = entry.GetCurrentObject() ? nullptr : ListOfForm(entry);
  return list && (key == kReturnCharacter || key == kEnterCharacter) && list->OpenHighlightedRow();
}

void TypeKey(saisierec& entry, const EventRecord& event) {
  if (OpensRow(entry, CharacterOf(event))) return;
  VFormObject* focus = entry.GetCurrentObject();
  if (entry.MayModify() && MovesFocus(focus, CharacterOf(event))) {
    entry.focus.MoveFocus(!(event.modifiers & kShiftModifier));
  } else if (entry.MayModify() && focus) {
    focus->HandleKeyDown(event);
  } else if (entry.MayModify() || IsControlCharacter(event)) {
    if (EntryList* list = ListOfForm(entry)) list->HandleKey(event);
  }
}

bool ChoosesFromMenu(saisierec& entry, const EventRecord& event) {
  return DoMenuKey(event, [&entry](int32_t command) { entry.menus.MenuCommand(command); });
}

// Arrows and the like that no menu has move through the text.
void DoCommandKey(saisierec& entry, const EventRecord& event) {
  if (!ChoosesFromMenu(entry, event) && IsControlCharacter(event) && entry.focus.GetTextEditor())
    TypeKey(entry, event);
}

// To which the key adds a row, as the menu does.
EntryList* SubformToExtend(saisierec& entry) {
  if (!entry.MayModify()) return nullptr;
  EntryList* list =
      entry.IsListForm() ? entry.focus.GetFocusedSubform() : entry.focus.GetListToExtend();
  return list && !list->IsOnlyShown() ? list : nullptr;
}

void DoKey(saisierec& entry, const EventRecord& event) {
  if (!entry.GetDialogContext() && MatchesKeySetting(AsEnter(entry, event), kAcceptKey)) {
    RecordEntryButtonAction(entry, kAcceptAction);
  } else if (MatchesKeySetting(event, kCancelKey)) {
    RecordEntryButtonAction(entry, kCancelAction);
  } else if (SubformToExtend(entry) && MatchesKeySetting(event, kAddSubrecordKey)) {
    if (!entry.focus.CanLeaveFocus()) return;  // new rows follow what was typed in the record
    if (EntryList* subform = SubformToExtend(entry)) subform->AddRowInPlace();  // methods have run
  } else if (event.modifiers & kCommandModifier) {
    DoCommandKey(entry, event);
  } else {
    TypeKey(entry, event);
  }
}

// --- Escape ---

bool Cancels(saisierec& entry, const EventRecord& event) {
  if (VFormObject* target = FindShortcutTarget(entry, event)) {
    const auto* button = dynamic_cast<const VFormObject_Control*>(target);
    return button && button->GetStandardAction() == kCancelAction;
  }
  return MatchesKeySetting(event, kCancelKey);
}

// In a list the key first takes back what was typed into a row. False: no row is entered.
bool GivesUpRow(saisierec& entry, const EventRecord& event) {
  EntryList* list = ListOfForm(entry);
  if (!list || list->GetEnteredRow() == kNoRow || !Cancels(entry, event)) return false;
  list->GiveUpRow();
  return true;
}

// A key is pressed by mistake more easily than a button. True: the key does what it usually does.
bool MayCancelByKey(saisierec& entry, const EventRecord& event) {
  if (entry.GetDialogContext() || entry.IsListForm() || !entry.MayModify()) return true;
  if (!Cancels(entry, event)) return true;
  LetPluginAreaStore(entry.focus.GetObject());
  // The action itself asks about others.
  if (!entry.record.HasUserChanged() || entry.record.HoldsEarlierRecords()) return true;
  const SaveAnswer answer = entry.record.AskWhetherToSave();
  if (answer == SaveAnswer::kSave) RecordEntryButtonAction(entry, kAcceptAction);
  return answer == SaveAnswer::kDontSave;
}

// Presses the object that has the key, or the default button. False: there is none.
bool RecordEntryHandleShortcutKey(saisierec& entry, const EventRecord& event) {
  if (event.what != kKeyDown && event.what != kAutoKey) return false;
  const ObjectGuard target(FindShortcutTarget(entry, event));
  if (!target) return false;
  if (entry.focus.ActivateObject(target.get(), FocusReason::kClick) && target)
    target->HandlePerformClick(event);
  return true;
}

}  // namespace

bool HelpKeyFilter(saisierec& entry, const EventRecord& event) {
  constexpr uint8_t kF1KeyCode = 0x7A;
  const uint8_t key = CharacterOf(event);
  const bool asks =
      key == kHelpCharacter || (key == kFunctionKeyCharacter && KeyCodeOf(event) == kF1KeyCode);
  if (!asks || entry.GetDialogContext()) return false;
  FormRecord form;
  return gShowHelp(entry.GetFormProperties(form) ? GetHelpTopic(form) : 0);
}

void RecordEntryDoKeyDown(saisierec& entry, const EventRecord& event) {
  if (!IsWindowVisible(entry.GetEntryWindow())) {
    ChoosesFromMenu(entry, event);
    return;
  }
  if (entry.window.ComeForward() || entry.focus.IsTypedOn(event)) return;
  if (VFormObject* focus = entry.GetCurrentObject();
      focus && entry.MayModify() && focus->TakesKeyFirst(CharacterOf(event))) {
    focus->HandleKeyDown(event);
    return entry.FocusChanged();
  }
  if (OfferKeyToPluginArea(entry.GetCurrentObject(), event)) return entry.FocusChanged();
  if (HelpKeyFilter(entry, event)) return;
  if (event.what == kAutoKey && ActsOnce(entry, event)) return;
  const WindowRef front = GetFrontProcessWindow();
  const bool isBehind = front && front != entry.GetEntryWindow();
  if (!isBehind && (GivesUpRow(entry, event) || !MayCancelByKey(entry, event)))
    return entry.FocusChanged();
  if (isBehind || !RecordEntryHandleShortcutKey(entry, event)) DoKey(entry, event);
  entry.FocusChanged();
}

void RecordEntryDoKeyUp(const EventRecord& event) {
  VIntlManagerRoot* languages = VIntlManagerRoot::Get();
  if (languages) languages->Keyboard().NoteKeyUp(event);
}

}  // namespace zv
