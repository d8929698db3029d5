/*
 * Tests how the keyboard layout follows the dialect of the text. The fixture plays the
 * application, which stores the keyboard settings: gFile is what the toolbox loads at its start
 * and what it saves to. A test fills gFile, starts the toolbox and selects dialects, then reads
 * the keyboard script and layout from the script manager.
 */
#include "toolbox/system/intl/keyboard_manager.h"

#include <memory>

#include "platform/files/script_manager.h"
#include "tests/toolbox/system/intl/intl_fixture.h"

namespace zv {
namespace {

// The application's side: a keyboard file that has one layout of this system.
class KeyboardManagerTest : public IntlTest {
 protected:
  static void Application(int16_t selector, HostCallBlock* call) {
    call->error = 0;
    // Selectors arrive negated.
    switch (-selector) {
      case kGetKeyboardSettings:
        // The toolbox gets a copy of its own and gives it back through the dispose call. Changes
        // reach gFile just by saving.
        call->handle = reinterpret_cast<intptr_t>(new VKeyboardSettings(gFile));
        break;
      case kDisposeKeyboardSettings:
        delete reinterpret_cast<VKeyboardSettings*>(call->handle);
        break;
      case kSaveKeyboardSettings:
        gFile = *reinterpret_cast<VKeyboardSettings*>(call->handle);
        break;
      default: call->error = -1;
    }
  }
  static VKeyboardInfo Entry(int32_t dialect, const char* name, int32_t id,
                             KeyboardMappingMode mode) {
    return {.keyboardName = VText(name),
            .keyboardID = id,
            .dialectCode = dialect,
            .dialectName = VText(""),
            .mappingMode = mode};
  }
  void StartWith(VKeyboardSettings file) {
    // The settings must be in place before the start, which is when they are read.
    gFile = std::move(file);
    Start(kAmericanEnglish, Application);
  }
  static bool Select(int32_t dialect, bool force = false) {
    // True means that a layout was selected. A dialect that is current already gives false unless
    // forced.
    return VIntlManagerRoot::Get()->SetCurrentScript(dialect, force);
  }

  static inline VKeyboardSettings gFile;
};

TEST_F(KeyboardManagerTest, ANewFileGetsTheBuiltInEntries) {
  StartWith({.version = kNoKeyboardFile, .keyboardSync = 1});
  // A missing file is filled with the built-in entries and saved, while the sync setting given
  // with it is kept.
  ASSERT_EQ(gFile.entries.size(), 105u);
  EXPECT_TRUE(gFile.entries[0].dialectName.EqualsCString("DC_AFRIKAANS"));
  EXPECT_EQ(VIntlManagerRoot::Get()->Keyboard().GetKeyboardSync(), 1);

  // The argument is moved out of gFile before gFile is assigned again, so handing it to itself is
  // fine.
  StartWith(std::move(gFile));  // they are there now
  EXPECT_EQ(gFile.entries.size(), 105u);
}

TEST_F(KeyboardManagerTest, FollowsTheDialect) {
  StartWith(
      {.entries = {Entry(1036, "U.S.", 7, kKeyboardByName),
                   Entry(1036, "", 0, kNoKeyboard),  // the first one counts
                   Entry(1031, "", 0, kKeyboardByID), Entry(1049, "Russian", 0, kKeyboardByName),
                   Entry(1052, "", 0, kNoKeyboard)}});
  EXPECT_TRUE(Select(1036));
  EXPECT_EQ(GetScriptVariable(kScriptRoman, kScriptKeyboardLayout), 1);
  EXPECT_FALSE(Select(1036));
  EXPECT_TRUE(Select(1036, true));
  EXPECT_TRUE(Select(1031));
  // Neither a missing layout nor an entry that asks for none changes the keyboard, so its script
  // stays Roman.
  EXPECT_FALSE(Select(1049));  // a layout that this system lacks
  EXPECT_FALSE(Select(1052));
  EXPECT_EQ(GetScriptManagerVariable(kKeyboardScript), kScriptRoman);

  EXPECT_FALSE(Select(1032));  // has no entry: its script is all there is
  EXPECT_EQ(GetScriptManagerVariable(kKeyboardScript), kScriptGreek);
}

TEST_F(KeyboardManagerTest, StaysWhenSwitchingIsOff) {
  StartWith({.enableSwitching = 0, .entries = {Entry(1036, "U.S.", 0, kKeyboardByName)}});
  // With switching off not even the script changes, unlike for 1032 in the test above, which has
  // no entry either.
  EXPECT_FALSE(Select(1036));
  EXPECT_FALSE(Select(1032));
  EXPECT_EQ(GetScriptManagerVariable(kKeyboardScript), kScriptRoman);
}

TEST_F(KeyboardManagerTest, TranslatesKeys) {
  VKeyboardManager& keyboard = VIntlManagerRoot::Get()->Keyboard();
  UniChar character = 0;
  // The low byte of the message is the character, the next one the key code, here 0.
  EventRecord key{.what = kKeyDown, .message = 0x0061, .when = 5};  // the key "a"
  EXPECT_TRUE(keyboard.TranslateKey(key, character));
  EXPECT_EQ(character, u'a');
  key.message = 0x5C;
  EXPECT_FALSE(keyboard.TranslateKey(key, character));

  key.message = 0x0061;
  keyboard.NoteKeyUp(key);  // not a release
  // A key going down isn't noted, so the time is still 0. The same event as a release is.
  EXPECT_EQ(keyboard.GetLastKeyEvent().when, 0u);
  key.what = kKeyUp;
  keyboard.NoteKeyUp(key);
  EXPECT_EQ(keyboard.GetLastKeyEvent().when, 5u);
}

}  // namespace
}  // namespace zv
