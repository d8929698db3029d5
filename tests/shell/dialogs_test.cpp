/*
 * Exercises program dialogs from opening to disposal, with FakeForm in the place of real forms. A
 * test installs a form name, opens a dialog by it and feeds it clicks, through the window or from
 * the queue of steps in FakeForm. RunModalDialog then returns a pass that tells what was hit and
 * whether the dialog ended, while modeless dialogs get their events through DispatchEventToDialogs
 * once they are linked. Later tests derive classes from ADialZv to see the same hits arrive in
 * virtual methods. The log of the form proves in which order opening, closing and destruction
 * come.
 */
#include "shell/dialogs.h"

#include <gtest/gtest.h>

#include "lang/interp/process/process_start.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/interp/values/dialog_arrays.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_test.h"
#include "shell/design_windows.h"
#include "shell/dialog_class.h"
#include "tests/shell/fake_form.h"
#include "tests/shell/shell_fixture.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// Gives each test an adopted internal process and one form resource, "Question". Installing comes
// last in the setup and also clears what an earlier test left in the static members of FakeForm.
class DialogsTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    AdoptProcess("Test", kInternalProcess);
    FakeForm::Install({"Question"});
  }

  // Presses 5 units inside the top left corner of the button, using the area that the form
  // reports. A failed ASSERT leaves this helper but not the test that called it.
  static void ClickButton(DialogContext& dialog, const char* name) {
    Rect area;
    ASSERT_TRUE(FindDialogObjectByName(dialog, name, area));
    UiClick(dialog.form->GetWindow(),
            {static_cast<int16_t>(area.top + 5), static_cast<int16_t>(area.left + 5)});
  }
};

TEST_F(DialogsTest, RunModallyUntilAButtonEndsThem) {
  // The form is installed as "Question", so this also shows that names are found regardless of
  // case.
  OwnedDialog dialog = OpenDialogByName("question", {.mode = DialogMode::kModal});
  ASSERT_TRUE(dialog);
  const WindowRef window = dialog->form->GetWindow();
  EXPECT_TRUE(IsWindowVisible(window));

  // The click is made before the dialog runs; the pass picks it up afterwards.
  ClickButton(*dialog, "bOK");
  std::string told;
  DialogPass pass = RunModalDialog(*dialog, [&](PView object, int32_t event, bool) {
    told = std::string(object) + "," + std::to_string(event);
  });
  EXPECT_EQ(pass.hitName, "bOK");
  EXPECT_TRUE(pass.ended);
  EXPECT_FALSE(pass.cancelled);
  // The callback hears the name and the event number, where 4 is the click that FakeForm reports.
  EXPECT_EQ(told, "bOK,4");

  // The same dialog runs again although it has ended before, and this pass tells of the new hit
  // alone.
  ClickButton(*dialog, "bCancel");
  pass = RunModalDialog(*dialog);
  EXPECT_TRUE(pass.cancelled);

  dialog.reset();
  EXPECT_FALSE(IsValidWindowPtr(window));
  // The form writes "gone" in its destructor, so the window is closed while the form still exists.
  EXPECT_EQ(FakeForm::gLog, "open close gone ");
}

TEST_F(DialogsTest, MissingFormsDoNotOpen) {
  EXPECT_FALSE(OpenDialogByName("nobody"));
  OwnedDialog dialog = NewDialogContext(DialogVariables::kOwn);
  EXPECT_FALSE(OpenDialogByName(*dialog, "nobody"));
  // A context without a form has nothing to wait for, so running it returns at once as cancelled.
  EXPECT_TRUE(RunModalDialog(*dialog).cancelled);
}

