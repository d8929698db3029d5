// Methods are written in the real program, and what is stored runs.

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <map>
#include <thread>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "design/common/code_owners.h"
#include "design/methodeditor/method_document.h"
#include "lang/interp/run/method_code.h"
#include "platform/base/text_memory.h"
#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"
#include "tests/app/server_with_chiefs.h"
#include "tests/support/test_files.h"

namespace zv {
namespace {

// The common start of most scripts here: it ends with the method Count open in its editor. The
// string closes with a line break and two blanks, so whatever is appended begins a line of its
// own.
const std::string kOpenCount = R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "Count" x2
    wait "Method: Count"
  )steps";

// Two clients use one server, one after the other. The first types a query over the old text and
// quits without a step that saves; the second can only see what reached the server.
TEST(MethodEditorTest, WhatIsWrittenIsKeptWhenTheUserQuitsAndRuns) {
  const SampleServer server;
  // The text has the keys at once; Escape leaves it open.
  ExpectCleanRun(server, kOpenCount + R"steps(
    type "beep"
    key return
    key escape
    key cmd+z
    key cmd+a
    type query([companies];[companies]name;=;"@002")
    png written.png
    key cmd+q
  )steps");
  // The count is the proof: the query for names that end in "002" leaves 1 of the 120 companies,
  // so the new text has been stored and is what runs.
  ExpectCleanRun(server, kOpenCount + R"steps(
    png kept.png
    click obj "me_tb_1"
    wait "Companies: 1 of 120"
    key cmd+q
  )steps");
}

// No step here uses the mouse, so each key has to arrive where the one before it has led. A click
// added for convenience would hide a list that doesn't get the keys.
TEST(MethodEditorTest, OpensByKeysAlone) {
  ExpectCleanRun(SampleServer(), R"steps(
    wait "Companies: 120 of 120"
    key cmd+y
    wait "Explorer"
    key cmd+3
    key down
    key return
    wait "Method: Access"
    key cmd+q
  )steps");
}

// The user's list stands behind the Explorer, where a new method gets its name.
TEST(MethodEditorTest, ANewMethodIsNamedInTheExplorerAlone) {
  ExpectCleanRun(SampleServer(), R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    key cmd+u
    idle 20
    png before.png "Companies"
    key cmd+y
    idle 20
    key cmd+n
    type Lend
    key return
    key cmd+u
    idle 20
    png after.png "Companies"
    key cmd+q
  )steps");
  // The pictures are compared byte for byte. Whatever else changes the look of the Companies
  // window between the two makes this fail too, so steps added there must leave it as it was.
  EXPECT_EQ(ReadScriptFile("after.png"), ReadScriptFile("before.png"));
}

// Whatever key or button comes next, and Undo brings back what was being written.
TEST(MethodEditorTest, NamesAndTextsThatAreBeingTypedCount) {
  SampleServer server;
  // The step "file" names the path for the file dialog that comes next, so it has to stand before
  // the menu step that exports.
  const std::string file = ScriptFile("count.txt");
  // Nothing confirms the typed names: "First" is followed at once by the command for another
  // method, and "Second" by a change of the page. The line with vWritten isn't saved either before
  // the method is deleted and the deletion undone.
  ExpectCleanRun(server, kOpenCount + R"steps(
    key cmd+home
    type "vWritten:=1"
    key return
    menu 1600 1
    idle 10
    click obj "explo_lh_list" "Count"
    key delete
    click obj "bOK"
    idle 20
    key cmd+z
    idle 20
    click obj "explo_lh_list" "Count" x2
    wait "Method: Count"
    file ")steps" + file + R"steps("
    menu 300 23
    idle 10
    menu 1600 1
    idle 10
    key cmd+n
    type "First"
    key cmd+n
    type "Second"
    key cmd+2
    idle 10
    key cmd+q
  )steps");
  // The dump is taken from the stopped server, so it shows what was stored and not what a client
  // still holds.
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("method \"First\""), std::string::npos) << dump;
  EXPECT_NE(dump.find("method \"Second\""), std::string::npos) << dump;
  // The file was exported after the deletion had been undone. The old text of Count alone wouldn't
  // do, since vWritten was typed just before.
  EXPECT_NE(ReadScriptFile("count.txt").find("vWritten"), std::string::npos);
}

TEST(MethodEditorTest, ListsFillTheTextAndSavingLeavesTheStepsBack) {
  // The double click puts the table's name behind "query(", and the rest is typed after it. The
  // unfinished line is saved before it is undone, so Undo has to reach back past a save. If it
  // stayed, the method that runs at the end would be another one.
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type "query("
    click obj "me_lh_liste1" "Companies" x2
    type ;[companies]name;=;"@002")
    key cmd+s
    type (Grüße
    key cmd+s
    idle 30
    key cmd+z
    png undone.png
    click obj "me_tb_1"
    wait "Companies: 1 of 120"
    key cmd+q
  )steps");
}

