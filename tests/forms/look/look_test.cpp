/*
 * Drives look objects through a window made for the test and judges them by pixels, return values
 * and the fields they change. The fixture opens the window and the look manager, fills the page
 * with its background, and closes the manager after the test. Clicks are scripted: Press queues a
 * drag, waits for its mouse-down and hands over to Track, which follows the mouse until release.
 * Drawing is compared through hashes of the page, so a test must draw on a fresh page or take its
 * reference hash first.
 */
#include "forms/look/look_context.h"

#include <gtest/gtest.h>

#include "forms/look/edges.h"
#include "forms/look/indicator.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_manager.h"
#include "forms/look/look_painter.h"
#include "forms/look/tab_info.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/settings.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

// Rects run top, left, bottom, right and points v, h. The page is as large as the window content
// made in SetUp: 400 - 100 = 300 high, 500 - 100 = 400 wide.
constexpr Rect kPage{0, 0, 300, 400};
constexpr Rect kButton{20, 20, 40, 120};
constexpr Point kOnButton{30, 50}, kOutside{200, 300};

// A form object on a yellow form.
struct FormObject final : LookSource {
  void DescribeLook(VIObj& context) override {
    context.SetKind(kind);
    context.SetTitle("Paid");
    context.SetBounds(kButton);
    context.enabled = context.enterable = true;
  }
  WindowRef GetLookWindow() override { return nullptr; }
  bool IsLookWindowActive() override { return isActive; }
  // Leaves the back colour yellow after erasing, so a pixel of the form that shows through an
  // object reads 0xFFFF00.
  void DrawUnderObject(const Rect& area) override {
    const RGBColor yellow{0xFFFF, 0xFFFF, 0};
    RGBBackColor(&yellow);
    EraseRect(&area);
  }
  void InvalidateVisible() override { ++invalidated; }
  // Counts the call and answers true, which tells the object that its text has been drawn for it.
  bool DrawOwnText(const Rect&) override { return ++ownTexts > 0; }
  bool WantsLongClicks() override { return true; }

  LookKind kind = kKindCheckBox;
  bool isActive = true;
  int invalidated = 0, ownTexts = 0;
};

class LookTest : public testing::Test {
 protected:
  // The order matters: the window needs the started test interface, and the background can be
  // drawn once the window's port is current.
  void SetUp() override {
    UiTestStart();
    CreateLookManager();
    const Rect content{100, 100, 400, 500};
    ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &window), 0);
    ShowWindow(window);
    port = GetWindowPort(window);
    SetPort(port);
    DrawLookObject(kPage);
  }
  void TearDown() override {
    DeleteLookManager();
    EXPECT_EQ(UiFailure(), "");
  }

  // Describes an object without a LookSource behind it, so the test can set fields such as value
  // or style directly afterwards.
  static void Fill(VIObj& object, LookKind kind, PView title, const Rect& bounds = kButton) {
    object.SetKind(kind);
    object.SetTitle(title);
    object.SetBounds(bounds);
    object.enabled = true;
  }
  // The button goes down at the first point and comes up at the last one.
  bool Press(VIObj& object, Point from, Point to) {
    // Track takes points local to the port while the scripted mouse moves on the screen, so global
    // copies go to UiDrag and the local start is kept for Track. The drag must be queued
    // beforehand, because Track does not return until it has seen how the press ends.
    Point start = from, end = to;
    LocalToGlobal(&start);
    LocalToGlobal(&end);
    UiDrag(start, end);
    EventRecord event;
    // Takes the mouse-down out of the queue, as an event loop would before it calls Track.
    while (!WaitNextEvent(EventMaskOf(kMouseDown), &event, 60, nullptr)) {
    }
    SetPort(port);
    const bool clicked = object.Track(from);
    // Empties the queue, so that what is left of this drag can't be taken for the start of the
    // next one. The port is set again after waiting, since later drawing and hashing rely on it.
    while (WaitNextEvent(kEveryEvent, &event, 0, nullptr)) {
    }
    SetPort(port);
    return clicked;
  }
  uint64_t Pixels() { return DrawTestHash(port, kPage); }

  WindowRef window = nullptr;
  CGrafPtr port = nullptr;
};

