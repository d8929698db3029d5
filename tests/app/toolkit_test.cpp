// What all forms share is changed in the real program, and stored as it was shown.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <regex>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The start of most scripts: the list of companies must be there with all its records before the
// Explorer is asked for, from which the toolkit's pages are opened.
constexpr char kOpen[] = R"steps(
  wait "Companies: 120 of 120"
  menu 1702 1
  wait "Explorer"
)steps";

// Runs a client against a server of the test's own and compares what is stored afterwards as text.
// Work may be called once in a test, and last, because it stops the server. Dumps can still be
// made after that.
class ToolKitTest : public testing::Test {
 protected:
  // What is stored when the user has done this and quit.
  std::string Work(const std::string& steps) {
    // Quitting is part of the test: what is still being typed in an open window has to be stored
    // on the way out.
    ExpectCleanRun(server, kOpen + steps + "\nkey cmd+q\n");
    server.Stop();
    return server.Dump();
  }
  static bool Has(const std::string& stored, const std::string& text) {
    // The text must begin a line, so indented lines have to be given with their spaces. It needn't
    // reach the end of the line, which is why many of the texts end with a quote or a line break.
    return stored.find("\n" + text) != std::string::npos;
  }

  // The server goes on, but stores nothing while `isRefused`.
  void Refuse(bool isRefused) const { server.Refuse(isRefused ? "26 -10605" : ""); }

  SampleServer server;
};

// The new user is the third one, behind the two of the sample, so row 3 of the members is "Zoë".
// The mark is undone and done again. Then she is to be called "Designer", a name that is taken: it
// is refused, and Escape brings the old one back, under which the group must list her.
TEST_F(ToolKitTest, UsersBelongToGroupsAndNamesAreTheirOwn) {
  const std::string stored = Work(R"steps(
    menu 162 1
    wait "Toolkit: Users"
    click obj "bat_bNew"
    type "Zoë"
    click obj "bat_bEditor2"
    wait "Toolkit: Groups"
    click obj "bat_bNew"
    type "Office"
    click obj "bat_isMember" 3
    idle 40
    key cmd+z
    idle 40
    key cmd+shift+z
    idle 40
    click obj "bat_bEditor1"
    wait "Toolkit: Users"
    click obj "bat_lh_users" 3
    click obj "bat_user_name"
    key cmd+a
    type "Designer"
    key tab
    click obj "bat_lh_users" 1
    key escape
    click obj "bCancel"
    gone "Toolkit: Users"
  )steps");
  EXPECT_TRUE(Has(stored, "group \"Office\" \"Zoë\"")) << stored;
}

// He has gone on from the name, which is still shown.
TEST_F(ToolKitTest, ClosingLeadsBackToANameThatWasRefused) {
  // A style "Heading" exists already, so Return can't store the name. Tab leaves the field, and
  // the first "bCancel" goes back into it instead of closing, so that "Poster" replaces the
  // refused name. The second one closes the window.
  const std::string stored = Work(R"steps(
    menu 162 7
    wait "Toolkit: Text Styles"
    click obj "bat_bNew"
    key cmd+a
    type "Heading"
    key return
    idle 20
    key tab
    idle 20
    click obj "bCancel"
    idle 20
    key cmd+a
    type "Poster"
    click obj "bCancel"
    gone "Toolkit: Text Styles"
  )steps");
  EXPECT_TRUE(Has(stored, "style \"Poster\"")) << stored;
}

// Once the password is set, another click on the button asks first. Return answers no, and the
// word "password" must still stand behind the user in the dump.
TEST_F(ToolKitTest, ASecondClickOnSetLeavesThePassword) {
  const std::string stored = Work(R"steps(
    menu 162 1
    wait "Toolkit: Users"
    click obj "bat_bNew"
    type "Ann"
    key return
    click obj "bat_password"
    type "secret"
    click obj "bat_password2"
    type "secret"
    key return
    idle 20
    click obj "bat_bSetPassword"
    idle 20
    key return  # no
    click obj "bCancel"
    gone "Toolkit: Users"
  )steps");
  EXPECT_TRUE(Has(stored, "user 3 \"Ann\" password")) << stored;
}

// What is marked counts by its row.
TEST_F(ToolKitTest, HeadersDontSortMembers) {
  // The rows are Designer, Administrator and Aaron. Sorted by name they would be Aaron,
  // Administrator and Designer, and the mark in row 3, which was made for Aaron, would then belong
  // to Designer.
  const std::string stored = Work(R"steps(
    menu 162 1
    wait "Toolkit: Users"
    click obj "bat_bNew"
    type "Aaron"
    click obj "bat_bEditor2"
    wait "Toolkit: Groups"
    click obj "bat_bNew"
    type "Office"
    click obj "bat_isMember" 3
    idle 20
    click "Toolkit: Groups" 530 137  # a header
    idle 20
    click obj "bat_isMember" 2
    idle 40
    click obj "bCancel"
    gone "Toolkit: Groups"
  )steps");
  // Aaron was marked first but is listed last: members are stored in the order of their rows, not
  // in that of the clicks.
  EXPECT_TRUE(Has(stored, "group \"Office\" \"Administrator\" \"Aaron\"")) << stored;
}

