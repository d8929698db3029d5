/*
 * Exercises the window layer on a headless screen: activation, stacking, update regions, hit
 * testing, dragging, sheets, groups and the composed picture. Most tests make windows through the
 * fixture, act on them, and compare bounds, queued events or pixels. Mouse tests queue a whole
 * gesture with UiDrag first, take its press out of the queue, and hand the place to the tracking
 * call, which consumes the rest. Events stay queued until a test takes them, so helpers that drain
 * the queue also mark where the next observation starts. Rect is written top, left, bottom, right
 * and Point v, h, while moving and sizing calls take the horizontal value first.
 */
#include "platform/ui/ui_windows.h"

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_display.h"
#include "tests/platform/ui/ui_fixture.h"

namespace zv {
namespace {

class WindowsTest : public UiTest {
 protected:
  // "+a" for an activation, "-a" for the end of one, by the windows' titles.
  static std::string Activations() {
    std::string told;
    // Taking the events empties the queue of them, so a call reports what happened since the
    // previous one.
    for (const EventRecord& record : TakeAll(EventMaskOf(kActivateEvent))) {
      Str255 title;
      GetWTitle(reinterpret_cast<WindowRef>(record.message), title);
      told += record.modifiers & kActiveModifier ? '+' : '-';
      // The title is a Pascal string: title[0] holds the length and the characters start at
      // title[1].
      told.append(reinterpret_cast<const char*>(title + 1), title[0]);
    }
    return told;
  }

  static WindowRef ShowNamed(const char* title, uint32_t windowClass = kDocumentWindow) {
    const WindowRef window = MakeWindow({100, 100, 200, 200}, windowClass);
    // Builds a Pascal string of length 1, so just the first character of the title is used and it
    // must not be empty.
    Str255 name{1, static_cast<unsigned char>(title[0])};
    SetWTitle(window, name);
    ShowWindow(window);
    return window;
  }

  // Bounds of what has to be drawn, global.
  static Rect UpdateOf(WindowRef window) {
    Rect bounds;
    GetWindowBounds(window, kWindowUpdateRgn, &bounds);
    return bounds;
  }

  static void FinishUpdate(WindowRef window) {
    // A bracket with no drawing inside is enough to empty the update region.
    BeginUpdate(window);
    EndUpdate(window);
  }
};

TEST_F(WindowsTest, ActivationPassesFromWindowToWindowInPairs) {
  const WindowRef a = ShowNamed("a");
  EXPECT_EQ(Activations(), "+a");
  const WindowRef b = ShowNamed("b");
  EXPECT_EQ(Activations(), "-a+b");
  const WindowRef palette = ShowNamed("p", kFloatingWindow);
  // A palette is active together with the front document, so neither showing nor selecting it
  // takes activation away from b, and no event is queued.
  SelectWindow(palette);
  EXPECT_EQ(Activations(), "");
  EXPECT_TRUE(IsWindowActive(palette));
  EXPECT_TRUE(IsWindowActive(b));
  SelectWindow(a);
  EXPECT_EQ(Activations(), "-b+a");
  // Collapsing the active window hands activation to the next document, and expanding it takes
  // activation back.
  CollapseWindow(a, true);
  EXPECT_EQ(Activations(), "-a+b");
  CollapseWindow(a, false);
  EXPECT_EQ(Activations(), "-b+a");
  const WindowRef dialog = ShowNamed("d", kMovableModalWindow);
  // The call still moves b ahead of a beneath the dialog, which is why b and not a becomes active
  // once the dialog is gone.
  SelectWindow(b);
  EXPECT_EQ(Activations(), "-a+d") << "a modal window stays in front";
  DisposeWindow(dialog);
  EXPECT_EQ(Activations(), "+b") << "nothing is told about a window that is gone";
}

TEST_F(WindowsTest, LosingTheHostsFocusDeactivatesAllButKeepsTheOrder) {
  const WindowRef window = ShowNamed("a"), palette = ShowNamed("p", kFloatingWindow);
  // Throws away the events from showing the windows, so that the next ones come from the loss of
  // focus alone.
  Activations();
  HostPostInput({.kind = HostInputKind::kFocusLost});
  std::string kinds;
  for (const EventRecord& record : TakeAll(EventMaskOf(kActivateEvent) | EventMaskOf(kSystemEvent)))
    kinds += record.what == kActivateEvent                 ? (record.modifiers & 1 ? "+" : "-")
             : record.message == intptr_t{kSuspendMessage} ? "suspend"
                                                           : "?";
  // One deactivation, for the document, comes before the suspend event. The palette loses its
  // active state without an event of its own.
  EXPECT_EQ(kinds, "-suspend");
  EXPECT_FALSE(IsWindowActive(palette));
  HostPostInput({.kind = HostInputKind::kFocusGained});
  EXPECT_EQ(Activations(), "+a");
  EXPECT_TRUE(IsWindowHilited(window));
  EXPECT_TRUE(IsWindowHilited(palette));
}

TEST_F(WindowsTest, ClassesStackAsLayers) {
  // The classes are created in mixed order, so the order found below must come from their layers
  // and not from the time of creation.
  for (uint32_t windowClass : {kOverlayWindow, kDocumentWindow, kToolbarWindow, kFloatingWindow,
                               kModalWindow, kAlertWindow, kUtilityWindow, kHelpWindow})
    ShowNew({100, 100, 200, 200}, windowClass);
  std::vector<uint32_t> classes;
  // The window list runs from front to back.
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window)) {
    uint32_t windowClass;
    GetWindowClass(window, &windowClass);
    classes.push_back(windowClass);
  }
  EXPECT_EQ(classes, (std::vector<uint32_t>{kOverlayWindow, kHelpWindow, kUtilityWindow,
                                            kAlertWindow, kModalWindow, kFloatingWindow,
                                            kToolbarWindow, kDocumentWindow}));
}