TEST_F(LookTest, DrawsEveryStyleInItsStatesAndLeavesThePortAlone) {
  // These settings differ from those of the objects below, which ask for size 24, so a style that
  // forgets to restore the port shows up in the checks at the end.
  TextSize(9);
  PenSize(3, 4);
  const RGBColor red{0xFFFF, 0, 0};
  RGBForeColor(&red);
  for (int style = kStyleHighlight; style <= kStyleScrollBar; ++style) {
    // The loop's number serves as the state; the object's own variant stays 4 throughout. The
    // title \"3;2\" gives the styles that draw a grid something to divide.
    for (int variant = 0; variant <= kStatePressed; ++variant) {
      VIObj object;
      Fill(object, kKindNone, "3;2");
      object.style = static_cast<LookStyle>(style);
      object.state = static_cast<LookState>(variant);
      object.variant = 4;
      object.text = "Text";
      object.hasFont = true;
      object.size = 24;
      object.Draw();
    }
  }
  RGBColor colour;
  GetForeColor(&colour);
  PenState pen;
  GetPenState(&pen);
  EXPECT_EQ(colour, red);
  EXPECT_EQ(pen.pnSize.v, 4);
  EXPECT_EQ(GetPortTextSize(port), 9);
}

TEST_F(LookTest, ObjectsLookInactiveInWindowsBehindOthers) {
  VIObj button;
  Fill(button, kKindPushButton, "OK");
  // Paints the page afresh before the button, so two hashes differ by the look of the button alone
  // and not by what was drawn earlier.
  const auto draw = [&](LookActivity activity = kActivityOfWindow) {
    SetPort(port);
    DrawLookObject(kPage);
    button.Draw(activity);
    return Pixels();
  };
  // Both hashes are taken while the window is in front. They must differ, or the comparisons
  // further down would prove nothing.
  const uint64_t active = draw(), inactive = draw(kDrawInactive);
  EXPECT_NE(active, inactive);

  const Rect content{50, 50, 90, 90};
  WindowRef other;
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &other), 0);
  ShowWindow(other);
  // With another window selected, the default activity has to give the inactive picture without
  // being asked for it; forceActive then overrules the window's position.
  SelectWindow(other);
  EXPECT_EQ(draw(), inactive);
  button.forceActive = true;
  EXPECT_EQ(draw(), active);
}

TEST_F(LookTest, ColourNumbers) {
  const VI_Handler& painter = LookManager().GetInterfaceHandler();
  RGBColor colour{1, 2, 3};
  // Each byte is doubled to fill 16 bits: 0x12 becomes 0x1212, so 0xFF would become 0xFFFF, full
  // intensity.
  painter.GetColour(0x123456, colour);
  EXPECT_EQ(colour, (RGBColor{0x1212, 0x3434, 0x5656}));
  {
    const DrawTestPage page({0, 0, 10, 10});
    const StPort onPaper(page.Port());
    // Asked while the small page is the current port, since the answer for this number is checked
    // for that port: there it is white.
    painter.GetColour(kLookBackColour, colour);
  }
  EXPECT_EQ(colour, (RGBColor{0xFFFF, 0xFFFF, 0xFFFF}));

  SetObjectColours(0xFF0000, 0x0000FF);
  GetBackColor(&colour);
  EXPECT_EQ(colour, (RGBColor{0, 0, 0xFFFF})) << "they stay in the port";
  // The sum needs more than 16 bits and the half is cut off, not rounded: (0xFFFF + 0) / 2 gives
  // 0x7FFF, while 0xFFFF with 0xFFFF stays 0xFFFF.
  EXPECT_EQ(AverageRGB({0xFFFF, 0, 0x8000}, {0xFFFF, 0xFFFF, 0}),
            (RGBColor{0xFFFF, 0x7FFF, 0x4000}));
  EXPECT_TRUE(IsSameLook(5, 6));
  EXPECT_FALSE(IsSameLook(1, 6));
}

