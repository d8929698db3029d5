/*
 * Exercises controls in a real window: making, finding, tracking, showing and drawing them. To
 * track a press, a test scripts the mouse first and then calls TrackPress, which waits for that
 * press, looks up the control under it and runs TrackControl. Action procedures and command
 * handlers are plain functions, so they leave what they saw in gCalls and gCommands. SetUp clears
 * gCalls, while gCommands is cleared by the test that uses it.
 */
#include "platform/ui/ui_controls.h"

#include <gtest/gtest.h>

#include <vector>

#include "platform/base/clock.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

// What the latest action procedures were told.
struct ActionCall {
  int16_t part;
  int32_t value;
  bool operator==(const ActionCall&) const = default;
};
std::vector<ActionCall> gCalls;

void RecordAction(ControlRef bar, int16_t part) {
  // The value is noted before this procedure changes it, so a first press on the arrow records 0.
  // Only the down arrow is stepped here.
  gCalls.push_back({part, GetControl32BitValue(bar)});
  if (part == kDownButtonPart) SetControl32BitValue(bar, GetControl32BitValue(bar) + 1);
}

class ControlsTest : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    gCalls.clear();
    // The content begins at 100, 100 on the screen, so local {20, 50} is global {120, 150}:
    // UiClick takes the former, UiDrag the latter.
    fWindow = Show({100, 100, 400, 500}, 0);
  }
  void TearDown() override { EXPECT_EQ(UiFailure(), ""); }

  static WindowRef Show(const Rect& content, uint32_t attributes) {
    WindowRef window;
    EXPECT_EQ(CreateNewWindow(kDocumentWindow, attributes, &content, &window), 0);
    ShowWindow(window);
    return window;
  }

  // For a popup button, minimum carries the ID of its menu.
  ControlRef Make(int16_t definition, const Rect& bounds, int16_t value = 0, int16_t minimum = 0,
                  int16_t maximum = 1) {
    return NewControl(fWindow, &bounds, "OK"_p, true, value, minimum, maximum, definition, 0);
  }

  // Waits for the press that the script makes and tracks it.
  int16_t TrackPress(ControlActionUPP action = nullptr) {
    EventRecord press;
    // Stops on a script failure too, or a press that never comes would hang the test.
    while (!WaitNextEvent(EventMaskOf(kMouseDown), &press, 60, nullptr) && UiFailure().empty()) {
    }
    // GlobalToLocal converts for the current port, so the window's has to be set first.
    SetPortWindowPort(fWindow);
    GlobalToLocal(&press.where);
    ControlRef control;
    // Finding no control gives -1, to tell it from kNoPart, the answer for a press that was
    // tracked but didn't count.
    return FindControl(press.where, fWindow, &control) ? TrackControl(control, press.where, action)
                                                       : int16_t{-1};
  }

  uint32_t PixelAt(int h, int v) const { return DrawTestPixel(GetWindowPort(fWindow), h, v); }

  WindowRef fWindow = nullptr;
  static constexpr Rect kButton{10, 10, 30, 90};
  static constexpr Rect kBar{10, 200, 150, 215};
};

TEST_F(ControlsTest, ButtonCountsWhenReleasedInside) {
  Make(kPushButtonProc, kButton);
  UiClick(fWindow, {20, 50});
  EXPECT_EQ(TrackPress(), kButtonPart);
  UiDrag({120, 150}, {300, 300});
  EXPECT_EQ(TrackPress(), kNoPart);
  UiDrag({120, 150}, {125, 160});
  EXPECT_EQ(TrackPress(), kButtonPart);
}

