// The server stays, but doesn't take a form as it was drawn.

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/sample_server.h"
#include "tests/support/command_output.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The scripts of the first two tests start with this, so their own steps find the form Entry
// already open.
const std::string kOpenEntry = OpenForm("Entry");

// Two clients want the same name. The first types Face but has not saved when the second renames
// Data Sheet to Face, so the first save ends in a dialog that bOK closes. Only after Face 2 is
// typed does the save go through and the window title change.
TEST(RefusedForms, KeepTheirNameUntilItIsFree) {
  SampleServer server;
  const std::string first = kOpenEntry + R"steps(
    click "Form: Entry" 500 560
    click obj "listProps" "Name"
    type "Face"
    key return
    pause
    key cmd+s
    idle 10
    png taken.png
    click obj "bOK"
    click obj "listProps" "Name"
    type "Face 2"
    key return
    key cmd+s
    wait "Form: Face 2"
    key cmd+q
  )steps";
  // The second client runs at the pause, which has to stay between typing the name and cmd+s:
  // earlier or later there would be no clash.
  ExpectCleanRun(RunClientWithPause(server, first, [&](pid_t) {
    ExpectCleanRun(server, kToForms + R"steps(
      click obj "explo_lh_list" "Data Sheet"
      click obj "explo_rename"
      type "Face"
      key return
      click obj "bOK"                # a method uses it
      idle 10
      key cmd+q
    )steps");
  }));
  server.Stop();
  // One form under each name shows that the refused save did not replace the renamed Data Sheet.
  EXPECT_EQ(Count(server.DumpForm("Face"), "form \"Face\""), 1);
  EXPECT_EQ(Count(server.DumpForm("Face 2"), "form \"Face 2\""), 1);
}

// The button title is changed but not saved before the Explorer renames the form, so the later
// cmd+s must store that edit under Face.
TEST(RefusedForms, FollowTheirNameInTheExplorer) {
  SampleServer server;
  ExpectCleanRun(server, kOpenEntry + R"steps(
    click obj "bAsk"
    click obj "listProps" "Title"
    type "Call"
    key return
    menu 1601 7
    wait "Explorer"
    click obj "explo_rename"
    type "Face"
    key return
    wait "Form: Face"
    key cmd+w
    key cmd+s
    idle 10
    key cmd+q
  )steps");
  server.Stop();
  EXPECT_NE(server.DumpForm("Face").find("button bAsk \"Call\""), std::string::npos);
}

// The Explorer takes back the new form, in which somebody has drawn since.
const std::string kSaveDeleted = kToForms + R"steps(
    menu 141 5
    wait "New Form"
    click obj "vName"
    key cmd+a
    type "Badge"
    click obj "bCreateEdit"
    wait "Form: Badge"
    idle 10
    key b
    drag "Form: Badge" 270 340 390 370
    menu 1601 7
    wait "Explorer"
    key cmd+z
    idle 10
    key cmd+w
    gone "Explorer"
    key cmd+s
    idle 10
    png deleted.png
  )steps";

// The shared script stops at the question raised by cmd+s; bOK answers it here.
TEST(RefusedForms, AreStoredAgainWhenTheyHaveBeenDeleted) {
  SampleServer server;
  ExpectCleanRun(server, kSaveDeleted + R"steps(
    click obj "bOK"
    idle 10
    key cmd+q
  )steps");
  server.Stop();
  // The button was drawn after the form was created, so finding it shows that the save stored what
  // the window held.
  EXPECT_NE(server.DumpForm("Badge").find("button Variable1 \"Button\""), std::string::npos);
}

// The process has to stop while it asks the user about one of its windows.
TEST(RefusedForms, AskNothingMoreWhenTheProgramEnds) {
  const SampleServer server;
  const std::string asked = TestHomeFolder() + "/asked";
  // Unlike the test above, this script neither answers the question nor sends cmd+q. The file
  // named in the tree step marks that the question has been reached.
  const ClientRun run = RunClientWhile(
      server, kSaveDeleted + "tree " + asked + "\n", [&] { return std::filesystem::exists(asked); },
      [](pid_t) {});
  ExpectCleanRun(run);
}

}  // namespace
}  // namespace zv