// By keys and by the menu, and the method again once the user clicks into it.
TEST(MethodEditorTest, TheSearchFieldIsEditedAloneWhileItIsTypedIn) {
  const std::string text = TestHomeFolder() + "/searched.txt";
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type alpha:=1
    key cmd+a
    key cmd+c
    click obj "me_SearchFieldM"
    key cmd+a
    key cmd+v
    key cmd+a
    key cmd+x
    type beta
    menu "Edit" "Select All"
    menu "Edit" "Cut"
    png searched.png
    click "Method: Count" 300 150
    key cmd+end
    key return
    key cmd+v
    file ")steps" + text + R"steps("
    menu 300 23                     # Export
    key cmd+q
  )steps");
  // The first line shows that selecting and cutting in the search field left the method alone. The
  // second shows that the menu cut "beta" from the field: the clipboard had held "alpha:=1" until
  // then, which would otherwise be pasted here.
  EXPECT_EQ(ReadTestFile(text), "alpha:=1\nbeta\n");
}

TEST(MethodEditorTest, TheMenuEditIsForTheToolBarWhileThatIsTypedIn) {
  const std::string text = TestHomeFolder() + "/cut.txt";
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    click obj "SearchField"
    type alpha
    menu "Edit" "Select All"
    menu "Edit" "Cut"
    png cut.png
    click "Method: Count" 300 150
    key cmd+a
    key cmd+v
    file ")steps" + text + R"steps("
    menu 300 23                     # Export
    key cmd+q
  )steps");
  // The paste replaces the whole method, so the file holds just what was on the clipboard. Had the
  // menu cut the method's text instead of the word in the tool bar, that text would be here.
  EXPECT_EQ(ReadTestFile(text), "alpha\n");
}

// The click at height 51 is in the margin of the second line, the one with "beep"; the first line
// is at 37. The Return at the top then pushes the break point down to the third line. Waiting for
// "Trace" proves that the run stops; on which line is left to the pictures, which aren't compared.
TEST(MethodEditorTest, BreakPointsOfTheMarginStayWithTheirLines) {
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type query([companies];[companies]name;=;"@002")
    key return
    type beep
    click "Method: Count" 7 51
    key cmd+home
    key return
    key cmd+s
    idle 10
    png moved.png
    click obj "me_tb_1"
    wait "Trace"
    png stopped.png
    click "Trace" 10 17
    wait "Companies: 1 of 120"
    key cmd+q
  )steps");
}

TEST(MethodEditorTest, DialogsAndFilesChangeTheText) {
  // The first and the last are plain text, the second is the form that is read back in. Going out
  // as one and in again as the other shows whether something gets lost on the way.
  const std::string text = TestHomeFolder() + "/count.txt",
                    stored = TestHomeFolder() + "/count.czv",
                    again = TestHomeFolder() + "/again.txt";
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type alpha:=1
    key return
    type beta:=alpha+alpha
    menu 151 6                      # Replace
    type alpha
    key tab
    type gamma
    png replace.png
    click obj "bReplaceAll"
    key cmd+f
    type beta
    key return
    type delta
    key cmd+l
    type 2
    key return
    key cmd+c
    key cmd+end
    key return
    key cmd+v
    idle 10
    png changed.png
    file ")steps" + text + "\"\nmenu 300 23\nfile \"" +
                                     stored + R"steps("
    menu 300 23                     # Export
    key cmd+a
    type beep
    key cmd+a
    file ")steps" + stored + "\"\nmenu 300 22\nfile \"" +
                                     again + R"steps("
    menu 300 23
    menu 300 25                     # Properties
    key cmd+a
    type Number
    png properties.png
    click obj "bOK"
    idle 20
    key return                      # others call it by its old name
    wait "Method: Number"
    key cmd+q
  )steps");
  EXPECT_EQ(ReadTestFile(text), "gamma:=1\ndelta:=gamma+gamma\ndelta:=gamma+gamma\n");
  // Before the import the method had been overwritten with "beep", so the equal text can only come
  // from the stored file.
  EXPECT_EQ(ReadTestFile(again), ReadTestFile(text));
  // The stored file doesn't contain the code as readable text. If it did, the comparison above
  // would only show that text can be read again.
  EXPECT_EQ(ReadTestFile(stored).find("gamma:="), std::string::npos);
}

