// A plug-in adds a table to the open database and a designer changes its fields, while others work.
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <map>
#include <string>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/structure_builder.h"
#include "data/structure/tables.h"
#include "design/common/design_change.h"
#include "tests/app/client_process.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"
#include "tests/support/child_process.h"

namespace zv {
namespace {

// Changes the structure of a database while clients use it, and checks that they follow and that
// nothing is lost. One client makes the table through the plug-in while another has a record open.
// Then a forked designer process changes fields while a client shows the table's list. A last test
// lets two processes of one client make tables side by side. The calls below name the new table as
// number 7, so they count on the sample having six.
constexpr char kMakeProjects[] = R"steps(
vFile:=Sample_Ask(347;"")
vDone:=Sample_Ask(349;vFile+" text=Projects flag2=1")
vDone:=Sample_Ask(350;vFile+" text=ID long1=7 long2=9 long4=49152")
vDone:=Sample_Ask(350;vFile+" text=Name long1=7 long3=40 long4=32768")
vDone:=Sample_Ask(350;vFile+" text=Company long1=7 long2=9")
vDone:=Sample_Ask(351;vFile+" long1=7 long2=3 long3=1 long4=1")
)steps";
// The table isn't there yet when this is compiled.
constexpr char kTenProjects[] = R"steps(
For (vNumber;1;10)
Execute line("Create record([Projects])")
Execute line("[Projects]ID:=vNumber")
Execute line("[Projects]Name:=\"Project \"+Number to text(vNumber)")
Execute line("[Projects]Company:=vNumber")
Execute line("Save record([Projects])")
End for
)steps";

// Without a count, so it also holds when the number of companies has changed.
constexpr char kBegin[] = "wait \"Companies: \"\n";
std::string RunMethod(const std::string& name) { return ExecuteMethod(name) + "idle 60\n"; }

void ChangeFields() {
  constexpr int16_t kProjects = 7;
  // The number of the resource with the table's definition, where 0 means that there is none.
  const int16_t definition = GetDefinitionResource(GetTable(kProjects));
  ASSERT_NE(definition, 0);
  DesignChange change("Fields", nullptr);
  // The bytes are one table record followed by its field records, counted from 0: fields[0] is ID
  // and fields[1] is Name. Only type and length are touched, so ID stays unique and Name stays
  // indexed.
  ASSERT_TRUE(change.Finish(change.ChangeTable("FIZv"_4, definition, [](std::string& bytes) {
    auto* fields = reinterpret_cast<FieldRecord*>(bytes.data() + sizeof(TableRecord));
    fields[0].type = kRealField;
    fields[1].length = 60;
    return OSErr{0};
  })));
  // The new field comes after the existing three and so becomes field 4.
  int16_t until = 0;
  ASSERT_EQ(CreateStructureField(StructurePseudoResFile(),
                                 {.name = "Until", .table = kProjects, .type = kDateField}, until),
            0);
}

// Shared by both makers and the test that waits for them. The key is the name, so two tables given
// the same number would still be two entries.
std::map<std::string, int16_t> gMadeTables;
int gMakers = 0;

// Each of the processes makes its own.
void MakeTables() {
  // Counting up first gives each maker a prefix of its own: Maker1a to Maker1c and Maker2a to
  // Maker2c.
  const std::string maker = "Maker" + std::to_string(++gMakers);
  for (const char* name : {"a", "b", "c"}) {
    int16_t number = 0;
    EXPECT_EQ(CreateStructureTable(StructurePseudoResFile(), {.name = maker + name}, number), 0);
    gMadeTables[maker + name] = number;
  }
}

class NewTablesTest : public ProgramTest {
 protected:
  static void RunDesigner(const ServerProcess& server, void (*work)()) {
    // The application runs in a child, so the test's own process stays free of it. Work is a plain
    // function pointer, so a lambda given here can't capture anything.
    const pid_t client = ForkChild();
    if (client == 0) {
      RunApplication(server, work);
      // Failures in the child are unknown to the parent, so they travel as the exit status. _exit
      // skips the exit handlers and static destructors that the child has inherited.
      _exit(HasFailure());
    }
    // Starts as a failure, so a waitpid that fails doesn't pass for success.
    int status = -1;
    waitpid(client, &status, 0);
    EXPECT_EQ(status, 0);
  }
};

TEST_F(NewTablesTest, ReachClientsThatAreAtWork) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/methods/make.txt") << kMakeProjects;
  std::ofstream(TestHomeFolder() + "/methods/ten.txt") << kTenProjects;
  // Put in front of an existing method of the sample, which stays as it is.
  database.insert(database.find("method \"Report\""),
                  "method \"AMake\" from methods/make.txt\nmethod \"ATen\" from methods/ten.txt\n");
  ServerProcess server(database + "\nplugin \"SamplePlug.bundle\" from sample.pack\n");

  // A record is open all the while.
  const std::string idle = std::string(kBegin) + R"(
    menu 1800 2
    click obj "Name"
    type "Zeta"
    pause
    idle 600
    type " Ltd"
    png follows.png
    click obj "bOK"
    click obj "bCancel"
    click "Tables" 90 156
    wait "Projects: 0 of 0"
  )" + RunMethod("ATen") + R"(
    key cmd+g
    wait "Projects: 10 of 10"
    png ten.png
    key cmd+q
  )";
  // The table is made while "Zeta" is half typed. The client then types " Ltd" into the same
  // record, saves it and finds the new table still empty.
  ExpectCleanRun(RunClientWithPause(server, idle, [&](pid_t) {
    ExpectCleanRun(server, kBegin + RunMethod("AMake") + "key cmd+q\n");
  }));

  const std::string atList = std::string(kBegin) + R"(
    click "Tables" 90 156
    wait "Projects: 10 of 10"
    pause
    idle 600
    png changed.png
    key cmd+q
  )";
  // This time the list of the changed table itself is open.
  ExpectCleanRun(
      RunClientWithPause(server, atList, [&](pid_t) { RunDesigner(server, ChangeFields); }));
  server.Stop();
  const std::string stored = server.Dump();
  // The structure must show every change, and the ten records must have kept their values although
  // ID became real and Name longer.
  for (const char* part : {"table 7 \"Projects\"\n"
                           "  field 1 \"ID\" real unique\n"
                           "  field 2 \"Name\" alpha 60 indexed\n"
                           "  field 3 \"Company\" longint -> 1.1\n"
                           "  field 4 \"Until\" date\n",
                           "(1, \"Project 1\", 1", "(10, \"Project 10\", 10", "\"Zeta Ltd\""})
    EXPECT_NE(stored.find(part), std::string::npos) << part;
}

TEST_F(NewTablesTest, HaveTheirOwnNumbersWhenTwoProcessesMakeThem) {
  const ServerProcess server(ServerProcess::kSmallDatabase);
  RunDesigner(server, [] {
    for (int i = 0; i < 2; ++i) ASSERT_NE(gProcesses.Start({.main = MakeTables}), 0);
    // Two makers with three tables each make six names. A failed creation is entered too, so it
    // shows as a failure and not as a long wait.
    ASSERT_TRUE(WaitYielding([] { return gMadeTables.size() == 6; }, 3600));
    // Had two tables been given one number, looking it up would give the wrong name for at least
    // one of them.
    for (const auto& [name, number] : gMadeTables) EXPECT_EQ(GetTableName(number).View(), name);
  });
}

}  // namespace
}  // namespace zv
