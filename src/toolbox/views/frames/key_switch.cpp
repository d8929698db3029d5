/*
 * Turns key events into typed text, a key and modifiers, and writes shortcuts as text.
 * SetFromEvent gathers the bytes of a character, which may take two events on the same object, and
 * takes the text from the first source that has any. The key and the modifiers it stores are what
 * Matches compares with a shortcut, whose own modifiers may come from stored flags.
 */
#include "toolbox/views/frames/key_switch.h"

#include "platform/files/script_manager.h"
#include "platform/ui/keyboard_layouts.h"
#include "platform/ui/ui_events.h"
#include "resources/toolbox/system.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/host/event_queue.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

// Items of the same string list that names the virtual keys.
enum ModifierName : int16_t { kCommandName = 2, kOptionName = 3, kShiftName = 4 };

void AppendKeyName(VString& text, int16_t item) {
  VStr<255> name;
  if (VMacResFile* file = VEngine::GetHostResFile())
    file->GetString(name, kKeyNameTexts.list, item);
  text.AppendString(name);
}

// Asks about the last byte, so `bytes` must not be empty.
bool IsFirstHalf(const std::string& bytes) {
  constexpr int16_t kCurrentScript = -2, kFirstByte = -1;
  const auto last = static_cast<int32_t>(bytes.size()) - 1;
  return CharacterByteType(bytes.data(), last, kCurrentScript) == kFirstByte;
}

// What the Mac set can't tell is in the event of the platform, if the record still is that event's.
std::u16string UnicodeOfCurrentEvent(const EventRecord& event) {
  const auto* current = dynamic_cast<const VZvEvent*>(VEngine::GetCurrentEvent());
  if (!current || !current->GetEventRef()) return {};
  const EventRecord& record = current->GetRecord();
  if (record.when != event.when || record.message != event.message) return {};
  return GetEventText(current->GetEventRef(), kParamKeyUnicode);
}

// The platform's text comes first, then the user's mapping if asked for, and last the bytes read
// in the Mac set.
std::u16string TypedText(const EventRecord& event, const std::string& bytes, bool mapKeyboard) {
  // Composed texts come without a key.
  const std::u16string typed = UnicodeOfCurrentEvent(event);
  if (!typed.empty()) return typed;
  UniChar character = 0;
  VIntlManagerRoot* languages = VIntlManagerRoot::Get();
  if (mapKeyboard && languages && languages->Keyboard().TranslateKey(event, character)) {
    return {character};
  }
  VStr<8> text;
  text.SetChars(bytes, kMacCharSet);
  return std::u16string(text.GetView());
}

}  // namespace

// The low byte of the message is the character and the next one the key code: 0x2461 gives 0x61
// and 0x24.
bool VKeySwitch::SetFromEvent(const EventRecord& event, bool mapKeyboard) {
  constexpr size_t kLongestCharacter = 2;
  constexpr UniChar kFirstPrintable = 0x20;
  // Clears `counts` as well as `down`: after this, the other side decides in Matches which
  // modifiers count.
  fCommand = fOption = fShift = {};
  fPending += static_cast<char>(event.message);
  // A second byte completes the character, whatever it is.
  if (fPending.size() < kLongestCharacter && IsFirstHalf(fPending)) {
    fFirstHalf = event;
    fEvent.reset();
    fTyped.clear();
    fKey = 0;
    return false;
  }
  fTyped = TypedText(event, fPending, mapKeyboard);
  const bool isForMenus =
      IsKeyForMenus(static_cast<uint8_t>(event.message >> 8), event.modifiers, fTyped);
  // Control characters and menu keys type nothing, but keep their key and modifiers.
  if (GetCharacter() < kFirstPrintable || isForMenus) fTyped.clear();
  fPending.clear();
  fKey = VirtualKeyToChar(static_cast<uint8_t>(event.message >> 8));
  fCommand.down = (event.modifiers & kCommandModifier) != 0;
  fOption.down = (event.modifiers & kOptionModifier) != 0;
  fShift.down = (event.modifiers & kShiftModifier) != 0;
  fEvent = event;
  return true;
}

char VKeySwitch::GetCharCode() const {
  // After a character of two bytes this is the second byte, since fEvent is the second event.
  if (fEvent) return static_cast<char>(fEvent->message);
  VStr<8> text;
  text.FromUniChar(GetCharacter());
  PStr<8> bytes;
  text.ToPString(bytes);
  return bytes.CharAt(1);
}

const EventRecord* VKeySwitch::GetEvent() const {
  if (fEvent) return &*fEvent;
  // Bytes stay in fPending only when fFirstHalf has been set with them.
  return fPending.empty() ? nullptr : &*fFirstHalf;
}

bool VKeySwitch::Matches(const VKeySwitch& other) const {
  return fCommand.Matches(other.fCommand) && fOption.Matches(other.fOption) &&
         fShift.Matches(other.fShift) && fKey == other.fKey;
}

void VKeySwitch::SetCounting(bool command, bool option, bool shift) {
  fCommand.counts = command;
  fOption.counts = option;
  fShift.counts = shift;
}

void VKeySwitch::GetKeyText(VString& text) const {
  text.Clear();
  if (const int16_t name = GetVirtualKey()) {
    AppendKeyName(text, name);
  } else if (fKey >= kKeypad0Key && fKey < kKeypad0Key + 10) {
    // kKeypad0Key + 7 gives '7'.
    text.FromUniChar(static_cast<UniChar>(fKey - kKeypad0Key + u'0'));
  } else {
    text.FromUniChar(static_cast<UniChar>(fKey));
  }
}

VShortcut::VShortcut(const KeyShortcut& stored)
    : VShortcut(stored.command, stored.key, stored.flags & 0x80, stored.flags & 0x40,
                stored.flags & 0x20, stored.flags & 0x10) {
  // Flags 0x8A: Command must be down, Shift must be up, and Option is left to the other side.
  SetCounting(stored.flags & 0x08, stored.flags & 0x04, stored.flags & 0x02);
}

void VShortcut::GetText(VString& text) const {
  text.Clear();
  const auto append = [&](bool down, int16_t name) {
    if (!down) return;
    AppendKeyName(text, name);
    text.AppendChar('+');
  };
  append(HasCommandKey(), kCommandName);
  append(HasOptionKey(), kOptionName);
  append(HasShiftKey(), kShiftName);
  // Needs its own string, because GetKeyText clears the one it gets.
  VStr<255> key;
  GetKeyText(key);
  text.AppendString(key);
}

}  // namespace zv