TEST_F(ToolKitTest, TablesOfNamesChangeAndAreTakenBack) {
  // One run goes through help tips, styles and choice lists without closing the window, so a
  // change on one page must be stored when the next page is opened.
  const std::string stored = Work(R"steps(
    menu 162 5
    wait "Toolkit: Help Tips"
    click obj "bat_lh_tips" "Since"
    click obj "bat_tips_text"
    key cmd+a
    type "When we met"
    click obj "bat_lh_tips" "Rating"
    click obj "bat_bDel"
    png used.png                   # a form shows it
    click obj "bOK"
    idle 40
    key cmd+z
    idle 40
    click obj "bat_bEditor7"
    wait "Toolkit: Text Styles"
    click obj "bat_lh_styles" "Heading"
    click obj "_bat_styles_size_Mac"
    key cmd+a
    type "20"
    click obj "bat_bEditor6"
    wait "Toolkit: Choice Lists"
    click obj "bat_lh_enum" "Tools"
    click obj "bat_enum_bnew"
    type "Desks"
    key return
    click obj "bat_enum_bnew"      # the one that Return has begun stays empty, and goes
    type "Beds"
    key return
    key return
    click obj "bat_lh_enum" "Paper"
    click obj "bat_enum_bnew"
    type "Pens"
    click obj "bat_bDel"
    click obj "bOK"
    key cmd+z
    idle 40
    click obj "bat_lh_enum" "Tools"
    click obj "bat_RefID"
    key cmd+a
    type "-77"
    click obj "bat_lh_enum" "Paper"
    click obj "bat_lh_enum" "Tools"
    click obj "bat_RefID"
    key cmd+a
    key cmd+c
    click obj "bat_bNew"
    key cmd+v
    click obj "bCancel"
    gone "Toolkit: Choice Lists"
  )steps");
  // It was never confirmed by a key. Clicking another tip was enough to store the text.
  EXPECT_TRUE(Has(stored, "tip \"Since\" \"When we met\"")) << stored;
  // "Rating" was deleted in spite of the form that shows it, and came back with Undo.
  EXPECT_TRUE(Has(stored, "tip \"Rating\" ")) << stored;
  EXPECT_TRUE(Has(stored, "style \"Heading\" font \"Helvetica\" size 20 bold")) << stored;
  // "Pens" was deleted and taken back, "Desks" and "Beds" stand behind "Tools" in the order of
  // typing, and the empty items that Return had begun have left nothing.
  EXPECT_TRUE(
      Has(stored, "choices \"Groups\" \"Paper\" \"Pens\" \"Tools\" \"Desks\" \"Beds\" \"Lamps\""))
      << stored;
  // The number was typed into an item, left and looked up again. It was then copied from its field
  // and pasted as the name of a new list, which is how the dump can show that it was kept.
  EXPECT_TRUE(Has(stored, "choices \"-77\"")) << stored;  // the item's number is the list's name
}

// "New" follows what is typed, which stays with its object.
TEST_F(ToolKitTest, SeveralAreMadeOneAfterTheOther) {
  // A click on "New" ends the typing for the tip before, so three tips are made without Return or
  // Tab. The last one is still being typed when the program quits.
  const std::string stored = Work(R"steps(
    menu 162 5
    wait "Toolkit: Help Tips"
    click obj "bat_bNew"
    type "One"
    click obj "bat_bNew"
    type "Two"
    click obj "bat_tips_text"
    type "Text of two"
    click obj "bat_bNew"
    type "Three"
    key cmd+q
  )steps");
  EXPECT_TRUE(Has(stored, "tip \"One\" ")) << stored;
  EXPECT_TRUE(Has(stored, "tip \"Two\" \"Text of two\"")) << stored;
  EXPECT_TRUE(Has(stored, "tip \"Three\" ")) << stored;
  // The first and the last place are the same, so the text occurs once and hasn't slipped into the
  // tips made before or after it.
  EXPECT_EQ(stored.find("Text of two"), stored.rfind("Text of two")) << stored;
}

// As long as nothing was typed into its name.
TEST_F(ToolKitTest, UndoTakesBackWhatWasTypedAndThenTheNewObject) {
  // The first new tip goes with one Undo, as nothing was typed. The second needs two: one for the
  // text and one for the tip. The third is kept, which shows that "New" still works after that.
  const std::string stored = Work(R"steps(
    menu 162 5
    wait "Toolkit: Help Tips"
    click obj "bat_bNew"
    key cmd+z
    idle 20
    click obj "bat_bNew"
    type "Typed"
    key cmd+z
    key cmd+z
    idle 20
    click obj "bat_bNew"
    type "Kept"
    key tab
    click obj "bat_bEditor8"
    wait "Toolkit: Formats"
    click obj "bat_filters_name"
    key cmd+a
    type "Telephone"
    click obj "bat_bDuplicate"      # of the one that has just got another name
    idle 20
    key return
    idle 20
    key cmd+q
  )steps");
  // From the first tip on. A tip that kept the name it was made with begins with "Tip", so neither
  // such a name nor "Typed" may be left.
  const std::string tips = stored.substr(stored.find("\ntip "));
  EXPECT_EQ(tips.find("\ntip \"Tip"), tips.npos) << tips;
  EXPECT_EQ(tips.find("\ntip \"Typed"), tips.npos) << tips;
  EXPECT_TRUE(Has(stored, "tip \"Kept\"")) << stored;
  // The copy is named after "Telephone", not "Phone", so the new name was taken over before the
  // format was duplicated.
  EXPECT_TRUE(Has(stored, "format \"Telephone copy\" \"###-####\"")) << stored;
}

// What can't be taken keeps its style selected, and the last style stays. A line has its text again
// when it no longer is one.
TEST_F(ToolKitTest, WhatIsGivenUpLeavesNothingBehind) {
  // A size of 300 isn't taken, so the click on "Small" doesn't leave "Heading", and the 15 goes to
  // "Heading" too. After "Text" and "Small" are deleted, the third click on "bat_bDel" meets the
  // last style and must leave it.
  const std::string stored = Work(R"steps(
    menu 162 7
    wait "Toolkit: Text Styles"
    click obj "_bat_styles_size_Mac"
    key cmd+a
    type "300"
    click obj "bat_lh_styles" "Small"
    key cmd+a
    type "15"
    key tab
    click obj "bat_lh_styles" "Text"
    click obj "bat_bDel"
    idle 20
    click obj "bat_bDel"           # "Small"
    click obj "bOK"                # a form uses it
    idle 20
    click obj "bat_bDel"
    idle 20
    click obj "bat_bEditor6"
    wait "Toolkit: Choice Lists"
    click obj "bat_lh_enum" "Tools"
    click obj "bat_enum_bnew"
    type "Desks"
    key return
    key return
    key delete                     # the last one that was typed
    click obj "bat_bEditor3"
    wait "Toolkit: Menus"
    click obj "lCurMBar4" "More Menus"
    click obj "cbLine6"
    idle 20
    click obj "cbLine6"
    idle 20
    click obj "bCancel"
    gone "Toolkit: Menus"
  )steps");
  EXPECT_TRUE(Has(stored, "style \"Heading\" font \"Helvetica\" size 15 bold")) << stored;
  EXPECT_FALSE(Has(stored, "style \"Small\"")) << stored;
  // Return behind "Desks" has begun an empty item, which the second Return gives up. Delete then
  // removes "Desks", which is selected again.
  EXPECT_TRUE(Has(stored, "choices \"Groups\" \"Paper\" \"Tools\" \"Lamps\"")) << stored;
  // The item was made a line and turned back by two clicks on "cbLine6", and must have its title
  // and its method again.
  EXPECT_TRUE(Has(stored, "    item \"More Menus\" method \"SwitchMenus\"")) << stored;
}

