/*
 * Runs the toolbox's dialogs against the plug-in host services, with forms supplied by FakeForm.
 * One test goes through a dialog class, whose Open lets a script press the buttons. The others
 * send numbered calls directly: a call block carries the dialog's reference and arguments in, and
 * results come back in the same block. SetUp installs the services before the toolbox starts,
 * since the toolbox reaches them through PluginCallback.
 */
#include "plugins/dialog_services.h"

#include <gtest/gtest.h>

#include <cstring>
#include <tuple>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/scheduler.h"
#include "platform/ui/ui_test.h"
#include "plugins/host_entry.h"
#include "shell/install_shell.h"
#include "tests/shell/fake_form.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/controls/dialogs/dialog_call.h"
#include "toolbox/core/startup.h"

namespace zv {
namespace {

class Question final : public VDialZv {
 public:
  Question() : VDialZv(nullptr, "Question") {}
  std::string log;

 private:
  bool Loaded() override {
    SetLongByName("n", 7);
    ResetTextArray("names");
    // Position -1 appends to the array.
    for (const char* name : {"pear", "apple", "fig"}) SetArrayElementText("names", -1, VText(name));
    ResetLongArray("counts");
    for (const int32_t count : {1, 2, 3}) SetArrayElementLong("counts", -1, count);
    // Sorts by the names and carries the counts along: pear 1, apple 2, fig 3 become apple 2, fig
    // 3, pear 1.
    SortArraysByName(false, {"names", "counts"});
    return true;
  }
  void ObjectHit(const VString& object, int16_t) override {
    VStr<80> first;
    GetArrayElementText("names", 1, first);
    // Elements count from 1, so a press of bOK logs "bOK apple 2 7 3": first name, its count, n,
    // and the place of pear.
    log += std::string(ByteView(object).operator std::string_view()) + " " +
           std::string(ByteView(first).operator std::string_view()) + " " +
           std::to_string(GetArrayElementLong("counts", 1)) + " " +
           std::to_string(GetLongByName("n")) + " " +
           std::to_string(FindInArray("names", VText("pear")));
  }
};

class DialogServices : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    OpenTestResources();
    InstallTaskUsers();
    InstallScheduler();
    InstallShell();
    InstallDialogServices();
    ToolboxInit(PluginCallback);
    AdoptProcess("Test", kInternalProcess);
    // "Question" is the one form there is, and other names count as missing.
    FakeForm::Install({"Question"});
  }
  void TearDown() override {
    ToolboxShutdown();
    EXPECT_EQ(UiFailure(), "");
  }
};

TEST_F(DialogServices, RunTheDialogsOfTheToolbox) {
  Question dialog;
  // The script must be set before Open, which returns only when the dialog has been closed.
  UiRun("click obj \"bOK\"\n");
  EXPECT_TRUE(dialog.Open());
  EXPECT_EQ(dialog.log, "bOK apple 2 7 3");

  UiRun("click obj \"bCancel\"\n");
  EXPECT_FALSE(dialog.Open());
}

intptr_t OpenQuestion() {
  HostCall open;
  std::strcpy(reinterpret_cast<char*>(open.text), "Question");
  open.Do(kZvOpenDialog);
  // The reference of the new dialog comes back in long1, and the caller has to dispose of the
  // dialog.
  return open.long1;
}

TEST_F(DialogServices, LeaveNothingBehindOfAFormThatIsMissing) {
  HostCall open;
  std::strcpy(reinterpret_cast<char*>(open.text), "Nowhere");
  // The call counts as handled although the form is missing. The failure shows in the reference,
  // which is 0.
  EXPECT_TRUE(open.Do(kZvOpenDialog));
  EXPECT_EQ(open.long1, 0);
  EXPECT_EQ(FakeForm::gLog, "gone ");
  // A call for dialog 0 is accepted too and has nothing to act on.
  EXPECT_TRUE(DialogCall(0).Do(kZvResizeDialog));
}

TEST_F(DialogServices, FindTheDialogOfAWindowAndEnterItsVariables) {
  constexpr int16_t kEnter = 215, kLeave = 216, kOfWindow = 261;
  const intptr_t dialog = OpenQuestion();
  DialogCall window(dialog);
  window.Do(kZvDialogWindow);
  // Clears the field, so that the reference found below must come from the call.
  window.long1 = 0;
  window.Do(kOfWindow);
  EXPECT_EQ(window.long1, dialog);

  DialogCall outer(dialog), inner(dialog);
  // Enters the same dialog twice, with a block for each level. Leaving the inner one must not end
  // the outer one.
  outer.Do(kEnter);
  inner.Do(kEnter);
  inner.Do(kLeave);
  EXPECT_TRUE(InProgramDialog());
  // The dialog goes away while it is still entered, and the outer leave must cope with that.
  DialogCall(dialog).Do(kZvDisposeDialog);
  outer.Do(kLeave);
  EXPECT_FALSE(InProgramDialog());
}

TEST_F(DialogServices, TellTheLimitsOfTheWindow) {
  const auto limitsOf = [](intptr_t dialog) {
    DialogCall call(dialog);
    EXPECT_TRUE(call.Do(396));
    return std::vector{call.long1, call.long2, call.long3, call.long4};
  };
  const intptr_t dialog = OpenQuestion();
  EXPECT_EQ(limitsOf(dialog), (std::vector<intptr_t>{200, 400, 100, 300}));
  // Without a dialog the four limits are zero.
  EXPECT_EQ(limitsOf(0), std::vector<intptr_t>(4));
  DialogCall(dialog).Do(kZvDisposeDialog);
}

TEST_F(DialogServices, KeepDatesAndSearchReals) {
  constexpr int16_t kSetDate = 230, kGetDate = 231, kResetReals = 327, kSetElement = 328,
                    kFindReal = 399;
  const intptr_t dialog = OpenQuestion();
  DialogCall set(dialog, "day"), get(dialog, "day");
  // A leap day, written through one block and read through another, so the value must have been
  // kept by the dialog.
  set.dateDay = 29, set.dateMonth = 2, set.dateYear = 2004;
  set.Do(kSetDate);
  get.Do(kGetDate);
  EXPECT_EQ(std::tuple(get.dateDay, get.dateMonth, get.dateYear), std::tuple(29, 2, 2004));

  DialogCall(dialog, "reals").Do(kResetReals);
  // long2 works both ways: it takes in the position, or the start of a search, and brings back the
  // place found.
  const auto call = [&](int16_t selector, intptr_t position, double real) {
    DialogCall block(dialog, "reals");
    block.long2 = position;
    block.real = real;
    block.Do(selector);
    return block.long2;
  };
  for (const double real : {1.5, 2.5, 1.5}) call(kSetElement, -1, real);
  // With 1.5, 2.5, 1.5, a search from 0 finds place 1, one from 2 finds place 3, and one from 4
  // starts past the end and gives -1.
  EXPECT_EQ(call(kFindReal, 0, 1.5), 1);
  EXPECT_EQ(call(kFindReal, 2, 1.5), 3);
  EXPECT_EQ(call(kFindReal, 4, 1.5), -1);
  DialogCall(dialog).Do(kZvDisposeDialog);
}

}  // namespace
}  // namespace zv
