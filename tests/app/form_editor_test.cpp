// Forms are drawn in the real program, and stored as they were drawn.

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Scripts of clicks, keys and menu choices are played in the client, and the text that the server
// then dumps is checked. Most tests go through Work, which plays one session and returns the form
// as stored. The server outlives a session, so a later Work in the same test starts from what the
// earlier one stored. Two such texts are compared whole or through NewLines. Where a form's text
// can't show the result, windows, pictures, other files or the whole database are checked instead.
class FormEditorTest : public testing::Test {
 protected:
  // What is stored of the form when the user has done this and quit.
  std::string Work(const std::string& form, const std::string& steps) {
    // The newline before the last key lets steps end anywhere or be empty: Work("Entry", "") opens
    // the form and quits, which gives the text to compare with. Many scripts never press cmd+s, so
    // the tests count on quitting to store the changes.
    ExpectCleanRun(server, OpenForm(form) + steps + "\nkey cmd+q\n");
    // The form is dumped between Stop and Restart, and the server is up again on return. A caller
    // that wants another dump has to stop it once more.
    server.Stop();
    std::string stored = server.DumpForm(form);
    server.Restart();
    return stored;
  }
  // The lines that only the second text has.
  static std::string NewLines(const std::string& before, const std::string& after) {
    // Order and loss don't show here: a line that has moved or gone adds nothing to the result. A
    // line also counts as old where it is the end of a longer old line, since only the newline
    // behind it is matched. To catch those cases, compare the whole texts.
    std::stringstream lines(after);
    std::string line, fresh;
    while (std::getline(lines, line))
      if (before.find(line + "\n") == std::string::npos) fresh += line + "\n";
    return fresh;
  }

  // gtest makes a new fixture for each test, so sessions share this server within one test but not
  // across tests.
  SampleServer server;
};

// Three sessions build on each other: the first sets title and width, the second changes the width
// to 99, and the third has to arrive at the text of the first again.
TEST_F(FormEditorTest, WhatIsSetInTheListRunsIsStoredAndCanBeTakenBackAfterSaving) {
  const std::string first = Work("Entry", "");
  EXPECT_NE(first.find("vRating:=[Companies]Rating+1"), first.npos) << first;
  const std::string changed = Work("Entry", R"steps(
    click obj "bAsk"
    click obj "listProps" "Title"
    type "Call"
    key return
    click obj "listProps" "Width"
    type "130"
    key return
    click obj "listProps" "Width"
    type "-5"
    key return
    png changed.png
    click obj "T22"
    wait "Entry for Companies"
    png running.png
  )steps");
  // The whole result is compared, so this is the one line that differs. Its width is 130: the -5
  // that was entered last has left no trace.
  EXPECT_EQ(NewLines(first, changed), "button bAsk \"Call\" at 228,117 130x20 font=1,12,0 tab\n");

  // A refused value stays until the user knows why.
  const std::string refused = Work("Entry", R"steps(
    click obj "bAsk"
    click obj "listProps" "Width"
    type "-5"
    click obj "bCancel"
    png refused.png
    type "99"
    click obj "bCancel"
  )steps");
  // The first click on bCancel doesn't get past the -5. The 99 then typed takes its place, and the
  // second click sets it. The comparison is with the text of the first session, which already has
  // the title "Call".
  EXPECT_EQ(NewLines(changed, refused), "button bAsk \"Call\" at 228,117 99x20 font=1,12,0 tab\n");

  // The width goes from 99 back to 130. The drag is stored by cmd+s, and cmd+z has to take back
  // just that drag although it is already saved. The second drag is given up by Escape while the
  // button is still down, so the release must not move anything.
  const std::string back = Work("Entry", R"steps(
    click obj "bAsk"
    click obj "listProps" "Width"
    type "130"
    key return
    drag "Form: Entry" 320 191 350 250
    key cmd+s
    idle 10
    key cmd+z
    press "Form: Entry" 320 191
    move "Form: Entry" 270 300
    move "Form: Entry" 310 320
    key escape
    release
  )steps");
  // Equality of the whole texts also shows lost or reordered lines, which NewLines would pass
  // over.
  EXPECT_EQ(back, changed);
}