TEST_F(LookTest, PushButtonsCountWhenReleasedInside) {
  VIObj button;
  Fill(button, kKindPushButton, "OK");
  button.Draw();
  // Moving within the button still counts as a click. The release outside below must return false,
  // clear hit and put the state back to normal.
  EXPECT_TRUE(Press(button, kOnButton, {35, 60}));
  EXPECT_EQ(button.clickResult, kClickedInside);
  EXPECT_EQ(button.state, kStateActive);
  EXPECT_FALSE(Press(button, kOnButton, kOutside));
  EXPECT_EQ(button.state, kStateNormal);
  EXPECT_FALSE(button.hit);
}

TEST_F(LookTest, TrackingDrawsOverACleanBackground) {
  VIObj box;
  Fill(box, kKindCheckBox, "Paid");
  box.Draw();
  // Tracking draws the pressed look and then the normal one again. If it drew over the old pixels
  // without erasing, soft edges would grow darker and the hash would change.
  const uint64_t before = Pixels();
  Press(box, kOnButton, kOutside);
  EXPECT_EQ(Pixels(), before);
}

TEST_F(LookTest, FormObjectsAreDrawnOnTheirForm) {
  FormObject source;
  VIObj box(source);
  EXPECT_TRUE(Press(box, kOnButton, kOnButton));
  // The pixel at h 118, v 22 lies near the right end of the button, beyond the title, so it shows
  // what DrawUnderObject painted there while tracking.
  EXPECT_EQ(DrawTestPixel(port, kButton.right - 2, kButton.top + 2), 0xFFFF00u);
  EXPECT_EQ(source.invalidated, 1);

  source.kind = kKindComboBox;
  // A new object is made because the source now describes another kind. The combo box leaves its
  // text to the source, which counts one call.
  VIObj(source).Draw();
  EXPECT_EQ(source.ownTexts, 1);
}

TEST_F(LookTest, LongPressesEndTheTracking) {
  FormObject source;
  source.kind = kKindPushButton;
  VIObj button(source);
  Point at = kOnButton;
  LocalToGlobal(&at);
  // Press can't be used here, as the button has to stay down for a while without moving. The
  // script takes h before v, the reverse of the order in a Point.
  UiRun("press \"@\" " + std::to_string(at.h) + " " + std::to_string(at.v) + "\nidle 200\nrelease");
  EventRecord event;
  while (!WaitNextEvent(EventMaskOf(kMouseDown), &event, 60, nullptr)) {
  }
  SetPort(port);
  EXPECT_TRUE(button.Track(kOnButton));
  EXPECT_TRUE(button.isLongClick);
  // The state is still pressed, because tracking ended with the long press and not with the
  // release.
  EXPECT_EQ(button.state, kStatePressed);
}

TEST_F(LookTest, CheckBoxesChangeTheirValue) {
  struct {
    bool hasThreeStates;
    int32_t before, after;
  } const cases[] = {{false, 0, 1}, {false, 1, 0}, {true, 1, 2}, {true, 2, 0}, {true, 5, 0}};
  for (const auto& test : cases) {
    VIObj box;
    Fill(box, kKindCheckBox, "Paid");
    box.hasThreeStates = test.hasThreeStates;
    box.value = test.before;
    EXPECT_TRUE(Press(box, kOnButton, kOnButton));
    EXPECT_EQ(box.value, test.after);
    EXPECT_FALSE(Press(box, kOnButton, kOutside));
    EXPECT_EQ(box.value, test.after);
  }
}

