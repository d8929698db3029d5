/*
 * Checks how clicks and key presses are read from event records, how clicks are counted and how
 * shortcuts are matched and named. The records are filled in by hand, with the vertical part of a
 * point before the horizontal one.
 */
#include <gtest/gtest.h>

#include "platform/ui/key_codes.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/views/frames/click.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

EventRecord PressAt(int16_t h, int16_t v, uint32_t when, uint16_t what = kMouseDown) {
  return {what, 0, when, {v, h}, 0};
}

TEST(ClickTest, TellsWhatTheEventSays) {
  // The record has 20 down and 10 across, which the click gives as 10/20. Control makes it a
  // secondary click.
  VClic click(EventRecord{kMouseDown, 0, 5, {20, 10}, kControlModifier | kShiftModifier});
  EXPECT_EQ(click, VPoint(10, 20));
  EXPECT_FALSE(click.IsReleased());
  EXPECT_TRUE(click.IsSecondary());
  EXPECT_TRUE(click.HasShiftKey());
  EXPECT_FALSE(click.HasCommandKey());

  const VClic wheel(EventRecord{kWheelEvent, -3, 5, {20, 10}, 0});
  // Only a press counts as not released, so a wheel event does.
  EXPECT_TRUE(wheel.IsReleased());
  EXPECT_EQ(wheel.GetWheelDelta(), -3);

  EventRecord kept{kKeyDown};
  // A click made without an event leaves the record it is given as it was.
  VClic().GetEventRecord(kept);  // has none
  EXPECT_EQ(kept.what, kKeyDown);
}

TEST(ClickTest, CountsPressesAtOnePlace) {
  const struct {
    EventRecord event;
    int16_t count;
  } clicks[] = {{PressAt(100, 100, 1000), 1}, {PressAt(100, 100, 1003, kMouseUp), 0},
                {PressAt(102, 98, 1005), 2},  {PressAt(102, 98, 1005), 2},
                {PressAt(105, 98, 1010), 1},  {PressAt(105, 98, 9000), 1}};
  // The order matters, as each press is compared with the one before, across separate clicks. A
  // press 2 away counts on to 2, and the same event again stays at 2. One 3 further, or long
  // afterwards, starts again at 1.
  for (const auto& [event, count] : clicks) {
    VClic click(event);
    click.CountClicks();
    EXPECT_EQ(click.GetClickCount(), count) << event.when;
  }
}

TEST(KeyTest, MatchesShortcutsByTheModifiersThatCount) {
  const EventRecord event{kKeyDown, 1 << 8 | 's', 0, {}, kCommandModifier | kShiftModifier};
  const VKeySwitch pressed(event);
  EXPECT_EQ(pressed.GetKey(), 'S');
  EXPECT_EQ(pressed.GetCharacter(), u's');
  // One bit says whether Command has to be down, the others which modifiers are compared at all.
  // So Shift is ignored in the first case, but in the third it counts, has to be up and prevents
  // the match.
  enum : uint8_t { kCommand = 0x80, kCommandCounts = 0x08, kShiftCounts = 0x02 };
  const struct {
    uint8_t key, flags;
    bool matches;
  } shortcuts[] = {{'S', kCommand | kCommandCounts, true},
                   {'S', kCommandCounts, false},
                   {'S', kCommand | kCommandCounts | kShiftCounts, false},
                   {'S', 0, true},
                   {'T', 0, false}};
  for (const auto& [key, flags, matches] : shortcuts) {
    EXPECT_EQ(VShortcut(KeyShortcut{1, key, flags}).Matches(pressed), matches) << int(flags);
  }
}

TEST(KeyTest, HasNoCharacterForControlKeys) {
  const VKeySwitch tab(EventRecord{kKeyDown, kKeyTab << 8 | kTabCharacter, 0, {}, 0});
  // Tab has a character code but types nothing, so the character is 0.
  EXPECT_EQ(tab.GetCharacter(), 0);
  EXPECT_EQ(tab.GetKey(), kTabKey);
  EXPECT_EQ(tab.GetCharCode(), kTabCharacter);
}

TEST(KeyTest, NamesShortcuts) {
  OpenTestResources();
  AddStringList(9000, {"Cmd", "Opt", "Shift"}, 2);
  // Comes after the list is added, as the names of the modifiers are taken from it.
  VEngine::Refresh();
  VStr<63> text;
  VShortcut(12, 'S', true, false, true, false).GetText(text);
  EXPECT_TRUE(text.EqualsCString("Cmd+Shift+S"));
  // A digit of the keypad is named by the digit alone.
  VShortcut(12, kKeypad0Key + 4, false, true, false, false).GetText(text);
  EXPECT_TRUE(text.EqualsCString("Opt+4"));
}

}  // namespace
}  // namespace zv
