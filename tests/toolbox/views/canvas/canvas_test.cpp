/*
 * Works a canvas with clicks, drags and keys and checks what it asks of its model. The canvas
 * reads objects from the model, hands back selections, and reports a finished move or sizing as
 * one CanvasChange, which the model applies; during a drag the model draws from such a change
 * without storing it. Other tests call the arranging, snapping and ruler functions directly with
 * plain objects. Most expected numbers follow from the three boxes the model starts with.
 */
#include "toolbox/views/canvas/canvas.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/canvas/canvas_arrange.h"

namespace zv {
namespace {

// Filled boxes.
class Boxes final : public CanvasModel {
 public:
  VRect GetPage() override { return {0, 0, 600, 400}; }
  std::vector<CanvasObject> GetObjects() override { return objects; }
  bool HitTest(CanvasKey key, const VPoint& point) override {
    return At(key).bounds.Contains(point);
  }
  void DrawPage(VPainter& painter, const VRect&, const CanvasChange* dragged) override {
    painter.SetFillPattern(kPatternSolid);
    painter.SetFillColor(0xFFFFFF);
    painter.FillRect(GetPage());
    painter.SetFillColor(0xFF);
    for (const CanvasObject& object : objects) {
      // While a drag is under way the objects keep their old bounds, and those being moved are
      // drawn at the place the change names.
      const VRect* place = dragged ? dragged->Find(object.key) : nullptr;
      painter.FillRect(place ? *place : object.bounds);
    }
  }
  void Select(std::vector<CanvasKey> keys) override {
    // The keys replace the whole selection; whatever isn't among them is deselected.
    for (CanvasObject& object : objects)
      object.isSelected = std::ranges::find(keys, object.key) != keys.end();
  }
  void Apply(const CanvasChange& change) override {
    ++changes;
    for (const auto& [key, place] : change.places) At(key).bounds = place;
  }

  // A key is the position in the list plus one. Whoever inserts or reorders objects has to number
  // them anew, or this finds the wrong one.
  CanvasObject& At(CanvasKey key) { return objects[key - 1]; }
  // The keys in the order of the list, run together: "12" means that objects 1 and 2 are selected.
  std::string Selected() const {
    std::string keys;
    for (const CanvasObject& object : objects)
      if (object.isSelected) keys += std::to_string(object.key);
    return keys;
  }

  std::vector<CanvasObject> objects = {{.key = 1, .bounds = {20, 20, 40, 30}},
                                       {.key = 2, .bounds = {100, 23, 40, 30}},
                                       {.key = 3, .bounds = {30, 90, 60, 20}}};
  int changes = 0;
  CanvasKey pressedSign = 0;
  void PressSign(CanvasKey key, VClic&) override { pressedSign = key; }
  VPoint menu, drawn;  // on the page
  int menus = 0;
  void ShowContextMenu(const VPoint& onPage, Point) override { menu = onPage, ++menus; }
  bool DrawAround(const VPoint& onPage) override { return drawn = onPage, true; }
};

class CanvasTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    InstallBridge();
    InstallLooks();
    ToolboxInit(nullptr);
    ServedWindowTest::SetUp();
    scroller = new VCanvasScroller(window.get(), model);
    scroller->SetSize(300, 200, Redraw::kNone);
    canvas = &scroller->GetCanvas();
    // Without margin and snapping, at full size and unscrolled, a place in the window is the same
    // place on the page, so the tests can use one set of numbers for both.
    canvas->SetSettings({.snaps = false, .margin = 0});
    Serve();
  }
  void TearDown() override {
    ServedWindowTest::TearDown();
    ToolboxShutdown();
  }

  void Click(int h, int v, uint16_t modifiers = 0) {
    UiClick(window->GetWindowRef(), {static_cast<int16_t>(v), static_cast<int16_t>(h)}, modifiers);
    Serve();
    // Changes are counted from here, so that a click to select doesn't add to those a test
    // expects.
    model.changes = 0;
  }
  // From one place of the window to another.
  void Drag(VPoint from, VPoint to, uint16_t modifiers = 0) {
    // Drags take places on the screen and clicks take them in the window, whose content begins at
    // 100, 100.
    const auto global = [](const VPoint& at) {
      return Point{static_cast<int16_t>(at.GetY() + 100), static_cast<int16_t>(at.GetX() + 100)};
    };
    UiDrag(global(from), global(to), modifiers);
    Serve();
  }