// No typed value is followed by Return. Each time another action comes next, and it has to set the
// value first: a button of the list, another object from the popup, another page, a menu command,
// the arrange popup, a tool dragged into the page. At the end comes a -5, which has to hold up the
// click on pl_b_plus until 99 replaces it.
TEST_F(FormEditorTest, WhatIsTypedInTheListIsSetBeforeAnotherObjectPageOrCommand) {
  const std::string first = Work("Entry", "");
  const std::string changed = Work("Entry", R"steps(
    click obj "bReport"
    click obj "listProps" "Title"
    type "By Step"
    click obj "pl_b_plus"
    click obj "bExport"
    click obj "listProps" "Name"
    type "bRenamed"
    click obj "dropObject"
    popup "bSheet"
    click obj "listProps" "Title"
    type "By Page"
    click obj "T40"
    click obj "T41"
    click obj "bStatement"
    click obj "listProps" "Title"
    type "By Menu"
    menu "Object" "Bring to Front"
    click obj "bDelete"
    click obj "listProps" "Title"
    type "By Arrange"
    click obj "fe_arrange"
    popup "Send to Back"
    click obj "bCancel"
    click obj "listProps" "Title"
    type "By Drop"
    press obj "tool80"
    move "Form: Entry" 30 300
    move "Form: Entry" 170 400
    release
    click obj "bAsk"
    click obj "listProps" "Width"
    type "-5"
    click obj "pl_b_plus"
    png refused.png
    key cmd+a
    type "99"
    click "Form: Entry" 863 108
    png kept.png
  )steps");
  const std::string fresh = NewLines(first, changed);
  // Just the beginnings of the lines are looked for, as the commands in between may change the
  // rest. The space after bRenamed ends the name, so a longer name wouldn't do. The line of bAsk
  // goes on to its width, because there the number is the point.
  for (const char* line :
       {"button bReport \"By Step\"", "button bRenamed ", "button bSheet \"By Page\"",
        "button bStatement \"By Menu\"", "button bCancel \"By Drop\"",
        "button bDelete \"By Arrange\"", "button bAsk \"Ask Office\u2026\" at 228,117 99x20"})
    EXPECT_NE(fresh.find(line), fresh.npos) << line << "\n" << fresh;
}

// Brings the form's window back to the front after a method window was opened, so that the next
// keys and menus go to the form. It ends with a newline, so more steps can follow directly.
constexpr char kBackToForm[] = "click \"Form: Entry\" 20 8\nidle 5\n";