TEST_F(ControlsTest, OnlyLiveControlsAreFound) {
  const ControlRef back = Make(kCheckBoxProc, kButton), front = Make(kPushButtonProc, kButton);
  ControlRef found;
  const auto part = [&] { return FindControl({20, 50}, fWindow, &found); };
  EXPECT_EQ(part(), kButtonPart);
  EXPECT_EQ(found, front);

  struct {
    const char* name;
    void (*off)(ControlRef);
    void (*on)(ControlRef);
  } const states[] = {
      {"hidden", HideControl, ShowControl},
      {"disabled", [](ControlRef c) { DisableControl(c); }, [](ControlRef c) { EnableControl(c); }},
      {"dimmed", [](ControlRef c) { HiliteControl(c, kInactivePart); },
       [](ControlRef c) { HiliteControl(c, kNoPart); }},
  };
  for (const auto& state : states) {
    // Turned off, the front control must let the press through to the one behind, which fills the
    // same place.
    state.off(front);
    EXPECT_EQ(part(), kCheckBoxPart) << state.name;
    EXPECT_EQ(found, back) << state.name;
    state.on(front);
    EXPECT_EQ(part(), kButtonPart) << state.name;
  }
  DisposeControl(front);
  EXPECT_EQ(part(), kCheckBoxPart);
  EXPECT_FALSE(IsValidControlHandle(front));
  // The disposed reference is passed on purpose: these calls have to put up with it, and
  // TrackControl has to answer kNoPart.
  HiliteControl(front, kButtonPart);
  SetControlValue(front, 1);
  EXPECT_EQ(TrackControl(front, {20, 50}, nullptr), kNoPart);
}

TEST_F(ControlsTest, HiddenControlLeavesBackgroundAndAnUpdate) {
  const ControlRef button = Make(kPushButtonProc, kButton);
  // Clears the update that is still pending, so that the one found below comes from HideControl.
  BeginUpdate(fWindow);
  EndUpdate(fWindow);
  ASSERT_NE(PixelAt(50, 10), 0xFFFFFFu);
  HideControl(button);
  EXPECT_EQ(PixelAt(50, 10), 0xFFFFFFu);
  EXPECT_TRUE(IsWindowUpdatePending(fWindow));
  // The last argument withholds the drawing, so the pixels stay background although the button is
  // made visible.
  SetControlVisibility(button, true, false);
  EXPECT_EQ(PixelAt(50, 10), 0xFFFFFFu);
}

TEST_F(ControlsTest, ValuesStayBetweenTheirLimits) {
  const ControlRef bar = Make(kThemeScrollBarProc, kBar, 50, 0, 100);
  SetControl32BitMaximum(bar, 100000);
  SetControl32BitValue(bar, 90000);
  EXPECT_EQ(GetControl32BitValue(bar), 90000);
  EXPECT_EQ(GetControlValue(bar), 32767);
  // Lowering the maximum pulls the value along. Once the minimum passes the maximum, the minimum
  // wins.
  SetControl32BitMaximum(bar, 40);
  EXPECT_EQ(GetControl32BitValue(bar), 40);
  SetControl32BitMinimum(bar, 60);  // an empty range
  EXPECT_EQ(GetControl32BitValue(bar), 60);
}

TEST_F(ControlsTest, ArrowsRepeatWhileHeld) {
  const ControlRef bar = Make(kThemeLiveScrollBarProc, kBar, 0, 0, 1000);
  UiClick(fWindow, {145, 207});
  EXPECT_EQ(TrackPress(RecordAction), kDownButtonPart);
  EXPECT_EQ(gCalls, (std::vector<ActionCall>{{kDownButtonPart, 0}}));

  SetControlAction(bar, RecordAction);
  // Script coordinates are global with the horizontal first: 307 245 is local {145, 207}.
  // kOwnControlAction makes the tracking run the procedure set by SetControlAction, again and
  // again while the button is down.
  UiRun("press @ 307 245\nidle 30\nrelease");
  EXPECT_EQ(TrackPress(kOwnControlAction), kDownButtonPart);
  EXPECT_GT(GetControlValue(bar), 10);
}

TEST_F(ControlsTest, LiveThumbTellsEachValue) {
  // A track of 112 points with a thumb of 15.
  const ControlRef bar = Make(kThemeLiveScrollBarProc, kBar, 0, 0, 97);
  // 112 less 15 leaves 97 points for 97 values, so one point is one value: 20 points in two moves
  // tell 10 and 20.
  UiDrag({130, 307}, {150, 307}, 0, 2);
  EXPECT_EQ(TrackPress(RecordAction), kThumbPart);
  EXPECT_EQ(gCalls, (std::vector<ActionCall>{{kThumbPart, 10}, {kThumbPart, 20}}));
  EXPECT_EQ(GetControlValue(bar), 20);

  UiDrag({150, 307}, {180, 400}, 0, 1);  // too far beside the bar
  EXPECT_EQ(TrackPress(), kNoPart);
  EXPECT_EQ(GetControlValue(bar), 20);
}

