// A form is changed while the server is lost.

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Runs a client that has changed a form when its server goes away, and checks what the database
// holds after the client has found a server again. Most tests go through StoredAfter, which plays
// a script, replaces the server at its `pause`, lets a second client work there if the test gives
// one, and then dumps the form that is named. kChange is the common first half: it types a title,
// pauses, saves in vain and presses bretry, which leaves the user in the list without the form.
// The scripts then choose menu 1702 1, on which the form must open again by itself. Whether they
// wait for "Entry" or "Entry 2" tells if it comes back as itself or as a new form.
const std::string kChange = OpenForm("Entry") + R"steps(
    click obj "bAsk"
    click obj "listProps" "Title"
    type "Call"           # which nobody has entered yet
    pause
    key cmd+s
    click obj "bretry"
    gone "Form: Entry"
    wait "Companies: 120 of 120"
  )steps";

class UnsavedFormsTest : public testing::Test {
 protected:
  // Another client has his turn while the first one has lost the server.
  std::string StoredAfter(const std::string& form, const std::string& script,
                          const std::string& other = {}) {
    // The callback runs while the client stands at `pause`: the title is typed by then, and cmd+s
    // has not been pressed. The server is up again before the client goes on, so bretry finds one.
    // The other client runs to its end in between, and its work is stored before the first one
    // comes back.
    ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) {
      server.Kill();
      server.Restart();
      if (!other.empty()) ExpectCleanRun(server, kToForms + other);
    }));
    server.Stop();
    return server.DumpForm(form);
  }

  // A member of the fixture, so each test has a server of its own and can ask it for a second form
  // after StoredAfter has stopped it.
  SampleServer server;
};

TEST_F(UnsavedFormsTest, AreThereAgain) {
  // No cmd+s follows once the form is back. The title must reach the server without the user
  // saving again.
  const std::string stored = StoredAfter("Entry", kChange + R"steps(
    menu 1702 1
    wait "Form: Entry"
    idle 10
    png back.png
    key cmd+q
  )steps");
  EXPECT_NE(stored.find("button bAsk \"Call\""), stored.npos) << stored;
}

// Somebody else has changed the form meanwhile.
TEST_F(UnsavedFormsTest, BecomeNewOnesBesideTheWorkOfOthers) {
  // The other client gives the same button the title "Others", so the two versions of "Entry"
  // can't both stay under one name. His keeps the name, and the lost one comes back as "Entry 2".
  const std::string stored = StoredAfter("Entry 2", kChange + R"steps(
    menu 1702 1
    wait "Form: Entry 2"
    idle 10
    png new.png
    key cmd+q
  )steps",
                                         R"steps(
    click obj "explo_lh_list" "Entry" x2
    wait "Form: Entry"
    idle 10
    click obj "bAsk"
    click obj "listProps" "Title"
    type "Others"
    key return
    key cmd+q
  )steps");
  EXPECT_NE(stored.find("button bAsk \"Call\""), stored.npos) << stored;
  // The new form must have the button's method too, and not only its title. The form of the others
  // must not lose its own by that, as the same check below shows.
  EXPECT_NE(stored.find("method bAsk"), stored.npos) << stored;
  const std::string others = server.DumpForm("Entry");
  EXPECT_NE(others.find("button bAsk \"Others\""), others.npos) << others;
  EXPECT_NE(others.find("method bAsk"), others.npos) << others;
}

// What belongs to the form and to no object, such as who may use it, is work of others, too.
TEST_F(UnsavedFormsTest, LeaveWhatOthersHaveSetOfTheForm) {
  // Neither client clicks an object before listProps, so both change the form itself. The dump is
  // of "List", which the other client has stored, and not of "List 2": his setting must still be
  // there.
  const std::string stored = StoredAfter("List", OpenForm("List") + R"steps(
    click obj "listProps" "Title"
    type "Call"
    pause
    key cmd+s
    click obj "bretry"
    gone "Form: List"
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Form: List 2"
    idle 10
    key cmd+q
  )steps",
                                         R"steps(
    click obj "explo_lh_list" "List" x2
    wait "Form: List"
    idle 10
    click obj "listProps" "Heads of Groups"
    type "1"
    key return
    key cmd+q
  )steps");
  EXPECT_NE(stored.find(" levels "), stored.npos) << stored;
}

