// Somebody who tries everything on a page. Whatever he does: what was redrawn looks like the page
// drawn anew, the page that is read from what was written is the same one, each object has a number
// of its own, and whoever presses a line gets its object or what lies over it.
#include <cstdlib>
#include <unordered_set>

#include "chart/document/objects/common_looks.h"
#include "chart/document/objects/hit_test.h"
#include "chart/document/objects/object_outline.h"
#include "chart/document/storage/page_stream.h"
#include "tests/chart/document/random_page.h"
#include "tests/chart/editor/area_fixture.h"

namespace zv {
namespace {

// Plays random actions on a chart area and checks the area and its document after each one. Act
// draws a number that picks the action, carries it out through mouse, keys or direct calls, and
// returns words for it that go into the trace of a failure; Check follows, and the run ends at the
// first step that fails. The choices come from one random source, so the order of the draws is
// part of a run: one draw more or less changes the steps after it, even for the same seed. Seed
// and step count can be set in the environment, where text that is no number counts as 0.
int NumberFor(const char* name, int usual) {
  const char* const wished = std::getenv(name);
  return wished ? std::atoi(wished) : usual;
}

class RandomUserTest : public ChartAreaTest {
 protected:
  // What he does next, told when something goes wrong.
  std::string Act();
  void Check();

  const int fSeed = NumberFor("ZV_SEED", 7);
  // Must stay below fSeed: members are set up in the order they are declared, and this one reads
  // the seed.
  RandomPage random{static_cast<uint32_t>(fSeed), 200};

 private:
  Point Somewhere() {
    // Row first, then column. A braced list is evaluated from left to right, so the draws keep
    // their order with every compiler.
    return {static_cast<int16_t>(random.Number(135, 530)),
            static_cast<int16_t>(random.Number(105, 750))};
  }
  uint16_t SomeKeys() {
    // Zero is listed three times, so about half of the actions come without modifier keys.
    return random.OneOf(std::array<uint16_t, 6>{0, 0, 0, kShiftModifier, kOptionModifier,
                                                uint16_t(kShiftModifier | kOptionModifier)});
  }
  static std::string Told(Point at) {
    return " " + std::to_string(at.h) + "," + std::to_string(at.v);
  }

  std::string UseMouse();
  std::string GiveUpDrag();
  std::string UseKeys();
  std::string UseTool();
  std::string ChangeView();
  std::string UseEditMenu();