void DisposeInAction(ControlRef bar, int16_t) { DisposeControl(bar); }

TEST_F(ControlsTest, ActionMayDisposeOfTheControl) {
  const ControlRef bar = Make(kThemeLiveScrollBarProc, kBar, 0, 0, 100);
  UiClick(fWindow, {145, 207});
  // The control is gone when the action returns, so the tracking must notice that and give up
  // instead of reporting the arrow.
  EXPECT_EQ(TrackPress(DisposeInAction), kNoPart);
  EXPECT_FALSE(IsValidControlHandle(bar));
}

TEST_F(ControlsTest, PopupButtonShowsAndTakesTheChoice) {
  const MenuRef menu = NewMenu(300, "Colours"_p);
  AppendMenu(menu, "Red;Green;Blue"_p);
  // Position -1 keeps the menu out of the menu bar but lets it be found by its ID.
  InsertMenu(menu, -1);
  const ControlRef popup = Make(kPopupButtonFixedProc, kButton, 0, 300, 0);
  SetControlValue(popup, 2);
  // The choice is set up beforehand, because TrackControl returns only after the menu has closed.
  UiPopup("Blue");
  EXPECT_EQ(TrackControl(popup, {20, 50}, kOwnControlAction), kButtonPart);
  EXPECT_EQ(GetControlValue(popup), 3);
  UiPopup("");
  EXPECT_EQ(TrackControl(popup, {20, 50}, kOwnControlAction), kNoPart);
  EXPECT_EQ(GetControlValue(popup), 3);
  int16_t mark;
  GetItemMark(menu, 3, &mark);
  EXPECT_EQ(mark, 0);
  // No menu here has the ID 301, so no control is made.
  EXPECT_EQ(Make(kPopupButtonFixedProc, kButton, 0, 301, 0), nullptr);
}

TEST_F(ControlsTest, WindowsActivationDimsAndRestores) {
  const ControlRef button = Make(kPushButtonProc, kButton), dimmed = Make(kPushButtonProc, kBar);
  HiliteControl(dimmed, kInactivePart);
  const uint32_t live = PixelAt(50, 10);
  // Showing another window deactivates the first and dims its controls. When it closes, the button
  // comes back, but not the control that was made inactive on its own.
  const WindowRef other = Show({450, 100, 500, 200}, 0);
  EXPECT_FALSE(IsControlActive(button));
  EXPECT_NE(PixelAt(50, 10), live);
  DisposeWindow(other);
  EXPECT_TRUE(IsControlActive(button));
  EXPECT_FALSE(IsControlActive(dimmed));
  EXPECT_EQ(PixelAt(50, 10), live);

  ControlRef root;
  EXPECT_EQ(GetRootControl(fWindow, &root), 0);
}

// Travels through the void* user data of the handler, hence the pointer-sized type.
enum class Drawing : intptr_t { kSwallow, kCallOn };

OSStatus HandleDraw(EventHandlerCallRef call, EventRef event, void* data) {
  if (reinterpret_cast<intptr_t>(data) == static_cast<intptr_t>(Drawing::kSwallow)) return 0;
  // The default drawing comes first, so the dot lands on top of it. MoveTo and LineTo with the
  // same point draw a single dot of the pen's size.
  const OSStatus result = CallNextEventHandler(call, event);
  MoveTo(50, 20);
  LineTo(50, 20);
  return result;
}

TEST_F(ControlsTest, HandlerOfDrawEventRulesTheDrawing) {
  constexpr EventTypeSpec kDraw[] = {{kControlEvents, kControlDraw}};
  SetPortWindowPort(fWindow);
  const ControlRef button = Make(kPushButtonProc, kButton);
  HideControl(button);
  EventHandlerRef handler;
  for (const Drawing drawing : {Drawing::kSwallow, Drawing::kCallOn}) {
    InstallEventHandler(GetControlEventTarget(button), HandleDraw, kDraw,
                        reinterpret_cast<void*>(drawing), &handler);
    ShowControl(button);
    EXPECT_EQ(PixelAt(15, 10) != 0xFFFFFF, drawing == Drawing::kCallOn);
    EXPECT_EQ(PixelAt(50, 20) == 0, drawing == Drawing::kCallOn);
    HideControl(button);
    RemoveEventHandler(handler);
  }
}