// As when the server has stored them, and is lost before it can say so.
TEST_F(UnsavedFormsTest, AreNoNewOnesWhereTheFormHasTheSameChanges) {
  // The other client types the very title that the first one has typed. There is nothing to keep
  // apart then, so `gone "Form: Entry 2"` must hold after the form has come back under its own
  // name.
  const std::string stored = StoredAfter("Entry", kChange + R"steps(
    menu 1702 1
    wait "Form: Entry"
    idle 10
    gone "Form: Entry 2"
    key cmd+q
  )steps",
                                         R"steps(
    click obj "explo_lh_list" "Entry" x2
    wait "Form: Entry"
    idle 10
    click obj "bAsk"
    click obj "listProps" "Title"
    type "Call"
    key return
    key cmd+q
  )steps");
  EXPECT_NE(stored.find("button bAsk \"Call\""), stored.npos) << stored;
}

// He has written a method for a button, and not yet stored the form that names it. In the copy that
// is put back its number is free, and the next method gets it.
TEST_F(UnsavedFormsTest, KeepTheirMethodsWhenAnOlderCopyIsPutBack) {
  namespace fs = std::filesystem;
  // The copy is taken while the server is stopped and before the client starts, so it knows
  // nothing of the method that is written next.
  const fs::path database = TestHomeFolder() + "/served1.zvdb", copy = TestHomeFolder() + "/copy";
  server.Stop();
  fs::copy_file(database, copy);
  server.Restart();
  // The method is saved and its window closed before the pause, while the form is still unsaved.
  // The form is thus the only one to name a method that the older copy lacks.
  ExpectCleanRun(RunClientWithPause(server, OpenForm("Entry") + R"steps(
    click obj "bDelete"
    click obj "bMethod"
    idle 20
    type "vMine:=1234"
    key return
    key cmd+s
    idle 10
    key cmd+w
    idle 10
    pause
    key cmd+s
    click obj "bretry"
    gone "Form: Entry"
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Form: Entry"
    idle 10
    key cmd+q
  )steps",
                                    [&](pid_t) {
                                      server.Stop();
                                      // The server must be stopped while its file is replaced.
                                      // Without overwrite_existing, copy_file would report an
                                      // error, as the file is there.
                                      fs::copy_file(copy, database,
                                                    fs::copy_options::overwrite_existing);
                                      server.Restart();
                                      ExpectCleanRun(server, kToForms + R"steps(
    click obj "explo_pages" "Methods"
    click obj "explo_new"
    idle 20
    type "Wipe"
    key return
    idle 20
    click obj "explo_lh_list" "Wipe" x2
    wait "Method: Wipe"
    type "Delete selection([Invoices])"
    key return
    key cmd+s
    idle 10
    key cmd+q
  )steps");
                                    }));
  server.Stop();
  const std::string stored = server.DumpForm("Entry");
  // A form that came back with the bare number of its method would show the text of "Wipe" here,
  // which has been made in the meantime.
  EXPECT_NE(stored.find("method bDelete <<\nvMine:=1234\n"), stored.npos) << stored;
}

TEST_F(UnsavedFormsTest, ANewFormGoesOnWithWhatWasChosen) {
  // The pause comes before bCreateEdit, so that button is the first to meet the lost connection.
  // When "New Form" is back, the script presses it again and chooses nothing anew.
  const std::string made = StoredAfter("Short", R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    menu 141 5
    wait "New Form"
    click obj "vFileName"
    popup "People"
    click obj "tFields" "Name" x2
    click obj "vName"
    key cmd+a
    type "Short"
    pause
    click obj "bCreateEdit"
    click obj "bretry"
    gone "New Form"
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "New Form"
    png chosen.png
    click obj "bCreateEdit"
    wait "Form: Short"
    key cmd+q
  )steps");
  // This field can only come from the "Name" that was double-clicked before the server was lost.
  EXPECT_NE(made.find("\nfield [2]3 "), made.npos) << made;
}

TEST_F(UnsavedFormsTest, AreAskedAboutWhenTheUserQuits) {
  // Here the user quits without having gone back to the form. bCancel must open it, with no menu
  // chosen, and the second cmd+q needs no answer, as the change has been stored by then.
  const std::string stored = StoredAfter("Entry", kChange + R"steps(
    key cmd+q
    png asked.png
    click obj "bCancel"
    wait "Form: Entry"
    idle 10
    key cmd+q
  )steps");
  EXPECT_NE(stored.find("button bAsk \"Call\""), stored.npos) << stored;
}

}  // namespace
}  // namespace zv