// The method's window stays open with unsaved text while its object is cut and pasted, and typing
// goes on in it afterwards. The first literal is wrapped in std::string because two character
// arrays can't be joined with +.
TEST_F(FormEditorTest, AMethodThatIsBeingWrittenMovesWithItsObject) {
  const std::string stored = Work("Entry", std::string(R"steps(
    click obj "bAsk"
    click obj "bMethod"
    wait "bAsk"
    type "vBefore:=1"
    key return
  )steps") + kBackToForm + R"steps(
    click obj "bAsk"
    key cmd+x
    key cmd+v
    menu "Window" "bAsk"
    type "vAfter:=2"
    key return
    key cmd+s
  )steps" + kBackToForm + R"steps(
    key cmd+w
    gone "Form: Entry"
    wait "bAsk"
    png moved.png
  )steps");
  // Both typed lines stand in order above the call that the method had before. The window was thus
  // still tied to the pasted object, and the first line was not lost with the cut one.
  EXPECT_NE(stored.find("method bAsk <<\nvBefore:=1\nvAfter:=2\nAskOffice\n"), stored.npos)
      << stored;
}

// The method is not saved before Duplicate, so the copy can't get the new line from what is
// stored. It has to come from the open window.
TEST_F(FormEditorTest, CopiesHaveTheMethodThatIsBeingWritten) {
  const std::string stored = Work("Entry", std::string(R"steps(
    click obj "bAsk"
    click obj "bMethod"
    wait "bAsk"
    type "vNew:=1"
    key return
  )steps") + kBackToForm + R"steps(
    click obj "bAsk"
    menu "Object" "Duplicate"
  )steps");
  // The copy is called bAsk1, the old name with a number behind it. Its method has the typed line
  // and the old call.
  EXPECT_NE(stored.find("method bAsk1 <<\nvNew:=1\nAskOffice\n"), stored.npos) << stored;
}

// The method is saved into the form and its window closed, then cmd+z in the form takes the method
// away from Turnover. Moving bAsk afterwards is a further change. What Work returns is dropped,
// since the text is expected outside the form, as a method named after the object.
TEST_F(FormEditorTest, AWrittenMethodWhoseObjectHasLostItBecomesOneOfTheProject) {
  Work("Entry", std::string(R"steps(
    click obj "Turnover"
    click obj "bMethod"
    wait "Turnover"
    type "name:=name"
    key return
    key cmd+s
    key cmd+w
  )steps") + kBackToForm +
                    R"steps(
    key cmd+z
    click obj "bAsk"
    key right
    key cmd+w
    wait "Delete"
    png asked.png
    key return
    gone "Form: Entry"
  )steps");
  // Work has started the server again, so it is stopped for this dump and restarted for the export
  // below.
  server.Stop();
  const std::string database = server.Dump();
  EXPECT_NE(database.find("method \"Method Turnover\" noweb"), database.npos) << database;
  server.Restart();
  const std::string file = TestHomeFolder() + "/kept.txt";
  ExpectCleanRun(server, ExportMethod("Method Turnover", file));
  std::string line;
  std::getline(std::ifstream(file), line);
  // "name" was typed without a table, which is enough in a form of Companies. A method of the
  // project has no such table, so the exported line has to name it on both sides.
  EXPECT_EQ(line, "[Companies]Name:=[Companies]Name");
}

// The window of Active holds unsaved text that comes before a call of ShowState. Renaming that
// method in the Explorer has to change the call without losing the typed line, and so does taking
// the renaming back.
TEST_F(FormEditorTest, AMethodThatIsBeingWrittenFollowsANewNameThereAndBack) {
  constexpr char kRename[] = R"steps(
    click obj "Active"
    click obj "bMethod"
    wait "Active"
    type "vNew:=1"
    key return
    menu 1600 1
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "ShowState"
    click obj "explo_rename"
    key cmd+a
    type "ShowAll"
    key return
    click obj "bOK"
    wait obj "explo_lh_list" "ShowAll"
  )steps";
  // The wait after cmd+z holds the session until the list shows the old name again. Quitting
  // earlier could store the form in between.
  const std::string back =
      Work("Entry", std::string(kRename) + "key cmd+z\nwait obj \"explo_lh_list\" \"ShowState\"\n");
  EXPECT_NE(back.find("method Active <<\nvNew:=1\nShowState\n"), back.npos) << back;
  const std::string renamed = Work("Entry", kRename);
  // The line stands twice because the first session has already stored one, and kRename types it
  // again. The order of the two sessions therefore matters.
  EXPECT_NE(renamed.find("method Active <<\nvNew:=1\nvNew:=1\nShowAll\n"), renamed.npos) << renamed;
}

// Entry has a changed title that isn't saved when the form Steps, which it inherits, gets the name
// Browse and is saved. Entry must take over the new name and still keep its own change.
TEST_F(FormEditorTest, AnOpenFormFollowsTheNewNameOfTheOneThatItInherits) {
  const std::string stored = Work("Entry", R"steps(
    click obj "bAsk"
    click obj "listProps" "Title"
    type "Call"
    key return
    menu 1600 1
    wait "Explorer"
    click obj "explo_lh_list" "Steps" x2
    wait "Form: Steps"
    idle 10
    click obj "listProps" "Name"
    type "Browse"
    key return
    key cmd+s
    idle 10
  )steps");
  // Both checks are needed: reading Entry anew from the server would give the new name but lose
  // "Call", and leaving it alone would keep "Call" with the old name.
  EXPECT_NE(stored.find("inherits \"Browse\""), stored.npos) << stored;
  EXPECT_NE(stored.find("button bAsk \"Call\""), stored.npos) << stored;
}

// Each version of a form that users change has a number of its own, which the editor doesn't
// choose.
TEST_F(FormEditorTest, SavingAFormForUsersKeepsWhatCanBeTakenBack) {
  // The title is set last, so a single cmd+z after saving has to take back the title and leave the
  // setting for users as it is.
  const std::string steps = R"steps(
    click obj "listProps" "Changed by Users"
    type "Yes"
    key return
    click obj "bAsk"
    click obj "listProps" "Title"
    type "Call"
    key return
    key cmd+s
    idle 10
  )steps";
  const std::string stored =
      Work("Entry", steps + "png saved.png\nkey cmd+z\nkey cmd+s\nidle 10\n");
  // The title is the old one again although "Call" had been saved. The second cmd+s saves after
  // the undo, so this form is saved twice in one session.
  EXPECT_NE(stored.find("button bAsk \"Ask Office"), stored.npos) << stored;
}