// Not the one before it, which is selected next.
TEST_F(ToolKitTest, AnItemThatWasJustBegunIsDeletedAlone) {
  // The new item behind "Tools" is deleted before it has a name. The same is then tried in a menu,
  // where Return behind "Total" has begun an item.
  const std::string stored = Work(R"steps(
    menu 162 6
    wait "Toolkit: Choice Lists"
    click obj "bat_lh_enum" "Tools"
    click obj "bat_enum_bnew"
    click obj "bat_enum_bDel"
    idle 20
    click obj "bat_bEditor3"
    wait "Toolkit: Menus"
    click obj "lCurMBar4" "Count"
    key return
    type "Total"
    key return
    click obj "bDelItem"
    idle 20
    key cmd+q
  )steps");
  EXPECT_TRUE(Has(stored, "choices \"Groups\" \"Paper\" \"Tools\" \"Lamps\"")) << stored;
  // "Count" was renamed to "Total" and keeps its method, key and picture. The next item follows
  // directly, so the begun one is gone and "Total" wasn't deleted in its place.
  EXPECT_TRUE(Has(stored,
                  "    item \"Total\" method \"Count\" key K picture 2\n"
                  "    item \"Count in a Process\""))
      << stored;
}

// Return has begun another one, which stays empty.
TEST_F(ToolKitTest, AnItemGetsWhatIsChosenRightBehindItsName) {
  // Return behind a name begins the next item, but a choice made right then is meant for the one
  // just named. It is tried with a check box and with a popup menu.
  const std::string stored = Work(R"steps(
    menu 162 3
    wait "Toolkit: Menus"
    click obj "lCurMBar4" "Count"
    key return
    type "Total"
    key return
    click obj "cbNewProcess15"
    idle 20
    click obj "bAddItem"
    type "Leave"
    key return
    popup "Quit"
    click obj "vStandardAct22"
    idle 20
    key cmd+q
  )steps");
  // "process" has come to "Total", and the choice "Quit", stored as action 27, to "Leave". No
  // empty item stands between them or behind them.
  EXPECT_TRUE(Has(stored,
                  "    item \"Total\" method \"Count\" process key K picture 2\n"
                  "    item \"Leave\" action 27\n"
                  "    item \"Count in a Process\""))
      << stored;
}

// The rows below the one that Return has begun don't move under the click.
TEST_F(ToolKitTest, AClickBesideABegunItemSelectsWhatItHits) {
  // The rows are Tools, Desks, the begun one, Lamps and Chairs. If the begun one went before the
  // click was worked out, the others would move up and the click on "Lamps" would hit "Chairs".
  const std::string stored = Work(R"steps(
    menu 162 6
    wait "Toolkit: Choice Lists"
    click obj "bat_lh_enum" "Tools"
    click obj "bat_enum_bnew"
    type "Desks"
    key return
    click obj "bat_lh_enum" "Lamps"
    idle 20
    click obj "bat_enum_bDel"
    idle 20
    key cmd+q
  )steps");
  // "Lamps" was the one selected and deleted, and "Chairs" is still there.
  EXPECT_TRUE(Has(stored, "choices \"Groups\" \"Paper\" \"Tools\" \"Desks\" \"Chairs\"")) << stored;
}

// Undo shows the list anew, and "Paper" has an item of the same name.
TEST_F(ToolKitTest, TheSelectedItemStaysInItsBranch) {
  // An item "Lamps" is put below "Paper", and the one behind "Tools" is then selected and made
  // bold. Undo builds the list again, and Backspace shows which of the two is selected after that.
  const std::string stored = Work(R"steps(
    menu 162 6
    wait "Toolkit: Choice Lists"
    click obj "bat_lh_enum" "Paper"
    click obj "bat_enum_bson"
    type "Lamps"
    key return
    key escape
    click obj "bat_lh_enum" "Tools"
    key down
    click obj "bat_bc_Bold"
    idle 10
    key cmd+z
    idle 40
    png branch.png
    key backspace
    idle 10
  )steps");
  // "Chairs" follows "Tools" directly, so the item of the upper level was deleted. Had the
  // selection been found again by its name alone, the one below "Paper" would have gone and this
  // "Lamps" would have stayed.
  EXPECT_TRUE(Has(stored, "choices \"Groups\" \"Paper\" \"Tools\" \"Chairs\"")) << stored;
}

TEST_F(ToolKitTest, ATipIsMadeByKeysAlone) {
  // Tab, Shift-Tab, Escape and Space lead from the list to the buttons and fields and back. The
  // number of Tabs follows the order of the fields on the page, so it has to be adapted when that
  // order changes.
  const std::string stored = Work(R"steps(
    menu 162 5
    wait "Toolkit: Help Tips"
    key tab                        # from the list to "New"
    key space
    type "Since When"
    key tab
    type "We met then"
    key shift+tab
    key escape                     # back in the list
    key up
    idle 4
    png by_keys.png
    key tab
    key tab
    key tab                        # "Delete"
    key space
    click obj "bOK"
    idle 40
    key cmd+w
    gone "Toolkit: Help Tips"
  )steps");
  EXPECT_TRUE(Has(stored, "tip \"Since When\" \"We met then\"")) << stored;
  // Up from the new tip selects "Rating", and Space on "Delete" removes it once the question is
  // answered. That shows that the keys went back to the list and didn't stay in the text.
  EXPECT_FALSE(Has(stored, "tip \"Rating\"")) << stored;
}

