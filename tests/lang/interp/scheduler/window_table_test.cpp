/*
 * Checks how windows belong to processes and how activations, clicks and keys find their receiver.
 * The fixture starts processes 1 and 2, whose loops note down their events. Tests open windows for
 * them, imitate the user with UiClick and UiKey, and let the processes run before they look at the
 * notes. The state of the windows carries over from step to step within a test, so the order of
 * the steps matters.
 */
#include "lang/interp/scheduler/window_table.h"

#include "lang/interp/scheduler/click_host.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_modal.h"
#include "tests/lang/interp/scheduler/scheduler_fixture.h"

namespace zv {
namespace {

// The sides are top, left, bottom, right, and points are given as vertical, horizontal. So {200,
// 150} lies in the left window and {200, 450} in the right one.
constexpr Rect kLeft{100, 50, 300, 250};
constexpr Rect kRight{100, 350, 300, 550};

// Two processes that write down what they are sent.
class WindowTableTest : public SchedulerTest {
 protected:
  void SetUp() override {
    SchedulerTest::SetUp();
    for (auto& events : gEvents) events.clear();
    for (int i = 0; i < 2; ++i) {
      Start([] {
        for (EventRecord event;;) {
          ProcGetNextEvent(kEveryEvent, event, 5);
          // Updates are answered at once and not noted, because an update event comes again until
          // its window is validated.
          if (event.what == kUpdateEvent)
            ValidateProcessWindow(reinterpret_cast<WindowRef>(event.message));
          else
            gEvents[GetCurrentProcessNumber()].push_back(event);
        }
      });
    }
  }

  static std::vector<EventRecord> TakeEvents(ProcessNumber process, uint16_t what) {
    std::vector<EventRecord> events;
    // Takes the whole list of the process, so events of other kinds are dropped too and a second
    // call finds only what came since.
    for (const EventRecord& event : std::exchange(gEvents[process], {})) {
      if (event.what == what) events.push_back(event);
    }
    return events;
  }

  // The process that got the event that the user's action makes; 0: nobody did.
  static ProcessNumber ReceiverOf(uint16_t what) {
    // Forgets earlier events first, so the user's action must still be waiting when this is
    // called. If both processes got the event, process 1 is the answer.
    for (auto& events : gEvents) events.clear();
    Pass(30);
    for (ProcessNumber process = 1; process <= 2; ++process) {
      if (!TakeEvents(process, what).empty()) return process;
    }
    return 0;
  }

