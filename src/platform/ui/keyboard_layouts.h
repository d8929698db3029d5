#pragma once

// What keys type. The host has one keyboard, here the layout "U.S."; it starts as that, and becomes
// what the user's keyboard really types, key by key.

#include <string_view>

#include "platform/base/types.h"

namespace zv {

struct KeyTable;

struct KeyboardLayout {
  std::u16string_view name;
  int32_t id;
  int16_t script;
  const KeyTable* keys;
};
using KeyboardLayoutRef = const KeyboardLayout*;

constexpr OSStatus kNoSuchKeyboardLayout = -50;

OSStatus KLGetCurrentKeyboardLayout(KeyboardLayoutRef* layout);
OSStatus KLSetCurrentKeyboardLayout(KeyboardLayoutRef layout);
OSStatus KLGetKeyboardLayoutWithName(std::u16string_view name, KeyboardLayoutRef* layout);
OSStatus KLGetKeyboardLayoutWithIdentifier(int32_t id, KeyboardLayoutRef* layout);

// The table for a script's keyboard layout id: the same for every id, also of layouts that don't
// exist, for the user has but one keyboard.
const KeyTable* KeyTableOfLayout(int32_t id);

// The modifiers of both are the high byte of an event's (see ui_types.h).
//
// Dead keys are the host's affair, which delivers the finished character: the state never changes.
OSStatus UCKeyTranslate(const KeyTable* keys, uint8_t keyCode, uint8_t modifiers,
                        uint32_t* deadKeyState, size_t room, size_t* length, UniChar* text);

// Answers a character of the system's encoding, 0 for none. The key code lies in the low byte, the
// modifiers in the high one.
uint8_t KeyTranslate(const KeyTable* keys, uint16_t keyCodeAndModifiers, uint32_t* state);

// For the event queue: the text that the host delivered for a key.
void NoteTypedText(uint8_t keyCode, uint16_t eventModifiers, std::u16string_view text);

// A key that types the same with Alt as alone: it was pressed for a menu, and isn't text.
bool IsKeyForMenus(uint8_t keyCode, uint16_t eventModifiers, std::u16string_view text);

}  // namespace zv