TEST_F(ToolKitTest, MenusAreTypedItemByItem) {
  // The client inherits the variable, so it must be set, and the folder be there, before Work
  // starts it.
  const std::string folder = TestHomeFolder() + "/printed";
  std::filesystem::create_directories(folder);
  setenv("ZV_PRINT_DIR", folder.c_str(), true);
  // Return behind the title of the menu begins its first item, and Return behind an item the next
  // one, so a whole menu is typed without a click.
  const std::string stored = Work(R"steps(
    menu 162 3
    wait "Toolkit: Menus"
    click obj "bat_bNew"
    type "Office"
    click obj "bAddMenu"
    type "Lists"
    key return
    type "Count"
    key return
    type "Sum"
    click obj "vProc9"
    type "Count"
    key cmd+p
    idle 20
    click obj "bCancel"
    gone "Toolkit: Menus"
  )steps");
  EXPECT_TRUE(Has(stored, "menubar 3")) << stored;
  // The method was chosen while "Sum" was being typed and belongs to it alone. "Count" ends its
  // line without one.
  EXPECT_TRUE(
      Has(stored, "  menu \"Lists\"\n    item \"Count\"\n    item \"Sum\" method \"Count\""))
      << stored;
  // The first job is the page itself. Its title is the new bar's name, which was typed but not
  // confirmed by a key of its own.
  EXPECT_TRUE(ReadTestFile(folder + "/job-001.txt").starts_with("title: Office"));
}

// The picture's size stays when it is divided into cells.
TEST_F(ToolKitTest, UndoWhileDrawingTakesBackTheDrawingAlone) {
  // A tip is made on one page and then something is drawn on another. Undo must take back the
  // drawing and not reach the tip.
  const std::string stored = Work(R"steps(
    menu 162 5
    wait "Toolkit: Help Tips"
    click obj "bat_bNew"
    type "Kept"
    click obj "bat_bEditor4"
    wait "Toolkit: Pictures"
    click obj "ext_ListImage" "Count"
    drag "Toolkit: Pictures" 520 230 560 260
    key cmd+z
    idle 40
    click obj "bat_bInfo"
    wait "Picture Settings"
    click obj "bPictArray"
    click obj "vCol"
    key cmd+a
    type "4"
    key return
    gone "Picture Settings"
    click obj "bInsert"
    wait "Insert"
    click obj "cColone"
    click obj "dCopy"
    click obj "vColone1"
    key cmd+a
    type "2"
    key return
    gone "Insert"
    click obj "bCancel"
    gone "Toolkit: Pictures"
  )steps");
  EXPECT_TRUE(Has(stored, "tip \"Kept\" ")) << stored;
  // Picture Settings divides it into 4 columns, and the copied one that Insert adds makes it 5x1.
  EXPECT_TRUE(Has(stored, "picture 2 \"Count\" cells 5x1")) << stored;
}

// The page is opened by the method "Access" from the dialog that executes methods, with no
// Explorer before it. For this reason the script doesn't begin with kOpen.
TEST_F(ToolKitTest, AMethodLeadsToUsersAndGroupsWithoutDesignTools) {
  ExpectCleanRun(server, R"steps(
    wait "Companies: 120 of 120"
    menu 1703 3
    click obj "listeProc" "Access"
    click obj "bex"
    wait "Toolkit: Users"
    click obj "bat_bNew"
    type "Anna"
    key escape                     # takes back the text alone
    click obj "bat_user_name"
    key cmd+a
    type "Zoë"
    click obj "bat_bEditor2"
    wait "Toolkit: Groups"
    click obj "bat_bNew"
    type "Office"
    click obj "bat_isMember" 3
    click obj "bCancel"
    gone "Toolkit: Groups"
    key cmd+q
  )steps");
  server.Stop();
  const std::string stored = server.Dump();
  // Escape has taken back "Anna" but left the user, who could then be named "Zoë" and marked in
  // row 3.
  EXPECT_TRUE(Has(stored, "group \"Office\" \"Zoë\"")) << stored;
}

// One of them is open, and has changed.
TEST_F(ToolKitTest, FormsFollowARenamedFormat) {
  // The form "Entry" is open with a button that was moved when the format gets its new name.
  // Return lets the forms follow. After that the move is undone and the form saved, which must not
  // bring the old name back.
  Work(R"steps(
    click obj "explo_pages" "Forms"
    click obj "explo_lh_list" "Companies"
    key right
    click obj "explo_lh_list" "Entry" x2
    wait "Form: Entry"
    idle 10
    click obj "bAsk"
    key right
    menu 162 8
    wait "Toolkit: Formats"
    click obj "bat_lh_filters" "Phone"
    click obj "bat_filters_name"
    key cmd+a
    type "Telephone"
    key tab
    idle 20
    key return
    idle 20
    click obj "bCancel"
    gone "Toolkit: Formats"
    key cmd+z
    key cmd+s
    idle 20
  )steps");
  // "Entry" was saved from its open window, while "Data Sheet" was never opened. Both must refer
  // to the new name.
  for (const char* form : {"Entry", "Data Sheet"}) {
    const std::string stored = server.DumpForm(form);
    EXPECT_NE(stored.find("format=\"|Telephone\""), std::string::npos) << stored;
  }
}

