/*
 * Opens, drives and closes external windows whose events go to a function of the test that plays
 * the plug-in. SetUp registers that function with one command, which Open() names as the routine
 * of a window; the events then arrive in Plugin as ZvAreaBlocks. Plugin notes their codes in
 * gEvents and hands the block to gServe, which a test replaces to answer, refuse or close. The
 * later tests watch a process variable through notifiers and collect the tags they are told in
 * gTold. All of this runs inside InProcess, since windows and watched variables belong to a
 * process.
 */
#include "plugins/external_windows.h"

#include <functional>

#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_windows.h"
#include "plugins/plugin_area.h"
#include "plugins/plugin_call.h"
#include "plugins/resting_process.h"
#include "shell/dialogs.h"
#include "shell/guest_windows.h"
#include "shell/menu_commands.h"
#include "tests/shell/shell_fixture.h"

namespace zv {
namespace {

std::string gEvents;                                             // that the plug-in got
std::function<void(ZvAreaBlock&)> gServe = [](ZvAreaBlock&) {};  // what it does with them

// Its only command serves a window whose reference is 7.
void Plugin(int32_t selector, void* params, intptr_t*, void*) {
  // Messages such as kZvInitialise come through the same entry with other selectors and other
  // params, so the cast below is right only after this check.
  if (selector != 1) return;
  auto& area = *static_cast<ZvAreaBlock*>(params);
  const uint16_t what = area.event->what;
  // How many of these arrive depends on how many passes a loop makes. Noting them would make the
  // exact strings in the tests vary, so they only go on to gServe.
  const bool isInPassing =
      what == kZvAreaIdle || what == kZvAreaMouseMoved || what == kZvAreaEditMenu;
  if (!isInPassing) gEvents += std::to_string(what) + ' ';
  // FindExternalWindowByRef(7) relies on this value. gServe runs afterwards, so a test can still
  // overwrite the reference, for example with 0.
  if (what == kZvAreaInitialise) *area.reference = 7;
  gServe(area);
}

class ExternalWindowsTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    // Tests leave lambdas here that hold references to their own locals. The reset keeps the next
    // test from calling one of those after its locals are gone.
    gServe = [](ZvAreaBlock&) {};
    InstallPluginCalls();
    InstallExternalWindows();
    gDatabaseIsOpen = true;
    AddPluginRecord({.name = "Tested", .id = 1, .kind = kBuiltInPlugin, .entry = Plugin});
    PluginDefinition names{.id = 1, .name = "Tested"};
    names.commands.push_back(ParsePluginCommand("_Window", names.faults));
    // The routine number arrives in Plugin as the selector, so it has to be the 1 that Plugin
    // checks for.
    names.commands[0].routine = 1;
    AddPluginNames(names, 0);
  }

  // The routine is spelled "_window" but registered as "_Window", so opening also shows that case
  // doesn't matter. The content runs from 100 to 300 down and from 100 to 400 across, which makes
  // it 200 high and 300 wide; the clicks below are points within that.
  static WindowRef Open(int16_t type = 8) {
    return OpenExternalWindow(
        {.routine = "_window", .content = {100, 100, 300, 400}, .title = "Plugged", .type = type});
  }

  // As every loop of the program does, until the script is over.
  static void Work() {
    // A fixed number of passes stands in for a condition to stop. A pass without an event still
    // gives the visible dialogs their turn.
    for (int pass = 0; pass < 60; ++pass) {
      EventRecord event;
      if (ProcGetNextEvent(kEveryEvent, event, 1))
        DispatchEventToDialogs(event);
      else
        DispatchEventToVisibleDialogs();
    }
  }
  // Clears the record before the work, so the result holds only the codes that the work itself
  // caused, each followed by a space.
  static std::string EventsOf(const std::function<void()>& work) {
    gEvents.clear();
    work();
    return gEvents;
  }
};