TEST_F(DialogsTest, CallbacksMayDisposeOfThem) {
  OwnedDialog dialog = OpenDialogByName("Question", {.mode = DialogMode::kModal});
  // Disposes of the dialog from within the click, while RunModalDialog is still at work on it.
  FakeForm::gOnHit = [&](DialogContext&) { dialog.reset(); };
  // The pass works on a reference, because the callback empties the owner before the pass returns.
  DialogContext& running = *dialog;
  ClickButton(running, "bOK");
  const DialogPass pass = RunModalDialog(running);
  EXPECT_TRUE(pass.ended);
  // bOK alone would not cancel, but a dialog that is gone by the end of its pass counts as
  // cancelled.
  EXPECT_TRUE(pass.cancelled);
  EXPECT_EQ(FakeForm::gLog, "open close gone ");
}

using QuittingTest = ShellTest;

// The request reaches whoever opened the dialog, who may show another one before he looks at it:
// that wants its answer first.
TEST_F(QuittingTest, CancelsDialogs) {
  FakeForm::Install({"Question"});
  InProcess(kInternalProcess, [] {
    const ProcessNumber self = gProcesses.Current();
    const OwnedDialog dialog = OpenDialogByName("Question", {.mode = DialogMode::kModal});
    // This request is dated one tick before the dialog opened, so it must not cancel it: the pass
    // below ends by its own bOK.
    PostProcessEvent(
        {.what = kProcessMessage, .message = kQuitMessage, .when = dialog->openedAt - 1}, self);
    FakeForm::gSteps = {{"bOK"}};
    EXPECT_FALSE(RunModalDialog(*dialog).cancelled);
    // The request remains queued after the pass, for the code that opened the dialog to find.
    EXPECT_TRUE(HasProcessMessage(kQuitMessage));

    // The clock moves on first, so that the second request dates from after the opening and
    // cancels the dialog.
    TestAdvance(1);
    PostProcessMessage(self, kQuitMessage);
    EXPECT_TRUE(RunModalDialog(*dialog).cancelled);
    EXPECT_TRUE(HasProcessMessage(kQuitMessage));

    // Both requests are still waiting here, yet a dialog opened after them can be answered
    // normally.
    const OwnedDialog next = OpenDialogByName("Question", {.mode = DialogMode::kModal});
    FakeForm::gSteps = {{"bOK"}};
    EXPECT_FALSE(RunModalDialog(*next).cancelled);
  });
}

TEST_F(DialogsTest, WindowsOpenWhereTheyWereLeft) {
  {
    // The inner block closes this dialog before the next one opens, so the place can come only
    // from what SaveDialogPosition kept.
    const OwnedDialog dialog = OpenDialogByName("Question");
    MoveWindow(dialog->form->GetWindow(), 350, 200, false);
    SaveDialogPosition(*dialog);
  }
  const OwnedDialog dialog = OpenDialogByName("Question");
  const Rect place = GetWindowGlobalBounds(dialog->form->GetWindow());
  EXPECT_EQ(place.left, 350);
  EXPECT_EQ(place.top, 200);
  // The form is 200 wide, so a left edge of 350 puts the right one at 550.
  EXPECT_EQ(place.right, 550);

  // A question stands over the window that it belongs to, within the screen.
  for (const int16_t left : {350, 20, 700}) {
    MoveWindow(dialog->form->GetWindow(), left, 200, false);
    const OwnedDialog modal = OpenDialogByName("Question", {.mode = DialogMode::kModal});
    // At 350 and 20 the question shares the left edge of the window behind it. At 700 it would
    // reach 900, so it is moved back to 600, where it ends at 800.
    EXPECT_EQ(GetWindowGlobalBounds(modal->form->GetWindow()).left, std::min<int>(left, 600));
  }
}

TEST_F(DialogsTest, WindowsLeftOnALargerScreenShrink) {
  FakeForm::gSize = {200, 100};
  // The bounds run top, left, bottom, right: 2000 high and 3000 wide. The width has to shrink to
  // exactly that of the screen, while top and bottom need only lie within it.
  const OwnedDialog dialog = OpenDialogByName("Question", {.bounds = {100, 50, 2100, 3050}});
  const Rect place = GetWindowGlobalBounds(dialog->form->GetWindow());
  const Rect screen = GetMainScreenBounds();
  EXPECT_EQ(place.right - place.left, screen.right - screen.left);
  EXPECT_GE(place.top, screen.top);
  EXPECT_LE(place.bottom, screen.bottom);
}