  Boxes model;
  VCanvasScroller* scroller = nullptr;
  VCanvas* canvas = nullptr;
};

TEST_F(CanvasTest, SelectsWhatIsClicked) {
  Click(30, 30);
  EXPECT_EQ(model.Selected(), "1");
  Click(110, 30, kShiftModifier);
  EXPECT_EQ(model.Selected(), "12");
  Click(30, 30, kShiftModifier);
  EXPECT_EQ(model.Selected(), "2");
  Click(200, 150);
  EXPECT_EQ(model.Selected(), "");
  Drag({5, 5}, {150, 60});
  EXPECT_EQ(model.Selected(), "12");
  // Without the key a frame takes what it touches. This one ends at 70 across and 105 down: it
  // holds box 1 wholly and only cuts into box 3.
  Drag({5, 5}, {70, 105}, kOptionModifier);
  EXPECT_EQ(model.Selected(), "1") << "only what lies in the frame wholly";
  CanvasSettings settings = canvas->GetSettings();
  // The setting swaps the two ways: a plain drag now wants whole objects, and the option key takes
  // what is touched, so box 3 joins in.
  settings.framesTakeTouched = false;
  canvas->SetSettings(settings);
  Drag({5, 5}, {70, 105});
  EXPECT_EQ(model.Selected(), "1");
  Drag({5, 5}, {70, 105}, kOptionModifier);
  EXPECT_NE(model.Selected(), "1");
}

TEST_F(CanvasTest, ADragIsOneChange) {
  Drag({30, 30}, {50, 70});
  EXPECT_EQ(model.changes, 1);
  EXPECT_EQ(model.At(1).bounds, VRect(40, 60, 40, 30));
  // Box 1 would go 350 to the left but stops at the edge of the page.
  Drag({50, 70}, {-300, 70});
  EXPECT_EQ(model.At(1).bounds.GetX(), 0) << "nothing leaves the page to the left";
  model.changes = 0;
  // A single point of movement is too little to count as a drag.
  Drag({10, 70}, {11, 70});
  EXPECT_EQ(model.changes, 0) << "a tremor of the hand";
}

TEST_F(CanvasTest, ALineStaysOnThePageWithTheOthers) {
  model.objects.insert(model.objects.begin(), {.key = 1, .bounds = {5, 60, 40, 0}, .isLine = true});
  // The line was put in front, so the keys move on by one: the former box 2 is now 3.
  for (size_t i = 0; i < model.objects.size(); ++i)
    model.objects[i].key = static_cast<CanvasKey>(i + 1);
  model.Select({1, 3});
  // The drag asks for 50 to the left, but the line starts at 5 and has only that much room. The
  // whole selection moves by 5, from 100 to 95, and keeps its arrangement.
  Drag({110, 30}, {60, 30});
  EXPECT_EQ(model.At(1).bounds.GetX(), 0);
  EXPECT_EQ(model.At(3).bounds.GetX(), 95);
}

TEST_F(CanvasTest, HandlesSizeTheirEdges) {
  Click(30, 30);
  Drag({60, 50}, {90, 80});
  EXPECT_EQ(model.At(1).bounds, VRect(20, 20, 70, 60));
  // The handle sits in the middle of the top edge, at 20 + 70 / 2 = 55. Its 15 upwards count and
  // the 15 sideways don't.
  Drag({55, 20}, {70, 5});
  EXPECT_EQ(model.At(1).bounds, VRect(20, 5, 70, 75)) << "the middle of an edge moves that alone";
}

TEST_F(CanvasTest, ShiftSizesSquare) {
  Click(30, 30);
  // The drag alone would give 70 by 40; the longer side sets both. In the second drag 50 by 70
  // becomes 70 by 70 again, so nothing changes.
  Drag({60, 50}, {90, 60}, kShiftModifier);
  EXPECT_EQ(model.At(1).bounds, VRect(20, 20, 70, 70));
  Drag({20, 20}, {40, 20}, kShiftModifier);
  EXPECT_EQ(model.At(1).bounds, VRect(20, 20, 70, 70))
      << "the opposite corner stays, the longer side counts";
}