  // Processes are numbered from 1, so entry 0 stays empty.
  static inline std::vector<EventRecord> gEvents[3];
};

TEST_F(WindowTableTest, TellBothOwnersOfAnActivation) {
  const WindowRef first = ShowWindowOf(1, kLeft), second = ShowWindowOf(2, kRight);
  EXPECT_TRUE(SelectProcessWindow(first));
  EXPECT_FALSE(SelectProcessWindow(first));  // it is active
  Pass(10);
  // Throws away the activation of the first window, so that exactly one event per owner is
  // expected below.
  TakeEvents(1, kWindowActivation);
  EXPECT_TRUE(SelectProcessWindow(second));
  Pass(10);
  const auto left = TakeEvents(1, kWindowActivation), entered = TakeEvents(2, kWindowActivation);
  ASSERT_EQ(left.size(), 1u);
  // The one that loses the front gets an event without the active modifier, and can still learn
  // from it which window takes over.
  EXPECT_EQ(left[0].modifiers, 0);
  EXPECT_EQ(WindowBecomingActive(left[0]), second);
  ASSERT_EQ(entered.size(), 1u);
  EXPECT_EQ(entered[0].modifiers, kActiveModifier);
  EXPECT_EQ(GetFrontProcessWindow(), second);

  // Once its entry is switched off, the window no longer counts as the front one and the next
  // takes its place.
  FindWindowEntryAndSetState(second, false);
  EXPECT_EQ(GetFrontProcessWindow(), first);
}

TEST_F(WindowTableTest, ClassifyWindows) {
  struct {
    uint32_t windowClass;
    int32_t kind;
  } const cases[] = {{kDocumentWindow, kDocumentKind}, {kPlainWindow, kDocumentKind},
                     {kFloatingWindow, kFloatingKind}, {kMovableModalWindow, kModalKind},
                     {kAlertWindow, kModalKind},       {kSheetWindow, kModalKind},
                     {kToolbarWindow, kToolBarKind},   {kHelpWindow, kHelpKind},
                     {kUtilityWindow, kUtilityKind},   {kOverlayWindow, kUnknownWindowKind}};
  for (const auto& [windowClass, kind] : cases) {
    WindowRef window = nullptr;
    ASSERT_EQ(CreateNewWindow(windowClass, 0, &kLeft, &window), 0);
    EXPECT_EQ(ClassifyWindow(window), kind) << windowClass;
    DisposeWindow(window);
  }
  // These numbers are classified without any window.
  EXPECT_EQ(WindowKindForType(5), kModalKind);
  EXPECT_EQ(WindowKindForType(1985), kFloatingKind);
  EXPECT_EQ(WindowKindForType(8), kDocumentKind);
}

TEST_F(WindowTableTest, CloseAllWindowsOfAProcessThatEnds) {
  WindowRef last = nullptr;
  // With 20 entries, a walk that lost its place while windows close would leave some behind, and
  // the count below would be more than 1.
  for (int i = 0; i < 20; ++i) last = ShowWindowOf(1);
  const WindowRef other = ShowWindowOf(2);
  KillProcess(1);
  int left = 0;
  ForEachWindowEntry([&](const WindowEntry& entry) {
    EXPECT_EQ(entry.window, other);
    ++left;
    return false;
  });
  EXPECT_EQ(left, 1);
  EXPECT_FALSE(IsValidWindowPtr(last));
}

// As after a message that showed in front of it.
TEST_F(WindowTableTest, WhoBringsADialogOfThePlatformToTheFrontDoesNotCloseIt) {
  static WindowRef dialog = nullptr;
  static bool isAnswered = false, hasEnded = false;
  // Made directly and not with ShowWindowOf, so the process that brings it to the front isn't the
  // one that opened it.
  ASSERT_EQ(CreateNewWindow(kMovableModalWindow, 0, &kLeft, &dialog), 0);
  ShowWindow(dialog);
  Start([] {
    UiRunModal(
        dialog, [] { return isAnswered; }, [](EventRecord&) { Yield(); });
    hasEnded = true;
  });
  // Ends right after its only call. If selecting the dialog had made it the owner, the dialog
  // would close with it while the other process still waits for an answer.
  const ProcessNumber other = Start([] { SelectWindowEntry(dialog); });
  EXPECT_TRUE(PassUntil([other] { return !IsProcessInUse(other); }));
  EXPECT_TRUE(IsValidWindowPtr(dialog));
  isAnswered = true;
  EXPECT_TRUE(PassUntil([] { return hasEnded; }));
}

TEST_F(WindowTableTest, HideAndShowProcesses) {
  const WindowRef application = ShowWindowOf(1, kLeft);
  const WindowRef shown = ShowWindowOf(2, kRight), hidden = ShowWindowOf(2, kRight);
  HideProcessWindow(hidden);
  SetWindowEntryFlag(hidden, true);
  HideProcess(1);
  // The call has no effect on process 1, whose window stays, while process 2 below does lose its
  // window from the screen.
  EXPECT_TRUE(IsWindowVisible(application));
  HideProcess(2);
  EXPECT_FALSE(IsWindowVisible(shown));
  // While the process is hidden, showing one of its windows has no visible effect. It appears with
  // the process.
  ShowProcessWindow(shown);
  EXPECT_FALSE(IsWindowVisible(shown));
  ShowProcess(2);
  EXPECT_TRUE(IsWindowVisible(shown));
  // Showing the process brings back what was visible before, not a window that had been hidden by
  // itself.
  EXPECT_FALSE(IsWindowVisible(hidden));

  // The one where its forms would show, if it had any.
  GetTaskUser(2)->currentWindow = hidden;
  BringProcessToFront(2);
  // Both windows of process 2 have the same place, so this click would reach the hidden one if it
  // had come up.
  UiClick(Point{200, 450});
  Pass(30);
  EXPECT_FALSE(IsWindowVisible(hidden));
  EXPECT_EQ(GetFrontProcessWindow(), shown);
}

TEST_F(WindowTableTest, ACollapsedWindowLeavesTheMenusToTheNextOne) {
  ShowWindowOf(1, kLeft);
  const WindowRef front = ShowWindowOf(2, kRight);
  SelectWindowEntry(front);
  EXPECT_EQ(GetFrontProcessNumber(true), 2);
  CollapseWindow(front, true);
  EXPECT_EQ(GetFrontProcessNumber(true), 1);
  CollapseWindow(front, false);
  EXPECT_EQ(GetFrontProcessNumber(true), 2);
}

TEST_F(WindowTableTest, APaletteThatClosesLeavesItsKeysToTheDocument) {
  const WindowRef document = ShowWindowOf(1, kLeft);
  SelectWindowEntry(document);
  const WindowRef palette = ShowWindowOf(2, kRight, kFloatingWindow);
  SelectProcessWindow(palette);  // the user has clicked a field there
  EXPECT_EQ(GetFrontProcessWindow(), palette);
  CloseProcessWindow(palette);
  EXPECT_EQ(GetFrontProcessWindow(), document);
}

TEST_F(WindowTableTest, APaletteThatClosesLeavesItsKeysToNoCollapsedDocument) {
  const WindowRef document = ShowWindowOf(1, kLeft);
  const WindowRef collapsed = ShowWindowOf(1, kRight);
  SelectWindowEntry(collapsed);
  // The collapsed window was the front one before the palette, so a plain return to the previous
  // window would give it the keys. It has to be passed over for the other document.
  CollapseWindow(collapsed, true);
  const WindowRef palette = ShowWindowOf(2, kRight, kFloatingWindow);
  SelectProcessWindow(palette);
  CloseProcessWindow(palette);
  EXPECT_EQ(GetFrontProcessWindow(), document);
}

TEST_F(WindowTableTest, RouteClicks) {
  ShowWindowOf(1, kLeft);
  const WindowRef front = ShowWindowOf(2, kRight);
  SelectWindowEntry(front);
  UiClick(Point{200, 450});
  EXPECT_EQ(ReceiverOf(kMouseDown), 2);
  EXPECT_EQ(GetFrontProcessNumber(true), 2);
  UiClick(Point{200, 150});  // only brings the window to the front
  EXPECT_EQ(ReceiverOf(kMouseDown), 0);
  EXPECT_EQ(GetFrontProcessNumber(true), 1);
  UiClick(Point{200, 150});
  EXPECT_EQ(ReceiverOf(kMouseDown), 1);

  // Or counts as well, where things lie ready to be dragged out.
  const ClickHost host = std::exchange(gClickHost, {[](WindowRef) { return true; }});
  UiClick(Point{200, 450});
  EXPECT_EQ(ReceiverOf(kMouseDown), 2);
  EXPECT_EQ(GetFrontProcessNumber(true), 2);
  gClickHost = host;

  // While a modal window is open, all clicks are its.
  SetModalWindow(front);
  // One point lies in the other window and two lie outside both. In each case the process of the
  // modal window gets the click.
  for (const Point beside : {Point{200, 150}, Point{5, 150}, Point{550, 10}}) {
    UiClick(beside);
    EXPECT_EQ(ReceiverOf(kMouseDown), 2) << beside.v;
  }
}

// What the user types into a question would go into a record.
TEST_F(WindowTableTest, LeaveTheKeysToADialogUntilItCloses) {
  const WindowRef dialog = ShowWindowOf(1, kLeft, kMovableModalWindow);
  SelectWindowEntry(dialog);
  const WindowRef record = ShowWindowOf(2, kRight);
  // Selecting the record doesn't take the keys from the dialog of process 1.
  SelectWindowEntry(record);
  UiKey("x");
  EXPECT_EQ(ReceiverOf(kKeyDown), 1);
  CloseProcessWindow(dialog);
  // Closing the dialog is followed by an explicit choice of the next window before the keys are
  // tried again.
  SelectNextProcessWindow(true);
  UiKey("x");
  EXPECT_EQ(ReceiverOf(kKeyDown), 2);
}

// Whose process waits for that very user.
TEST_F(WindowTableTest, LeaveTheUserHisEventsWhileOneIsHalfDrawn) {
  UiSetBusyProbe([] { return false; });
  const ProcessNumber draws = Start([] {
    // The update is begun and not ended, so once the process is paused its window stays half drawn
    // while the key is on its way to process 1.
    BeginWindowUpdate(ShowWindowOf(GetCurrentProcessNumber(), kRight));
    for (;;) Yield();
  });
  SelectWindowEntry(ShowWindowOf(1, kLeft));
  PauseProcess(draws);
  UiKey("x");
  EXPECT_EQ(ReceiverOf(kKeyDown), 1);
  ResumeProcess(draws);

  static bool isAnswered;
  isAnswered = false;
  Start([] {
    gProcesses.SetExclusive(true);
    SelectWindowEntry(ShowWindowOf(GetCurrentProcessNumber(), kLeft));
    // The answer is taken from the event after the body has run, so the first round doesn't look
    // at an event that hasn't been filled in.
    for (EventRecord event; !isAnswered; isAnswered = event.what == kKeyDown) {
      ProcGetNextEvent(kEveryEvent, event, 5);
      if (event.what == kUpdateEvent)
        ValidateProcessWindow(reinterpret_cast<WindowRef>(event.message));
    }
  });
  Pass(3);
  // Goes past the 900 ticks for which a process may run alone. The key must still reach the window
  // in front, although its process no longer has the processor to itself.
  TestAdvance(901);  // the others go on
  UiKey("x");
  for (int tick = 0; tick < 60; ++tick, TestAdvance(1)) MainLoop();
  EXPECT_TRUE(isAnswered);
}

TEST_F(WindowTableTest, MarkTheirOwnerAmongAllProcesses) {
  constexpr uint16_t kKeys = kCommandModifier | kOptionModifier | kControlModifier;
  constexpr int16_t kBullet = 0xA5;
  static int16_t mark;
  // The probe serves as a way to look in while the menu is open. It finds the menu only then, and
  // the mark it read last remains for the check.
  UiSetBusyProbe([] {
    constexpr int16_t kProcessMenu = 992;
    if (const MenuRef menu = GetMenuHandle(kProcessMenu))
      GetItemMark(menu, CountMenuItems(menu), &mark);
    return false;
  });
  UiClick(ShowWindowOf(2, kLeft), {50, 50}, kKeys);
  UiPopup("");
  Pass(30);
  EXPECT_EQ(mark, kBullet);
}

TEST_F(WindowTableTest, RouteKeys) {
  const WindowRef document = ShowWindowOf(1, kLeft);
  const WindowRef palette = ShowWindowOf(2, kRight, kFloatingWindow);
  SelectWindowEntry(document);
  UiKey("x");
  EXPECT_EQ(ReceiverOf(kKeyDown), 1);
  // Keys follow the palette once it is chosen, and those with the command key go there as well.
  SelectProcessWindow(palette, Delivery::kQueued, true);
  UiKey("x");
  EXPECT_EQ(ReceiverOf(kKeyDown), 2);
  UiKey("cmd+c");
  EXPECT_EQ(ReceiverOf(kKeyDown), 2);
  CloseProcessWindow(palette);
  // With the palette closed and the only other window collapsed, no process is left to take a key.
  CollapseWindow(document, true);
  UiKey("x");
  EXPECT_EQ(ReceiverOf(kKeyDown), 0);

  // This process gets the keys that no window claims. When it ends the number goes back to 0, so
  // that a later process with the same number doesn't inherit them.
  SetEventCallProcess(1);
  UiKey("x");
  EXPECT_EQ(ReceiverOf(kKeyDown), 1);
  KillProcess(1);
  EXPECT_EQ(GetEventCallProcess(), 0);
}

}  // namespace
}  // namespace zv
