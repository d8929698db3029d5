/*
 * Tests how moving a splitter shifts and resizes the objects around it. Place adds a record with
 * its resize flags, Show brings up the form, and MoveFormSplitterBy or a simulated mouse drag
 * moves the splitter. The stored rectangles are then compared, for single moves, for moves beyond
 * the limits and for random moves there and back.
 */
#include <random>

#include "forms/model/runtime/splitter_moves.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

class SplitterTest : public ControlTest {
 protected:
  FormObjectRecord& Place(DisplayType type, PView name, const Rect& bounds, uint8_t flags = 0) {
    ActiveObjectRecord& record = Add(type, name, bounds);
    record.resizeFlags = flags;
    return record;
  }
  int Left(PView name) { return Object(name).GetStoredRect().left; }
  int Right(PView name) { return Object(name).GetStoredRect().right; }
};

TEST_F(SplitterTest, TakesTheObjectsOnBothSidesWithIt) {
  Place(kEntryDisplay, "grows", {10, 10, 30, 110}, kGrowsHorizontally);
  Place(kEntryDisplay, "moves", {40, 50, 60, 110}, kMovesHorizontally);
  Place(kSplitterDisplay, "split", {0, 120, 200, 125});
  Place(kEntryDisplay, "behind", {10, 140, 30, 240}, kGrowsHorizontally);
  Place(kEntryDisplay, "fixed", {40, 140, 60, 200});
  Place(kEntryDisplay, "right", {70, 260, 90, 300}, kMovesHorizontally);
  Show();
  // All that is before the splitter follows by 30: grows gets its right edge from 110 to 140, and
  // moves goes from 50 to 80. Behind it, the growing entry gives up width at its left and keeps
  // its right edge at 240.
  MoveFormSplitterBy(Object("split"), 30);
  EXPECT_EQ(Left("split"), 150);
  EXPECT_EQ(Right("grows"), 140);
  EXPECT_EQ(Left("moves"), 80);
  EXPECT_EQ(Left("behind"), 170);
  EXPECT_EQ(Right("behind"), 240);
  EXPECT_EQ(Left("fixed"), 170);
  EXPECT_EQ(Left("right"), 260);
  MoveFormSplitterBy(Object("split"), 1000);
  EXPECT_LE(Right("split"), 230) << "the entry behind it keeps its smallest width";
  MoveFormSplitterBy(Object("split"), -1000);
  EXPECT_GE(Right("grows"), 20);
}

// Wherever it goes, the way back restores every place.
TEST_F(SplitterTest, GoesBackTheSameWay) {
  std::mt19937 random(7);
  const auto between = [&](int from, int to) {
    return static_cast<int16_t>(std::uniform_int_distribution(from, to)(random));
  };
  for (int n = 0; n < 12; ++n) {
    const bool isBefore = n % 2 == 0;
    // An object before the splitter ends at 140 at most, and one behind it starts at 180 or later,
    // so none overlaps its 160 to 165 at the start.
    const int16_t left = isBefore ? between(0, 80) : between(180, 260);
    Place(kEntryDisplay, "o" + std::to_string(n),
          At(static_cast<int16_t>(5 + n * 22), left, 18, between(20, 60)),
          static_cast<uint8_t>(std::array{0, 1, 2}[between(0, 2)]));
  }
  Place(kSplitterDisplay, "split", {0, 160, 290, 165});
  Show();
  const auto places = [this] {
    std::vector<int> all;
    context->ForEachObject([&](VFormObject& object) {
      const Rect& place = object.GetStoredRect();
      all.insert(all.end(), {place.left, place.top, place.right, place.bottom});
      // Collecting the places also checks the smallest widths, which is why places is called below
      // even where its result isn't used.
      EXPECT_GE(place.right - place.left, object.IsSplitter() ? 1 : object.GetMinimumWidth());
      return false;
    });
    return all;
  };
  const std::vector<int> start = places();
  for (int step = 0; step < 40; ++step) {
    const int before = Left("split");
    MoveFormSplitterBy(Object("split"), between(-60, 60));
    // A limit may cut the move short, so the way back uses the distance really covered and not the
    // one asked for.
    const int moved = Left("split") - before;
    places();
    MoveFormSplitterBy(Object("split"), -moved);
    ASSERT_EQ(places(), start) << step << " by " << moved;
  }
}

TEST_F(SplitterTest, FollowsTheMouse) {
  Place(kEntryDisplay, "above", {10, 10, 60, 200}, kGrowsVertically);
  Place(kSplitterDisplay, "split", {70, 0, 74, 300});
  Place(kEntryDisplay, "below", {90, 10, 200, 200}, kGrowsVertically);
  Show();
  // With the window's content at 100, 100, the drag starts at 72, 100 within the splitter and goes
  // down by 30. The 5 to the right must have no effect.
  UiDrag({172, 200}, {202, 205});  // on the screen
  VClic click(Next(1 << kMouseDown), window);
  Object("split").MouseDown(click);
  TakeAll();
  EXPECT_EQ(Object("split").GetStoredRect().top, 100);
  EXPECT_EQ(Object("above").GetStoredRect().bottom - 60, Object("split").GetStoredRect().top - 70);
}

}  // namespace
}  // namespace zv