TEST_F(DialogsTest, VariablesTakeWhatTheyAreGiven) {
  const OwnedDialog owned = NewDialogContext(DialogVariables::kOwn);
  DialogContext& dialog = *owned;
  SetDialogRealVariable(dialog, "n", 2.9);
  // The fraction is cut off, not rounded, and the variable is found whatever the case of its name.
  EXPECT_EQ(GetDialogNumVariable(dialog, "N"), 2);
  SetDialogTextVariable(dialog, "t", "abc");
  EXPECT_EQ(GetDialogTextVariable(dialog, "t"), "abc");
  SetDialogNumVariable(dialog, "t", 5);  // a text becomes a number
  // A number is not turned into digits when it is read as text: the result is empty, while reading
  // it as a real gives the 5.
  EXPECT_EQ(GetDialogTextVariable(dialog, "t"), "");
  EXPECT_EQ(GetDialogRealVariable(dialog, "t"), 5);
  EXPECT_EQ(GetDialogDateVariable(dialog, "t").year, 0);
  EXPECT_FALSE(GetDialogTextHandle(dialog, "nothing"));

  NewNamedArray(*dialog.variables, "list", kZvTextArray);
  for (const char* text : {"one", "two"})
    AppendToNamedTextArray(*dialog.variables, "list", -1, text);
  // A number given to an array variable selects an element, counted from 1, instead of replacing
  // the array. Reading text then gives that element, and reading a number gives its position.
  SetDialogNumVariable(dialog, "list", 2);
  EXPECT_EQ(GetDialogTextVariable(dialog, "list"), "two");
  EXPECT_EQ(GetDialogNumVariable(dialog, "list"), 2);

  // The result tells whether the state has changed, so disabling the same variable twice gives
  // true and then false.
  EXPECT_TRUE(EnableDialogVariable(dialog, "t", false));
  EXPECT_FALSE(EnableDialogVariable(dialog, "t", false));
  EXPECT_FALSE(IsDialogVariableEnabled(dialog, "t"));
}

TEST_F(DialogsTest, ScopesChooseWhoseVariablesAreSeen) {
  // Looks up x in the process scope as running code would, and gives 0 if there is none. The same
  // call thus shows whose variables are current at each step.
  const auto seen = [] {
    TypedValue value;
    return GetVariableByName(kProcessScope, "x", value) ? value.longint : 0;
  };
  // The shared context writes straight into the variables of the process, which is why 3 is seen
  // while no dialog is current.
  const OwnedDialog outer = NewDialogContext(DialogVariables::kOwn),
                    inner = NewDialogContext(DialogVariables::kOwn),
                    shared = NewDialogContext(DialogVariables::kOfProcess);
  SetDialogNumVariable(*outer, "x", 1);
  SetDialogNumVariable(*inner, "x", 2);
  SetDialogNumVariable(*shared, "x", 3);
  EXPECT_EQ(seen(), 3);
  {
    const StDialogContext context(*outer);
    EXPECT_EQ(seen(), 1);
    {
      const StDialogContext nested(*inner);
      EXPECT_EQ(seen(), 2);
      // Puts the process's own variables in front again, even within two nested dialogs. It is
      // declared last in its block and so undone first, before the inner dialog's context.
      const StProcessVariables own;
      EXPECT_EQ(seen(), 3);
      EXPECT_FALSE(InProgramDialog());
    }
    // Leaving the block undoes one level at a time: the outer dialog is current again, not the
    // process.
    EXPECT_EQ(seen(), 1);
    EXPECT_TRUE(InProgramDialog());
  }
  EXPECT_EQ(seen(), 3);
}