TEST_F(CanvasTest, WhatIsSizedPushesTheOtherSelectedObjects) {
  canvas->SetSettings({.snaps = false, .margin = 0, .pushesOthers = true});
  Click(30, 30);
  Click(110, 30, kShiftModifier);  // beside it
  Click(40, 100, kShiftModifier);  // below it, and across its left edge
  Drag({60, 50}, {75, 55});
  EXPECT_EQ(model.changes, 1);
  // Box 1 grows by 15 across and 5 down. The box beside it moves right by 15 and becomes 5 higher;
  // the one below moves down by 5 and becomes 15 wider.
  EXPECT_EQ(model.At(1).bounds, VRect(20, 20, 55, 35));
  EXPECT_EQ(model.At(2).bounds, VRect(115, 23, 40, 35));
  EXPECT_EQ(model.At(3).bounds, VRect(30, 95, 75, 20));
}

TEST_F(CanvasTest, RulersCountFromThePage) {
  const auto labels = [](CanvasUnit unit, double zoom, int32_t from, int32_t to) {
    std::string text;
    for (const RulerTick& tick : ListRulerTicks(unit, zoom, from, to))
      text += tick.label.empty() ? "." : tick.label;
    return text;
  };
  // A dot is a tick without a label. Ticks come every 10 points, none before the page begins, and
  // the end of the range is included.
  EXPECT_EQ(labels(CanvasUnit::kPoints, 1, -30, 110), "0....50....100.");
  // The range counts in points of the page. At half size the ticks are 20 points apart, which
  // keeps their distance on the screen.
  EXPECT_EQ(labels(CanvasUnit::kPoints, 0.5, 90, 210), "100....200");
  // Two centimetres are about 56.7 points and just fit in. Each is divided into five, an inch at
  // double size into eight.
  EXPECT_EQ(labels(CanvasUnit::kCentimetres, 1, 0, 57), "0....1....2");
  EXPECT_EQ(labels(CanvasUnit::kInches, 2, 0, 80), "0.......1");
}

TEST_F(CanvasTest, SignsInTheRulerCanBePressed) {
  model.objects[1].sign = "B";
  canvas->SetSettings({.margin = 0, .showsRulers = true});
  Serve();
  int32_t h = 0, v = 0;
  // Asked only after the rulers are shown, because they take room from the canvas. The sign lies
  // beyond its right edge, level with the top of box 2 at 23.
  canvas->GetPosition(h, v);
  Click(h + canvas->GetWidth() + 10, v + 23);
  EXPECT_EQ(model.pressedSign, 2u);
}

TEST_F(CanvasTest, TheSelectionIsShownWhenItIsOutside) {
  model.At(2).bounds = {500, 350, 40, 30};
  Click(30, 30);
  canvas->ShowSelection();
  EXPECT_EQ(canvas->GetScrollH(), 0) << "it was in view";
  model.Select({2});
  canvas->ShowSelection();
  const VPoint place = canvas->ToView(VPoint(500, 350));
  EXPECT_TRUE(place.GetX() >= 0 && place.GetX() < canvas->GetWidth());
  EXPECT_TRUE(place.GetY() >= 0 && place.GetY() < canvas->GetHeight());
}

TEST_F(CanvasTest, KeysMoveAndSize) {
  Click(30, 30);
  Key("right"), Key("shift+down"), Key("cmd+left");
  // An arrow alone moves by 1, with shift by 20, and with the command key it changes the size,
  // here the width from 40 to 39.
  EXPECT_EQ(model.At(1).bounds, VRect(21, 40, 39, 30));
  EXPECT_EQ(model.changes, 3);
  Key("escape");
  EXPECT_EQ(model.Selected(), "");
}

TEST_F(CanvasTest, KeysGoFromObjectToObject) {
  model.objects[1].isReachable = false;
  Click(200, 150);
  std::string ways;
  for (const char* key : {"cmd+tab", "cmd+tab", "cmd+tab", "cmd+shift+tab", "cmd+shift+tab"}) {
    Key(key);
    ways += model.Selected();
  }
  // Box 2 can't be reached and is passed over. Past the last object the way begins again with the
  // first, and backwards likewise.
  EXPECT_EQ(ways, "13131");
}

TEST_F(CanvasTest, AKeyOpensTheMenuBelowWhatIsSelected) {
  Key("shift+f10");
  // With nothing selected the menu opens in the middle of the view, otherwise at the lower left
  // corner of the selection, here 20 and 20 + 30.
  EXPECT_EQ(model.menu, VPoint(canvas->GetWidth() / 2, canvas->GetHeight() / 2));
  Click(30, 30);
  Key("shift+f10");
  EXPECT_EQ(model.menu, VPoint(20, 50));
  Key("f10");
  // The key without shift opens nothing, so the count stays at two.
  EXPECT_EQ(model.menus, 2);
}

