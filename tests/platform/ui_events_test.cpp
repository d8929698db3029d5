/*
 * Feeds clicks and keys to the headless host and reads them back as event records. UiClick and
 * UiKey queue the input, Next takes out the wanted kind, and the tests compare place, message and
 * modifiers.
 */
#include <gtest/gtest.h>

#include "platform/ui_events.h"
#include "platform/ui_test.h"
#include "platform/ui_windows.h"

namespace zv {
namespace {

class UiEventsTest : public testing::Test {
 protected:
  void SetUp() override { UiTestStart(); }
  // A failure noted by the test host fails the test, even if its own checks passed.
  void TearDown() override { EXPECT_EQ(UiFailure(), ""); }

  static EventRecord Next(uint16_t mask = kEveryEvent) {
    EventRecord record;
    // After ten waits without a match the last record is returned as it is, so callers check what
    // they got.
    for (int tries = 0; tries < 10; ++tries)  // moves of the mouse come as null events
      if (WaitNextEvent(mask, &record, 600, nullptr)) break;
    return record;
  }
};

TEST_F(UiEventsTest, ClickArrivesAsPressAndReleaseWithItsPlace) {
  UiClick({100, 200}, kShiftModifier);
  const EventRecord press = Next(EventMaskOf(kMouseDown)), release = Next(EventMaskOf(kMouseUp));
  EXPECT_EQ(press.what, kMouseDown);
  EXPECT_EQ(press.where, (Point{100, 200}));
  EXPECT_EQ(press.modifiers, kShiftModifier);
  EXPECT_EQ(release.what, kMouseUp);
  // A release carries kButtonUpModifier in addition to the keys held.
  EXPECT_EQ(release.modifiers, kShiftModifier | kButtonUpModifier);
}

TEST_F(UiEventsTest, KeysCarryCharacterAndCode) {
  struct Case {
    const char* key;
    intptr_t message;
    uint16_t modifiers;
  };
  // The message holds the key code in the high byte and the character in the low one: 0x0843 is
  // code 0x08 with 'C', 0x43.
  for (const Case& c : {Case{"a", 0x0061, 0},
                        {"cmd+shift+c", 0x0843, kCommandModifier | kShiftModifier},
                        {"return", 0x240D, 0},
                        {"left", 0x7B1C, 0},
                        {"f1", 0x7A10, 0}}) {
    UiKey(c.key);
    const EventRecord record = Next(EventMaskOf(kKeyDown));
    EXPECT_EQ(record.what, kKeyDown) << c.key;
    EXPECT_EQ(record.message, c.message) << c.key;
    // The button is up while keys are typed, so its flag is masked out.
    EXPECT_EQ(record.modifiers & ~kButtonUpModifier, c.modifiers) << c.key;
  }
}

TEST_F(UiEventsTest, RightClickShowsContextualMenu) {
  UiClick({10, 100}, 0, 1, 2);
  const EventRecord press = Next(EventMaskOf(kMouseDown));
  EXPECT_TRUE(IsShowContextualMenuClick(&press));
}

}  // namespace
}  // namespace zv