// Without opening the database again: what it prints, shows and offers.
TEST_F(ToolKitTest, AnotherClientFollows) {
  const std::string folder = TestHomeFolder() + "/printed";
  std::filesystem::create_directories(folder);
  setenv("ZV_PRINT_DIR", folder.c_str(), true);
  // This client first shows a record, so it has already read forms, styles and formats when it
  // pauses. The function then runs a second client to its end, and the first goes on to print and
  // to choose from a list with what the other has changed.
  const ClientRun run = RunClientWithPause(server, R"steps(
    wait "Companies: 120 of 120"
    click obj "Name" "Firm 001" x2
    wait "Entry for Companies"
    key escape
    wait "Companies: 120 of 120"
    pause
    menu 1700 9
    wait "Choose a Form"
    click obj "lfield" "Data Sheet"
    key return
    gone "Choose a Form"
    wait "Companies: 120 of 120"
    click "Tables" 90 100
    wait "Products"
    click obj "Name" 1 x2
    wait "Entry for Products"
    click obj "Group"
    key down
    key down
    key return
    key enter
    wait "Products"
    key cmd+q
  )steps",
                                           [&](pid_t) {
                                             // The second client changes a choice list, a text
                                             // style and a format on its way through the pages,
                                             // and stores the last one by quitting.
                                             ExpectCleanRun(server, std::string(kOpen) + R"steps(
    menu 162 6
    wait "Toolkit: Choice Lists"
    click obj "bat_lh_enum" "Tools"
    click obj "bat_enum_bnew"
    type "Desks"
    click obj "bat_bEditor7"
    wait "Toolkit: Text Styles"
    click obj "bat_lh_styles" "Heading"
    click obj "_bat_styles_size_Mac"
    key cmd+a
    type "20"
    click obj "bat_bEditor8"
    wait "Toolkit: Formats"
    click obj "bat_lh_filters" "Phone"
    click obj "bat_filters_contents"
    key cmd+a
    type "### ####"
    key cmd+q
  )steps");
                                           });
  ExpectCleanRun(run);
  const std::string document = folder + "/job-001";
  // The text is taken from the first page of the printed file together with the box of each word.
  // This needs the program pdftotext, and the test stops here if it can't run.
  const std::string read = "pdftotext -l 1 -bbox " + document + ".pdf " + document + ".html";
  ASSERT_EQ(std::system(read.c_str()), 0);
  const std::string words = ReadTestFile(document + ".html");
  std::smatch heading;
  // Finds the heading's word "Data" and keeps the upper and the lower edge of its box.
  ASSERT_TRUE(std::regex_search(
      words, heading, std::regex("yMin=\"([0-9.]+)\" xMax=\"[0-9.]+\" yMax=\"([0-9.]+)\">Data<")));
  // A box higher than 20 fits the new size of the style, which the second client has set to 20.
  EXPECT_GT(std::stod(heading[2]) - std::stod(heading[1]), 20);
  // With the old format "###-####" a phone number is one word, such as 555-0001. With "### ####"
  // it falls into two, so "0001" stands alone.
  EXPECT_NE(words.find(">0001<"), words.npos) << "apart from 555";
  server.Stop();
  EXPECT_NE(server.Dump().find("\"Desks\" "), std::string::npos);
}

// Quitting asks whether forms follow. Who cancels that is asked once, and goes on typing.
TEST_F(ToolKitTest, ACancelledRenameIsAskedOnce) {
  // Quitting with the new name still in its field brings up the question, and Escape cancels it.
  // The field must be open still, so that "Phone" can be typed there. The cmd+q that Work adds has
  // to get through without another question.
  const std::string stored = Work(R"steps(
    menu 162 8
    wait "Toolkit: Formats"
    click obj "bat_lh_filters" "Phone"
    click obj "bat_filters_name"
    key cmd+a
    type "Telephone"
    key cmd+q
    idle 20
    key escape
    idle 20
    key cmd+a
    type "Phone"
  )steps");
  EXPECT_TRUE(Has(stored, "format \"Phone\"")) << stored;
}

// What was typed stays until it can be stored.
TEST_F(ToolKitTest, WhatTheServerRefusesStaysOpen) {
  // The function runs at each pause and turns the state around: the server refuses from the first
  // pause on and stores again from the second.
  bool isRefused = false;
  const ClientRun run = RunClientWithPause(server, std::string(kOpen) + R"steps(
    pause
    menu 162 7
    wait "Toolkit: Text Styles"
    click obj "_bat_styles_size_Mac"
    key cmd+a
    type "20"
    click obj "bat_lh_styles" "Small"
    wait obj "bOK"
    key return                     # the alert
    gone obj "bOK"
    key cmd+w
    wait obj "bOK"
    key return
    gone obj "bOK"
    pause
    key cmd+q
  )steps",
                                           [&](pid_t) { Refuse(isRefused = !isRefused); });
  ExpectCleanRun(run);
  server.Stop();
  const std::string stored = server.Dump();
  // Both the click on "Small" and cmd+w were refused with an alert, and neither lost the 20. It is
  // stored by quitting, without being typed again.
  EXPECT_TRUE(Has(stored, "style \"Heading\" font \"Helvetica\" size 20 bold")) << stored;
}

// It looks empty, and would go without a question.
TEST_F(ToolKitTest, AMenuThatCouldNotBeReadIsAskedAbout) {
  // The two texts are what the server is told at the two pauses: first to refuse, then, with the
  // empty one, to go on as usual. The menu is opened in between, so its items couldn't be read.
  // Deleting it later must ask, and Escape says no.
  ExpectCleanRun(RunRefusedClient(server, std::string(kOpen) + R"steps(
    pause
    menu 162 3
    wait "Toolkit: Menus"
    idle 10
    pause
    click obj "lCurMBar4" 5
    click obj "bDelItem"
    idle 10
    key escape
    idle 10
    key cmd+q
  )steps",
                                  {"24 -10605 2 1", ""}));
  server.Stop();
  // The second bar has a menu "Firms" too, so the dump is cut off before that bar. Otherwise the
  // test would pass even if the first bar had lost its menu.
  const std::string stored = server.Dump(),
                    first = stored.substr(0, stored.find("\nmenubar 2"));
  EXPECT_NE(first.find("\n  menu \"Firms\""), std::string::npos) << first;
}