TEST_F(ExternalWindowsTest, LiveAsTheirPluginIsTold) {
  InProcess(kUserProcess, [] {
    EXPECT_EQ(OpenExternalWindow({.routine = "nobody"}), nullptr);
    WindowRef window = nullptr;
    // Six characters are the first two codes with their spaces. Whatever else comes while opening
    // isn't pinned down here.
    EXPECT_EQ(EventsOf([&] { window = Open(); }).substr(0, 6), "16 20 ");
    ASSERT_TRUE(window);
    EXPECT_EQ(FindExternalWindowByRef(7), window);
    // Lets the events that are still due from the opening pass, so that they don't mix with those
    // of the click and the key below.
    Work();

    ZvPoint clicked{};
    gServe = [&](ZvAreaBlock& area) {
      if (area.event->what == kZvAreaMouseDown) clicked = area.event->where;
    };
    UiClick(window, Point{20, 30});
    UiKey("a");
    EXPECT_EQ(EventsOf(Work), "1 3 ");
    EXPECT_EQ(clicked.v, 20);
    EXPECT_EQ(clicked.h, 30);

    // Three menu commands leave three entries, while UpdateEditMenu adds none.
    EXPECT_EQ(EventsOf([] {
                EXPECT_TRUE(gGuestWindows.UpdateEditMenu());
                for (const int16_t menu : {1500, 1701, 1704})
                  EXPECT_TRUE(gGuestWindows.TakeMenuCommand(MenuCommand(menu, 5))) << menu;
              }),
              "32 32 32 ");

    // What it doesn't know is for nobody else.
    gServe = [](ZvAreaBlock& area) {
      // The plug-in answers in event->message, the same field that brought it the key. TakeEvent
      // still has to return true after this refusal.
      if (area.event->what == kZvAreaKeyDown) area.event->message = kZvNotDone;
    };
    EXPECT_TRUE(gGuestWindows.TakeEvent({.what = kKeyDown, .message = 'a'}));

    // The plug-in may refuse a close by the user: CloseExternalWindow then returns false, the
    // window lives on and gets one more event, 40. Without the refusal the same call stops after
    // "41 17 " and the window is gone.
    gServe = [](ZvAreaBlock& area) {
      if (area.event->what == kZvAreaEnd) area.event->message = kZvStaysOpen;
    };
    EXPECT_EQ(EventsOf([&] { EXPECT_FALSE(CloseExternalWindow(window, ClosedBy::kUser)); }),
              "41 17 40 ");
    gServe = [](ZvAreaBlock&) {};
    EXPECT_EQ(EventsOf([&] { EXPECT_TRUE(CloseExternalWindow(window, ClosedBy::kUser)); }),
              "41 17 ");
    EXPECT_FALSE(IsExternalWindow(window));
  });
}

// The user types in the form behind it.
TEST_F(ExternalWindowsTest, LeaveEditingToTheFormWhenTheyArePalettes) {
  InProcess(kUserProcess, [] {
    // Type 1984 makes the window a palette. Although it was clicked last, the edit menu and
    // command 4 of menu 1701 are left to others; the command of menu 0x2000 still reaches it, as
    // the single 42.
    const WindowRef window = Open(1984);
    ASSERT_TRUE(window);
    UiClick(window, Point{20, 30});
    Work();
    EXPECT_EQ(EventsOf([] {
                EXPECT_FALSE(gGuestWindows.UpdateEditMenu());
                EXPECT_FALSE(gGuestWindows.TakeMenuCommand(MenuCommand(1701, 4)));
                EXPECT_TRUE(gGuestWindows.TakeMenuCommand(MenuCommand(0x2000, 1)));
              }),
              "42 ");
    CloseExternalWindow(window, ClosedBy::kProgram);
  });
}

