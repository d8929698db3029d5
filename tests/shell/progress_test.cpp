/*
 * Checks when the progress window of long work appears, what hides it, and how the user, a quit or
 * a hook ends the work. Cases run in a method process, where the work either reports its steps to
 * gDialogHost, as WorkFor does, or only asks gRunningCode whether it is stopped. Both ways move
 * the clock on with TestAdvance, one tick at a time, so the limits are counted in ticks. Whether
 * the window is there is judged by its stop button, which the resolver from SetUp also finds for
 * the UI scripts.
 */
#include "shell/progress.h"

#include "forms/look/look_manager.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/method_frame.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "platform/base/clock.h"
#include "shell/work_hook.h"
#include "tests/shell/shell_fixture.h"
#include "toolbox/core/dialog_host.h"
#include "zvservices.h"

namespace zv {
namespace {

class ProgressTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    CreateLookManager();
    UiSetResolver([](std::string_view name, std::string_view, Rect* global) {
      return FindProgressButton(name, global);
    });
  }

  static bool IsShown() {
    Rect button;
    return FindProgressButton("bStop", &button);
  }

  // Works until somebody stops it, or for so many ticks. False: it was stopped.
  static bool WorkFor(uint32_t ticks) {
    const uint32_t start = TickCount();
    int32_t done = 0;
    // The unsigned difference stays right even when the tick count wraps to 0 in between.
    while (TickCount() - start < ticks) {
      TestAdvance(1);
      if (!gDialogHost.UpdateProgress(++done, 1000)) return false;
    }
    return true;
  }
};

TEST_F(ProgressTest, ShowsOneWindowForAllLevelsAfterASecond) {
  InProcess(kMethodProcess, [] {
    gDialogHost.OpenProgress({.title = "Outer"});
    gDialogHost.OpenProgress({.kind = kSortWork});
    // After 30 ticks, half a second, nothing shows; after 60 more, 90 in all, the window must be
    // there. The inner level has its own open and close, but only the last close takes the window
    // away.
    EXPECT_TRUE(WorkFor(30));
    EXPECT_FALSE(IsShown());
    EXPECT_TRUE(WorkFor(60));
    EXPECT_TRUE(IsShown());
    gDialogHost.CloseProgress();
    EXPECT_TRUE(IsShown());
    gDialogHost.CloseProgress();
    EXPECT_FALSE(IsShown());
    EXPECT_EQ(GetFrontDocumentWindow(), nullptr);
  });
}

// Who stops a search goes on with the method that searches.
TEST_F(ProgressTest, ShowsMethodsThatWorkWithoutLookingAtEvents) {
  InProcess(kMethodProcess, [] {
    EXPECT_FALSE(gRunningCode.IsStopped());
    BeginMethodProgress("Import");
    const auto runFor = [](int ticks) {
      bool isStopped = false;
      // Reports no progress: yielding and asking IsStopped have to be enough for the window to
      // appear and its button to work.
      while (!isStopped && ticks-- > 0) {
        TestAdvance(1);
        gProcesses.YieldIfSliceElapsed();
        isStopped = gRunningCode.IsStopped();
      }
      return isStopped;
    };
    EXPECT_FALSE(runFor(50));
    EventRecord event;
    // Asking for an event starts the wait anew: the 50 ticks before it and the 50 after it don't
    // add up to a window, but 50 + 30 = 80 after it do.
    ProcGetNextEvent(kEveryEvent, event, 1);  // as a form does
    EXPECT_FALSE(runFor(50));
    EXPECT_FALSE(IsShown());
    EXPECT_FALSE(runFor(30));
    EXPECT_TRUE(IsShown());

    gDialogHost.OpenProgress({.kind = kSearchWork});
    UiRun("restless\nclick obj \"bStop\"");
    // The click is used up by the nested search. Once that level is closed the method runs on for
    // 10 ticks, and it takes a second click to stop it.
    EXPECT_FALSE(WorkFor(600));
    gDialogHost.CloseProgress();
    EXPECT_FALSE(runFor(10));
    UiRun("click obj \"bStop\"");
    EXPECT_TRUE(runFor(600));
    EndMethodProgress();
    EXPECT_FALSE(IsShown());

    MethodFrame method({});
    method.Begin(*CurrentTaskUser(), {});
    BeginMethodProgress("Import");
    PostProcessMessage(gProcesses.Current(), kQuitMessage);
    // The quit isn't obeyed at once: the method still runs 550 ticks after the message and is
    // stopped within the next 100.
    EXPECT_FALSE(runFor(550));  // it might be done soon
    EXPECT_TRUE(runFor(100));
    EndMethodProgress();
    method.Leave();
  });
}