TEST_F(DialogsTest, ModelessOnesGetTheEventsOfTheirWindows) {
  const OwnedDialog dialog = OpenDialogByName("Question");
  const WindowRef window = dialog->form->GetWindow();
  int clicks = 0;
  // The point is global and lies on the top left corner of the window, which belongs to its
  // content.
  const EventRecord click{
      .what = kMouseDown,
      .where = {GetWindowGlobalBounds(window).top, GetWindowGlobalBounds(window).left}};
  // An open dialog gets nothing until it is linked, although the click lies in its window.
  EXPECT_FALSE(DispatchEventToDialogs(click));
  LinkDialogContext(*dialog, [&](DialogContext&, const EventRecord& event, WindowRef) {
    clicks += event.what == kMouseDown;
    return true;
  });
  EXPECT_TRUE(DispatchEventToDialogs(click));
  // This point is outside the window, so the handler isn't called and the count below stays at 1.
  EXPECT_FALSE(DispatchEventToDialogs({.what = kMouseDown, .where = {500, 1}}));
  EXPECT_EQ(clicks, 1);
  CloseDialogWindow(*dialog);
  // The context still exists here, but closing has cut its tie to the window.
  EXPECT_FALSE(FindDialogContextOfWindow(window));
}

TEST_F(DialogsTest, ANewSizeEndsThePass) {
  const OwnedDialog dialog = OpenDialogByName("Question", {.mode = DialogMode::kModal});
  // The step has an empty object name, so the name that the pass reports can only come from the
  // change of size.
  FakeForm::gSteps = {{"", 0, [](DialogContext& resized) {
                         SizeWindow(resized.form->GetWindow(), 300, 200, true);
                       }}};
  const DialogPass pass = RunModalDialog(*dialog);
  EXPECT_EQ(pass.hitName, kDialogResized);
  EXPECT_FALSE(pass.ended);
}

TEST_F(DialogsTest, AHitOutlastsWhatItsCallbackShows) {
  const OwnedDialog dialog = OpenDialogByName("Question", {.mode = DialogMode::kModal});
  const WindowRef window = dialog->form->GetWindow();
  FakeForm::gSteps = {{"bPlain"}};
  const DialogEventResult result =
      DialogHandleEvent(*dialog, {.what = kFormIdle}, [&](PView, int32_t, bool) {
        // As when an alert comes in front of it.
        SendWindowEvent(window,
                        {.what = kActivateEvent, .message = reinterpret_cast<intptr_t>(window)});
      });
  EXPECT_EQ(result.pass.hitName, "bPlain");
}

// Records what ADialZv calls, and can refuse to end or run a function in the midst of a hit. The
// flag behind isAlive belongs to the test, which can so learn of the deletion without touching the
// object.
class Chooser final : public ADialZv {
 public:
  explicit Chooser(const char* form, bool* isAlive = nullptr) : ADialZv(form), fIsAlive(isAlive) {}
  ~Chooser() override {
    if (fIsAlive) *fIsAlive = false;
  }
  int32_t refusals = 0;
  bool closed = false;
  std::function<void(DialogContext&)> whileAtWork;

 private:
  void InitObjects() override { SetDialogNumVariable(Context(), "n", 5); }
  int32_t HandleHit(DialogHit& hit) override {
    // The function is taken out of the field before it is called, so it runs once even if its work
    // leads back into this method.
    if (whileAtWork) std::exchange(whileAtWork, nullptr)(Context());
    if (refusals > 0) {
      --refusals;
      // Overrides the ending that the button has asked for, so the dialog stays open for another
      // hit.
      hit.ended = false;
    }
    // Gives 5 only if InitObjects has run before the hit and its variable has lasted until now.
    return IsHitObject("bok") ? GetDialogNumVariable(Context(), "n") : 1;
  }
  void AfterClose(bool) override { closed = true; }
  bool* fIsAlive;
};

