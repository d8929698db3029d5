// Several designers work on the same lists at the same time, and each finds all of his own work
// afterwards.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <vector>

#include "data/assets/help_tips.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/common/stored_forms.h"
#include "design/common/stored_methods.h"
#include "design/formeditor/form_storage.h"
#include "design/toolkit/menu_edits.h"
#include "design/toolkit/toolkit_changes.h"
#include "resources/design/toolkit.h"
#include "tests/app/program_fixture.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/support/child_process.h"

namespace zv {
namespace {

// Both the designers and the last check build their names from these two constants. Three letters
// and four rounds give twelve names, "Awork1" to "Cwork4", and each of them must turn up in four
// lists: methods, tips, forms and menus.
constexpr int kRounds = 4;
constexpr std::string_view kDesigners = "ABC";
// The work is passed as a plain function without arguments, so the letter travels in this
// variable. The test sets it before the fork, and the child keeps its own copy while the parent
// goes on to the next letter.
char gDesigner = 0;  // who works here

std::string NameOf(char designer, int round) {
  return std::string(1, designer) + "work" + std::to_string(round);
}

// Made under another name, deleted, and taken back.
void WorkOnMethod(const std::string& name) {
  int16_t code = 0;
  ASSERT_TRUE(CreateMethodFromText("New" + name, "$0:=\"" + name + "\"", code));
  ASSERT_TRUE(RenameMethod(code, name));
  ASSERT_TRUE(DeleteMethod(code));
  // Takes back the deletion, the last step, so that the method remains under its final name and
  // not under the "New" one.
  ASSERT_TRUE(gDesignHistory.Undo());
}

void WorkOnTip(const std::string& name) {
  int32_t id = 0;
  // The tip gets its final name as its text from the start, since the last check compares the text
  // of a tip with its name.
  ASSERT_TRUE(MakeTableObject(kTipTable, kNewTipStepText, "New" + name, "HEZv"_4, name, id));
  ASSERT_TRUE(RenameTableObject(kTipTable, kRenameTipStepText, {id, "New" + name}, name));
  ASSERT_TRUE(DeleteTableObject(kTipTable, kDeleteTipStepText, {id, name}, "HEZv"_4));
  ASSERT_TRUE(gDesignHistory.Undo());
}

void WorkAsDesigner() {
  const TableDefinition table = GetTable(1);
  for (int round = 1; round <= kRounds; ++round) {
    const std::string name = NameOf(gDesigner, round);
    SCOPED_TRACE(name);
    WorkOnMethod(name);
    WorkOnTip(name);
    const int16_t form = CreateEmptyForm(table, "New" + name);
    ASSERT_NE(form, 0);
    ASSERT_TRUE(RenameForm(table, form, name));
    // Bar 1 must exist by now, which is why MakeMenuBar runs in a process of its own that has
    // ended before the designers start.
    ASSERT_TRUE(AddMenuToBar(1, 0, {.title = PStr<15>(name), .items = {NewMenuItem("Count")}}));
  }
}

void MakeMenuBar() {
  int16_t number = 0;
  ASSERT_TRUE(CreateMenuBar("Office", 0, number));
  ASSERT_EQ(number, 1);
}

void ExpectAllOfIt() {
  std::vector<std::string> methods, tips, forms, menus;
  for (const MethodRecord& method : ProjectMethods()) {
    methods.emplace_back(method.name.View());
    EXPECT_TRUE(LoadMethodCode(method.codeId).code) << method.name.View();
  }
  for (const NamedEntry& tip : ListNamedEntries(kTipTable)) {
    tips.emplace_back(tip.name.View());
    EXPECT_EQ(GetStoredHelpTip(tip.id), tip.name.View());
  }
  const TableDefinition table = GetTable(1);
  for (int16_t i = 1; i <= table.FormCount(); ++i) forms.emplace_back(table.Form(i).name.View());
  for (const DesignedMenu& menu : ListDesignedMenus()) menus.emplace_back(menu.title.View());
  for (const char designer : kDesigners) {
    for (int round = 1; round <= kRounds; ++round) {
      const std::string name = NameOf(designer, round);
      // Exactly one: 0 would mean that another designer's change has overwritten this one, 2 that
      // it was stored twice. Names that are no designer's do no harm here.
      for (const auto* names : {&methods, &tips, &forms, &menus})
        EXPECT_EQ(std::ranges::count(*names, name), 1) << name;
    }
  }
}

class DesignersAtOnceTest : public ProgramTest {
 protected:
  static pid_t Start(const ServerProcess& server, void (*work)()) {
    const pid_t client = ForkChild();
    if (client != 0) return client;
    InstallTestDialogs();
    RunApplication(server, work);
    for (const ShownDialog& dialog : gTestDialogs.shown)
      for (const auto& [object, text] : dialog.texts) ADD_FAILURE() << dialog.form << ": " << text;
    // The failures of the child are known only in its own memory, so the exit status carries them
    // to ExpectEnd. _exit runs no destructors and no exit handlers, which belong to the test
    // process that was copied.
    _exit(HasFailure());
  }
  static void ExpectEnd(pid_t client) {
    // No exit of a child gives -1 here, so a waitpid that fails counts as a failure too.
    int status = -1;
    waitpid(client, &status, 0);
    EXPECT_EQ(status, 0);
  }
};

TEST_F(DesignersAtOnceTest, LoseNothingOfEachOther) {
  const ServerProcess server(ServerProcess::kSmallDatabase);
  ExpectEnd(Start(server, MakeMenuBar));
  std::vector<pid_t> clients;
  for (const char designer : kDesigners) {
    gDesigner = designer;
    clients.push_back(Start(server, WorkAsDesigner));
  }
  // The check starts after the last designer has ended. It runs in a new process, which has to get
  // the lists from the server and can't find them in a designer's memory.
  std::ranges::for_each(clients, ExpectEnd);
  ExpectEnd(Start(server, ExpectAllOfIt));
}

}  // namespace
}  // namespace zv