TEST_F(LookTest, BooleanFieldsShowTwoButtonsOrABox) {
  VIObj field;
  // The semicolon parts the labels, so the comma stays in the first one. The field is 300 wide,
  // which puts h 30 on the first button and h 200 on the second.
  Fill(field, kKindField, "Yes, of course;No", {20, 20, 40, 320});
  field.style = kStyleBooleanField;
  field.value = 1;
  PStr<63> first, second;
  EXPECT_TRUE(field.GetBooleanLabels(first, second));
  EXPECT_EQ(second, "No");
  constexpr Point kYes{30, 30}, kNo{30, 200};
  const struct {
    Point press;
    bool hasThreeStates;
    int32_t before, after;
  } presses[] = {{kYes, false, 0, 1}, {kYes, false, 1, 1}, {kNo, false, 1, 0}, {kNo, false, 0, 0},
                 {kYes, true, 2, 1},  {kYes, true, 0, 1},  {kYes, true, 1, 2}, {kNo, true, 2, 0},
                 {kNo, true, 1, 0},   {kNo, true, 0, 2}};
  for (const auto& [press, hasThreeStates, before, after] : presses) {
    field.hasThreeStates = hasThreeStates;
    field.value = before;
    EXPECT_TRUE(Press(field, press, press));
    EXPECT_EQ(field.value, after) << press.h << " " << before;
    field.value = before;
    EXPECT_FALSE(Press(field, press, kOutside));
    EXPECT_EQ(field.value, before);
  }
  // Tracking one of two buttons must not leave its traces in the field: style, bounds and title
  // are still those set at the start.
  field.hasThreeStates = false;
  field.value = 1;
  EXPECT_EQ(field.style, kStyleBooleanField);
  EXPECT_EQ(field.bounds.right, 320);
  EXPECT_EQ(field.title, "Yes, of course;No");

  // Without a semicolon there are no two labels, and the field acts as a single box: the press
  // turns 1 into 0.
  field.SetTitle("Paid");
  EXPECT_FALSE(field.GetBooleanLabels(first, second));
  EXPECT_TRUE(Press(field, {30, 30}, {30, 30}));
  EXPECT_EQ(field.value, 0);

  // The labels of a field without a title come from the program's resources, so these must be open
  // before it is asked.
  ASSERT_NE(OpenProgramResources(), -1);
  field.hasTitle = false;
  EXPECT_TRUE(field.GetBooleanLabels(first, second));
  EXPECT_EQ(first, "Yes");
}

TEST_F(LookTest, GridsOfButtonsAnswerTheirCell) {
  const VI_Handler& painter = LookManager().GetInterfaceHandler();
  const Rect bounds{0, 0, 40, 90};
  // Cells of 30 by 20 are counted from 1, so the last of 3 times 2 is 6. The 7 is handed back when
  // no cell is hit: v 50 lies below the bottom at 40, and a grid with a count of 0 has no cells.
  EXPECT_EQ(painter.FindGridCell(bounds, 3, 2, 7, {2, 2}), 1);
  EXPECT_EQ(painter.FindGridCell(bounds, 3, 2, 7, {38, 88}), 6);
  EXPECT_EQ(painter.FindGridCell(bounds, 3, 2, 7, {50, 2}), 7);
  EXPECT_EQ(painter.FindGridCell(bounds, 0, 2, 7, {2, 2}), 7);
  // Goes the other way round: the middle of each cell's rectangle must lead back to that cell. A
  // miss would give 0, which is no cell number.
  for (int32_t cell = 1; cell <= 6; ++cell) {
    Rect box;
    ASSERT_TRUE(painter.GetGridCellRect(bounds, cell, 3, 2, box));
    const Point middle{static_cast<int16_t>((box.top + box.bottom) / 2),
                       static_cast<int16_t>((box.left + box.right) / 2)};
    EXPECT_EQ(painter.FindGridCell(bounds, 3, 2, 0, middle), cell);
  }
  Rect box;
  EXPECT_FALSE(painter.GetGridCellRect(bounds, 7, 3, 2, box));

  VIObj grid;
  Fill(grid, kKindButtonGrid, "3;2", bounds);
  grid.value = 1;
  // The cell under the release counts, not the one first pressed: the drag starts in cell 1 and
  // ends in cell 6.
  EXPECT_TRUE(Press(grid, {2, 2}, {30, 80}));
  EXPECT_EQ(grid.value, 6);
  EXPECT_TRUE(grid.hit);
  // Sizes read from a title are kept within bounds: 1e9 columns become 1000 and -5 rows become 0,
  // so a title can't ask for an endless grid.
  grid.SetTitle("1e9;-5");
  int32_t columns, rows;
  grid.GetGridSize(columns, rows);
  EXPECT_EQ(columns, 1000);
  EXPECT_EQ(rows, 0);
}