TEST_F(ControlsTest, ErasesThroughTheProceduresOfThePort) {
  const ControlRef button = Make(kPushButtonProc, kButton);
  constexpr RGBColor kRed{0xFFFF, 0, 0};
  SetPortWindowPort(fWindow);
  RGBForeColor(&kRed);
  PaintRect(&kButton);
  CQDProcs procs;
  // Starts from the standard procedures, so that only rectangles are swallowed. The corner then
  // stays red, which shows that the erasing goes through the port, while the button itself is
  // still drawn.
  SetStdCProcs(&procs);
  procs.rect = [](GrafVerb, const Rect*) {};
  SetPortGrafProcs(GetWindowPort(fWindow), &procs);
  Draw1Control(button);
  EXPECT_EQ(PixelAt(10, 10), 0xFF0000u);  // outside the round corner
  EXPECT_NE(PixelAt(50, 12), 0xFF0000u);
  // The port has to let go of procs, a local variable, before the test ends.
  SetPortGrafProcs(GetWindowPort(fWindow), nullptr);
  Draw1Control(button);
  EXPECT_NE(PixelAt(10, 10), 0xFF0000u);
}

TEST_F(ControlsTest, DrawsInTheCurrentPort) {
  const ControlRef button = Make(kPushButtonProc, kButton);
  const CGrafPtr world = DrawMakeWindowPort(100, 50);
  DrawSetPortVisible(world, nullptr);
  SetPort(world);
  // Draws where SetPort points, not in the window that the control belongs to.
  Draw1Control(button);
  EXPECT_NE(DrawTestPixel(world, 50, 10), 0xFFFFFFu);
  DisposePort(world);
}

std::vector<uint32_t> gCommands;
OSStatus RecordCommand(EventHandlerCallRef, EventRef event, void*) {
  HICommand command;
  GetEventValue(event, kParamDirect, "hcmd"_4, command);
  gCommands.push_back(command.commandID);
  return 0;
}

TEST_F(ControlsTest, StandardHandlerSendsCommandsOfClicksAndKeys) {
  constexpr EventTypeSpec kCommand[] = {{kCommandEvents, kCommandProcess}};
  // Takes the place of the window from SetUp, which was made without the standard handler; Make
  // uses fWindow, so the buttons go into this one.
  fWindow = Show({100, 100, 400, 500}, kWindowStandardHandler);
  InstallEventHandler(GetWindowEventTarget(fWindow), RecordCommand, kCommand, nullptr);
  const ControlRef ok = Make(kPushButtonProc, kButton),
                   cancel = Make(kPushButtonProc, {40, 10, 60, 90});
  SetControlCommandID(ok, "ok  "_4);
  SetControlCommandID(cancel, "canc"_4);
  SetWindowDefaultButton(fWindow, ok);
  SetWindowCancelButton(fWindow, cancel);

  gCommands.clear();
  // {50, 50} lies in cancel. Return stands for the default button, escape for the cancel button,
  // and a for neither.
  UiClick(fWindow, {50, 50});
  UiKey("return");
  UiKey("escape");
  UiKey("a");
  EventRecord record;
  // Runs for a fixed 200 ticks, so that a command too many would be seen as well.
  for (const uint32_t end = TickCount() + 200; TickCount() < end;)
    WaitNextEvent(kEveryEvent, &record, 10, nullptr);
  EXPECT_EQ(gCommands, (std::vector<uint32_t>{"canc"_4, "ok  "_4, "canc"_4}));
}

TEST_F(ControlsTest, PropertiesBelongToCreatorAndTag) {
  const ControlRef button = Make(kPushButtonProc, kButton);
  const uint64_t data = 0x0123456789ABCDEF;
  uint64_t out = 0;
  int32_t size = 0;
  // Must fail before the property is set, so the later success comes from SetControlProperty.
  EXPECT_NE(GetControlProperty(button, "ZvV6"_4, "SREC"_4, 8, &size, &out), 0);
  SetControlProperty(button, "ZvV6"_4, "SREC"_4, 8, &data);
  EXPECT_EQ(GetControlProperty(button, "ZvV6"_4, "SREC"_4, 8, &size, &out), 0);
  EXPECT_EQ(size, 8);
  EXPECT_EQ(out, data);
}

}  // namespace
}  // namespace zv