TEST_F(WindowsTest, OldStyleWindowStacksWithItsGroup) {
  const WindowRef document = ShowNew({100, 100, 200, 200});
  Rect bounds{120, 120, 220, 220};
  const WindowRef plain = NewCWindow(nullptr, &bounds, "old"_p, true, 2, kInFrontOfAll, false, 7);
  // The group decides the layer, not the way the window was made: in the alerts' group it stays in
  // front even when the document is selected.
  SetWindowGroup(plain, GetWindowGroupOfClass(kAlertWindow));
  SelectWindow(document);
  EXPECT_EQ(FrontWindow(), plain);
  EXPECT_EQ(GetWRefCon(plain), 7);
}

TEST_F(WindowsTest, OnlyWhatIsNewMustBeDrawn) {
  const WindowRef window = ShowNew({100, 100, 200, 300});
  EXPECT_EQ(Next(EventMaskOf(kUpdateEvent)).message, reinterpret_cast<intptr_t>(window));
  // A new window needs its whole content drawn.
  EXPECT_EQ(UpdateOf(window), (Rect{100, 100, 200, 300}));
  FinishUpdate(window);

  // Puts the content at left 150, top 120, so it now covers {120, 150, 220, 350}. Later numbers
  // build on this place.
  MoveWindow(window, 150, 120, false);
  const WindowRef cover = ShowNew({0, 0, 400, 400});
  DisposeWindow(cover);
  EXPECT_FALSE(IsWindowUpdatePending(window)) << "moving and uncovering draw nothing";

  // The width grows from 200 to 250 and the height stays 100, so just the new strip from 350 to
  // 400 has to be drawn.
  SizeWindow(window, 250, 100, true);
  EXPECT_EQ(UpdateOf(window), (Rect{120, 350, 220, 400}));
  FinishUpdate(window);
  // The part is in window coordinates. With the content at top 120, left 150, {10, 20, 30, 40}
  // becomes {130, 170, 150, 190} on the screen.
  const Rect part{10, 20, 30, 40};
  InvalWindowRect(window, &part);
  EXPECT_EQ(UpdateOf(window), (Rect{130, 170, 150, 190}));
  ValidWindowRect(window, &part);
  EXPECT_FALSE(IsWindowUpdatePending(window));
}

TEST_F(WindowsTest, GrownPartsShowTheBackgroundUntilTheyAreDrawn) {
  const WindowRef window = ShowNew({100, 100, 150, 150});
  const RGBColor gray{0x8000, 0x8000, 0x8000};
  SetWindowContentColor(window, &gray);
  // From 50 by 50 to 80 wide and 70 high. The points below lie in the new right strip, the new
  // bottom strip and the corner between them.
  SizeWindow(window, 80, 70, false);
  for (const Point at : {Point{10, 70}, {60, 10}, {60, 70}})
    EXPECT_EQ(DrawTestPixel(GetWindowPort(window), at.h, at.v), 0x808080u);
}