// Only where it is chosen: Control may be held for whatever the next click does.
TEST_F(FormEditorTest, AValueChosenWithControlIsThatOfAllEvents) {
  // On bAsk the value is picked from the list of values with the key held. On bSheet it is typed,
  // and the key is held for the click on bStatement that sets it. The first must reach the other
  // events, the second must not.
  const std::string changed = Work("Entry", R"steps(
    click obj "bAsk"
    click "Form: Entry" 914 108            # the events
    idle 4
    click obj "listProps" "Click"
    click "Form: Entry" 896 81             # the list of values
    idle 4
    click "Form: Entry" 760 118 cmd        # "No"
    idle 4
    png no_events.png
    click obj "bSheet"
    click obj "listProps" "Click"
    type "No"
    click obj "bStatement" cmd
    idle 4
  )steps");
  // Gives the " on=" part of a button's line, up to the next space or newline, or "" if the line
  // has none. A match behind the end of the line belongs to another object and is ignored. The
  // search for the end starts at from + 1 because " on=" itself begins with a space.
  const auto events = [&](const std::string& button) {
    const size_t line = changed.find("button " + button), end = changed.find('\n', line);
    const size_t from = changed.find(" on=", line);
    return from < end ? changed.substr(from, changed.find_first_of(" \n", from + 1) - from) : "";
  };
  // Commas part the entries, so more than five commas are at least seven events.
  EXPECT_GT(std::ranges::count(events("bAsk"), ','), 5) << changed;
  EXPECT_EQ(std::ranges::count(events("bSheet"), ','), 0) << changed;
  // Without this, a button with no entry at all would pass as well, since it has no comma either.
  // Together the two lines ask for exactly one.
  EXPECT_NE(events("bSheet"), "") << changed;
}

// It isn't done, so it can't be taken back either, and what was can still be done again.
TEST_F(FormEditorTest, WhatWasOnlyTriedIsNoStep) {
  // The width is set and taken back, then an alignment is applied and cancelled, and the last menu
  // command does the width again. Had the trial counted as a new step, there would be nothing left
  // to do again.
  const std::string first = Work("Entry", "");
  const std::string changed = Work("Entry", R"steps(
    click obj "bAsk"
    click obj "listProps" "Width"
    type "130"
    key return
    menu 1500 1
    idle 4
    click obj "bAsk"
    click obj "bSheet" shift
    menu 109 11
    wait "Align"
    click obj "h1"
    click obj "bApply"
    idle 4
    png tried.png
    click obj "bCancel"
    idle 4
    menu 1500 2
    idle 4
  )steps");
  EXPECT_EQ(NewLines(first, changed),
            "button bAsk \"Ask Office\xE2\x80\xA6\" at 228,117 130x20 font=1,12,0 tab\n");
}

TEST_F(FormEditorTest, PropertiesAreSetByKeysAlone) {
  const std::string first = Work("Entry", "");
  const std::string changed = Work("Entry", R"steps(
    key tab                        # the object, by its name
    key down
    type "bA"
    key return
    key tab
    key tab
    key tab                        # the menu of orders
    key tab                        # the list, where letters choose a row
    type "ti"
    key shift+tab                  # the value of its row
    type "Call"
    key return
    idle 4
    png by_keys.png
  )steps");
  const std::string lines = NewLines(first, changed);
  // Position 0 means that the changed line is the first new one, and the count below makes it the
  // only one. The place 228,117 is unchanged, so no arrow key has moved the button by mistake.
  EXPECT_EQ(lines.find("button bAsk \"Call\" at 228,117 "), 0u) << lines;
  EXPECT_EQ(std::count(lines.begin(), lines.end(), '\n'), 1) << lines;
}

// After the drawing, focus goes to another object and back, and the title is typed in a popup that
// Escape closes. The place isn't checked, because the arrow keys move the new object.
TEST_F(FormEditorTest, AnObjectIsDrawnMovedAndSetByKeysAlone) {
  const std::string first = Work("Entry", "");
  const std::string changed = Work("Entry", R"steps(
    click "Form: Entry" 600 560
    key b                          # the tool for buttons
    key return
    key down
    key cmd+tab                    # to the first object, and back
    key cmd+shift+tab
    popup "Properties"
    key shift+f10
    type "Drawn"
    key escape                     # keeps what was typed
    key right
  )steps");
  const std::string lines = NewLines(first, changed);
  EXPECT_NE(lines.find("\"Drawn\" at "), lines.npos) << lines;
  // One new line means that the keys meant for the drawn button changed no other object, not even
  // the first one that cmd+tab reached.
  EXPECT_EQ(std::count(lines.begin(), lines.end(), '\n'), 1) << lines;
}

