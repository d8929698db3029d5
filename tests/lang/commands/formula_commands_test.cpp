/*
 * Sends a formula through the formula editor and runs what comes back as part of a method line. A
 * fake form plays the user: its first step checks the text shown in vFormula and replaces it, its
 * second names bOK.
 */
#include "lang/interp/scheduler/scheduler.h"
#include "platform/ui/ui_test.h"
#include "shell/install_shell.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/shell/fake_form.h"

namespace zv {
namespace {

// What the user writes in the editor means the same where a method runs the text that comes back.
TEST_F(CommandsFixture, ExecuteWhatTheFormulaEditorGives) {
  AddTestTable();
  UiTestStart();
  InstallScheduler();
  InstallShell();
  FakeForm::Install({"Calc Editor"});
  FakeForm::gSteps = {{"vFormula", 20,
                       [](DialogContext& dialog) {
                         // The single backslash in the variable is shown doubled.
                         EXPECT_EQ(GetDialogTextVariable(dialog, "vFormula"), R"("C:\\new"+a)");
                         // The literal stands for four characters: quote, a, backslash, quote.
                         // With a = 3 the line gives 4 * 10 + 3 = 43.
                         constexpr std::string_view kTyped = R"(Length("\"a\\\"")*10+a)";
                         SetDialogTextHandle(
                             dialog, "vFormula",
                             OwnedHandle(NewHandleOf(kTyped.data(), kTyped.size())));
                       }},
                      {"bOK"}};
  Set("formula", TextValue(R"("C:\new"+a)"));
  EXPECT_EQ(
      ErrorOf(
          "a:=3\nEdit formula([Customers];formula)\naccepted:=OK\nExecute line(\"b:=\"+formula)"),
      0);
  EXPECT_EQ(Number("accepted"), 1);
  EXPECT_EQ(Number("b"), 43) << Text("formula");
}

}  // namespace
}  // namespace zv