// Also while its field is still open.
TEST_F(ToolKitTest, EscapeGivesUpWhatTheServerRefuses) {
  // As in the test above, the first pause makes the server refuse and the second ends that. Here
  // Escape follows the alert, so the change is dropped although the server would take it later.
  bool isRefused = false;
  const ClientRun run = RunClientWithPause(server, std::string(kOpen) + R"steps(
    pause
    menu 162 3
    wait "Toolkit: Menus"
    click obj "lCurMBar4" "Count"
    click obj "vProc9"
    key cmd+a
    type "Report"
    key cmd+w
    wait obj "bOK"
    key return                     # the alert
    gone obj "bOK"
    idle 20
    png refused_menu.png
    key escape
    idle 20
    png given_up_menu.png
    pause
    click obj "bCancel"
    gone "Toolkit: Menus"
    key cmd+q
  )steps",
                                           [&](pid_t) { Refuse(isRefused = !isRefused); });
  ExpectCleanRun(run);
  server.Stop();
  const std::string stored = server.Dump();
  // Closing the window after the second pause would store whatever was still waiting. Nothing may
  // be left of "Report".
  EXPECT_EQ(stored.find("\" method \"Report\""), std::string::npos) << stored;
}

// Nobody could work on if the alert came back by itself.
TEST_F(ToolKitTest, ARefusedListIsToldAboutOnce) {
  // The first pause makes the server refuse, the second lets it store again. The long idle between
  // them gives a repeated alert time to appear, which would then stand in the way of the click on
  // "Paper".
  bool isRefused = false;
  const ClientRun run = RunClientWithPause(server, std::string(kOpen) + R"steps(
    pause
    menu 162 6
    wait "Toolkit: Choice Lists"
    click obj "bat_lh_enum" "Tools"
    click obj "bat_enum_bnew"
    type "Screws"
    click obj "bat_lh_enum" "Lamps"
    wait obj "bOK"
    key return                     # the alert
    gone obj "bOK"
    idle 300
    click obj "bat_lh_enum" "Paper"
    pause
    key cmd+q
  )steps",
                                           [&](pid_t) { Refuse(isRefused = !isRefused); });
  ExpectCleanRun(run);
  server.Stop();
  const std::string stored = server.Dump();
  // The item was told about once and then kept, so that quitting could store it.
  EXPECT_NE(stored.find("\"Screws\""), std::string::npos) << stored;
}

// The second line moves up to the place of the first one, whose text went with it.
TEST_F(ToolKitTest, LinesDontGetTheTextsOfDeletedItems) {
  // Two items are made lines, and the upper one is deleted. The lower one takes its place in the
  // menu, and is then turned back into an item.
  const std::string stored = Work(R"steps(
    menu 162 3
    wait "Toolkit: Menus"
    click obj "lCurMBar4" "Count in a Process"
    click obj "cbLine6"
    click obj "lCurMBar4" "Count"
    click obj "cbLine6"
    click obj "bDelItem"
    click obj "cbLine6"
    key cmd+q
  )steps");
  // It must not come back as "Count", the item that stood there before, so it gets the name of a
  // new one.
  EXPECT_TRUE(Has(stored, "  menu \"Firms\"\n    item \"New Item\"")) << stored;
}

// Two bars have a menu of this title.
TEST_F(ToolKitTest, MenusOfOtherBarsAreToldApart) {
  // The list of menus names the bar behind the title, so the script can pick the "Firms" of the
  // second bar and add it to the first.
  const std::string stored = Work(R"steps(
    menu 162 3
    wait "Toolkit: Menus"
    click obj "bConnect"
    wait "Add a Menu"
    click obj "ListMenu" "Firms (Menu bar 2)"
    key return
    gone "Add a Menu"
    key cmd+q
  )steps");
  const std::string first = stored.substr(0, stored.find("\nmenubar 2"));
  // Within the first bar the first and the last "Firms" must be at different places, so there are
  // two of them. With one or none both searches would give the same result.
  EXPECT_NE(first.find("\n  menu \"Firms\""), first.rfind("\n  menu \"Firms\"")) << stored;
}

// From the Explorer, whose window covers a part of the page.
TEST_F(ToolKitTest, NewMenuBarsHaveTheUsualMenusAndTakeDroppedMethods) {
  // The first drag takes the toolkit by its title bar and moves it aside, so that both windows can
  // be reached. The second carries a method from the Explorer's list to the selected item
  // "Preferences". It goes in 12 steps, so that the windows under it notice it on the way.
  const std::string stored = Work(R"steps(
    menu 162 3
    wait "Toolkit: Menus"
    click obj "bat_bNew"
    type "Office"
    key tab
    click obj "lCurMBar4" "Preferences"
    drag "Toolkit: Menus" 350 -10 500 40
    click "Explorer" 10 10
    click obj "explo_pages" "Methods"
    drag "Explorer" 210 64 925 154 steps 12
    idle 30
  )steps");
  EXPECT_TRUE(Has(stored, "menubar 3 \"Office\"\n  menu \"File\"")) << stored;
  EXPECT_TRUE(Has(stored, "  menu \"Edit\"\n    item \"Undo\" key Z action 17")) << stored;
  // The dropped method is added to the item, which keeps the action that it had from the start.
  EXPECT_TRUE(Has(stored, "    item \"Preferences\" method \"Access\" action 32")) << stored;
  EXPECT_TRUE(Has(stored, "  menu \"Mode\"\n")) << stored;
}

// They could take away the cell that it goes back to.
TEST_F(ToolKitTest, CellsStayWhileTheyArePlayed) {
  // The first "bRemove" comes while the cells are playing and must do nothing. The second "bPlay"
  // stops them, and then the dialog "Remove" has to open. A script that met the dialog too early
  // would be stuck there.
  const std::string stored = Work(R"steps(
    menu 162 4
    wait "Toolkit: Pictures"
    click obj "ext_ListImage" "Stars"
    click obj "chkCells"
    click obj "bNext"
    click obj "bPlay"
    click obj "bRemove"
    click obj "bPlay"
    click obj "bRemove"
    wait "Remove"
    key return
    gone "Remove"
    click obj "bCancel"
    gone "Toolkit: Pictures"
  )steps");
  EXPECT_TRUE(Has(stored, "picture 132 \"Stars\" cells 1x5")) << stored;
}