// The waits are the test: a single click on bMethod has to open a window for each of the two
// buttons. The form's text doesn't matter here.
TEST_F(FormEditorTest, TheMethodsOfAllSelectedObjectsOpen) {
  Work("Entry", R"steps(
    click obj "bAsk"
    click obj "bSheet" shift
    click obj "bMethod"
    wait "bAsk"
    wait "bSheet"
  )steps");
}

TEST_F(FormEditorTest, TheFormOfASubformsRowsOpens) {
  ExpectCleanRun(server, OpenForm("Entry") + R"steps(
    click obj "People" right
    popup "Open Form"
    wait "Form: Names"
    key cmd+q
  )steps");
}

// The Object menu shows them as lines.
TEST_F(FormEditorTest, LineWidthsAreChosenFromTheMenu) {
  // F10 and the arrows walk through the menu bar into the submenu of widths, and two steps down
  // there lead to 3. The drawn object is still selected, so the command applies to it.
  const std::string first = Work("Entry", "");
  const std::string drawn = Work("Entry", R"steps(
    click obj "tool170"
    drag "Form: Entry" 390 400 490 460
    key f10
    key left
    key left
    key left
    key left
    key down
    key down
    key down
    key down
    key right
    png widths.png
    key down
    key down
    key return
    idle 4
  )steps");
  EXPECT_NE(NewLines(first, drawn).find("pen=3"), std::string::npos) << NewLines(first, drawn);
}

// Menus have a cell for each; one has the colours of lines above those of what lies behind them.
TEST_F(FormEditorTest, ColoursAndPatternsAreChosenFromTheMenu) {
  // Each of the three menus leaves its own mark on the new object's line: two colours and a
  // pattern. The rest of the script looks at the menu bar while the Explorer is in front.
  const std::string first = Work("Entry", "");
  const std::string drawn = Work("Entry", R"steps(
    click obj "tool170"
    drag "Form: Entry" 390 400 490 460
    idle 5
    menu 112 20                            # Fill, Colour
    menu 114 5                             # Text, Colours
    menu 115 9                             # Fill Pattern
    idle 5
    png cells.png
    menu 1601 "Explorer"
    idle 10
    tree explorer.txt
    menu 1601 "Form: Entry"
  )steps");
  const std::string line = NewLines(first, drawn);
  for (const char* look : {"color=FFFF33", "back=FF66CC", "fill="})
    EXPECT_NE(line.find(look), std::string::npos) << line;
  // The tree was written with the Explorer in front, where the Object menu must be absent. The
  // quotes are part of what is looked for, so a longer name that contains the word doesn't count.
  EXPECT_EQ(ReadScriptFile("explorer.txt").find("\"Object\""), std::string::npos)
      << "a menu of grids alone";
}

// Text4 is retyped in place, a new text gets a field inserted behind its typed word, and bAsk is
// sized by a click on its handle instead of a drag.
TEST_F(FormEditorTest, TextsAreTypedWhereTheyStand) {
  const std::string first = Work("Entry", "");
  const std::string typed = Work("Entry", R"steps(
    click obj "Text4" x2
    type "Mobile:"
    key escape
    key t
    drag "Form: Entry" 80 370 170 386
    type "New"
    popup "Phone"
    click "Form: Entry" 85 376 opt
    click obj "bAsk"
    click "Form: Entry" 402 202 cmd    # its lower right handle: as large as its title needs
    png typed.png
  )steps");
  const std::string lines = NewLines(first, typed);
  EXPECT_NE(lines.find("text Text4 \"Mobile:\" at 20,120 90x17"), std::string::npos) << lines;
  EXPECT_NE(lines.find(" \"New<Phone>\" at "), std::string::npos) << lines;
  EXPECT_NE(lines.find(" at 228,117 96x20 "), std::string::npos) << lines;
}