TEST(MethodEditorTest, AMacroThatFailsLeavesTheMethodAlone) {
  const std::string settings = TestHomeFolder() + "/.config/Zv",
                    text = TestHomeFolder() + "/kept.txt";
  // An ofstream makes no folders: without this the file wouldn't be written, no error would be
  // seen here, and the client would have no macro "Fail". It does no harm if the folder is there
  // already.
  std::filesystem::create_directories(settings);
  // The stream is a temporary, closed at the end of this statement, so the macro is complete on
  // disk before the client starts.
  std::ofstream(settings + "/Macros.txt") << R"(<macro name="Fail"><text><METHOD>
_textReplace:=Replace text(_none;"a";"b")
_action:=3
</METHOD></text></macro>)";
  // The step "popup" stands before the click that opens the menu, since it says what to choose
  // there.
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type alpha:=1
    popup "Fail"
    click obj "me_tb_4"
    wait "Runtime Error"
    key return                      # Continue
    gone "Runtime Error"
    idle 20
    file ")steps" + text + R"steps("
    menu 300 23
    key cmd+q
  )steps");
  // After Continue the macro goes on with the line behind the one that failed. What it sets there
  // must not reach the method, which still has the typed text.
  EXPECT_EQ(ReadTestFile(text), "alpha:=1\n");
}

// "I can't tell" doesn't mean that it has been deleted: there would be a second one, which nobody
// calls.
TEST(MethodEditorTest, IsSavedWhereItWasOnceTheServerAnswersAgain) {
  SampleServer server;
  const std::string script = kOpenCount + R"steps(
    key cmd+a
    type beta:=1
    pause
    key cmd+s
    idle 20
    png refused.png
    key return
    idle 10
    pause
    key cmd+s
    idle 10
    key cmd+w
    gone "Method: "
    key cmd+q
  )steps";
  // Turned round at each pause of the script: the first makes the server refuse, the second lets
  // it answer again. A third pause would make it refuse once more, so pauses are added in pairs.
  bool isRefused = false;
  // The script goes on after the callback has returned, so the refusal is in force before the
  // first save and gone before the second.
  ExpectCleanRun(RunClientWithPause(
      server, script, [&](pid_t) { server.Refuse((isRefused = !isRefused) ? "42 -10605" : ""); }));
  const std::string text = TestHomeFolder() + "/stored.txt";
  // A fresh client opens Count by its name. Had the text been saved as a second method, this one
  // would still show its old text.
  ExpectCleanRun(server, kOpenCount + "file \"" + text + "\"\nmenu 300 23\nkey cmd+q\n");
  EXPECT_EQ(ReadTestFile(text), "beta:=1\n");
}

// Out of one pane into the other, and from a list.
TEST(MethodEditorTest, WhatIsDraggedLandsWhereTheMouseIs) {
  const std::string text = TestHomeFolder() + "/dragged.txt";
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type alpha:=1
    key return
    type beta:=2
    idle 5
    drag "Method: Count" 752 32 752 150
    idle 10
    click "Method: Count" 45 37 x2
    idle 40                         # or this would be another click
    drag "Method: Count" 45 37 300 175 steps 8
    idle 10
    drag "Method: Count" 420 404 300 175 steps 8
    idle 10
    png dragged.png
    file ")steps" + text + R"steps("
    menu 300 23
    key cmd+q
  )steps");
  // The first drag divides the window, and the double click selects "alpha" in the upper pane.
  // Dropped behind the end of the text in the lower one, it is moved and not copied, so the first
  // line keeps only ":=1". The name from the list is then dropped at the end as well, behind
  // "alpha".
  EXPECT_EQ(ReadTestFile(text), ":=1\nbeta:=2alphaCOMPILER_WEB\n");
}

TEST(MethodEditorTest, ARightClickOpensTheMethodUnderTheMouseAndInsertsWhatWasCopied) {
  const std::string text = TestHomeFolder() + "/clicked.txt";
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type alpha:=1
    key return
    type TidyUp
    click "Method: Count" 45 37 x2
    key cmd+c
    popup "Open Method"
    click "Method: Count" 50 51 right
    wait "Method: TidyUp"
    key cmd+w
    key cmd+end
    popup "alpha"
    click "Method: Count" 300 150 right
    idle 10
    file ")steps" + text + R"steps("
    menu 300 23
    key cmd+q
  )steps");
  // The double click copied "alpha" from the first line, at height 37; the right click at 51 hit
  // the call in the second and opened TidyUp. The insertion comes at the end, where the caret was
  // put before, so it follows "TidyUp" directly.
  EXPECT_EQ(ReadTestFile(text), "alpha:=1\nTidyUpalpha\n");
}