TEST_F(DialogsTest, ClassesHearWhatIsHit) {
  Chooser chooser("Question");
  chooser.refusals = 1;
  // The first click is refused and the second one ends the dialog, so DoModal has to go on after a
  // refusal.
  UiRun("click obj \"bOK\"\nclick obj \"bOK\"\n");
  EXPECT_EQ(chooser.DoModal(), 5);
  EXPECT_TRUE(chooser.closed);

  UiRun("click obj \"bCancel\"\n");
  // HandleHit would give 1 for this button; the 0 shows that cancelling overrides the result. A
  // form that is missing gives 0 as well.
  EXPECT_EQ(Chooser("Question").DoModal(), 0);
  EXPECT_EQ(Chooser("nobody").DoModal(), 0);
}

class TwoLists final : public ADialZv {
 public:
  TwoLists() : ADialZv("Question") {}
  std::string log;

 private:
  void HandleDialogEvent(PView object, int32_t event) override {
    // The class of the hit picks the character: "-" for nothing, "+" for adding and "x" for
    // removing.
    log += "-+x"[static_cast<int>(ClassifyHit(object, event, "from", "to"))];
  }
};

TEST_F(DialogsTest, ClassesLearnWhatHappensBetweenTwoLists) {
  constexpr int32_t kDoubleClick = 13, kKey = 17;
  constexpr EventRecord kBackspace{.what = kKeyDown, .message = 0x3308};
  FakeForm::gSteps = {{"from", kDoubleClick},
                      {"to", kDoubleClick},
                      {"to", kKey, nullptr, kBackspace},
                      {"from", kKey, nullptr, kBackspace},
                      {"to", kKey, nullptr, {.what = kKeyDown, .message = 'a'}},
                      {"bOK"}};
  TwoLists dialog;
  dialog.DoModal();
  // A double click in the first list adds, but one in the second does nothing. Backspace removes
  // in the second list only; the letter and the button count as neither.
  EXPECT_EQ(dialog.log, "+-x---");
}

TEST_F(DialogsTest, ModelessClassesDeleteThemselves) {
  bool isAlive = true;
  // There is no delete in this test: a modeless dialog deletes itself when it ends, and the
  // pointer must not be used after that.
  auto* chooser = new Chooser("Question", &isAlive);
  ASSERT_TRUE(chooser->OpenModeless());
  const Rect content = GetWindowGlobalBounds(GetFrontVisibleWindow());
  // Five down at the left edge misses both buttons, which start at 10, 10. The dialog takes the
  // click but lives on.
  EventRecord click{.what = kMouseDown,
                    .where = {static_cast<int16_t>(content.top + 5), content.left}};
  EXPECT_TRUE(DispatchEventToDialogs(click));
  EXPECT_TRUE(isAlive);
  // 15, 15 lies in bOK, which ends the dialog, and with it the object.
  click.where = {static_cast<int16_t>(content.top + 15), static_cast<int16_t>(content.left + 15)};
  EXPECT_TRUE(DispatchEventToDialogs(click));
  EXPECT_FALSE(isAlive);

  // One that is told to end while it waits for another dialog does so when it has its turn again.
  isAlive = true;
  chooser = new Chooser("Question", &isAlive);
  ASSERT_TRUE(chooser->OpenModeless());
  // Refuses the ending by the button itself, so that what deletes the object is the SetEnded in
  // the function below.
  chooser->refusals = 1;
  chooser->whileAtWork = [&](DialogContext& dialog) {
    dialog.form->SetEnded(true, true);
    // Gives the ended dialog a turn while its own HandleHit is still running. Deleting it now
    // would pull the object from under that call, so it has to wait until the outer dispatch is
    // done.
    DispatchEventToDialogs({.what = kFormIdle});
    EXPECT_TRUE(isAlive);
  };
  EXPECT_TRUE(DispatchEventToDialogs(click));
  EXPECT_FALSE(isAlive);
}

}  // namespace
}  // namespace zv