TEST_F(LookTest, IndicatorsStayWithinTheirRange) {
  struct {
    const char* format;
    double value, fraction;
    bool hasGraduation;
  } const cases[] = {
      {"0;100;25;1;18;", 50, 0.5, true},
      {"0;100;25;1;18;", 500, 1, true},
      {"0;1;0.5;0;16;", 0.25, 0.25, true},
      {"5;5;1;0;16;", 5, 0, false},
      {"0;1000000;1;0;16;", 3, 3e-6, false},
      {"0;100;0;0;16;", 10, 0.1, false},
      {"", 3, 0, false},
  };
  for (const auto& test : cases) {
    VIObj gauge;
    Fill(gauge, kKindThermometer, test.format, {10, 10, 40, 210});
    gauge.enterable = true;
    gauge.real = test.value;
    const VI_ThermoRulerInfo info(gauge);
    EXPECT_DOUBLE_EQ(info.Fraction(), test.fraction) << test.format;
    EXPECT_EQ(info.graduationOK, test.hasGraduation) << test.format;
    gauge.Draw();
  }
}

TEST_F(LookTest, NumbersOfAScaleDontTouch) {
  VIObj gauge;
  Fill(gauge, kKindThermometer, "0;100;10;1;2;", {10, 10, 50, 170});  // without ticks
  gauge.Draw();
  const Rect track = VI_ThermoRulerInfo(gauge).track;
  int numbers = 0, blanks = 0;
  // Scans the strip under the track one pixel column at a time. A column is blank if it matches
  // one of equal height 60 pixels lower at h 200, where the gauge doesn't reach.
  for (int16_t x = 12; x < 168; ++x) {
    const Rect column{static_cast<int16_t>(track.bottom + 2), x, 50, static_cast<int16_t>(x + 1)};
    const bool isBlank = DrawTestHash(port, column) ==
                         DrawTestHash(port, {static_cast<int16_t>(60 + column.top), 200, 110, 201});
    // Ink after at least four blank columns starts a new number, so the narrow gaps between the
    // digits of 100 don't count. Steps of 10 would give eleven numbers; those that don't fit must
    // be left out.
    if (!isBlank && blanks >= 4) ++numbers;
    blanks = isBlank ? blanks + 1 : 0;
  }
  EXPECT_EQ(numbers, 3) << "0, 50 and 100";
}