TEST_F(WindowsTest, UpdateBracketClipsToWhatMustBeDrawn) {
  const WindowRef window = ShowNew({100, 100, 150, 150});
  // Clears the first update of the whole window, otherwise the region would hold more than the
  // small part and the clipping could not be seen.
  FinishUpdate(window);
  const Rect part{10, 10, 20, 20}, all{0, 0, 50, 50};
  InvalWindowRect(window, &part);
  SetPortWindowPort(window);
  BeginUpdate(window);
  // Asks for the whole content, but between BeginUpdate and EndUpdate it reaches just 10 to 20 in
  // both directions: 15, 15 turns black and 25, 15 stays white.
  PaintRect(&all);
  EndUpdate(window);
  EXPECT_EQ(DrawTestPixel(GetWindowPort(window), 15, 15), 0u);
  EXPECT_EQ(DrawTestPixel(GetWindowPort(window), 25, 15), 0xFFFFFFu);
  // After EndUpdate the former clipping is back, so the same call now paints everything.
  PaintRect(&all);
  EXPECT_EQ(DrawTestPixel(GetWindowPort(window), 25, 15), 0u);
}

TEST_F(WindowsTest, UpdateThatNobodyServesIsOfferedAgainLater) {
  ShowNew({100, 100, 150, 150});
  // The update region is still not empty here, yet the event comes a single time. If it kept
  // coming, a loop that waits for a null event would not end.
  EXPECT_EQ(TakeAll(EventMaskOf(kUpdateEvent)).size(), 1u) << "else nulls would never come";
  EventRecord record;
  // The first wait of 20 ticks runs out without the event, and the second brings it again.
  EXPECT_FALSE(WaitNextEvent(EventMaskOf(kUpdateEvent), &record, 20, nullptr));
  EXPECT_TRUE(WaitNextEvent(EventMaskOf(kUpdateEvent), &record, 20, nullptr));
}

TEST_F(WindowsTest, PointsLieInParts) {
  const WindowRef window = ShowNew({100, 100, 200, 300});
  struct Case {
    Point at;
    int16_t part;
  };
  // The bottom and right edges don't belong to the window: 199, 299 is its last point and still in
  // the grow box, while 200, 300 is already desktop.
  for (const Case& c :
       {Case{{5, 200}, kInMenuBar}, Case{{50, 50}, kInDesktop}, Case{{150, 150}, kInContent},
        Case{{90, 250}, kInDrag}, Case{{90, 113}, kInGoAway}, Case{{90, 132}, kInCollapseBox},
        Case{{90, 152}, kInZoomOut}, Case{{199, 299}, kInGrow}, Case{{200, 300}, kInDesktop}}) {
    WindowRef found;
    EXPECT_EQ(FindWindow(c.at, &found), c.part) << c.at.v << ", " << c.at.h;
    EXPECT_EQ(found, c.part == kInMenuBar || c.part == kInDesktop ? nullptr : window);
  }
  // This window lies on top at the same place but ignores clicks, so the search goes on to the one
  // beneath.
  ShowWindow(MakeWindow({100, 100, 200, 300}, kPlainWindow, kWindowIgnoreClicks));
  WindowRef found;
  EXPECT_EQ(FindWindow({150, 150}, &found), kInContent);
  EXPECT_EQ(found, window);
}

// Reads the bounds proposed during a drag and writes back corrected ones: a left edge from 91 to
// 109 becomes 100, with the width kept. The attributes go to the caller's variable, which ends up
// holding those of the last event.
OSStatus SnapToHundred(EventHandlerCallRef, EventRef event, void* attributes) {
  Rect bounds;
  GetEventValue(event, kParamCurrentBounds, "qdrt"_4, bounds);
  GetEventValue(event, kParamAttributes, "magn"_4, *static_cast<uint32_t*>(attributes));
  if (bounds.left > 90 && bounds.left < 110) OffsetRect(&bounds, 100 - bounds.left, 0);
  SetEventValue(event, kParamCurrentBounds, "qdrt"_4, bounds);
  return 0;
}

