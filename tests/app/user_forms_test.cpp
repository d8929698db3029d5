// Users change forms for themselves, as far as the designer lets them.

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/sample_server.h"
#include "tests/support/command_output.h"

namespace zv {
namespace {

// Drives a client against a sample server with scripts of clicks and keys, so that user forms are
// made, edited and used as a user would. Each test writes a method to methods/try.txt and names it
// "ATry" in the database text, which has to happen before the server starts on that text. The
// client then runs kAllow first, which lets users change the form "Entry", and executes ATry from
// the dialog. Results are read from waits in the script, and in the first test also from the
// server's dump and a printed page.
constexpr char kMethod[] = R"(Make user form([Companies];"Entry";"Mine")
Edit user form([Companies];"Entry";"Mine")
Make user form([Companies];"Entry";"Other")
Remove user form([Companies];"Entry";"Other")
Names of user forms([Companies];"Entry";aNames)
Query([Companies];[Companies]ID;=;3)
[Companies]Notes:="has "+Number to text(Array size(aNames))+aNames{1}
Save record([Companies])
Input form([Companies];"Entry";"Mine")
Modify record([Companies])
[Companies]Notes:=[Companies]Notes+", OK "+Number to text(OK)
Save record([Companies])
)";

// Both properties are needed: the first is set on the form as it opens, the second after the click
// on bCancel, for that button. The form is saved before the menu leads on to where methods can be
// run.
const std::string kAllow = OpenForm("Entry") + R"(
  click obj "listProps" "Changed by Users"
  type "Yes"
  key return
  click obj "bCancel"
  click obj "listProps" "For Users"
  type "Yes"
  key return
  key cmd+s
  idle 10
  menu 1501 2
  idle 30
)";

// The button "Cancel", to where none is in the designer's form. What is printed has the title that
// is still being typed.
constexpr char kMoveAndPress[] = R"(
  menu 1703 3
  wait "Execute Method"
  click obj "listeProc" "ATry"
  click obj "bex"
  wait "Mine"
  click obj "T40"        # what is on all pages, and back
  click obj "T41"
  click "Mine" 625 303
  click obj "listProps" "Title"
  type "Never"
  click obj "bPrint"
  idle 10
  drag "Mine" 605 303 332 173
  idle 5
  png editor.png
  click obj "bOK"
  wait "Company"
  png changed.png
  click obj "bCancel"
  wait "Companies: 1 of 120"
)";

TEST(UserForms, ShowWhatTheUserHasMoved) {
  const std::string printed = TestHomeFolder() + "/printed";
  setenv("ZV_PRINT_DIR", printed.c_str(), true);
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/methods/try.txt") << kMethod;
  // The line goes in front of the method "Report". Were that missing from the sample, find would
  // give npos and insert would throw.
  database.insert(database.find("method \"Report\""), "method \"ATry\" from methods/try.txt\n");
  ServerProcess server(database);
  ExpectCleanRun(server, kAllow + kMoveAndPress + "key cmd+q\n");
  server.Stop();
  // "Other" is removed before the names are read, so the array has one element, "Mine". The script
  // leaves the record with bCancel, which gives OK 0.
  EXPECT_NE(server.Dump().find("\"has 1Mine, OK 0\""), std::string::npos);
  const std::string text = OutputOf("pdftotext -layout " + printed + "/job-001.pdf -");
  EXPECT_NE(text.find("Never"), std::string::npos) << text;
}

// Escape deselects first. Who closes the program is asked as well.
TEST(UserForms, AskBeforeChangesGo) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/methods/try.txt")
      << "Make user form([Companies];\"Entry\";\"Mine\")\n"
         "Edit user form([Companies];\"Entry\";\"Mine\")\n";
  database.insert(database.find("method \"Report\""), "method \"ATry\" from methods/try.txt\n");
  const ServerProcess server(database);
  // The drag makes the one change. The second escape brings the question, the third takes it back
  // and leaves the editor open, so quitting must ask again. Only bDontSave closes "Mine".
  ExpectCleanRun(server, kAllow + R"(
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ATry"
    click obj "bex"
    wait "Mine"
    drag "Mine" 625 303 352 173
    key escape
    key escape
    wait obj "bDontSave"
    key escape
    idle 20
    quit 1
    wait obj "bDontSave"
    click obj "bDontSave"
    gone "Mine"
    wait "Companies"
    key cmd+q
  )");
}

// The copy of the button "Cancel" gets a name of its own.
TEST(UserForms, TakeObjectsOutOfTheLibraryThatTheMethodOffers) {
  const std::string document = TestHomeFolder() + "/parts.ZIL";
  std::string database = PrepareSample(), allow = kAllow;
  std::ofstream(TestHomeFolder() + "/methods/try.txt")
      << "Make user form([Companies];\"Entry\";\"Mine\")\n"
         "Edit user form([Companies];\"Entry\";\"Mine\";\"" +
             document + "\")\n";
  database.insert(database.find("method \"Report\""), "method \"ATry\" from methods/try.txt\n");
  // Goes in before the form editor is left, while bCancel can still be copied. It makes the
  // library at the very path that ATry passes as its fourth argument, so the file exists when the
  // editor opens it.
  allow.insert(allow.find("menu 1501 2"), R"(click obj "bCancel"
    key cmd+c
    file ")" + document + R"("
    menu 141 2
    wait "Library"
    idle 10
    key cmd+v
    idle 10
    key cmd+w
    gone "Library"
  )");
  const ServerProcess server(database);
  ExpectCleanRun(server, allow + R"(
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ATry"
    click obj "bex"
    wait "Mine"
    click obj "bLibrary"
    wait "Object Library"
    click obj "1"
    png library.png
    click obj "bOK"
    gone "Object Library"
    idle 10
    click obj "bCancel1"
    png inserted.png
    click obj "bOK"
    gone "Mine"
    key cmd+q
  )");
}

}  // namespace
}  // namespace zv