// Also what is typed while its form opens.
TEST_F(ProgressTest, KeepsWhatIsTypedForANewRecordAlone) {
  InProcess(kMethodProcess, [] {
    const auto type = [](std::string_view keys) {
      for (const char key : keys)
        PostProcessEvent({.what = kKeyDown, .message = key}, gProcesses.Current());
    };
    const auto readKeys = [] {
      std::string keys;
      // Waits one tick for each key, so the loop ends when no key is left.
      for (EventRecord event; ProcGetNextEvent(EventMaskOf(kKeyDown), event, 1);)
        keys += static_cast<char>(event.message);
      return keys;
    };
    BeginMethodProgress("Entry");
    // For a new record the return typed first is dropped, while "A" from before the window, "nn"
    // from under it and "a" from after the pause are kept, which with the last return gives
    // "Anna\r". Otherwise the keys typed up to the last stretch of work are lost, also the "a"
    // that came after the pause, and only the return typed after that work is read.
    for (const bool isNewRecord : {true, false}) {
      type("\rA");
      EXPECT_TRUE(WorkFor(65));
      EXPECT_TRUE(IsShown());
      type("nn");
      isNewRecord ? PauseProgressForEntry() : PauseProgress();
      EXPECT_FALSE(IsShown());
      type("a");
      EXPECT_TRUE(WorkFor(2));
      type("\r");
      EXPECT_EQ(readKeys(), isNewRecord ? "Anna\r" : "\r");
    }
    EndMethodProgress();
  });
}

TEST_F(ProgressTest, EndsAtTheButtonAtKeysAndWhenTheUserQuits) {
  for (const char* script : {"click obj \"bStop\"", "key escape", "key cmd+."}) {
    SCOPED_TRACE(script);
    InProcess(kMethodProcess, [=] {
      gDialogHost.OpenProgress({.title = "Work"});
      // 65 ticks bring the window up, so that the script has a button to click.
      EXPECT_TRUE(WorkFor(65));
      UiRun(script);
      EXPECT_FALSE(WorkFor(6000));
      // The stop holds until the level is closed; work opened after that starts without it.
      EXPECT_FALSE(gDialogHost.UpdateProgress(1, 2)) << "all levels end";
      gDialogHost.CloseProgress();
      gDialogHost.OpenProgress({.title = "The next one"});
      EXPECT_TRUE(gDialogHost.UpdateProgress(1, 2));
      gDialogHost.CloseProgress();
    });
  }
  InProcess(kMethodProcess, [] {
    gDialogHost.OpenProgress({.title = "Work"});
    PostProcessMessage(gProcesses.Current(), kQuitMessage);
    EXPECT_FALSE(WorkFor(6000));
    gDialogHost.CloseProgress();
    EXPECT_TRUE(HasProcessMessage(kQuitMessage)) << "whoever waits for events quits";
  });
}

TEST_F(ProgressTest, GivesWayToADialogUntilTheWorkGoesOn) {
  InProcess(kMethodProcess, [] {
    gDialogHost.OpenProgress({.title = "Work"});
    EXPECT_TRUE(WorkFor(65));
    EXPECT_TRUE(IsShown());
    gDialogHost.Open("alertrequest", nullptr);
    EXPECT_FALSE(IsShown());
    // The window has been up before, so it comes back within 2 ticks and doesn't wait for another
    // second.
    EXPECT_TRUE(WorkFor(2));
    EXPECT_TRUE(IsShown());
    gDialogHost.CloseProgress();
  });
}

TEST_F(ProgressTest, WorkThatCantBeStoppedGoesOn) {
  InProcess(kMethodProcess, [] {
    gDialogHost.OpenProgress({.title = "Work", .canStop = false});
    EXPECT_TRUE(WorkFor(65));
    // Neither the button nor the key may end work that was opened with canStop false.
    UiRun("click obj \"bStop\"\nkey escape");
    EXPECT_TRUE(WorkFor(300));
    gDialogHost.CloseProgress();
  });
}

TEST_F(ProgressTest, LeavesItToAHook) {
  // Static, because the hook below captures nothing and can reach no local of the test.
  static std::string events;
  events.clear();
  gProgressHook.Call = [](HookedWork& work, EventRecord& event) {
    if (event.what != kZvWorkGoesOn)
      events += std::string(work.title.View()) + " " + std::to_string(event.what) + "; ";
    // Clearing the event is how the hook ends the work: the key posted below makes WorkFor return
    // false.
    if (event.what == kKeyDown) event.what = 0;
  };
  InProcess(kMethodProcess, [] {
    gDialogHost.OpenProgress({.title = "Work"});
    EXPECT_TRUE(WorkFor(100));
    // With a hook in place the window stays away, even after 100 ticks.
    EXPECT_FALSE(IsShown());
    EXPECT_EQ(gProgressHook.running, 1);
    PostProcessEvent({.what = kKeyDown, .message = 'a'}, gProcesses.Current());
    EXPECT_FALSE(WorkFor(6000));
    gDialogHost.CloseProgress();
  });
  // One event comes when the work begins, then the key, then one when it ends; those that only say
  // that it goes on are not logged.
  EXPECT_EQ(events, "Work 16; Work 3; Work 17; ");
  EXPECT_EQ(gProgressHook.running, 0);
  // The hook is global and would otherwise outlast this test.
  gProgressHook.Call = nullptr;
}

TEST_F(ProgressTest, ClosesWithAProcessThatIsCutOff) {
  InProcess(kMethodProcess, [] {
    const ProcessNumber worker = StartProcess({.main =
                                                   [] {
                                                     gDialogHost.OpenProgress({.title = "Work"});
                                                     // Long enough that the worker is still busy when it
                                                     // is killed. It never reaches a CloseProgress, so
                                                     // KillProcess has to take the window away.
                                                     WorkFor(100000);
                                                   },
                                               .name = "Worker",
                                               .kind = kMethodProcess});
    WaitYielding(IsShown);
    KillProcess(worker);
    EXPECT_FALSE(IsShown());
  });
}

}  // namespace
}  // namespace zv