TEST_F(WindowsTest, DraggedWindowGoesWhereItsHandlerLetsIt) {
  const WindowRef window = ShowNew({200, 300, 300, 400});
  uint32_t attributes = 0;
  constexpr EventTypeSpec kChanging{kWindowEvents, kWindowBoundsChanging};
  InstallEventHandler(GetWindowEventTarget(window), SnapToHundred, {&kChanging, 1}, &attributes);
  // Moves by 50 down and 205 to the left. The left edge would go from 300 to 95, which the handler
  // turns into 100, and the top goes from 200 to 250.
  UiDrag({185, 350}, {235, 145});
  const EventRecord press = Next(EventMaskOf(kMouseDown));
  DragWindow(window, press.where, nullptr);
  EXPECT_EQ(ContentOf(window), (Rect{250, 100, 350, 200}));
  EXPECT_EQ(attributes, uint32_t{kBoundsUserDrag | kBoundsOriginChanged});
  EXPECT_TRUE(TakeAll(EventMaskOf(kMouseUp)).empty()) << "the release belongs to the drag";
}

TEST_F(WindowsTest, GrowingKeepsTheLimits) {
  const WindowRef window = ShowNew({100, 100, 200, 200});
  // Not a place but limits: least height 50, least width 60, greatest height 150, greatest width
  // 400.
  const Rect limits{50, 60, 150, 400};
  struct Case {
    Point to;
    int32_t size;
  };
  // The answer holds the height in the upper 16 bits and the width in the lower. Moving by 30 down
  // and 50 right gives 130 and 150, the second drag runs into both limits, and an unchanged size
  // gives 0.
  for (const Case& c :
       {Case{{225, 245}, 130 << 16 | 150}, Case{{500, 50}, 150 << 16 | 60}, Case{{195, 195}, 0}}) {
    UiDrag({195, 195}, c.to);
    EXPECT_EQ(GrowWindow(window, Next(EventMaskOf(kMouseDown)).where, &limits), c.size);
  }
  EXPECT_EQ(ContentOf(window), (Rect{100, 100, 200, 200})) << "the caller sizes it";
  UiDrag({195, 195}, {235, 265});
  Rect now;
  // Unlike GrowWindow, this sizes the window itself: 40 down and 70 right from 100 by 100 gives
  // 140 high and 170 wide.
  EXPECT_TRUE(ResizeWindow(window, Next(EventMaskOf(kMouseDown)).where, &limits, &now));
  EXPECT_EQ(now, (Rect{100, 100, 240, 270}));
}

TEST_F(WindowsTest, TitleButtonCountsWhenReleasedInside) {
  const WindowRef window = ShowNew({100, 100, 200, 300});
  // Both drags start in the close box. One ends a single point further on and counts, the other
  // ends in the content and doesn't.
  for (const auto& [to, hit] : {std::pair{Point{91, 114}, true}, {Point{150, 150}, false}}) {
    UiDrag({90, 113}, to);
    const EventRecord press = Next(EventMaskOf(kMouseDown));
    ASSERT_EQ(FindWindow(press.where, nullptr), kInGoAway);
    EXPECT_EQ(TrackGoAway(window, press.where), hit);
  }
}

TEST_F(WindowsTest, ZoomGoesBackAndForth) {
  const WindowRef window = ShowNew({100, 100, 200, 300});
  ZoomWindow(window, kInZoomOut, false);
  EXPECT_EQ(ContentOf(window), (Rect{44, 0, 600, 800})) << "below menu bar and title";
  EXPECT_TRUE(IsWindowInStandardState(window, nullptr, nullptr));
  ZoomWindow(window, kInZoomIn, false);
  EXPECT_EQ(ContentOf(window), (Rect{100, 100, 200, 300}));
  // As a size, v is the height and h the width. At left 100 a width of 750 would end at 850, so
  // the window moves left to 50, while a height of 400 fits without moving.
  Point ideal{400, 750};
  ZoomWindowIdeal(window, kInZoomOut, &ideal);
  EXPECT_EQ(ContentOf(window), (Rect{100, 50, 500, 800})) << "moved only as far as it must";
}

TEST_F(WindowsTest, WindowsComeBackOntoTheScreen) {
  const WindowRef window = ShowNew({-50, 700, 50, 900});
  ConstrainWindowToScreen(window, kWindowStructureRgn,
                          kConstrainMoveAnyway | kConstrainAllowPartial, nullptr, nullptr);
  // The window of 100 by 200 hung out at the top and at the right. It is moved to top 44 and right
  // edge 800 and keeps its size.
  EXPECT_EQ(ContentOf(window), (Rect{44, 600, 144, 800}));
  RepositionWindow(window, nullptr, kCenterOnMainScreen);
  // Centered: (800 - 200) / 2 = 300.
  EXPECT_EQ(ContentOf(window).left, 300);
}