// Methods open them and then only wait.
TEST_F(ExternalWindowsTest, LiveWhileTheirProcessRests) {
  InProcess(kUserProcess, [] {
    EXPECT_FALSE(HasExternalWindows());
    const WindowRef window = Open();
    EXPECT_TRUE(HasExternalWindows());
    UiClick(window, Point{20, 30});
    const uint32_t start = TickCount();
    // Nothing has run since the opening, so its remaining events are delivered during the rest
    // too, ahead of the 1 of the click. The rest must still last its full 30 ticks, however much
    // it serves.
    EXPECT_EQ(EventsOf([] { ServeWindowsWhileResting(30); }), "21 40 6 1 ");
    EXPECT_GE(TickCount() - start, 30u);
    CloseExternalWindow(window, ClosedBy::kProgram);
  });
}

// The plug-in doesn't want it, or closes it in the middle of an event.
TEST_F(ExternalWindowsTest, MayGoAtAnyEvent) {
  InProcess(kUserProcess, [] {
    // Runs after Plugin has written 7, so the 0 stands, and a window without a reference is not
    // opened.
    gServe = [](ZvAreaBlock& area) { *area.reference = 0; };
    EXPECT_EQ(Open(), nullptr);
    for (const int goes : {kZvAreaOpened, kZvAreaUpdate, kZvAreaMouseDown, kZvAreaSizeLimits}) {
      bool isClosing = false;
      gServe = [&](ZvAreaBlock& area) {
        // Closing sends further events into this same lambda. The exchange sets the flag before
        // the close begins, so it happens once; as it is reached only for the chosen event, the
        // flag also proves that the event came.
        if (area.event->what == goes && !std::exchange(isClosing, true))
          CloseExternalWindow(FindExternalWindowByRef(7), ClosedBy::kUser);
      };
      // With kZvAreaOpened the window is closed while Open() is still at work, so the result is
      // used only in the two cases that wait for a click.
      const WindowRef window = Open();
      Work();
      if (goes == kZvAreaMouseDown) UiClick(window, Point{20, 30});
      if (goes == kZvAreaSizeLimits) UiClick(window, Point{198, 298});  // its grow box
      Work();
      EXPECT_TRUE(isClosing) << goes;
      EXPECT_EQ(FindExternalWindowByRef(7), nullptr) << goes;
    }
  });
}

TEST_F(ExternalWindowsTest, CloseWithTheirProcessAndDatabase) {
  // The plug-in refuses each time it is asked, which would hold off a user. Neither the end of the
  // process's windows nor that of the database may be held off by it.
  gServe = [](ZvAreaBlock& area) {
    if (area.event->what != kZvAreaEnd) return;
    area.event->message = kZvStaysOpen;
    TestAdvance(300);  // nobody waits for it forever
  };
  InProcess(kUserProcess, [] {
    Open();
    gPluginHost.CloseWindows();
    EXPECT_EQ(FindExternalWindowByRef(7), nullptr);
    Open();
    RunDatabaseCloseSteps(kCloseExternalWindows, kRunExitMethod, false);
    EXPECT_EQ(FindExternalWindowByRef(7), nullptr);
  });
}

// --- Notifiers ---

std::vector<int32_t> gTold;

// Writes in process scope, so it changes the variable of whichever process runs it.
void SetWatched(int32_t number) {
  OwnedValue value;
  value.type = kZvLongint;
  value.longint = number;
  SetVariableByName(kProcessScope, "vWatched", std::move(value));
}

// Ties the notifier to the process that is current now, so it must be made inside the process
// whose variable is meant.
std::unique_ptr<PlugInNotifier> Watch(int32_t tag) {
  return std::make_unique<PlugInVarChangeNotifier>(tag, gProcesses.Current(), kProcessScope,
                                                   "vWatched");
}