TEST_F(ToolKitTest, WholePicturesAreCopiedInTheList) {
  const std::string stored = Work(R"steps(
    menu 162 4
    wait "Toolkit: Pictures"
    click obj "ext_ListImage" "Stars"
    key cmd+c
    key cmd+v
    wait "New Picture"
    type "More Stars"
    key return
    gone "New Picture"
    click obj "bCancel"
    gone "Toolkit: Pictures"
  )steps");
  // The space and the quote in front keep the search for "Stars" from finding the end of "More
  // Stars".
  const size_t copy = stored.find(" \"More Stars\""), end = stored.find('\n', copy);
  const size_t original = stored.find(" \"Stars\"");
  ASSERT_NE(copy, std::string::npos) << stored;
  // With its cells.
  const std::string cells = stored.substr(original + 8, stored.find('\n', original) - original - 8);
  EXPECT_EQ(stored.substr(copy + 13, end - copy - 13), cells);
}

// Nothing is typed into it.
TEST_F(ToolKitTest, AnOpenFieldFollowsAMethodThatIsRenamed) {
  // The cursor stands in the field of the item's method while that method gets a new name in the
  // Explorer. Return lets the calls follow. If the field kept the old name, leaving it on closing
  // would store "Count" again.
  const std::string stored = Work(R"steps(
    click obj "explo_pages" "Methods"
    menu 162 3
    wait "Toolkit: Menus"
    click obj "lCurMBar4" "Count"
    click obj "vProc9"
    click "Explorer" 10 10
    click obj "explo_lh_list" "Count"
    key f2
    idle 5
    key cmd+a
    type "CountFirms"
    key return
    idle 20
    key return                     # the calls follow
    gone obj "explo_lh_list" "Count"
    menu 162 3
    click obj "bCancel"
    gone "Toolkit: Menus"
  )steps");
  EXPECT_NE(stored.find("\" method \"CountFirms\""), std::string::npos) << stored;
  // Checked over the whole dump, so that no other item still calls the method by its old name.
  EXPECT_EQ(stored.find("\" method \"Count\""), std::string::npos) << stored;
}

// The window is used through its own menus, which must act on the selected item or list. A third
// list is made just to be deleted, so "Colours" has to survive that.
TEST_F(ToolKitTest, TheListEditorHasMenusOfItsOwn) {
  const std::string stored = Work(R"steps(
    menu 1600 9
    wait "List Editor"
    click obj "bat_lh_enum" "Tools"
    menu 342 1                    # New Item
    type "Zebra"
    menu 342 2                    # New Item Below
    type "Mane"
    idle 10
    click obj "bat_lh_enum" "Tools"
    menu 342 3                    # Delete Item
    menu 342 5                    # Sort
    menu 341 4                    # Users May Add Values
    menu 341 1                    # New List
    type "Colours"
    menu 342 1
    type "Red"
    menu 341 1
    menu 341 2                    # Delete List
    idle 10
  )steps");
  // "Tools" is deleted and the rest sorted by name, which puts "Zebra" last. "Mane" was made below
  // another item and isn't in this line. The line break at the end makes sure that nothing
  // follows.
  for (const char* list : {"choices \"Groups\" \"Chairs\" \"Lamps\" \"Paper\" \"Zebra\"\n",
                           "choices \"Colours\" \"Red\"\n"})
    EXPECT_TRUE(Has(stored, list)) << stored;
}

// An item that is being typed in one window and a drawing in the other; then a name, and an item of
// a menu.
TEST_F(ToolKitTest, WhatALostServerDidntStoreIsThereAgain) {
  // The function alternates at the four pauses: the server is killed, started again, killed and
  // started again. In between, "bretry" connects the client anew, and the toolkit comes back with
  // what couldn't be stored.
  bool isGone = false;
  const ClientRun run = RunClientWithPause(server, std::string(kOpen) + R"steps(
    menu 1600 9
    wait "List Editor"
    click obj "bat_lh_enum" "Tools"
    click obj "bat_enum_bnew"
    type "Desks"
    menu 162 4
    wait "Toolkit: Pictures"
    click obj "ext_ListImage" "Count"
    drag "Toolkit: Pictures" 520 230 560 260
    pause
    click obj "bCancel"
    pause
    click obj "bretry"
    gone "Toolkit: Pictures"
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Toolkit: Pictures"
    idle 30
    key cmd+z
    key cmd+shift+z
    click obj "bCancel"
    gone "Toolkit: Pictures"
    click obj "bat_enum_name"
    key cmd+a
    type "Kinds"
    menu 162 3
    wait "Toolkit: Menus"
    click obj "lCurMBar4" "Firms"
    click obj "bAddItem"
    type "Sum"
    pause
    key return
    pause
    click obj "bretry"
    gone "Toolkit: Menus"
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Toolkit: Menus"
    idle 30
    key cmd+q
  )steps",
                                           [&](pid_t) {
                                             isGone ? server.Restart() : server.Kill();
                                             // Turned around after each call, so the next pause
                                             // does the opposite.
                                             isGone = !isGone;
                                           });
  ExpectCleanRun(run);
  server.Stop();
  const std::string stored = server.Dump();
  // "Desks" was being typed at the first loss and "Sum" at the second. "Kinds" is the name that
  // was typed before the second one.
  for (const char* typed : {"choices \"Kinds\"", "\"Desks\"", "item \"Sum\""})
    EXPECT_NE(stored.find(typed), std::string::npos) << typed;
}