// Without a question where nothing else names the method.
TEST(MethodEditorTest, ACallThatIsNotStoredYetFollowsItsMethodToANewName) {
  // Other code names Report, so renaming it asks first and the script needs one more click; TidyUp
  // is renamed at once. Each round has its own server, because the last one has stored the new
  // name.
  for (const std::string method : {"Report", "TidyUp"}) {
    SCOPED_TRACE(method);
    const std::string text = TestHomeFolder() + "/" + method + ".txt";
    ExpectCleanRun(SampleServer(), kOpenCount + "key cmd+a\ntype " + method + R"steps(
      menu 1601 "Explorer"
      wait "Explorer"
      click obj "explo_lh_list" ")steps" +
                                       method + R"steps("
      click obj "explo_rename"
      key cmd+a
      type Sweep
      key return
    )steps" + (method == "Report" ? "click obj \"bOK\"\n" : "") +
                                       R"steps(
      idle 20
      menu 1601 "Method: Count"
      file ")steps" + text + R"steps("
      menu 300 23
      key cmd+q
    )steps");
    // The call was never saved in Count, so a search through the stored methods couldn't have
    // found it: the open editor has to be changed too.
    EXPECT_EQ(ReadTestFile(text), "Sweep\n");
  }
}

// --- Texts that a lost server didn't take ---

const std::string kTypeQuery = R"steps(
    key cmd+a
    type query([companies];[companies]name;=;"@002")
    pause
    click obj "bretry"              # who designs soon hears that the server is gone
    gone "Method: Count"
    wait "Companies: 120 of 120"
  )steps";

// Like kOpenCount, but with a single click: Count is only selected, so that the buttons of the
// Explorer apply to it and no editor holds it.
const std::string kSelectCount = R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "Count"
  )steps";

// Another client has his turn while the first one has lost the server.
ClientRun LoseServer(std::string_view script, std::string_view other = {}) {
  // The server lives as long as this call, and the first client uses it to the end. Killing it is
  // no orderly stop, so the client learns of it only by the lost connection.
  SampleServer server;
  return RunClientWithPause(server, script, [&](pid_t) {
    server.Kill();
    server.Restart();
    // This runs inside the pause. The other client has finished and quit before the first one
    // tries to reach the server again, so the first meets a changed structure and not one that is
    // just changing.
    if (!other.empty()) ExpectCleanRun(server, other);
  });
}

// The text comes back when the user returns to the Design environment, whatever has happened to
// the method meanwhile. The title tells which method it belongs to then, and the run shows that
// the typed query is what came back.
TEST(UnsavedMethodsTest, AreThereAgain) {
  struct Case {
    const char *other, *title;
  };
  constexpr Case kCases[] = {
      {"", "Method: Count"},
      // Items of menus name it.
      {"click obj \"explo_rename\"\nkey cmd+a\ntype Number\nkey return\nclick obj \"bOK\"\n"
       "idle 10\nkey cmd+q\n",
       "Method: Number"},
      // It is a new one then.
      {"click obj \"explo_delete\"\nclick obj \"bOK\"\nidle 10\nkey cmd+q\n", "Method: Count"},
  };
  for (const auto& [other, title] : kCases) {
    SCOPED_TRACE(other);
    const std::string steps = kOpenCount + kTypeQuery + "menu 1702 1\nwait \"" + title + R"steps("
      click obj "me_tb_1"
      wait "Companies: 1 of 120"
      key cmd+w                       # the method is in front again
      gone "Method: "
      key cmd+q
    )steps";
    // Without other steps an empty string has to be passed: kSelectCount alone isn't empty, so
    // LoseServer would start a second client whose script has no step that quits. The joined
    // string is a temporary that lives until the call is over, which the string_view needs.
    ExpectCleanRun(LoseServer(steps, *other ? kSelectCount + other : ""));
  }
}

