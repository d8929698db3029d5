/*
 * Tells what text a key gives, learning the user's real keyboard as it is used. NoteTypedText
 * records what each key typed with its modifiers in gKeys, and TextOfKey reads that back, filling
 * gaps from the U.S. table. UCKeyTranslate, KeyTranslate and IsKeyForMenus all rest on TextOfKey,
 * so their answers can change as more keys are typed. There is one layout, and each identifier
 * leads to the same table.
 */
#include "platform/ui/keyboard_layouts.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "platform/base/text_encodings.h"
#include "platform/files/script_manager.h"
#include "platform/ui/key_codes.h"

namespace zv {

struct KeyTable {
  std::map<std::pair<uint8_t, uint8_t>, std::u16string> typed;  // by key code and modifiers
};

namespace {

// Event modifiers moved down by eight bits, so that they fit the one-byte modifiers of the table.
constexpr uint8_t kShift = kShiftModifier >> 8;
constexpr uint8_t kCapsLock = kCapsLockModifier >> 8;
constexpr uint8_t kOption = kOptionModifier >> 8;

KeyTable gKeys;
constexpr KeyboardLayout kOnlyLayout = {u"U.S.", 0, kScriptRoman, &gKeys};

std::u16string TypedText(const KeyTable& keys, uint8_t keyCode, uint8_t modifiers) {
  const auto found = keys.typed.find({keyCode, modifiers});
  return found == keys.typed.end() ? std::u16string() : found->second;
}

std::u16string BuiltInText(uint8_t keyCode, bool shifted) {
  const auto* key = std::ranges::find(kTypingKeys, keyCode, &TypingKey::code);
  if (key == std::end(kTypingKeys)) return {};
  std::u16string text;
  TextToUnicode({shifted ? &key->shifted : &key->plain, 1}, kTextEncodingMacRoman, text);
  return text;
}

std::u16string Capital(std::u16string text) {
  // Longer texts, surrogate pairs among them, stay as they are.
  if (text.size() == 1) text[0] = static_cast<UniChar>(u_toupper(text[0]));
  return text;
}

bool IsLetter(const std::u16string& text) { return text.size() == 1 && u_isalpha(text[0]); }

// What was typed with just these modifiers; else a letter's other case, typed without Shift; else
// what a U.S. keyboard types.
std::u16string TextOfKey(const KeyTable& keys, uint8_t keyCode, uint8_t modifiers) {
  if (const uint8_t character = CharacterOfKey(keyCode)) return {character};
  const uint8_t option = modifiers & kOption;
  // Command and Control are dropped, so a shortcut finds the text that its key types without them.
  modifiers &= kShift | kCapsLock | kOption;
  if (std::u16string text = TypedText(keys, keyCode, modifiers); !text.empty()) return text;

  // If key 16 has typed "z", Shift gives "Z" from here even before it was ever typed, and not the
  // "Y" of the U.S. table.
  std::u16string plain = TypedText(keys, keyCode, option);
  if (plain.empty()) plain = BuiltInText(keyCode, false);
  if (!(modifiers & (kShift | kCapsLock))) return plain;
  if (IsLetter(plain)) return Capital(std::move(plain));
  // Caps Lock changes letters only: key 18 of the U.S. table gives "!" with Shift but "1" with
  // Caps Lock.
  return modifiers & kShift ? BuiltInText(keyCode, true) : plain;
}

OSStatus FindLayout(bool found, KeyboardLayoutRef* layout) {
  *layout = found ? &kOnlyLayout : nullptr;
  return found ? 0 : kNoSuchKeyboardLayout;
}

}  // namespace

OSStatus KLGetCurrentKeyboardLayout(KeyboardLayoutRef* layout) { return FindLayout(true, layout); }

OSStatus KLSetCurrentKeyboardLayout(KeyboardLayoutRef layout) {
  // Compared by address, so only a reference handed out here is accepted, and null is refused.
  return layout == &kOnlyLayout ? 0 : kNoSuchKeyboardLayout;
}

OSStatus KLGetKeyboardLayoutWithName(std::u16string_view name, KeyboardLayoutRef* layout) {
  return FindLayout(name == kOnlyLayout.name, layout);
}

OSStatus KLGetKeyboardLayoutWithIdentifier(int32_t id, KeyboardLayoutRef* layout) {
  return FindLayout(id == kOnlyLayout.id, layout);
}

const KeyTable* KeyTableOfLayout(int32_t) { return &gKeys; }

OSStatus UCKeyTranslate(const KeyTable* keys, uint8_t keyCode, uint8_t modifiers, uint32_t*,
                        size_t room, size_t* length, UniChar* text) {
  // Text beyond the room is cut off, the length counts what was copied, and no terminator is
  // added.
  const std::u16string found = TextOfKey(*keys, keyCode, modifiers);
  *length = found.copy(text, room);
  return 0;
}

uint8_t KeyTranslate(const KeyTable* keys, uint16_t keyCodeAndModifiers, uint32_t*) {
  const std::u16string text =
      TextOfKey(*keys, keyCodeAndModifiers & 0x7F, static_cast<uint8_t>(keyCodeAndModifiers >> 8));
  std::string bytes;
  const bool known = TextFromUnicode(text, CFStringGetSystemEncoding(), bytes);
  // 0 stands for no text, text that the system encoding lacks, and text of several bytes.
  return known && bytes.size() == 1 ? static_cast<uint8_t>(bytes[0]) : uint8_t{0};
}

void NoteTypedText(uint8_t keyCode, uint16_t eventModifiers, std::u16string_view text) {
  // The same three modifiers as in TextOfKey; with another set, recorded texts would not be found
  // again.
  const auto modifiers = static_cast<uint8_t>(eventModifiers >> 8 & (kShift | kCapsLock | kOption));
  if (!text.empty()) gKeys.typed[{keyCode, modifiers}] = text;
}

bool IsKeyForMenus(uint8_t keyCode, uint16_t eventModifiers, std::u16string_view text) {
  constexpr uint16_t kWithAlt = kOptionModifier | kCommandModifier | kControlModifier;
  // Option has to be the only one of the three held; Shift and Caps Lock don't matter.
  const bool isOther =
      (eventModifiers & kWithAlt) != kOptionModifier || CharacterOfKey(keyCode) != 0;
  const auto alone = static_cast<uint8_t>(eventModifiers >> 8 & (kShift | kCapsLock));
  // If Option with the F key still types "f", Option added nothing and the key is for menus; a
  // different character is meant as text.
  return !isOther && !text.empty() && text == TextOfKey(gKeys, keyCode, alone);
}

}  // namespace zv