TEST_F(WindowsTest, WindowsFollowTheSizeOfTheScreen) {
  const WindowRef far = ShowNew({500, 700, 650, 780}), near = ShowNew({100, 100, 200, 200});
  const WindowRef whole = ShowNew({450, 300, 550, 400}), large = ShowNew({100, 0, 590, 100});
  const WindowRef bar = ShowNew({22, 0, 52, 800}, kToolbarWindow);
  // The screen becomes wider but lower, 1000 by 400.
  HostScreenResized(1000, 400);
  EXPECT_EQ(ContentOf(bar), (Rect{22, 0, 52, 1000}));
  // This window already reached past the old bottom of 600, so it need not fit now either. It
  // moves up until 40 points of its content show.
  EXPECT_EQ(ContentOf(far), (Rect{360, 700, 510, 780})) << "its title can be reached";
  // It was wholly on the screen before and must be so again: 100 high, it moves up to end at 400.
  EXPECT_EQ(ContentOf(whole), (Rect{300, 300, 400, 400}));
  // Too high to fit by moving, so it is shortened to what remains between the toolbar with the
  // window's own title and the bottom of the screen.
  EXPECT_EQ(ContentOf(large), (Rect{52 + 22, 0, 400, 100})) << "below the bars, with its end";
  EXPECT_EQ(ContentOf(near), (Rect{100, 100, 200, 200}));
  HostWait(100000);
  const PixMap screen = HostScreenPixels();
  const auto* pixels = reinterpret_cast<const uint32_t*>(screen.baseAddr);
  // Row 5 of a picture 1000 pixels wide. Column 990 did not exist on the old screen, so it matches
  // column 600 only if the bar was drawn anew.
  EXPECT_EQ(pixels[5 * 1000 + 990], pixels[5 * 1000 + 600]) << "the menu bar is as wide";
  HostScreenResized(800, 600);
  // The places from before the change are kept, so a screen that returns to its size brings the
  // windows back too.
  EXPECT_EQ(ContentOf(far), (Rect{500, 700, 650, 780})) << "as it was";
  EXPECT_EQ(ContentOf(large), (Rect{100, 0, 590, 100}));
}

// Windows with their shadows, see-through ones, and outlines.
TEST_F(WindowsTest, AFineScreenShowsTheSamePlaces) {
  std::vector<uint32_t> usual;
  // The first round finds usual empty and just records. The second compares the doubled screen
  // with it.
  for (const int scale : {1, 2}) {
    HostStart({.width = 400, .height = 300, .scale = double(scale), .headless = true});
    const WindowRef below = MakeWindow({100, 100, 200, 200}, kPlainWindow, 0);
    const WindowRef above = MakeWindow({150, 150, 250, 300}, kPlainWindow, 0);
    ShowWindow(below);
    ShowWindow(above);
    SetPortWindowPort(below);
    const Rect part{20, 20, 80, 70};
    PaintRect(&part);
    SetWindowAlpha(above, 0.5);
    const CGrafPtr outline = CreateNewPort();
    SetPort(outline);
    PenMode(kPatXor);
    // The outline crosses the lower window with its top edge and runs around the upper one.
    const Rect frame{110, 90, 260, 311};
    FrameRect(&frame);
    const PixMap screen = HostScreenPixels();
    ASSERT_EQ(screen.bounds,
              (Rect{0, 0, static_cast<int16_t>(300 * scale), static_cast<int16_t>(400 * scale)}));
    const auto* pixels = reinterpret_cast<const uint32_t*>(screen.baseAddr);
    std::vector<uint32_t> points;
    // Takes one pixel for each point, the upper left of its scale by scale block, so both rounds
    // give the same number of samples.
    for (int v = 0; v < 300 * scale; v += scale)
      for (int h = 0; h < 400 * scale; h += scale)
        points.push_back(pixels[v * 400 * scale + h] & 0xFFFFFF);
    // Compares the lowest color byte and allows a difference of 1, as blending may round
    // differently.
    for (size_t i = 0; i < usual.size(); ++i)
      ASSERT_NEAR(points[i] & 0xFF, usual[i] & 0xFF, 1) << i % 400 << ", " << i / 400;
    usual = points;
    DisposePort(outline);
    DisposeWindow(above);
    DisposeWindow(below);
  }
}

