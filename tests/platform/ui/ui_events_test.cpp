/*
 * Checks how host input becomes events, both for the classic loop, which takes event records, and
 * for handlers installed on windows and the application. Tests queue input by script or post it
 * directly, then pull events out and compare them. Handlers get a pointer to data on the test's
 * stack and write there what they saw, so the order of calls can be read from a string. A
 * handler's result decides whether an event goes on: kEventNotHandledErr passes it to the next
 * handler, and 0 takes it.
 */
#include "platform/ui/ui_events.h"

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_host.h"
#include "tests/platform/ui/ui_fixture.h"

namespace zv {
namespace {

constexpr EventTypeSpec kTestEvents{"Test"_4, 1}, kWheel{kMouseEvents, kMouseEventWheel};
constexpr EventTypeSpec kKeyDowns{kKeyboardEvents, kKeyEventDown};
constexpr EventTypeSpec kTyped{kTextEvents, kTextEventUnicodeForKey};

using EventsTest = UiTest;

TEST_F(EventsTest, ClickArrivesAsPressAndReleaseWithItsPlace) {
  UiClick({100, 200}, kShiftModifier);
  const EventRecord press = Next(EventMaskOf(kMouseDown)), release = Next(EventMaskOf(kMouseUp));
  EXPECT_EQ(press.what, kMouseDown);
  EXPECT_EQ(press.where, (Point{100, 200}));
  EXPECT_EQ(press.modifiers, kShiftModifier);
  EXPECT_EQ(release.what, kMouseUp);
  // The release carries an extra bit for the button being up, which the press does not have.
  EXPECT_EQ(release.modifiers, kShiftModifier | kButtonUpModifier);
}

TEST_F(EventsTest, KeysCarryCharacterAndCode) {
  struct Case {
    const char* key;
    intptr_t message;
    uint16_t modifiers;
  };
  // The low byte of the message is the character and the next one the key code: 0x0843 is code 8
  // with 0x43, the capital C that Shift gives.
  for (const Case& c : {Case{"a", 0x0061, 0},
                        {"cmd+shift+c", 0x0843, kCommandModifier | kShiftModifier},
                        {"return", 0x240D, 0},
                        {"left", 0x7B1C, 0},
                        {"f1", 0x7A10, 0}}) {
    UiKey(c.key);
    const EventRecord record = Next(EventMaskOf(kKeyDown));
    EXPECT_EQ(record.message, c.message) << c.key;
    // The button bit tells of the mouse and not of the key, so it is masked out.
    EXPECT_EQ(record.modifiers & ~kButtonUpModifier, c.modifiers) << c.key;
  }
  UiType("éŁ日");
  EXPECT_EQ(Next(EventMaskOf(kKeyDown)).message & 0xFF, 0x8E) << "by the Mac character set";
  EXPECT_EQ(Next(EventMaskOf(kKeyDown)).message & 0xFF, 'L') << "which has no such letter";
  EXPECT_EQ(Next(EventMaskOf(kKeyDown)).message & 0xFF, '?');
}

TEST_F(EventsTest, RightClickAndControlClickShowContextualMenus) {
  UiClick({10, 100}, 0, 1, 2);
  UiClick({10, 100}, kControlModifier);
  UiClick({10, 100});
  // The three clicks are, in order, one with the right button, one with Control held and a plain
  // one.
  for (const bool shows : {true, true, false}) {
    const EventRecord press = Next(EventMaskOf(kMouseDown));
    EXPECT_EQ(IsShowContextualMenuClick(&press), shows);
  }
}

TEST_F(EventsTest, ClicksCountWhileTheyAreQuickAndNear) {
  UiClick({100, 100}, 0, 2);
  UiClick({100, 120});
  UiRun("idle 40");
  UiClick({100, 120});
  // The double click counts 1 and 2. The third press is 20 points away and the fourth comes after
  // a pause, so each starts again at 1.
  for (const uint32_t count : {1u, 2u, 1u, 1u}) {
    EventRef event;
    constexpr EventTypeSpec kPress{kMouseEvents, kMouseEventDown};
    // Passing true takes the event out of the queue and hands it to the caller, who must release
    // it.
    ASSERT_EQ(ReceiveNextEvent({&kPress, 1}, 10, true, &event), 0);
    uint32_t counted = 0;
    EXPECT_TRUE(GetEventValue(event, kParamClickCount, "magn"_4, counted));
    EXPECT_EQ(counted, count);
    ReleaseEvent(event);
  }
}

// A handler notes its letter and leaves the event to the next one, or takes it.
struct Noted {
  std::string* log;
  char letter;
  OSStatus result = kEventNotHandledErr;
  // Filled in by InstallEventHandler when its address is passed as the place for the new
  // reference, which lets a handler remove itself.
  EventHandlerRef removes = nullptr;
};
OSStatus Note(EventHandlerCallRef, EventRef, void* data) {
  auto& noted = *static_cast<Noted*>(data);
  *noted.log += noted.letter;
  // The data belongs to the test and not to the handler, so it can still be read after the
  // removal.
  if (noted.removes) RemoveEventHandler(noted.removes);
  return noted.result;
}
OSStatus NoteAfterNext(EventHandlerCallRef call, EventRef event, void* data) {
  // Runs the rest of the chain first, so the dot marks the moment when the later handlers have
  // returned.
  const OSStatus result = CallNextEventHandler(call, event);
  *static_cast<std::string*>(data) += '.';
  return result;
}

TEST_F(EventsTest, LatestHandlerRunsFirstAndTargetsFollowEachOther) {
  std::string log;
  const WindowRef window = MakeWindow({100, 100, 200, 200});
  Noted application{&log, 'a', 0}, older{&log, 'o'}, newer{&log, 'n'};
  InstallEventHandler(GetApplicationEventTarget(), Note, {&kTestEvents, 1}, &application);
  InstallEventHandler(GetWindowEventTarget(window), Note, {&kTestEvents, 1}, &older);
  EventHandlerRef around;
  InstallEventHandler(GetWindowEventTarget(window), NoteAfterNext, {&kTestEvents, 1}, &log,
                      &around);
  InstallEventHandler(GetWindowEventTarget(window), Note, {&kTestEvents, 1}, &newer,
                      &newer.removes);
  EventRef event;
  // A single event is sent twice, and its retain count must be back at 1 at the end: sending must
  // not keep a reference.
  CreateEvent("Test"_4, 1, &event);
  EXPECT_EQ(SendEventToEventTarget(event, GetWindowEventTarget(window)), 0);
  // The newest handler writes n, the wrapping one calls on to o and then to the application's a,
  // and only then adds its dot. The result 0 is the application's, passed back through the chain.
  EXPECT_EQ(log, "noa.");
  EXPECT_EQ(SendEventToEventTarget(event, GetWindowEventTarget(window)), 0);
  EXPECT_EQ(log, "noa.oa.") << "it removed itself";
  EXPECT_NE(RemoveEventHandler(newer.removes), 0);
  EXPECT_EQ(GetEventRetainCount(event), 1);
  ReleaseEvent(event);
}

OSStatus CloseWindow(EventHandlerCallRef, EventRef, void* window) {
  DisposeWindow(static_cast<WindowRef>(window));
  return kEventNotHandledErr;
}

TEST_F(EventsTest, HandlerMayCloseTheWindowThatItBelongsTo) {
  std::string log;
  const WindowRef window = ShowNew({100, 100, 200, 200});
  Noted older{&log, 'o'};
  InstallEventHandler(GetWindowEventTarget(window), Note, {&kKeyDowns, 1}, &older);
  // Installed last, so it runs first and disposes of the window while the event is still on its
  // way to the older handler.
  InstallEventHandler(GetWindowEventTarget(window), CloseWindow, {&kKeyDowns, 1}, window);
  TakeAll();
  UiKey("x");
  // Closing the window does not use up the key: it was left unhandled and still reaches the
  // classic loop.
  EXPECT_EQ(Next(EventMaskOf(kKeyDown)).message & 0xFF, 'x');
  EXPECT_EQ(log, "") << "its handlers went with it";
}

OSStatus TakeText(EventHandlerCallRef, EventRef event, void* text) {
  // The text event carries the key event that it came from, so a handler can still look at the key
  // itself.
  EventRef key = nullptr;
  GetEventValue(event, kParamKeyboardEvent, "evrf"_4, key);
  EXPECT_EQ(GetEventClass(key), kKeyboardEvents);
  *static_cast<std::u16string*>(text) += GetEventText(event, kParamText);
  return 0;
}

TEST_F(EventsTest, KeyThatNobodyTakesComesAgainAsText) {
  const WindowRef window = ShowNew({100, 100, 200, 200});
  std::u16string text;
  EventHandlerRef handler;
  InstallEventHandler(GetWindowEventTarget(window), TakeText, {&kTyped, 1}, &text, &handler);
  TakeAll();
  UiType("Hé");
  EXPECT_EQ(Next(EventMaskOf(kKeyDown)).what, kNullEvent) << "all were taken as text";
  EXPECT_EQ(text, u"Hé");
  // With the handler gone nobody takes the text, so the next key reaches the classic loop as a key
  // press.
  RemoveEventHandler(handler);
  UiKey("y");
  EXPECT_EQ(Next(EventMaskOf(kKeyDown)).message & 0xFF, 'y');
}

OSStatus AddDelta(EventHandlerCallRef, EventRef event, void* sum) {
  int32_t delta = 0;
  GetEventValue(event, kParamWheelDelta, "long"_4, delta);
  *static_cast<int32_t*>(sum) += delta;
  return 0;
}

TEST_F(EventsTest, ClassicLoopGivesWheelMovesToHandlers) {
  const WindowRef list = ShowNew({100, 100, 200, 200}, kUtilityWindow);
  int32_t sum = 0;
  InstallEventHandler(GetWindowEventTarget(list), AddDelta, {&kWheel, 1}, &sum);
  TakeAll();
  UiMove({150, 150});
  UiWheel(-3);
  UiWheel(1);
  // The wheel has no classic event to wait for. Asking for this later press makes the loop work
  // through the wheel moves queued before it: -3 + 1 = -2.
  UiClick({300, 300});
  Next(EventMaskOf(kMouseDown));
  EXPECT_EQ(sum, -2);
}

TEST_F(EventsTest, WaitEndsAtItsTimeWithANullEvent) {
  TakeAll();
  const uint32_t start = TickCount();
  EventRecord record;
  EXPECT_FALSE(WaitNextEvent(kEveryEvent, &record, 30, nullptr));
  // Times are in ticks of a sixtieth of a second. The second wait is given in seconds, and 0.5
  // adds another 30 ticks, which makes 60 from the start.
  EXPECT_NEAR(TickCount() - start, 30, 2);
  EXPECT_EQ(record.what, kNullEvent);
  EventRef event;
  EXPECT_EQ(ReceiveNextEvent({}, 0.5, true, &event), kEventLoopTimedOutErr);
  EXPECT_NEAR(TickCount() - start, 60, 4);
}

TEST_F(EventsTest, EventAvailLeavesTheEventAndFlushTakesIt) {
  HostPostInput({.kind = HostInputKind::kButtonDown, .where = {100, 100}, .button = 1});
  HostPostInput({.kind = HostInputKind::kButtonUp, .where = {100, 100}, .button = 1});
  HostPostInput({.kind = HostInputKind::kKeyDown, .keyCode = 0, .text = u"a"});
  // Looks without taking, so it can be asked repeatedly. A key can be found although a press and a
  // release stand before it.
  const auto waits = [](uint16_t what) {
    EventRecord record;
    return EventAvail(EventMaskOf(what), &record) && record.what == what;
  };
  EXPECT_TRUE(waits(kKeyDown));
  EXPECT_TRUE(waits(kMouseDown));
  // The second mask says where to stop. The press comes first in the queue, so the release behind
  // it is not reached; with 0 as the stop mask, the next flush removes both.
  FlushEvents(EventMaskOf(kMouseUp), EventMaskOf(kMouseDown));
  EXPECT_TRUE(waits(kMouseUp)) << "flushing stops at the press before it";
  FlushEvents(EventMaskOf(kMouseDown) | EventMaskOf(kMouseUp), 0);
  EXPECT_FALSE(waits(kMouseUp));
  EXPECT_TRUE(waits(kKeyDown));
}

TEST_F(EventsTest, TrackingFollowsTheMouseToItsRelease) {
  const WindowRef window = ShowNew({100, 100, 300, 300});
  UiRun("press @ 150 150\nmove @ 160 170\nidle 5\nmove @ 170 190\nidle 5\nrelease");
  Next(EventMaskOf(kMouseDown));
  std::string told;
  Point at;
  // The limit on the length ends the loop even if the release is never reported.
  for (uint16_t result = 0; result != kMouseTrackingUp && told.size() < 100;) {
    TrackMouseLocationWithOptions(GetWindowPort(window), kMouseTrackingLeavesMouseUp, 0.03, &at,
                                  nullptr, &result);
    if (result != kMouseTrackingTimedOut) told += std::to_string(at.v) + ' ';
  }
  // The window starts at 100, so 170 and 190 on the screen become 70 and 90, and the release
  // repeats 90.
  EXPECT_EQ(told, "70 90 90 ") << "local to the port";
  EXPECT_FALSE(StillDown());
  EXPECT_EQ(Next(EventMaskOf(kMouseUp)).what, kMouseUp) << "it was left in the queue";
}

TEST_F(EventsTest, PressBecomesADragAfterThreePoints) {
  // Two points each way still count as a click, while four points across make a drag.
  for (const auto& [to, moves] : {std::pair{Point{152, 152}, false}, {Point{150, 154}, true}}) {
    UiDrag({150, 150}, to);
    EXPECT_EQ(WaitMouseMoved(Next(EventMaskOf(kMouseDown)).where), moves);
    // Clears the release away, so that it does not stand in front of the next round's press.
    Next(EventMaskOf(kMouseUp));
  }
}

TEST_F(EventsTest, KeysThatAreDownStandInTheKeyMap) {
  // This key is pressed and released again, so what the map shows comes from the two inputs posted
  // after it.
  UiRun("key shift+a");
  HostPostInput({.kind = HostInputKind::kModifiers, .modifiers = kShiftModifier | kOptionModifier});
  HostPostInput({.kind = HostInputKind::kKeyDown, .keyCode = 49, .text = u" "});
  KeyMap keys;
  GetKeys(keys);
  for (const auto& [key, down] :
       {std::pair{56, true}, {58, true}, {49, true}, {59, false}, {55, false}})
    EXPECT_EQ((keys[key / 8] >> key % 8 & 1) != 0, down) << key;
}

}  // namespace
}  // namespace zv