TEST(UnsavedMethodsTest, AreAskedAboutWhenTheUserQuits) {
  // Cancel keeps the program running and brings the method back with its text, which then still
  // runs.
  ExpectCleanRun(LoseServer(kOpenCount + kTypeQuery + R"steps(
    key cmd+q
    png asked.png
    click obj "bCancel"
    wait "Method: Count"
    click obj "me_tb_1"
    wait "Companies: 1 of 120"
    key cmd+q
  )steps"));
  // OK gives the text up. The script ends there, so quitting must need no further answer.
  ExpectCleanRun(LoseServer(kOpenCount + kTypeQuery + "key cmd+q\nclick obj \"bOK\"\n"));
}

// Somebody else has the method when the first one is back.
TEST(UnsavedMethodsTest, BecomeNewMethodsWhileOthersEditTheirs) {
  SampleServer server;
  const std::string held = TestHomeFolder() + "/held";
  // Two signals between the threads: "holds" tells that the other client has Count open, "isOver"
  // that the first client is done and the other may let go. Between them Count stays taken.
  std::promise<void> holds, isOver;
  std::thread other;
  // Count is read-only when the text comes back. Closing asks in turn who has it, whether to make
  // a new method, and whether to lose the text; two Cancels lead back to the editor. Saving then
  // takes the other way, with OK both times, and the text becomes "Count 2", which runs.
  const std::string script = kOpenCount + kTypeQuery + R"steps(
    menu 1702 1
    wait "Method: Count"
    png read_only.png
    key cmd+w
    click obj "bOK"                 # who has it
    png new.png
    click obj "bCancel"             # no new one
    click obj "bCancel"             # nor lose it
    key cmd+s
    click obj "bOK"
    click obj "bOK"
    wait "Method: Count 2"
    click obj "me_tb_1"
    wait "Companies: 1 of 120"
    key cmd+q
  )steps";
  ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) {
    server.Kill();
    server.Restart();
    // The other client needs a thread of its own because it must stay open while this callback
    // returns and the first client goes on.
    other = std::thread([&] {
      // Writing the tree is the last step, after the window of Count has been waited for. Once the
      // file exists, the method is open there.
      RunClientWhile(
          server, kOpenCount + "tree " + held + "\n", [&] { return std::filesystem::exists(held); },
          [&](pid_t) {
            holds.set_value();
            isOver.get_future().wait();
          });
    });
    // The first client waits here until Count is taken; going on earlier, it could get the method
    // itself. The limit keeps the test from hanging when the other client never gets so far.
    holds.get_future().wait_for(std::chrono::minutes(2));
  }));
  // This has to come before the join: the other thread waits for it, and joining first would wait
  // forever.
  isOver.set_value();
  other.join();
}

// --- Methods of a group ---

const std::string kGiveToChiefs = R"steps(
    wait "Method Properties"
    popup "Chiefs"
    click obj "tOwner103"
    click obj "bOK"
    idle 10
  )steps";

// Quitting asks nothing: all that she could type is stored.
TEST(MethodsOfGroupsTest, CanOnlyBeReadByWhoHasGivenThemAway) {
  // Two ways to the same dialog: a button of the editor, and one of the Explorer, which has to be
  // brought to the front first.
  for (const std::string properties :
       {"click obj \"me_tb_19\"\n", "menu 1601 \"Explorer\"\nclick obj \"explo_properties\"\n"}) {
    SCOPED_TRACE(properties);
    // A new server each time, since the change of the owner is stored and Ann couldn't give Count
    // away twice.
    const ServerWithChiefs server;
    const std::string open = LogInAs("Ann", "pear") + kOpenCount;
    ExpectCleanRun(server, open + R"steps(
      key cmd+a
      type query([companies];[companies]name;=;"@002")
    )steps" + properties + kGiveToChiefs +
                               R"steps(
      menu 1601 "Method: Count"
      key return
      type "beep"
      png given.png
      key cmd+q
    )steps");
    // A second session finds the query that she typed before giving the method away. She can still
    // open and run it, though she can no longer write in it.
    ExpectCleanRun(server, open + R"steps(
      click obj "me_tb_1"
      wait "Companies: 1 of 120"
      key cmd+q
    )steps");
  }
}

TEST(MethodsOfGroupsTest, LeaveWhatSomebodyWasWritingToHim) {
  struct Case {
    const char *before, *after;
  };
  // In the first case nothing was typed before the change, and what is typed after it leaves
  // nothing to ask about. In the second there is unsaved text: it can be undone and redone, but
  // saving it leads to a new method, "Count 2".
  constexpr Case kCases[] = {{"", "type \"beep\"\n"},
                             {"key cmd+a\ntype query([companies];[companies]name;=;\"@002\")\n",
                              R"steps(
                                key cmd+z            # to see what it was
                                idle 10
                                key shift+cmd+z
                                key cmd+s
                                click obj "bOK"      # whose it is
                                click obj "bOK"      # a new one
                                wait "Method: Count 2"
                                click obj "me_tb_1"
                                wait "Companies: 1 of 120"
                              )steps"}};
  for (const auto& [before, after] : kCases) {
    SCOPED_TRACE(before);
    const ServerWithChiefs server;
    // The long idle comes after the change and before the picture, so that the client has time to
    // hear of it.
    const std::string script = LogInAs("Ann", "pear") + kOpenCount + before +
                               "pause\nidle 200\npng told.png\n" + after + "key cmd+q\n";
    // The Designer's whole session takes place within Ann's pause, while her editor has Count
    // open.
    ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) {
      ExpectCleanRun(server, LogInAs("Designer", "secret") + kSelectCount +
                                 "click obj \"explo_properties\"\n" + kGiveToChiefs +
                                 "key cmd+q\n");
    }));
  }
}