TEST_F(CanvasTest, ReturnDrawsInTheMiddleOfWhatShows) {
  canvas->SetZoom(2);
  Serve();
  Key("return");
  EXPECT_EQ(model.drawn, canvas->ToPage({canvas->GetWidth() / 2, canvas->GetHeight() / 2}));
}

TEST_F(CanvasTest, WorksInEverySize) {
  canvas->SetZoom(2);
  Serve();
  Drag({60, 60}, {80, 100});
  // At double size 20 and 40 on the screen are 10 and 20 on the page.
  EXPECT_EQ(model.At(1).bounds, VRect(30, 40, 40, 30));
  for (const double zoom : VCanvas::kZooms) {
    canvas->SetZoom(zoom);
    // The way to the view and back must hit the same point in each size on offer, whatever is
    // rounded between.
    const VPoint there = canvas->ToPage(canvas->ToView(VPoint(18, 34)));
    EXPECT_EQ(there, VPoint(18, 34)) << zoom;
  }
}

TEST_F(CanvasTest, EdgesAttractEachOther) {
  struct Case {
    VRect moving;
    int32_t dh, dv;
    size_t guides;
  } const kCases[] = {
      {{200, 26, 40, 30}, 0, -3, 3},   // level with 2, in all its heights
      {{200, 60, 40, 12}, 0, 0, 0},    // too far from all
      {{103, 75, 40, 10}, -3, -2, 3},  // below 2, at the usual distance
  };
  for (const Case& c : kCases) {
    CanvasObject moving{.key = 9, .bounds = c.moving};
    const Snap snap = FindSnap(moving, {model.At(2)});
    EXPECT_EQ(snap.dh, c.dh);
    EXPECT_EQ(snap.dv, c.dv);
    EXPECT_EQ(snap.guides.size(), c.guides);
  }
}

TEST_F(CanvasTest, ArrangesInBothDirectionsAtOnce) {
  const auto places = [&](const CanvasOrder& across, const CanvasOrder& down,
                          const VRect* reference = nullptr) {
    std::string text;
    for (const auto& [key, place] : ArrangeObjects(model.objects, across, down, reference).places)
      text += std::to_string(key) + "@" + std::to_string(place.GetX()) + "," +
              std::to_string(place.GetY()) + " ";
    return text;
  };
  EXPECT_EQ(places({CanvasOrder::kFirst, true}, {CanvasOrder::kFirst}), "2@100,20 3@60,20 ");
  // The right edges go to that of the reference, 60: box 2 is 40 wide and lands at 20, box 3 is 60
  // wide and lands at 0. Box 1 is there already, and only what moves is listed.
  EXPECT_EQ(places({CanvasOrder::kLast}, {}, &model.At(1).bounds), "2@20,23 3@0,90 ");
  EXPECT_EQ(places({CanvasOrder::kGaps}, {}), "");
}

TEST_F(CanvasTest, LinesUpObjects) {
  for (const CanvasObject& object : model.objects) EXPECT_TRUE(object.isMovable);
  model.Apply(AlignObjects(model.objects, CanvasLine::kRight));
  // The right edge furthest out is that of box 2 at 140, so the others move to 140 less their
  // width.
  EXPECT_EQ(model.At(1).bounds, VRect(100, 20, 40, 30));
  EXPECT_EQ(model.At(3).bounds, VRect(80, 90, 60, 20));
  model.Apply(AlignObjects(model.objects, CanvasLine::kMiddle));
  // The three reach from 20 to 110 with their middle at 65, and a height of 30 then begins at 50.
  // Doing it again moves nothing and gives an empty change.
  EXPECT_EQ(model.At(1).bounds.GetY(), 50);
  EXPECT_TRUE(AlignObjects(model.objects, CanvasLine::kMiddle).places.empty());

  std::vector<CanvasObject> row;
  for (const int32_t left : {0, 100, 12}) {
    const auto key = static_cast<CanvasKey>(row.size() + 1);
    row.push_back({.key = key, .bounds = {left, 0, 10, 10}});
  }
  const CanvasChange change = DistributeObjects(row, true);
  ASSERT_EQ(change.places.size(), 1u);
  // The outer two stay. Between 0 and 110 the three take 30, which leaves two gaps of 40, so the
  // middle one begins at 50. It is the last in the list: position decides, not order.
  EXPECT_EQ(change.places[0].second, VRect(50, 0, 10, 10));
}

}  // namespace
}  // namespace zv
