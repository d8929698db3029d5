/*
 * Runs scripts that open the dialogs of Confirm, Alert and Request, and checks the answer and the
 * variable OK they leave. The dialogs come from fake forms that log their opening and closing, and
 * gOnHit looks into them while they are still there. A click has to be prepared before Run,
 * because the script waits in the dialog until a button is hit. TearDown then reports what went
 * wrong in the user interface.
 */
#include "lang/interp/scheduler/scheduler.h"
#include "platform/ui/ui_test.h"
#include "shell/install_shell.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/shell/fake_form.h"

namespace zv {
namespace {

class AlertCommandsTest : public CommandsFixture {
 protected:
  void SetUp() override {
    UiTestStart();
    InstallScheduler();
    InstallShell();
    FakeForm::Install({"runAlert", "doconfirm", "Ask2"});
  }
  void TearDown() override { EXPECT_EQ(UiFailure(), ""); }

  // The button of the dialog that opens next, in the middle of the screen.
  static void AnswerWith(const char* button) {
    // Compared as a string_view, since comparing the pointers wouldn't compare the names. Whatever
    // isn't bCancel clicks the OK button.
    const bool cancels = std::string_view(button) == "bCancel";
    UiClick({static_cast<int16_t>(cancels ? 240 : 200), 320});
  }
};

TEST_F(AlertCommandsTest, Confirm) {
  FakeForm::gOnHit = [](DialogContext& dialog) {
    EXPECT_EQ(GetDialogTextVariable(dialog, "mess0"), "Really?");
  };
  AnswerWith("bOK");
  Run("Confirm(\"Really?\")\na:=OK");
  EXPECT_EQ(Number("a"), 1);
  AnswerWith("bCancel");
  Run("Confirm(\"Really?\")\na:=OK");
  EXPECT_EQ(Number("a"), 0);
  // The log runs on over both dialogs, so each of them must have been opened, closed and released
  // once.
  EXPECT_EQ(FakeForm::gLog, "open close gone open close gone ");
}

TEST_F(AlertCommandsTest, AlertsLeaveOKAlone) {
  AnswerWith("bOK");
  // The 5 is a value no button gives, so it shows that Alert didn't write to OK.
  Run("OK:=5\nAlert(\"Done\")\na:=OK");
  EXPECT_EQ(Number("a"), 5);
  EXPECT_EQ(FakeForm::gLog, "open close gone ");
}

// A method that goes on after the error would take the answer from before for this one's.
TEST_F(AlertCommandsTest, QuestionsThatCantBeAskedArentAnswered) {
  AddMethod("Take it", "error:=ERROR");
  // Here the unset value reaches Confirm through a parameter, which must fail like the unset
  // variable itself.
  AddMethod("Ask", "Confirm($1)");
  const struct {
    const char* line;
    int error, ok;
  } cases[] = {{"Confirm(unset)", 59, 0},
               {"Confirm(\"Delete \"+5)", 15, 0},
               {"a:=Request(unset)", 59, 0},
               {"Ask(unset)", 59, 0},
               {"Nowhere(\"Really?\")", 37, 0},
               {"a:=Length(unset)", 59, 1}};  // functions leave OK alone
  Run("Set error method(\"Take it\")");
  for (const auto& [line, error, ok] : cases) {
    // Both variables are set anew for each case. OK starts at 1, so a 0 afterwards comes from the
    // question that failed, and the last line copies it after the error method has run.
    Run("error:=0\nOK:=1\n" + std::string(line) + "\nisOK:=OK");
    EXPECT_EQ(Number("error"), error) << line;
    EXPECT_EQ(Number("isOK"), ok) << line;
  }
  EXPECT_EQ(FakeForm::gLog, "");
}

TEST_F(AlertCommandsTest, RequestATextOfEightyCharacters) {
  // The hook sees the default text and replaces it with 100 characters, of which the answer keeps
  // 80. It runs for Cancel too, where the typed text must be dropped for an empty one.
  FakeForm::gOnHit = [](DialogContext& dialog) {
    EXPECT_EQ(GetDialogTextVariable(dialog, "Ent0"), "Rio");
    SetDialogTextVariable(dialog, "Ent0", std::string(100, 'x'));
  };
  AnswerWith("bOK");
  Run("a:=Request(\"Where?\";\"Rio\")\nb:=OK");
  EXPECT_EQ(Text("a"), std::string(80, 'x'));
  EXPECT_EQ(Number("b"), 1);
  AnswerWith("bCancel");
  Run("a:=Request(\"Where?\";\"Rio\")\nb:=OK");
  EXPECT_EQ(Text("a"), "");
  EXPECT_EQ(Number("b"), 0);
}

}  // namespace
}  // namespace zv