TEST_F(ToolKitTest, ANameFromADialogThatALostServerDidntStoreIsThereAgain) {
  bool isGone = false;
  // The name is still in the dialog when the server goes, and Return sends it to a server that
  // isn't there. After the reconnection nothing is typed again, so quitting can store "Brand" only
  // if the client has kept it.
  const ClientRun run = RunClientWithPause(server, std::string(kOpen) + R"steps(
    menu 162 4
    wait "Toolkit: Pictures"
    click obj "ext_ListImage" "Logo"
    click obj "bat_bInfo"
    wait "Picture Settings"
    type "Brand"
    pause
    key return
    pause
    click obj "bretry"
    gone "Toolkit: Pictures"
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Toolkit: Pictures"
    idle 30
    png again.png
    key cmd+q
  )steps",
                                           [&](pid_t) {
                                             isGone ? server.Restart() : server.Kill();
                                             isGone = !isGone;
                                           });
  ExpectCleanRun(run);
  server.Stop();
  EXPECT_NE(server.Dump().find("\"Brand\""), std::string::npos);
}

// As when the system shuts down.
TEST_F(ToolKitTest, AQuestionIsOpenWhenTheProgramHasToEnd) {
  // The script has "tree" write this file once the question about deleting is open. Its appearance
  // is the sign that the client may be ended.
  const std::string asked = TestHomeFolder() + "/asked";
  const ClientRun run = RunClientWhile(
      server,
      std::string(kOpen) + R"steps(
        menu 162 4
        wait "Toolkit: Pictures"
        click obj "bat_bDel"
        idle 20
        tree )steps" +
          asked + "\n",
      [&] { return std::filesystem::exists(asked); }, [](pid_t) {});
  // Nobody answers the question, and still the program has to end in good order.
  ExpectCleanRun(run);
}

// From the tool bar, with both keys held.
TEST_F(ToolKitTest, DevelopersSetUpCodePages) {
  const std::string project = TestHomeFolder() + "/unicode.xml";
  // The path stands in the middle of the script, which is therefore put together from three parts.
  // It answers the dialog for files that "bBuild" brings up.
  Work(R"steps(
    click obj "btnTBDV9" cmd opt
    wait "Code Pages"
    click obj "vmainlist" 1
    click obj "udd_dca_autocheck"
    click obj "bBuild"
    file ")steps" +
       project + R"steps("
    click obj "bSaveProject"
    idle 10
  )steps");
  const std::string saved = ReadTestFile(project);
  // Up to 40 characters may stand between the name and its value, but no digit. So a value of 0
  // ends the match, and it can't run on to the 1 of a later entry. One code page was checked, so
  // one match is expected.
  const std::regex chosen("AutoCheck[^0-9]{1,40}1");
  EXPECT_EQ(std::distance(std::sregex_iterator(saved.begin(), saved.end(), chosen), {}), 1)
      << saved.substr(0, 2000);
}

// As plug-ins ask for it.
TEST_F(ToolKitTest, APictureIsDrawnInADialogOfItsOwn) {
  // This test needs a plug-in and a method more than the sample has, so it changes the database's
  // text and starts a server of its own in place of the fixture's.
  std::string database = PrepareSample();
  // The stream is a temporary, so the file is closed and complete at the end of this statement,
  // before the server starts and needs it.
  std::ofstream(TestHomeFolder() + "/methods/try.txt") << R"(
$answer:=Sample_Ask(402;"text='Dot'")
Query([Companies];[Companies]ID;=;100)
[Companies]Notes:="drawn "+Number to text(Length($answer))
Save record([Companies])
)";
  // Put in front of an existing method, so it stands among the others. The sample must have a
  // method "Report" for this.
  database.insert(database.find("method \"Report\""), "method \"ATry\" from methods/try.txt\n");
  ServerProcess program(database + "\nplugin \"SamplePlug.bundle\" from sample.pack\n");
  ExpectCleanRun(program, R"(
    wait "Companies"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ATry"
    click obj "bex"
    wait "Dot"
    drag "Dot" 340 180 380 220
    click obj "bSize"
    wait "Size"
    click obj "sizeH"
    key cmd+a
    type "40"
    key return
    gone "Size"
    png alone.png
    click obj "bOK"
    gone "Dot"
    key cmd+q
  )");
  program.Stop();
  const std::string stored = program.Dump();
  EXPECT_NE(stored.find("drawn "), std::string::npos);
  // The method notes the length of the answer. A number that begins with 0 could only be 0 itself,
  // which would mean that the dialog gave nothing back.
  EXPECT_EQ(stored.find("drawn 0"), std::string::npos);
}

// The button "Ask Office…" with its method, by way of the document.
TEST_F(ToolKitTest, PartsOfFormsComeBackFromALibrary) {
  // Both runs begin by opening the form "Entry", so these steps are shared.
  const std::string open = R"steps(
    click obj "explo_pages" "Forms"
    click obj "explo_lh_list" "Companies"
    key right
    click obj "explo_lh_list" "Entry" x2
    wait "Form: Entry"
    idle 10
  )steps";
  const std::string place = std::string(getenv("HOME")) + "/parts.ZIL";
  // The first client copies the button into a new library and quits. Work isn't used here, since
  // it would stop the server that the second client needs.
  ExpectCleanRun(server, kOpen + open + R"steps(
    click obj "bAsk"
    key cmd+c
    menu 141 2
    file ")steps" + place + R"steps("
    wait "Library"
    idle 10
    key cmd+v
    idle 10
    key cmd+q
  )steps");
  // A second client opens the library and takes the button from there. It never copied the button
  // from the form itself, so what it pastes has gone through the document.
  Work(open + R"steps(
    menu 142 2
    file ")steps" +
       place + R"steps("
    wait "Library"
    idle 10
    click obj "1"
    key cmd+c
    key cmd+w
    gone "Library"
    key cmd+v
    idle 10
    key cmd+s
  )steps");
  const std::string form = server.DumpForm("Entry");
  // The form still has its "bAsk", so the pasted button gets the name "bAsk1" and keeps its title.
  EXPECT_NE(form.find("bAsk1 \"Ask Office…\""), std::string::npos) << form;
}

}  // namespace
}  // namespace zv