// Somebody types in each line, and takes it back.
std::string TouchLines(std::string_view stored, const ZvFieldReference& home) {
  // Failures are returned as words instead of bytes. The caller compares the result with the
  // stored code, so they show up in the message of the failed comparison.
  StoredCode code;
  if (UnpackMethodCode(stored, code) != 0) return "damaged";
  ME_Document document(home);
  document.SetCode(code);
  for (int32_t line = 0; line < document.CountLines(); ++line) {
    // Taken before the "x" is inserted, so that the second edit covers just this one character and
    // the text ends as it began.
    const int32_t length = document.LengthOf(line);
    TextEdit(document, "Typing").Replace({{line, length}, {line, length}}, "x");
    TextEdit(document, "Typing").Replace({{line, length}, {line, length + 1}}, "");
    // Leaving the line ends the edit as it does when the caret moves away, before the next line is
    // touched.
    document.LeaveLine();
  }
  std::optional<std::vector<OwnedHandle>> lines = document.GetCode();
  if (!lines) return "too long";
  // Only the lines are exchanged. Whatever else was unpacked is packed again as it was, so a
  // difference in the bytes comes from the lines.
  code.lines = std::move(*lines);
  std::string bytes;
  return PackMethodCode(code, bytes) ? bytes : "too many lines";
}

// What becomes of it as a method that has no table.
std::string MoveOut(std::string_view stored, const ZvFieldReference& home) {
  StoredCode code;
  if (UnpackMethodCode(stored, code) != 0) return "damaged";
  // The first document knows the table whose fields need no table's name; the second has none. A
  // "Name" in the first must therefore arrive in the second as "[Companies]Name" when the home is
  // that table.
  ME_Document document(home), anew;
  document.SetCode(code);
  TextEdit(anew, "Paste").Replace(anew.All(), WithoutHome(document.GetText(document.All()), home));
  std::optional<std::vector<OwnedHandle>> lines = anew.GetCode();
  if (!lines) return "too long";
  code.lines = std::move(*lines);
  std::string bytes;
  return PackMethodCode(code, bytes) ? bytes : "too many lines";
}

// Read into a form of another table, it would change that one's field of this name.
TEST(MethodEditorTest, ATextOfAFormsMethodNamesTheTableOfItsFields) {
  const std::string text = TestHomeFolder() + "/button.txt";
  SampleServer server;
  ExpectCleanRun(server, OpenForm("Entry") + R"steps(
    click obj "bReport"
    click obj "bMethod"
    wait "bReport"
    key cmd+a
    type "name:=upper case(name)"
    key return
    type vFirm:=name
    file ")steps" + text + R"steps("
    menu 300 23
    key cmd+q
  )steps");
  // The names were typed without a table. The exported text has it before each of the three
  // fields, while vFirm, a variable, stays as it is.
  EXPECT_EQ(ReadTestFile(text),
            "[Companies]Name:=Upper case([Companies]Name)\nvFirm:=[Companies]Name\n");
  server.Stop();
  const std::string form = server.DumpForm("Entry");
  // In the form itself the same fields are shown without their table, so the longer names belong
  // to the exported text alone.
  EXPECT_NE(form.find("method bReport <<\nName:=Upper case(Name)\nvFirm:=Name\n"), form.npos)
      << form;
}

// On the clipboard, in one with a number, and among what was copied last; and back where it is
// from.
TEST(MethodEditorTest, CopiedCodeMeansTheSameFieldsInOtherMethods) {
  const std::string text = TestHomeFolder() + "/count.txt";
  SampleServer server;
  // The line is cut and pasted back before it is copied under a number, so the form's own method
  // has been through the clipboard too. In Count the ordinary paste comes first and the numbered
  // one after it.
  ExpectCleanRun(server, OpenForm("Entry") + R"steps(
    click obj "bReport"
    click obj "bMethod"
    wait "bReport"
    key cmd+a
    type vText:="Name"+name
    key return
    key cmd+a
    key cmd+x
    key cmd+v
    key cmd+a
    key shift+cmd+1
    key cmd+s
    key cmd+w
    key cmd+w
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "Count" x2
    wait "Method: Count"
    key cmd+a
    key cmd+v
    key cmd+1
    file ")steps" + text + R"steps("
    menu 300 23
    key cmd+q
  )steps");
  const std::string line = "vText:=\"Name\"+[Companies]Name\n";
  // Each of the two pastes brings its line with its end, so the caret stands in an empty third
  // line; exporting ends that one as well, which gives the last line break. The word in quotation
  // marks keeps out of it: only the field gets its table.
  EXPECT_EQ(ReadTestFile(text), line + line + "\n");
  server.Stop();
  const std::string form = server.DumpForm("Entry");
  EXPECT_NE(form.find("method bReport <<\nvText:=\"Name\"+Name\n"), form.npos) << form;
}

