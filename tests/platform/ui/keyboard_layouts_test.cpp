#include "platform/ui/keyboard_layouts.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/ui/key_codes.h"

namespace zv {
namespace {

constexpr uint8_t kKeyOfQ = 12, kKeyOf2 = 19;
constexpr uint16_t kNoModifier = 0;

std::u16string Typed(uint8_t keyCode, uint16_t modifiers) {
  UniChar text[4];
  size_t length = 0;
  uint32_t deadKeyState = 0;
  EXPECT_EQ(UCKeyTranslate(KeyTableOfLayout(0), keyCode, static_cast<uint8_t>(modifiers >> 8),
                           &deadKeyState, 4, &length, text),
            0);
  return {text, length};
}

TEST(KeyboardLayouts, StartAsTheUSKeyboard) {
  const struct {
    uint8_t key;
    uint16_t modifiers;
    std::u16string text;
  } cases[] = {
      {kKeyOfQ, kNoModifier, u"q"},
      {kKeyOfQ, kShiftModifier, u"Q"},
      {kKeyOfQ, kCapsLockModifier, u"Q"},
      {kKeyOfQ, kCommandModifier, u"q"},
      {kKeyOf2, kShiftModifier, u"@"},
      {kKeyOf2, kCapsLockModifier, u"2"},
      {kKeyReturn, kShiftModifier, u"\r"},
      {kLeftArrowKey, kNoModifier, std::u16string(1, kLeftArrowCharacter)},
      {kNoKey, kNoModifier, u""},
  };
  for (const auto& c : cases) EXPECT_EQ(Typed(c.key, c.modifiers), c.text) << int{c.key};
}

TEST(KeyboardLayouts, LearnWhatTheUsersKeyboardTypes) {
  NoteTypedText(kKeyOfQ, kCommandModifier, u"a");  // a French keyboard
  EXPECT_EQ(Typed(kKeyOfQ, kNoModifier), u"a");
  EXPECT_EQ(Typed(kKeyOfQ, kShiftModifier), u"A");
  NoteTypedText(kKeyOf2, kNoModifier, u"é");
  NoteTypedText(kKeyOf2, kShiftModifier, u"2");
  NoteTypedText(kKeyOf2, kOptionModifier, u"~");
  EXPECT_EQ(Typed(kKeyOf2, kNoModifier), u"é");
  EXPECT_EQ(Typed(kKeyOf2, kShiftModifier), u"2");
  EXPECT_EQ(Typed(kKeyOf2, kOptionModifier), u"~");

  uint32_t state = 0;
  const KeyTable* keys = KeyTableOfLayout(0);
  EXPECT_EQ(KeyTranslate(keys, kKeyOf2, &state), 0x8E);
  EXPECT_EQ(KeyTranslate(keys, kShiftModifier | kKeyOfQ, &state), 'A');
  NoteTypedText(kKeyOf2, kNoModifier, u"日");
  EXPECT_EQ(KeyTranslate(keys, kKeyOf2, &state), 0);  // has no code
}

TEST(KeyboardLayouts, AltWithALetterIsForMenus) {
  EXPECT_TRUE(IsKeyForMenus(kKeyOfQ, kOptionModifier, u"q"));
  EXPECT_TRUE(IsKeyForMenus(kKeyOfQ, kOptionModifier | kShiftModifier, u"Q"));
  EXPECT_FALSE(IsKeyForMenus(kKeyOfQ, kOptionModifier, u"@")) << "the keyboard makes that with it";
  EXPECT_FALSE(IsKeyForMenus(kKeyOfQ, kNoModifier, u"q"));
  EXPECT_FALSE(IsKeyForMenus(kKeyReturn, kOptionModifier, u"\r"));
}

TEST(KeyboardLayouts, OnlyTheInstalledOneIsFound) {
  KeyboardLayoutRef current, found;
  EXPECT_EQ(KLGetCurrentKeyboardLayout(&current), 0);
  EXPECT_EQ(KLGetKeyboardLayoutWithName(u"U.S.", &found), 0);
  EXPECT_EQ(found, current);
  EXPECT_EQ(KLSetCurrentKeyboardLayout(found), 0);
  EXPECT_NE(KLGetKeyboardLayoutWithName(u"French", &found), 0);
  EXPECT_EQ(found, nullptr);
  EXPECT_NE(KLGetKeyboardLayoutWithIdentifier(1, &found), 0);
  EXPECT_NE(KLSetCurrentKeyboardLayout(nullptr), 0);
}

}  // namespace
}  // namespace zv