  void CheckLook();
  void CheckStored() const;
  void CheckNumbers() const;
  void CheckHits();
};

std::string RandomUserTest::UseMouse() {
  const Point from = Somewhere(), to = Somewhere();
  const uint16_t keys = SomeKeys();
  if (random.Chance(50)) {
    UiDrag(from, to, keys);
    ServeKeys();
    return "drag" + Told(from) + Told(to) + " keys " + std::to_string(keys);
  }
  const int clicks = random.Chance(25) ? 2 : 1;
  UiClick(from, keys, clicks);
  ServeKeys();
  return "click" + Told(from) + " times " + std::to_string(clicks) + " keys " +
         std::to_string(keys);
}

std::string RandomUserTest::GiveUpDrag() {
  const std::string before = WritePage(Page());
  const bool writes = area->GetTextEditing() != nullptr;
  const Point from = Somewhere(), to = Somewhere();
  const auto place = [](Point at) {
    return "\"@\" " + std::to_string(at.h) + " " + std::to_string(at.v) + "\n";
  };
  // Escape comes while the button is still down, so the release after it must not finish the drag.
  UiRun("press " + place(from) + "move " + place(to) + "key escape\nrelease\n");
  ServeKeys();
  const bool isArrow = area->GetTool() == kArrowTool;
  if (isArrow && !writes && !area->GetTextEditing()) {
    const auto now = ChartDocument::Make();
    EXPECT_EQ(LoadPage(WritePage(Page()), *now), kPageIsSound);
    const auto then = ChartDocument::Make();
    EXPECT_EQ(LoadPage(before, *then), kPageIsSound);
    // Both are copies read from written pages, so making their selections alike leaves the user's
    // own page as it is.
    for (ChartDocument* page : {now.get(), then.get()})  // the press may select something else
      for (size_t i = 0; i < page->GetObjects().size(); ++i)
        page->SelectChartPart(page->GetObjects()[i]->id, {});
    EXPECT_TRUE(
        std::ranges::equal(now->GetObjects(), then->GetObjects(),
                           [](const auto& a, const auto& b) { return IsSameObject(*a, *b); }))
        << "a drag that is given up changes nothing";
  }
  return "escape in a drag" + Told(from) + Told(to);
}

std::string RandomUserTest::UseKeys() {
  constexpr std::string_view kKeys[] = {
      "left",   "right",  "up",     "down",   "shift+left", "shift+down", "backspace",
      "delete", "escape", "enter",  "return", "tab",        "h",          "v",
      "home",   "end",    "opt+up", "f1",     "f3",         "f4",         "shift+tab"};
  const std::string_view key = random.OneOf(kKeys);
  // While a text is open, 60 of 100 turns type; otherwise 10 do, and the same letters arrive with
  // no text to take them.
  if (random.Chance(area->GetTextEditing() ? 60 : 10)) {
    Type("Customers & more");
    return "type";
  }
  Key(key);
  return "key " + std::string(key);
}

std::string RandomUserTest::UseTool() {
  const auto tool = static_cast<ChartTool>(random.Number(0, kChartTools - 1));
  area->SetTool(tool, random.Chance(20));
  std::string told = "tool " + std::to_string(tool);
  if (tool != kPolygonTool) return told + ", " + UseMouse();
  // The clicks number one to five, so the key below may also come when there are too few corners
  // for a shape.
  for (int i = random.Number(1, 5); i > 0; --i) {
    const Point at = Somewhere();
    UiClick(at);
    ServeKeys();
    told += Told(at);
  }
  const std::string_view end =
      random.OneOf(std::array<std::string_view, 4>{"enter", "opt+enter", "backspace", "escape"});
  Key(end);
  return told + " " + std::string(end);
}

std::string RandomUserTest::ChangeView() {
  PageSettings& settings = Page().settings;
  switch (random.Number(0, 4)) {
    case 0: {
      const double zoom = random.OneOf(std::array<double, 7>{1, 1, 0.25, 0.5, 1.5, 2, 4});
      area->SetZoom(zoom);
      return "zoom " + std::to_string(zoom);
    }
    case 1:
      settings.snapsToGrid = random.Chance(50);
      settings.gridStep = random.OneOf(std::array<int32_t, 4>{1, 1024, 7000, 40 * 1024});
      // The flag counts as 0 or 1: a step of 7000 is told as 7000 when the grid is on and as 0
      // when it is off.
      return "grid " + std::to_string(settings.gridStep * settings.snapsToGrid);
    case 2:
      settings.showsHorizontalRuler = settings.showsVerticalRuler = random.Chance(50);
      settings.showsTools = random.Chance(80);
      area->LayoutPage();
      return "rulers and tools";
    case 3: Page().SelectAll(); return "select all";
    default: {
      const int h = random.Number(-200, 200), v = random.Number(-200, 200);
      area->GetScroller().ScrollBy(h, v, Redraw::kNow);
      return "scroll " + std::to_string(h) + " " + std::to_string(v);
    }
  }
}

std::string RandomUserTest::UseEditMenu() {
  const auto command = static_cast<EditCommand>(random.Number(kEditUndo, kEditSelectAll));
  // From 101 objects on nothing is pasted, or the page could keep growing and slow down the checks
  // after each step.
  const bool isFull = Page().GetObjects().size() > 100;
  if (isFull && command == kEditPaste) return "no paste";
  area->DoEditCommand(command);
  return "edit command " + std::to_string(command);
}

std::string RandomUserTest::Act() {
  std::string alert;
  // Takes away an answer that the last step left unused, so that they don't pile up.
  UiTakeAnswer("alert", alert);
  UiAnswer("alert", "1");  // objects may not leave the page
  // Each limit below includes those before it. Of 100 turns, 25 change the page directly, 25 use
  // the mouse, 5 give up a drag, 12 use keys, 15 a tool, 10 change the view and 8 use the edit
  // menu; a 53 gives up a drag.
  const int what = random.Number(1, 100);
  std::string told;
  if (what <= 25)
    random.Act(Page()), told = "change";
  else if (what <= 50)
    told = UseMouse();
  else if (what <= 55)
    told = GiveUpDrag();
  else if (what <= 67)
    told = UseKeys();
  else if (what <= 82)
    told = UseTool();
  else if (what <= 92)
    told = ChangeView();
  else
    told = UseEditMenu();
  ServeKeys();
  return told;
}

// --- What holds after each ---

void RandomUserTest::CheckLook() {
  if (area->GetTextEditing()) return;  // its caret comes and goes
  area->FollowInRulers();              // as in a moment without events
  Serve();
  EXPECT_TRUE(LooksAsDrawnAnew("random")) << "see random-before and random-after";
}

void RandomUserTest::CheckStored() const {
  const std::string stored = WritePage(area->GetDocument());
  const auto read = ChartDocument::Make();
  ASSERT_EQ(LoadPage(stored, *read), kPageIsSound);
  // Compared inside EXPECT_TRUE, so a failure doesn't print two whole pages.
  EXPECT_TRUE(WritePage(*read) == stored);
}

void RandomUserTest::CheckNumbers() const {
  std::unordered_set<int32_t> numbers;
  ForEachObject(area->GetDocument().GetObjects(), [&](const ChartObject& object) {
    // insert tells whether the number was new: of 4, 7 and 4 the last one fails.
    EXPECT_TRUE(numbers.insert(object.id).second) << object.id;
    return true;
  });
}

// At a corner of its outline. Groups have none of their own.
void RandomUserTest::CheckHits() {
  const ChartObjectList& objects = Page().GetObjects();
  for (int i = 0; i < 5 && !objects.empty(); ++i) {
    // Both ends can be drawn, hence the minus one; the loop's condition keeps an empty list from
    // asking for 0 to -1.
    const auto place = static_cast<size_t>(random.Number(0, int(objects.size()) - 1));
    const ChartObjectRef& object = objects[place];
    const ObjectOutline outline = OutlineOf(*object);
    if (object->isHidden || outline.points.empty()) continue;
    const DocPoint at = random.OneOf(outline.points);
    const ChartObjectRef found = ObjectAt(objects, at);
    ASSERT_TRUE(found) << "nothing where object " << object->id << " has a corner";
    // Later objects lie over earlier ones: for the object at 3, finding the one at 5 is right and
    // the one at 1 is an error.
    EXPECT_GE(std::ranges::find(objects, found) - objects.begin(), std::ptrdiff_t(place));
  }
}

// CheckLook goes first because it lets the area catch up. CheckHits draws from the same random
// source as Act, so leaving it out would change the steps that follow.
void RandomUserTest::Check() {
  CheckLook();
  CheckStored();
  CheckNumbers();
  CheckHits();
}

TEST_F(RandomUserTest, LosesNothing) {
  // More steps, and others, find more: with their number in ZV_STEPS, and one in ZV_SEED.
  const int steps = NumberFor("ZV_STEPS", 300);
  std::string done;
  // Stops at the first failure, since later steps would start from a page that is already wrong.
  for (int step = 0; step < steps && !HasFailure(); ++step) {
    done = Act();
    SCOPED_TRACE("seed " + std::to_string(fSeed) + ", step " + std::to_string(step) + ": " + done);
    Check();
  }
  Shot("random-user");
}

}  // namespace
}  // namespace zv