TEST(MethodEditorTest, AMethodOfASubtablesFormNamesItsFields) {
  const std::string database = PrepareSample();
  // Added at the end of the sample's form file, after PrepareSample and before the server starts
  // with that database. The stream is closed at the end of the statement, so nothing is missing
  // then.
  std::ofstream(TestHomeFolder() + "/forms/phones-entry.form", std::ios::app)
      << "method Number <<\nNumber:=Upper case(Number)\n>>\n";
  ServerProcess server(database);
  ExpectCleanRun(server, R"steps(
    wait "Companies"
    key cmd+y
    wait "Explorer"
    click obj "explo_find"
    type "Upper case(Num"
    idle 10
    click obj "explo_lh_list" "Number:=Upper case(Number)" x2
    wait "[People]Entry.Number"
    key end
    type +kind
    key cmd+q
  )steps");
  server.Stop();
  const std::string form = server.DumpForm("Entry");
  // "kind" was typed in small letters and without a table. It comes out as "Kind", so it was
  // recognized as a field of the subtable.
  EXPECT_NE(form.find("method Number <<\nNumber:=Upper case(Number)+Kind\n"), form.npos) << form;
}

using MethodsOfFormsTest = ProgramTest;
TEST_F(MethodsOfFormsTest, NameTheirFieldsWithTheTableOnceTheyLeave) {
  const SampleServer server;
  RunApplication(server, [] {
    const ZvFieldReference home = MakeFieldReference(GetTable(1), 0);
    // Lines are divided by "\r" here. A bare "name" gets the table of the home, one that names
    // another table keeps it, and the word in the comment isn't touched. The last line breaks off
    // after "+", so unfinished code has to come through as well.
    EXPECT_EQ(WithoutHome("name:=upper case(name)\r` Name\r[people]name:=name+", home),
              "[Companies]Name:=Upper case([Companies]Name)\r` Name\r"
              "[People]Name:=[Companies]Name+");
    const ZvFieldReference phones = MakeFieldReference(GetTable(2).Subtable(6), 0);
    // Number and Kind are fields of the subtable and get its full path. "name" isn't one of them,
    // so it stays as typed, although the table above has a field of that name.
    EXPECT_EQ(WithoutHome("number:=name+kind", phones),
              "[People]Phones'Number:=name+[People]Phones'Kind");
  });
}

class MethodDesktopTest : public ProgramTest, public testing::WithParamInterface<const char*> {
 protected:
  void SetUp() override {
    // Set before the fixture's own SetUp, so that what is set up there already finds this
    // language.
    setenv("LANG", GetParam(), 1);
    ProgramTest::SetUp();
  }
};
INSTANTIATE_TEST_SUITE_P(, MethodDesktopTest, testing::Values("en_US.UTF-8", "de_DE.UTF-8"));

// For every stored method two detours have to give the same bytes: edited in place, and pasted as
// text into a document without a table. The second holds because stored code doesn't depend on
// whether a field's table was written out.
TEST_P(MethodDesktopTest, WritesWhatIsStoredAsTheSameCode) {
  const SampleServer server;
  RunApplication(server, [] {
    const StPseudoResFile structure(StructurePseudoResFile());
    int32_t methods = 0;
    for (const CodeOwner& owner : std::vector<CodeOwner>(ListCodeOwners())) {
      const Handle stored = GetPseudoResource("CCZv"_4, owner.code);
      // Owners without stored code are passed over, and don't count for the number below.
      if (!stored) continue;
      const std::string bytes(BytesOfHandle(stored));
      const ZvFieldReference home = MakeFieldReference(owner.item.table, 0);
      EXPECT_EQ(TouchLines(bytes, home), bytes) << NameOfCode(owner).View();
      EXPECT_EQ(MoveOut(bytes, home), bytes) << NameOfCode(owner).View();
      ++methods;
    }
    // Without this the test would pass if the loop found no code to compare.
    EXPECT_GT(methods, 30);
  });
}

// --- Four ways to the same code ---

// Each kind of word. No blank stands before a quotation mark: scripts couldn't type it.
const std::string kAllWords =
    R"(` Grüße an alle, in einem Kommentar, der viel länger ist als achtzig Zeichen, und der darum aus zwei Stücken besteht
