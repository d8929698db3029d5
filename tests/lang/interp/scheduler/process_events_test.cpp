/*
 * Two fixtures test how events and window updates reach a process. In the first, a process that
 * merely yields leaves its queue alone, so the test posts events and takes them itself to see
 * which were joined, dropped, skipped or put first. In the second, a process serves its own events
 * while the main loop turns, and counters tell whether a window was drawn by its callback or by
 * the process, and how often.
 */
#include "lang/interp/scheduler/process_events.h"

#include <string>

#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "tests/lang/interp/scheduler/scheduler_fixture.h"

namespace zv {
namespace {

class ProcessEventsTest : public SchedulerTest {
 protected:
  void SetUp() override {
    SchedulerTest::SetUp();
    Start([] {
      for (;;) Yield();
    });
  }

  static void Post(uint16_t what, intptr_t message = 0, uint16_t modifiers = 0) {
    // Process 1 is the one that SetUp has started.
    PostProcessEvent({.what = what, .message = message, .modifiers = modifiers}, 1);
  }

  // The kinds of all events that the process would take, each followed by a blank.
  static std::string TakeAll(uint16_t mask = kEveryEvent) {
    std::string kinds;
    while (const Counted<VZvEvent> event = TakeProcessEvent(1, mask))
      kinds += std::to_string(event->GetRecord().what) + " ";
    return kinds;
  }
};

TEST_F(ProcessEventsTest, JoinWhatWouldPileUp) {
  Post(kAutoKey);
  Post(kAutoKey);
  Post(kKeyDown);
  Post(kAutoKey);
  // The third repeat is gone although a key press came between, as one repeat was still waiting.
  EXPECT_EQ(TakeAll(), "5 3 ");

  for (const int step : {1, -3, -4}) Post(kMouseWheel, step);
  Post(kMouseDown);
  Post(kMouseWheel, 1);
  // The steps add up, 1-3-4 = -6. The step after the click stays apart, or it would be served
  // before that click.
  EXPECT_EQ(TakeProcessEvent(1, kEveryEvent)->GetRecord().message, -6);
  EXPECT_EQ(TakeAll(), "1 39 ");

  const WindowRef window = ShowWindowOf(1), other = ShowWindowOf(1);
  // Showing the windows has caused events of its own, which are taken out first.
  TakeAll();
  Post(kActivateEvent, reinterpret_cast<intptr_t>(window), kActiveModifier);
  Post(kActivateEvent, reinterpret_cast<intptr_t>(other), 0);
  Post(kActivateEvent, reinterpret_cast<intptr_t>(window), 0);
  // Activating and deactivating the same window cancel each other out, which leaves the event of
  // the other window.
  EXPECT_EQ(TakeAll(), "8 ");
}

TEST_F(ProcessEventsTest, DropTheOldestOfTheUserFromALongQueue) {
  Post(kKeyUp);
  for (int i = 0; i < 199; ++i) Post(kKeyDown, i);
  Post(kKeyUp);
  Counted<VZvEvent> event = TakeProcessEvent(1, kEveryEvent);
  EXPECT_EQ(event->GetRecord().what, kKeyUp);
  event = TakeProcessEvent(1, kEveryEvent);
  // Of 201 events the first key press, message 0, was dropped, though the key release before it
  // was older.
  EXPECT_EQ(event->GetRecord().message, 1);
}

TEST_F(ProcessEventsTest, SkipWindowsThatAreGone) {
  const WindowRef window = ShowWindowOf(1);
  TakeAll();
  Post(kActivateEvent, reinterpret_cast<intptr_t>(window), kActiveModifier);
  DisposeWindow(window);
  Post(kMouseDown);
  EXPECT_EQ(TakeAll(), "1 ");
}

// What the user clicks must be what the user sees.
TEST_F(ProcessEventsTest, ServeUpdatesBeforeClicks) {
  const WindowRef window = ShowWindowOf(1);
  CollectWindowUpdate(window);
  // Takes all but the updates, so that the window still waits to be drawn.
  TakeAll(kEveryEvent & ~EventMaskOf(kUpdateEvent));
  Post(kMouseDown);
  Post(kMouseDown);
  std::string kinds;
  for (int i = 0; i < 3; ++i) {
    const Counted<VZvEvent> event = TakeProcessEvent(1, kEveryEvent);
    kinds += std::to_string(event->GetRecord().what) + " ";
  }
  // The update comes back after the first click because taking it doesn't validate the window, and
  // it holds up the second click until that is done.
  EXPECT_EQ(kinds, "6 1 6 ");  // the window hasn't been drawn
  ValidateProcessWindow(window);
  EXPECT_EQ(TakeAll(), "1 ");
}

struct Drawn {
  int byCallback = 0, byProcess = 0;
};

class WindowUpdatesTest : public SchedulerTest {
 protected:
  // A process that only waits, with a window that counts how often it is drawn.
  void SetUp() override {
    SchedulerTest::SetUp();
    gDrawn = {};
    Start([] {
      for (EventRecord event;;) {
        ProcGetNextEvent(kEveryEvent, event, 10);
        if (event.what != kUpdateEvent) continue;
        // Without this the update would be served again and byProcess would count too much.
        ValidateProcessWindow(reinterpret_cast<WindowRef>(event.message));
        ++gDrawn.byProcess;
      }
    });
    fWindow = ShowWindowOf(1);
    // This call installs the callback, with the counters as its data; empty callbacks, as in a
    // later test, take it away.
    GetWindowEntryCallbacks(fWindow, {[](WindowRef window, void* data) {
                                        BeginWindowUpdate(window);
                                        ++static_cast<Drawn*>(data)->byCallback;
                                        EndWindowUpdate(window);
                                      },
                                      &gDrawn});
  }

