/*
 * Checks how VSystem counts clicks and what it tells about held keys and the mouse button. Clicks
 * are passed in as plain places and times; held input comes from the events that UiClick and
 * UiDrag send.
 */
#include "toolbox/system/host/input_state.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/ui/ui_test.h"

namespace zv {
namespace {

TEST(InputStateTest, CountsClicksThatFollowEachOther) {
  UiTestStart();
  const uint32_t soon = VSystem::GetDoubleClickTime() - 1;
  const uint32_t start = TickCount();
  EXPECT_EQ(VSystem::GetLastClickPosition(), (Point{-32000, -32000}));
  // Each click is compared with the one before. Being 2 off in both directions still continues the
  // row, 3 off starts anew at 1. The last click comes soon + 1 ticks later, exactly the
  // double-click time, and that is already too late.
  const struct {
    Point place;
    uint32_t ticks;
    int16_t count;
  } kClicks[] = {
      {{10, 20}, start, 1},
      {{12, 18}, start + soon, 2},
      {{12, 18}, start + soon, 2},  // asked again
      {{10, 20}, start + 2 * soon, 3},
      {{13, 20}, start + 2 * soon + 1, 1},
      {{13, 20}, start + 3 * soon + 2, 1},
  };
  for (const auto& click : kClicks) {
    EXPECT_EQ(VSystem::CountClicks(click.place, click.ticks, false), click.count) << click.ticks;
    // With true the call gives 0 and changes nothing, neither the place nor the count that the
    // next row builds on.
    EXPECT_EQ(VSystem::CountClicks({0, 0}, click.ticks, true), 0);
    EXPECT_EQ(VSystem::GetLastClickPosition(), click.place);
  }
}

// Returns only when such an event arrives, so it has to be sent beforehand.
void WaitFor(uint16_t what) {
  EventRecord event;
  while (!WaitNextEvent(EventMaskOf(what), &event, 60, nullptr)) {
  }
}

TEST(InputStateTest, TellsWhatIsHeldDown) {
  UiTestStart();
  EXPECT_FALSE(VSystem::IsAnyKeyDown(false));
  EXPECT_FALSE(VSystem::IsMouseStillDown(false));
  UiClick({100, 100}, kControlModifier);
  WaitFor(kMouseDown);
  EXPECT_TRUE(VSystem::IsMouseStillDown(false));
  EXPECT_TRUE(VSystem::IsControlMouseStillDown(false));
  EXPECT_FALSE(VSystem::IsMouseStillDownWithoutControl(false));
  // Control alone counts as a key here, but not when true is passed.
  EXPECT_TRUE(VSystem::IsAnyKeyDown(false));
  EXPECT_FALSE(VSystem::IsAnyKeyDown(true));
  EXPECT_FALSE(VSystem::IsCapsLockDown());
  EXPECT_EQ(UiFinish(), "");
}

TEST(InputStateTest, FollowsTheMouseUntilItsRelease) {
  for (const auto& isStillDown :
       {VSystem::IsMouseStillDown, VSystem::IsMouseStillDownWithoutControl}) {
    UiTestStart();
    UiDrag({100, 100}, {100, 140}, 0, 10);
    WaitFor(kMouseDown);
    int steps = 0;
    while (isStillDown(true)) ++steps;
    // The loop ends with the release; several passes show that the drag before it was followed.
    EXPECT_GT(steps, 3);
    EXPECT_EQ(UiFinish(), "");
  }
}

}  // namespace
}  // namespace zv