TEST_F(WindowsTest, ScreenShowsWhatLiesInFront) {
  const auto pixelAt = [](int16_t h, int16_t v) {
    // Reads a single pixel of the composed screen, so covered content doesn't count.
    const Rect part{v, h, static_cast<int16_t>(v + 1), static_cast<int16_t>(h + 1)};
    return *reinterpret_cast<const uint32_t*>(HostScreenPixels(&part).baseAddr) & 0xFFFFFF;
  };
  const WindowRef below = ShowNew({100, 100, 200, 200});
  SetPortWindowPort(below);
  const Rect all{0, 0, 100, 100};
  PaintRect(&all);
  EXPECT_EQ(pixelAt(150, 150), 0u);
  const WindowRef above = ShowNew({120, 120, 180, 180}, kPlainWindow);
  EXPECT_EQ(pixelAt(150, 150), 0xFFFFFFu);
  // At 20 by 20 the upper window ends at 140 and uncovers 150, 150. The black beneath returns
  // although the lower window is not painted again.
  SizeWindow(above, 20, 20, true);
  EXPECT_EQ(pixelAt(150, 150), 0u);
  SizeWindow(above, 60, 60, true);
  SetWindowAlpha(above, 0.5);
  // Half of white over black gives about 127.
  EXPECT_NEAR(pixelAt(150, 150) & 0xFF, 127, 1);
  HideWindow(above);
  EXPECT_EQ(pixelAt(150, 150), 0u);
}

TEST_F(WindowsTest, SheetLivesWithItsParent) {
  const WindowRef parent = ShowNew({100, 100, 300, 400});
  const WindowRef sheet = MakeWindow({0, 0, 50, 100}, kSheetWindow, 0);
  EXPECT_EQ(ShowSheetWindow(sheet, parent), 0);
  // The sheet hangs from the top of its parent's content and is centered: the middle of 100 to 400
  // is 250, so a width of 100 starts at 200.
  EXPECT_EQ(ContentOf(sheet), (Rect{100, 200, 150, 300}));
  EXPECT_EQ(GetNextWindow(sheet), parent);
  EXPECT_TRUE(IsWindowActive(sheet));
  const WindowRef other = ShowNew({100, 100, 300, 400});
  EXPECT_EQ(FrontWindow(), other) << "a sheet doesn't lie in front of other documents";
  MoveWindow(parent, 150, 120, false);
  EXPECT_EQ(ContentOf(sheet), (Rect{120, 250, 170, 350}));
  // Centered under this parent the sheet would start at 880 and end at 640 below. It is pushed
  // back until it ends at 800 and 600.
  MoveWindow(parent, 780, 590, false);
  EXPECT_EQ(ContentOf(sheet), (Rect{550, 700, 600, 800})) << "its buttons stay on the screen";
  HideWindow(parent);
  EXPECT_FALSE(IsWindowVisible(sheet));
}

// A press there reaches the question, as long as its document is in front.
TEST_F(WindowsTest, SheetOfTheFrontDocumentLiesBeforePalettes) {
  const auto pressed = [] {
    WindowRef window = nullptr;
    // The point lies inside both the palette and the sheet, so the answer shows which of them is
    // in front.
    FindWindow({120, 250}, &window);
    return window;
  };
  const WindowRef parent = ShowNew({100, 100, 300, 400});
  const WindowRef palette = ShowNew({100, 200, 200, 300}, kFloatingWindow);
  const WindowRef sheet = MakeWindow({0, 0, 50, 100}, kSheetWindow, 0);
  ShowSheetWindow(sheet, parent);
  EXPECT_EQ(pressed(), sheet);
  // The new document doesn't cover the point. It takes the front from the parent, and with that
  // the sheet falls back behind the palette.
  const WindowRef other = ShowNew({400, 100, 500, 400});
  EXPECT_EQ(pressed(), palette);
  HideWindow(other);
  EXPECT_EQ(pressed(), sheet);
  HideSheetWindow(sheet);
  EXPECT_EQ(pressed(), palette);
}