TEST_F(LookTest, TabsAreChosenAndScrolled) {
  VIObj tabs;
  Fill(tabs, kKindTabControl, "", {10, 10, 110, 210});
  auto few = std::make_unique<VI_TabInfoBlock>(3, 0, 99);
  EXPECT_EQ(few->firstVisible, 2) << "no longer beyond the tabs";
  const char* const titles[] = {"General", "Fonts", "More"};
  for (int32_t i = 0; i < 3; ++i) few->SetItem(i, titles[i], i != 2);
  tabs.SetTabs(std::move(few));
  // Drawing lays out the tabs. Their rectangles and firstVisible mean nothing to the checks and
  // presses below until this has happened.
  tabs.Draw();
  const auto middleOf = [&](int32_t index) {
    const Rect& tab = tabs.Tabs()->items[index].rect;
    return Point{static_cast<int16_t>((tab.top + tab.bottom) / 2),
                 static_cast<int16_t>((tab.left + tab.right) / 2)};
  };
  EXPECT_EQ(tabs.Tabs()->firstVisible, 0) << "all fit";
  EXPECT_FALSE(tabs.Tabs()->scrolled);
  Press(tabs, middleOf(1), middleOf(1));
  EXPECT_EQ(tabs.chosenTab, 1);
  Press(tabs, middleOf(1), middleOf(1));
  EXPECT_EQ(tabs.chosenTab, -1) << "chosen already";
  Press(tabs, middleOf(2), middleOf(2));
  EXPECT_EQ(tabs.chosenTab, -1) << "disabled";

  auto many = std::make_unique<VI_TabInfoBlock>(12, 0, 0);
  for (int32_t i = 0; i < 12; ++i) many->SetItem(i, "A longer title", true);
  tabs.SetTabs(std::move(many));
  tabs.Draw();
  EXPECT_TRUE(tabs.Tabs()->scrolled);
  // Thirty presses are more than the twelve tabs need, so the extra ones show that scrolling stops
  // at the last tab. The tabs are drawn again after each press to lay them out anew.
  for (int i = 0; i < 30; ++i) {
    const Rect& arrow = tabs.Tabs()->forwardArrowRect;
    Press(tabs, {arrow.top, arrow.left}, {arrow.top, arrow.left});
    tabs.Draw();
  }
  EXPECT_EQ(tabs.Tabs()->lastVisible, 11);
  EXPECT_LE(tabs.Tabs()->items[11].rect.right, tabs.Tabs()->backArrowRect.left);

  // A control without tabs must still draw and track, and chooses nothing.
  tabs.SetTabs(std::make_unique<VI_TabInfoBlock>(0, 0, 0));
  tabs.Draw();
  Press(tabs, {15, 15}, {15, 15});
  EXPECT_EQ(tabs.chosenTab, -1);
}

TEST_F(LookTest, ButtonsTakeTheSizeOfTheirTitle) {
  VIObj button;
  Fill(button, kKindPushButton, "A rather long title for a button");
  EXPECT_TRUE(button.QueryBestRect());
  // The width of the bounds is the most the button may take: from 580 it shrinks to its title with
  // the left edge kept. At half that width the title has to wrap, and the button grows in height
  // instead.
  button.bounds.right = 600;
  button.GetBestRect();
  const int16_t width = button.Width();
  EXPECT_EQ(button.bounds.left, kButton.left);
  EXPECT_GT(width, 150);
  EXPECT_LT(width, 400);
  button.bounds.right = static_cast<int16_t>(button.bounds.left + width / 2);
  button.GetBestRect();
  EXPECT_LE(button.Width(), width / 2);
  EXPECT_GT(button.Height(), 25) << "two lines";
}

TEST_F(LookTest, BuffersNestAndVanishWithTheirDrawing) {
  const Rect area{10, 10, 30, 30};
  VIObj_DrawingContext context;
  context.Begin(nullptr, kActivityOfWindow, nullptr);
  context.BeginOffscreen(area, nullptr);
  PaintRect(&area);
  // The inner pair must not copy or drop the outer buffer; the black square reaches the window
  // when the outer one ends.
  context.BeginOffscreen(area, nullptr);
  context.EndOffscreen();
  EXPECT_NE(DrawTestPixel(port, 15, 15), 0u) << "the inner end shows nothing";
  context.EndOffscreen();
  EXPECT_EQ(DrawTestPixel(port, 15, 15), 0u);
  // One end more than there were beginnings must do no harm.
  context.EndOffscreen();
  context.BeginOffscreen({100, 100, 120, 120}, nullptr);
  // A buffer is still open here. Restore has to give it up and make the window's port current
  // again, or later drawing would go astray.
  context.Restore(true);
  CGrafPtr current;
  GetPort(&current);
  EXPECT_EQ(current, port);
}