If ((Records in table([Companies])>100) | ($total#1.5))
$total:=$total+(aAmounts{$i}*1234567.891)-0.000012
Case of
: ($1<=-3)
[People]Name:="Jörg \"JJ\" \\ Groß"+Character(13)
: (<>isOpen & Not(vPaid))
[People]Phones'Number:=vName[[2]]
Else
$text:="01234567890123456789012345678901234567890123456789012345678901234567890123456789 and on"
End case
End if
For ($i;1;10;2)
$day:=!12/31/2004!+$i  ` the last day
$time:=?08:30:00?
End for
Repeat
$place:=->[Companies]Name
$place->:=Upper case($place->)
Until (Parameter count%2=0)
While ($a^2>=$b)
$kind:=Column chart
$error:=Chart dialog($page;1)
vPicture:=vPicture*+vLogo
Relay($kind;"x")

End while
)";

// As a script's user has to.
std::string TypeLines(std::string_view text) {
  // "End if\nElse\n" becomes: type End, type " ", type if, key return, type Else. The last line
  // break gives no Return, as it would add an empty line. The text has to end with a blank or a
  // line break, as kAllWords does, because the character at "end" is read without asking whether
  // one was found.
  std::string script;
  for (size_t at = 0; at < text.size();) {
    const size_t end = text.find_first_of(" \n", at);
    // Two blanks in a row, or an empty line, leave an empty word here, for which there is nothing
    // to type.
    if (end > at) script += "type " + std::string(text.substr(at, end - at)) + "\n";
    script += text[end] == ' ' ? "type \" \"\n" : end + 1 < text.size() ? "key return\n" : "";
    at = end + 1;
  }
  return script;
}

class SameCodeTest : public ProgramTest, public testing::WithParamInterface<const char*> {
 protected:
  // Only the language is set here. The fixture's own SetUp is called in the test, after the
  // client's run.
  void SetUp() override { setenv("LANG", GetParam(), 1); }
};
INSTANTIATE_TEST_SUITE_P(, SameCodeTest, testing::Values("en_US.UTF-8", "de_DE.UTF-8"));

TEST_P(SameCodeTest, ComesFromTypedPastedImportedAndCompiledTexts) {
  const std::string database = PrepareSample(), text = TestHomeFolder() + "/words.txt";
  // Count gets its text from the sample's file, which has to be replaced before the server starts
  // with it; the other file is the one that Staff imports. Opening them for writing drops what
  // they held.
  for (const std::string& file : {TestHomeFolder() + "/methods/count.txt", text})
    std::ofstream(file) << kAllWords;
  const ServerProcess server(database);
  // Starts and ends with the Explorer in front and its list of methods showing, so that these
  // parts can follow one another in any number. The old text is selected first, and whatever the
  // steps bring in replaces it.
  const auto change = [](const std::string& method, const std::string& steps) {
    return "click obj \"explo_lh_list\" \"" + method + "\" x2\nwait \"Method: " + method +
           "\"\nkey cmd+a\n" + steps + "idle 5\npng " + method +
           ".png\nkey cmd+w\nwait \"Explorer\"\n";
  };
  // Count is opened only to copy its text and isn't changed, so its code remains what was made
  // from the file. It comes first because Report needs the clipboard; then Staff imports the text,
  // and Access has it typed word by word.
  ExpectCleanRun(server, kOpenCount + "key cmd+a\nkey cmd+c\nkey cmd+w\nwait \"Explorer\"\n" +
                             change("Report", "key cmd+v\n") +
                             change("Staff", "file \"" + text + "\"\nmenu 300 22\n") +
                             change("Access", TypeLines(kAllWords)) + "key cmd+q\n");
  // Called only now, when the client has quit and the four methods are stored.
  ProgramTest::SetUp();
  RunApplication(server, [] {
    const StPseudoResFile structure(StructurePseudoResFile());
    std::map<std::string, std::string> codes;
    // The first bytes of each code, as many as a Rect has, are left out of the comparison, so the
    // methods may differ there. A method without stored code gets no entry.
    for (const MethodRecord& method : ProjectMethods())
      if (const Handle stored = GetPseudoResource("CCZv"_4, method.codeId))
        codes[std::string(method.name.View())] = BytesOfHandle(stored).substr(sizeof(Rect));
    // Asking the map for a name that it doesn't have yields an empty string, so four missing codes
    // would be equal. The size of the first one rules that out for all the comparisons after it.
    EXPECT_GT(codes["Count"].size(), 1000u);
    EXPECT_EQ(codes["Report"], codes["Count"]);
    EXPECT_EQ(codes["Staff"], codes["Count"]);
    EXPECT_EQ(codes["Access"], codes["Count"]);
  });
}

}  // namespace
}  // namespace zv