// After "Prices" is typed, cmd+a and cmd+x have to act on the name in the palette. If they reached
// the form, its objects would be cut and cmd+s would store that. The whole texts are compared, so
// lost lines show too.
TEST_F(FormEditorTest, WhatIsTypedInThePaletteOfLayersIsEditedWithoutTheForm) {
  const std::string before = Work("Entry", "");
  EXPECT_EQ(Work("Entry", R"steps(
    menu 289 4
    click obj "fe_calque2"
    key cmd+a
    type "Prices"
    key cmd+a
    key cmd+x
    png layers.png
    key cmd+s
  )steps"),
            before);
}

// The first button is dragged from the tools, the second drawn after key b. That key comes right
// after a value was entered in the list, and must choose the tool instead of being typed there.
TEST_F(FormEditorTest, ToolsAreDraggedIntoThePageAndReachedByKeysAfterAValue) {
  const std::string first = Work("Entry", "");
  const std::string changed = Work("Entry", R"steps(
    press obj "tool80"
    move "Form: Entry" 30 300
    move "Form: Entry" 170 400
    release
    idle 4
    click obj "listProps" "Title"
    type "Dragged"
    key return
    key b
    drag "Form: Entry" 44 440 170 460
    png tools.png
  )steps");
  const std::string lines = NewLines(first, changed);
  EXPECT_NE(lines.find("\"Dragged\" at "), std::string::npos) << lines;
  // One of the two would reach over the left edge of the page, and ends at x = 0 instead of a
  // negative place.
  EXPECT_NE(lines.find(" at 0,"), std::string::npos) << "not left of the page\n" << lines;
}

// The command is left without its closing quote, because the theme's row reads differently once it
// is folded and each session adds its own ending. The first folds it, the second finds it folded
// and opens it again.
TEST_F(FormEditorTest, FoldedThemesStayFoldedTheNextTime) {
  const std::string theme = "click obj \"listProps\" \"Place and Size";
  const std::string isFolded = "gone obj \"listProps\" \"Width\"\n";
  Work("Entry", "click obj \"bAsk\"\n" + theme + "\"\n" + isFolded);
  Work("Entry", "click obj \"bAsk\"\nidle 10\n" + isFolded + theme +
                    " \xC9\"\nwait obj \"listProps\" \"Width\"\n");
}

// The picture taken right after the style's change is compared with one taken after the rulers
// were hidden and shown, which draws the form anew. Text1 is selected again before the comparison,
// as the selection shows in the picture too.
TEST_F(FormEditorTest, AnOpenFormShowsAStyleThatHasChanged) {
  Work("Data Sheet", R"steps(
    click obj "Text1"
    menu 162 7
    wait "Toolkit: Text Styles"
    click obj "bat_lh_styles" "Heading"
    click obj "_bat_styles_size_Mac"
    key cmd+a
    type "20"
    click obj "bCancel"
    gone "Toolkit: Text Styles"
    idle 20
    png styled.png
    menu 105 5                             # hides the rulers, and shows them again
    idle 4
    menu 105 5
    click obj "Text2"
    click obj "Text1"
    idle 20
    same styled.png
  )steps");
}

TEST_F(FormEditorTest, ColumnsOfListBoxesAreDragged) {
  const std::string first = Work("Products", "");
  const std::string changed = Work("Products", R"steps(
    click obj "lProducts"
    drag "Form: Products" 490 121 290 121   # beside one that users don't see
    drag "Form: Products" 302 121 352 121
    png columns.png
  )steps");
  // The first drag moves the price in front of the name, and the second goes 50 to the right and
  // leaves it 150 wide. If that text were missing, find would give npos, the largest value, and
  // the comparison would fail.
  EXPECT_LT(changed.find("aPrice \"Price\" width=150"), changed.find("aName \"Product\""));
  // The name's own line has to stay as it was. That it now comes later is no new line for
  // NewLines.
  EXPECT_EQ(NewLines(first, changed).find("aName"), std::string::npos);
}

TEST_F(FormEditorTest, ColumnsOfListBoxesAreDeletedOneByOne) {
  // There is one click for two deletions, so after the first the next column has to be selected by
  // itself. The list box must not go instead, which the column aGroup shows at the end.
  const std::string changed = Work("Products", R"steps(
    click obj "lProducts"
    click "Form: Products" 290 121
    key delete
    key delete
    png deleted.png
  )steps");
  EXPECT_EQ(changed.find("column aName"), std::string::npos);
  EXPECT_EQ(changed.find("column aPrice"), std::string::npos);
  EXPECT_NE(changed.find("column aGroup"), std::string::npos) << changed;
}