TEST_F(LookTest, DisabledPartsAreEngraved) {
  const Rect line{20, 20, 24, 60};
  PaintRect(&line);
  // Despite its name the call keeps the shape of what was there: the bar from v 20 to 24 is no
  // longer black, and the row just under it turns white.
  EraseWithFormBackground({10, 10, 40, 100});
  EXPECT_NE(DrawTestPixel(port, 30, 22), 0u);
  EXPECT_EQ(DrawTestPixel(port, 30, 24), 0xFFFFFFu) << "its lower edge catches the light";
}

TEST_F(LookTest, TabsWithIconsGiveUpTheirTitlesFirst) {
  ASSERT_NE(OpenProgramResources(), -1);
  constexpr IconRef kIcon = 131;
  // The width is really the right edge, so 390 leaves 380 for the tabs. Returns a copy of the
  // block, because the control that owns it ends with the call.
  const auto layOut = [&](int16_t width, IconRef lastIcon) {
    VIObj control;
    Fill(control, kKindTabControl, "", {10, 10, 110, width});
    control.SetTabs(std::make_unique<VI_TabInfoBlock>(3, 0, 0));
    for (int32_t i = 0; i < 3; ++i)
      control.Tabs()->SetItem(i, "A title", true, i == 2 ? lastIcon : kIcon);
    control.Draw();
    return *control.Tabs();
  };
  const VI_TabInfoBlock wide = layOut(390, 0);
  const auto widthOf = [](const TabItem& tab) { return tab.rect.right - tab.rect.left; };
  // The titles are equal, so the first tab is wider by its icon and the gap beside it.
  EXPECT_GT(widthOf(wide.items[0]), widthOf(wide.items[2]) + GetIconRefSize(kIcon).width);
  EXPECT_FALSE(layOut(390, kIcon).iconsOnly);

  // With 150 pixels, tabs that have an icon throughout drop their titles and fit. One tab without
  // an icon would then show nothing, so the titles stay and the tabs scroll.
  const VI_TabInfoBlock narrow = layOut(160, kIcon), mixed = layOut(160, 0);
  EXPECT_TRUE(narrow.iconsOnly && !narrow.scrolled);
  EXPECT_TRUE(!mixed.iconsOnly && mixed.scrolled);
}

TEST_F(LookTest, PressedFramesPutTheirPictureBack) {
  const Rect picture{26, 40, 32, 60};
  // Painted straight into the port before the frame, so the object knows nothing of this picture.
  // The hash leaves out a border of 3 pixels, where the frame itself is drawn.
  PaintRect(&picture);
  VIObj frame;
  Fill(frame, kKindBevelButton, "");
  frame.kind = kKindNone;  // nothing is captured
  frame.Draw();
  const uint64_t before = DrawTestHash(port, InsetBy(kButton, 3));
  EXPECT_TRUE(Press(frame, kOnButton, kOnButton));
  EXPECT_EQ(frame.value, 0);
  EXPECT_FALSE(Press(frame, kOnButton, kOutside));
  EXPECT_EQ(DrawTestHash(port, InsetBy(kButton, 3)), before);
}

TEST_F(LookTest, TextsInTheFontOfPasswordsAreHidden) {
  const auto draw = [&](std::string_view text) {
    DrawLookObject(kPage);
    TextFont(kPasswordFont);
    VI_Handler::DrawTextInRect(VIObj(), text, kButton, kJustLeft, false);
    return Pixels();
  };
  // Six characters look like six others, but three look different: the letters are hidden, not
  // their number.
  EXPECT_EQ(draw("secret"), draw("public"));
  EXPECT_NE(draw("secret"), draw("sec"));
}

}  // namespace
}  // namespace zv