TEST_F(ExternalWindowsTest, HearOfWhatTheyWatch) {
  InProcess(kUserProcess, [] {
    const ZvNotifier tell = [](int32_t reference, int32_t* tags, int32_t count) {
      EXPECT_EQ(reference, 7);
      gTold.assign(tags, tags + count);
      if (tags[0] == 3) CloseExternalWindow(FindExternalWindowByRef(7), ClosedBy::kUser);
    };
    // AddPluginNotifier isn't told which plug-in is asking, so this scope plays a call of it until
    // the lambda ends.
    const PluginCallScope asked({1, 1});
    EXPECT_FALSE(AddPluginNotifier(Watch(1), 7, tell));  // there is no such window
    Open();
    // The variable has its value before anyone watches it, so the first told() finds no change.
    SetWatched(1);
    for (const int32_t tag : {1, 2, 2}) EXPECT_TRUE(AddPluginNotifier(Watch(tag), 7, tell));
    // Setting the variable tells nobody by itself; the comparison happens in CallPluginNotifiers.
    const auto told = [](auto work) {
      gTold.clear();
      work();
      CallPluginNotifiers();
      return gTold;
    };
    using Tags = std::vector<int32_t>;
    EXPECT_EQ(told([] {}), Tags());
    EXPECT_EQ(told([] { SetWatched(2); }), (Tags{1, 2, 2}));
    // Rebasing takes the present value as known for tag 2, so both notifiers with that tag stay
    // silent and only tag 1 reports the 3.
    EXPECT_EQ(told([] {
                SetWatched(3);
                RebasePluginNotifiers(7, 2);
              }),
              Tags{1});
    EXPECT_EQ(told([] {
                RemovePluginNotifiers(7, 2);
                SetWatched(4);
              }),
              Tags{1});
    // Leaves tag 3 as the only notifier. Its call closes the window in the middle of the round,
    // and the notifier goes with it: the change to 6 is told to nobody.
    RemovePluginNotifiers(7, 1);
    AddPluginNotifier(Watch(3), 7, tell);
    EXPECT_EQ(told([] { SetWatched(5); }), Tags{3});  // which closes the window
    EXPECT_EQ(told([] { SetWatched(6); }), Tags());
  });
}

// Its routine would read the variable that the other process has under that name.
TEST_F(ExternalWindowsTest, HearOfVariablesInTheirOwnProcess) {
  InProcess(kUserProcess, [] {
    const PluginCallScope asked({1, 1});
    Open();
    SetWatched(1);
    AddPluginNotifier(Watch(1), 7, [](int32_t, int32_t* tags, int32_t count) {
      gTold.assign(tags, tags + count);
    });
    SetWatched(2);
    gTold.clear();
    // The other process does nothing but call the notifiers while the change to 2 is still untold.
    // It must neither report the change nor use it up, so the call made here afterwards still
    // yields tag 1.
    const ProcessNumber other =
        StartProcess({.main = CallPluginNotifiers, .name = "Other", .kind = kUserProcess});
    while (GetTaskUser(other)) gProcesses.Yield();
    EXPECT_TRUE(gTold.empty());
    CallPluginNotifiers();
    EXPECT_EQ(gTold, std::vector<int32_t>{1});
  });
}

// The plug-in has released what the reference stands for.
TEST_F(ExternalWindowsTest, HearNothingMoreOnceAnotherOneHasClosedThem) {
  InProcess(kUserProcess, [] {
    // Both windows carry the reference 7, and the lookup is expected to find the newer. The call
    // for tag 1 thus closes the window of tag 2, whose notifier was due in the same round: {1},
    // not {1, 2}. Appending to gTold would show a second call.
    const ZvNotifier closeNewest = [](int32_t, int32_t* tags, int32_t count) {
      gTold.insert(gTold.end(), tags, tags + count);
      CloseExternalWindow(FindExternalWindowByRef(7), ClosedBy::kUser);
    };
    const PluginCallScope asked({1, 1});
    SetWatched(1);
    for (const int32_t tag : {1, 2}) {
      Open();
      AddPluginNotifier(Watch(tag), 7, closeNewest);
    }
    gTold.clear();
    SetWatched(2);
    CallPluginNotifiers();
    EXPECT_EQ(gTold, std::vector<int32_t>{1});
  });
}

}  // namespace
}  // namespace zv