TEST_F(WindowsTest, GroupKeepsItsWindowsTogether) {
  const WindowRef editor = ShowNew({100, 100, 200, 300}), other = ShowNew({100, 100, 300, 300});
  const WindowRef tips = ShowNew({120, 120, 160, 200}, kHelpWindow);
  const WindowRef alert = ShowNew({100, 100, 200, 200}, kAlertWindow);
  WindowGroupRef group;
  // Moving, layering, activation and hiding on collapse are asked for one by one, and the checks
  // below go through them in turn.
  CreateWindowGroup(
      kGroupMoveTogether | kGroupLayerTogether | kGroupSharedActivation | kGroupHideOnCollapse,
      &group);
  // Gives the group its place among the documents before windows join it, so the tips leave the
  // layer of help windows.
  SetWindowGroupParent(group, GetWindowGroupOfClass(kDocumentWindow));
  SetWindowGroup(editor, group);
  SetWindowGroup(tips, group);
  const auto order = [] {
    std::vector<WindowRef> windows;
    for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window))
      windows.push_back(window);
    return windows;
  };
  SelectWindow(other);
  // The tips lie behind the other document now, because they stay next to the editor.
  EXPECT_EQ(order(), (std::vector{alert, other, tips, editor}));
  SelectWindow(editor);
  EXPECT_EQ(order(), (std::vector{alert, tips, editor, other}));
  DisposeWindow(alert);
  // Selecting the editor activates its group, and the tips show it once the alert is out of the
  // way.
  EXPECT_TRUE(IsWindowActive(tips));
  // A drag of the editor by 10 in both directions must carry the tips along.
  UiDrag({90, 250}, {100, 260});
  DragWindow(editor, Next(EventMaskOf(kMouseDown)).where, nullptr);
  EXPECT_EQ(ContentOf(tips), (Rect{130, 130, 170, 210}));
  CollapseWindow(editor, true);
  EXPECT_FALSE(IsWindowVisible(tips));
  CollapseWindow(editor, false);
  EXPECT_TRUE(IsWindowVisible(tips));
}

TEST_F(WindowsTest, CollapsedWindowShowsNothing) {
  const WindowRef window = ShowNew({100, 100, 200, 300});
  const OwnedRegion visible = MakeRegion();
  GetPortVisibleRegion(GetWindowPort(window), visible.get());
  EXPECT_FALSE(EmptyRgn(visible.get()));
  CollapseWindow(window, true);
  GetPortVisibleRegion(GetWindowPort(window), visible.get());
  EXPECT_TRUE(EmptyRgn(visible.get()));
  // The content no longer catches clicks, but the title bar remains and can still be dragged.
  EXPECT_EQ(FindWindow({150, 150}, nullptr), kInDesktop);
  EXPECT_EQ(FindWindow({90, 250}, nullptr), kInDrag);
}

OSStatus NoteClosing(EventHandlerCallRef, EventRef event, void* valid) {
  WindowRef window = nullptr;
  GetEventValue(event, kParamDirect, "wind"_4, window);
  *static_cast<bool*>(valid) = IsValidWindowPtr(window);
  // Answering "not handled" lets the event go on to other handlers, as this one just watches.
  return kEventNotHandledErr;
}

TEST_F(WindowsTest, ReferenceOfAClosedWindowMeansNoWindow) {
  const WindowRef window = ShowNew({100, 100, 200, 300});
  bool validWhenTold = false;
  constexpr EventTypeSpec kClosed{kWindowEvents, kWindowClosed};
  InstallEventHandler(GetWindowEventTarget(window), NoteClosing, {&kClosed, 1}, &validWhenTold);
  // Sends the reference through a 32-bit integer and back. It must survive this unchanged, since
  // programs may keep it in a long.
  const int32_t number = static_cast<int32_t>(reinterpret_cast<intptr_t>(window));
  const auto stale = reinterpret_cast<WindowRef>(static_cast<intptr_t>(number));
  EXPECT_EQ(stale, window);
  DisposeWindow(window);
  EXPECT_TRUE(validWhenTold);
  // Events queued for the window, such as those from showing it, must go with it.
  EXPECT_TRUE(TakeAll().empty());
  uint32_t windowClass;
  EXPECT_EQ(GetWindowClass(stale, &windowClass), kInvalidWindowErr);
  // Calls with the stale reference do nothing, so no window comes to the front.
  ShowWindow(stale);
  SelectWindow(stale);
  EXPECT_EQ(FrontWindow(), nullptr);
}

}  // namespace
}  // namespace zv