TEST_F(FormEditorTest, AButtonGetsTheKeyThatIsPressed) {
  // In this dialog Escape is a key like others and doesn't close it. The combination pressed after
  // it replaces it, and that is what bOK stores.
  const std::string changed = Work("Entry", R"steps(
    popup "bAsk"
    click obj "dropObject"
    menu 288 36
    wait "Keyboard Shortcut"
    key escape
    key cmd+shift+k
    png shortcut.png
    click obj "bOK"
  )steps");
  EXPECT_NE(changed.find("key=\"cmd+shift+K\""), std::string::npos) << changed;
}

TEST_F(FormEditorTest, FieldsAreDraggedOutOfTheExplorer) {
  // The Explorer is first dragged aside, so that it doesn't cover the place in the form where the
  // field is dropped.
  const std::string changed = Work("Entry", R"steps(
    menu 1601 7
    wait "Explorer"
    idle 4
    drag @ 400 108 880 108
    click obj "explo_pages" "Tables"
    click obj "explo_lh_list" "People"
    key right
    press obj "explo_lh_list" "Hours"
    move @ 600 450
    move @ 200 480
    release
    idle 4
    png dropped.png
  )steps");
  // Field 5 of table 2 is Hours of People, dropped into a form of another table. It therefore has
  // to be stored with its table's number.
  EXPECT_NE(changed.find("field [2]5 at "), std::string::npos) << changed;
}

// Fields are known by their names there, methods and columns come along.
TEST_F(FormEditorTest, ObjectsAreCopiedToAnotherDatabase) {
  // The file is closed at the end of the statement, as the stream is a temporary. It must be
  // complete before the other server starts and reads its forms from it.
  std::ofstream(TestHomeFolder() + "/entry.form") << "form \"Entry\"\nfield Name at 10,10 100x20\n";
  std::ofstream(TestHomeFolder() + "/list.form")
      << "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
         "field Name at 2,1 100x18\n";
  ServerProcess other(
      "database \"Other\"\n"
      "table 1 \"Companies\"\n"
      "  field 1 \"Name\" alpha 20\n"
      "  field 2 \"Phone\" alpha 20\n"
      "form 1 \"Entry\" input from entry.form\n"
      "form 1 \"List\" output from list.form\n"
      "user 1 \"Designer\"\n"
      "user 2 \"Administrator\"\n");
  // Copies what is selected, connects to the other server and pastes into its form Entry. The
  // clipboard has to outlast the change of database. The literal is interrupted inside the quotes
  // of the type command to put in the address.
  const std::string paste = R"steps(
    key cmd+c
    menu 142 1
    wait "Connect to a Server"
    click "Connect to a Server" 300 22
    click obj "vAddress"
    type ")steps" + other.Address() +
                            R"steps("
    click obj "vBaseName"
    type "Other"
    key return
    wait "Companies: 0 of 0"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Forms"
    click obj "explo_lh_list" "Companies"
    key right
    click obj "explo_lh_list" "Entry" x2
    wait "Form: Entry"
    key cmd+v
    idle 10
    png pasted.png
    key cmd+q
  )steps";
  ExpectCleanRun(server, OpenForm("Entry") + R"steps(
    click obj "bSheet"
    click "Form: Entry" 230 191 shift
    click "Form: Entry" 230 223 shift
    png chosen.png
  )steps" + paste);
  // The second run pastes into the same form, which by then has the objects of the first. One dump
  // at the end can therefore show both.
  ExpectCleanRun(server, OpenForm("Products") + "click obj \"lProducts\"\n" + paste);
  other.Stop();
  // Companies has two fields there. A field that exists in both keeps its name and becomes [1]2,
  // and one that is missing there is stored with number 0.
  const std::string pasted = other.DumpForm("Entry");
  // There is no such field as the third one.
  for (const char* line :
       {"field [1]2 at ", "field [1]0 at ", "button bSheet \"Data Sheet\"", "method bSheet",
        "listbox lProducts at ", "column aPrice \"Price\"", "method lProducts"})
    EXPECT_NE(pasted.find(line), pasted.npos) << line << " isn't in\n" << pasted;
}

}  // namespace
}  // namespace zv