  static inline Drawn gDrawn;
  WindowRef fWindow = nullptr;
};

// While another process asks its user about an error.
TEST_F(WindowUpdatesTest, GoOnWhileAnotherProcessRunsAlone) {
  // Lets the first drawing pass, so that the counters start from zero after it.
  Pass(20);
  gDrawn = {};
  Start([] {
    gProcesses.SetExclusive(true);
    for (;;) Yield();
  });
  InvalProcessWindowRect(fWindow, {0, 0, 10, 10});
  PostProcessMessage(1, "TEST"_4);
  Pass(20);
  EXPECT_EQ(gDrawn.byCallback, 1);
  // The message is still there, so process 1 hasn't run its own code, yet its window was drawn.
  EXPECT_TRUE(HasProcessMessage("TEST"_4, 1)) << "all else waits";
}

TEST_F(WindowUpdatesTest, RunOnceInTheOwner) {
  EXPECT_TRUE(PassUntil([] { return gDrawn.byCallback > 0; }));
  Pass(20);
  EXPECT_EQ(gDrawn.byCallback, 1);
  EXPECT_EQ(gDrawn.byProcess, 0);

  InvalProcessWindowRect(fWindow, {1000, 1000, 1100, 1100});  // outside
  EXPECT_FALSE(WindowHasPendingUpdate(fWindow));
  InvalProcessWindowRect(fWindow, {0, 0, 10, 10});
  // Both areas are invalid before the process gets a turn, so one drawing serves them together.
  InvalProcessWindowRect(fWindow, {5, 5, 20, 20});
  Pass(20);
  EXPECT_EQ(gDrawn.byCallback, 2);
}

TEST_F(WindowUpdatesTest, WaitWhileDrawingIsSuspended) {
  EXPECT_TRUE(PassUntil([] { return gDrawn.byCallback > 0; }));
  struct {
    const char* name;
    void (*suspend)(WindowRef);
    void (*resume)(WindowRef);
  } const cases[] = {
      {"window", [](WindowRef window) { AdjustWindowUpdateSuspension(window, false); },
       [](WindowRef window) { AdjustWindowUpdateSuspension(window, true); }},
      {"print job", [](WindowRef) { DisposeUpdateRegions(); },
       [](WindowRef) { EnableProcessSwitchAfterUpdate(); }},
  };
  // What becomes invalid during the suspension is kept and drawn once after it, without a new
  // request.
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    gDrawn = {};
    test.suspend(fWindow);
    InvalProcessWindowRect(fWindow, {0, 0, 10, 10});
    Pass(20);
    EXPECT_EQ(gDrawn.byCallback + gDrawn.byProcess, 0);
    test.resume(fWindow);
    Pass(20);
    EXPECT_EQ(gDrawn.byCallback, 1);
  }
}

TEST_F(WindowUpdatesTest, GoToTheProcessWithoutACallback) {
  GetWindowEntryCallbacks(fWindow, {});
  EXPECT_TRUE(PassUntil([] { return gDrawn.byProcess > 0; }));
}

TEST_F(WindowUpdatesTest, KnowWhatIsInvalidInAScrolledPort) {
  EXPECT_TRUE(PassUntil([] { return gDrawn.byCallback > 0; }));
  SetPortWindowPort(fWindow);
  SetOrigin(50, 80);
  InvalProcessWindowRect(fWindow, {80, 50, 90, 60});
  const OwnedRegion area = MakeRegion();
  InvalidatePendingUpdate(fWindow);
  GetWindowRegion(fWindow, kWindowUpdateRgn, area.get());
  Rect bounds;
  // The origin is taken off and the place of the window added: 80-80+100 and 50-50+100 both give
  // 100.
  EXPECT_EQ(*GetRegionBounds(area.get(), &bounds), Rect({100, 100, 110, 110}));
}

}  // namespace
}  // namespace zv
