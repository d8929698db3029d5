// Designers make forms by a few clicks, and shape them in the wizard.

#include <gtest/gtest.h>

#include <regex>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Drives the New Form dialog and the wizard behind it through a client, then compares what the
// server has stored as text. Every script starts with the steps below, which lead from the list of
// companies through the Explorer to the dialog. Most tests go through Work, which leaves the
// server stopped, so a test that needs another client has to restart it first. Forms are checked
// by counting and measuring the lines of their dumps, and forms given up or cut off by comparing
// whole dumps.
constexpr char kOpen[] = R"steps(
  wait "Companies: 120 of 120"
  menu 1702 1
  wait "Explorer"
  menu 141 5
  wait "New Form"
)steps";

class NewFormsTest : public testing::Test {
 protected:
  void Work(const std::string& steps) {
    // Quitting belongs to every run, so the steps must end in a state where cmd+q gets through.
    ExpectCleanRun(server, kOpen + steps + "\nkey cmd+q\n");
    server.Stop();
  }
  static int Count(const std::string& text, const std::string& part) {
    int count = 0;
    // Each search begins one character after the last match, so overlapping matches count too. A
    // part that starts with a line feed counts only at the start of a line, and not in the very
    // first one.
    for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1))
      ++count;
    return count;
  }

  static int LeftEdge(const std::string& form, const std::string& kind) {
    return std::stoi(PlaceOf(form, kind)[1]);
  }
  static int RightEdge(const std::string& form, const std::string& kind) {
    const std::smatch place = PlaceOf(form, kind);
    // Left edge plus width: " at 20,30 100x40" gives 20 + 100 = 120.
    return std::stoi(place[1]) + std::stoi(place[2]);
  }
  // Of the last object of the kind.
  static std::smatch PlaceOf(const std::string& form, const std::string& kind) {
    // The match holds iterators into the form's text, so that text has to outlive it.
    std::smatch place;
    // The search starts at the last line that begins with the kind and takes the first place after
    // it. If there is no match, the test goes on after the failure, and stoi throws on the empty
    // group.
    EXPECT_TRUE(std::regex_search(form.begin() + static_cast<ptrdiff_t>(form.rfind("\n" + kind)),
                                  form.end(), place, std::regex(" at (\\d+),\\d+ (\\d+)x")));
    return place;
  }

  SampleServer server;
};

TEST_F(NewFormsTest, HaveTheChosenFieldsAndAreUsedAtOnce) {
  // Name comes by a double click and Photo by the button. The second click on the button adds one
  // more field without a new choice, which makes three.
  Work(R"steps(
    click obj "vFileName"
    popup "People"
    click obj "tFields" "Name" x2
    idle 40
    click obj "tFields" "Photo"
    click obj "bOne"
    click obj "bOne"
    click obj "vName"
    key cmd+a
    type "Entry"
    click obj "bCreateEdit"       # the name is taken, and selected
    idle 5
    type "Badge"
    click obj "bCreateEdit"
    wait "Form: Badge"
    key cmd+w
    menu 141 5
    wait "New Form"
    click obj "tTypes"
    popup "List"
    click obj "tFields" "Rating" x2
    idle 40
    click obj "bCreateUse"
    gone "New Form"
    idle 20
    png used.png
    tree used.txt
  )steps");
  const std::string badge = server.DumpForm("Badge");
  // The " at" keeps field 3 from matching a field 30 as well.
  for (const char* field : {"field [2]3 at", "field [2]4 at", "field [2]5 at"})
    EXPECT_EQ(Count(badge, field), 1) << badge;
  EXPECT_EQ(Count(badge, "\nfield "), 4);  // with the number of new people, which doesn't show
  EXPECT_NE(ReadScriptFile("used.txt").find("Companies: 120 of 120"), std::string::npos);
}

// The lines of an empty list lie on each other.
TEST_F(NewFormsTest, AreOfTheChosenTypeAlsoWhenEmpty) {
  // The drag takes hold where the lines lie on each other and goes 40 down, from 106 to 146.
  Work(R"steps(
    click obj "tTypes"
    popup "List"
    click obj "vName"
    key cmd+a
    type "Drawn"
    click obj "bEmpty"
    wait "Form: Drawn"
    idle 10
    drag "Form: Drawn" 53 106 53 146
    idle 10
  )steps");
  const std::string form = server.DumpForm("Drawn");
  // Only the footer has moved, from 42 to 42 + 40 = 82. Detail and break stay where they were.
  EXPECT_EQ(Count(form, "markers header 22 detail 42 break 42 footer 82"), 1) << form;
}

TEST_F(NewFormsTest, TakeOverTheTemplateThatAnotherOneLeft) {
  // The first form goes through the wizard: a group, a subform with three columns, no Delete
  // button, and the settings kept as "Ours". The second takes another table and only picks that
  // template, without opening the wizard.
  Work(R"steps(
    click obj "tFields" "Name" x2
    idle 40
    click obj "bWizard"
    wait "Customize Form"
    click obj "bNewGroup"
    idle 10
    type "Money"
    key return
    idle 5
    click obj "tFields" "Turnover" x2
    idle 40
    click "Customize Form" 160 24
    idle 5
    click obj "bWithTitle"
    click "Customize Form" 200 24
    idle 5
    click obj "tSelButtons" "Delete"
    click obj "bDelOneBut"
    click "Customize Form" 300 24
    idle 5
    click obj "tLinkFile"
    popup "[Invoices]"
    click obj "gCreateForm"
    click obj "tLinkedFiel" "Date"
    idle 40
    click obj "tLinkedFiel" "Item"
    idle 40
    click obj "tLinkedFiel" "Amount"
    idle 40
    png wizard.png
    click obj "bOK"
    wait "Create Form"
    click obj "vName"
    key cmd+a
    type "Account"
    click obj "dYes"
    idle 5
    key cmd+a
    type "Ours"
    click obj "bCreateEdit"
    wait "Form: Account"
    key cmd+w
    menu 141 5
    wait "New Form"
    click obj "vFileName"
    popup "Products"
    click obj "tSamples"
    popup "Ours"
    click obj "bAll"
    click obj "vName"
    key cmd+a
    type "Item"
    png next.png
    click obj "bCreateEdit"
    wait "Form: Item"
  )steps");
  const std::string account = server.DumpForm("Account"), item = server.DumpForm("Item");
  EXPECT_EQ(Count(account, "\nbox "), 1) << account;
  EXPECT_EQ(Count(account, "\nsubform "), 1) << account;
  // No column of the list is cut, although buttons stand beside it.
  EXPECT_GE(RightEdge(account, "subform") - LeftEdge(account, "subform"),
            RightEdge(server.DumpForm("List 2"), "field"));
  // The second form was never shaped by hand, so the title and the missing Delete button can only
  // come from the template.
  for (const std::string& form : {account, item}) {
    EXPECT_EQ(Count(form, "font=1,16,1"), 1) << form;  // the title
    EXPECT_EQ(Count(form, "button bDelete "), 0) << form;
    EXPECT_EQ(Count(form, "bOK"), 1) << form;
  }
}

// The editor and running forms know them as they know any other.
TEST_F(NewFormsTest, AreTriedAndStayTheSameWhenNothingChanges) {
  Work(R"steps(
    click obj "vFileName"
    popup "People"
    click obj "tFields" "Name" x2
    idle 40
    click obj "tFields" "Photo" x2
    idle 40
    click obj "vName"
    key cmd+a
    type "Badge"
    click obj "bCreateEdit"
    wait "Form: Badge"
  )steps");
  // Taken before the editor opens the form again, as the text to compare with.
  const std::string made = server.DumpForm("Badge");
  server.Restart();
  // Moving everything right and back left gives the editor something to save whose sum is nothing.
  // The form is then tried out from the editor and left by Escape.
  ExpectCleanRun(server, R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Forms"
    click obj "explo_lh_list" "People"
    key right
    click obj "explo_lh_list" "Badge" x2
    wait "Form: Badge"
    idle 10
    click "Form: Badge" 270 200
    key cmd+a
    key right
    key left
    key cmd+s
    idle 20
    png editor.png
    click obj "T22"
    wait "Entry for People"
    idle 10
    png badge.png
    key escape
    key cmd+q
  )steps");
  server.Stop();
  EXPECT_EQ(server.DumpForm("Badge"), made);
}

TEST_F(NewFormsTest, LeaveNothingBehindWhenTheyAreGivenUp) {
  // The lambda runs at once. The dump is taken with the server stopped, as the later one is, so
  // the two can be compared whole.
  const std::string before = [this] {
    server.Stop();
    return server.Dump();
  }();
  server.Restart();
  // A subform with a form of its own is asked for too, so neither form may be stored. Each Escape
  // closes one window, and the script waits until it is gone before the next.
  Work(R"steps(
    click obj "bAll"
    click obj "bWizard"
    wait "Customize Form"
    click "Customize Form" 300 24
    idle 5
    click obj "bAddSubform"
    click obj "gCreateForm"
    click obj "bOK"
    wait "Create Form"
    click obj "dYes"
    key escape
    gone "Create Form"
    key escape
    gone "Customize Form"
    key escape
    gone "New Form"
  )steps");
  EXPECT_EQ(server.Dump(), before);
}

TEST_F(NewFormsTest, AreNotHalfThereWhenTheServerIsLost) {
  const std::string before = [this] {
    server.Stop();
    return server.Dump();
  }();
  server.Restart();
  // Work can't be used here because the script has to pause, so quitting and stopping are done by
  // hand.
  const std::string script = std::string(kOpen) + R"steps(
    click obj "bAll"
    pause
    click obj "bCreateUse"
    click obj "bretry"
    gone "New Form"
    wait "Companies: 120 of 120"
    key cmd+q
  )steps";
  // The server dies between choosing the fields and creating the form. It is back before the
  // click, but the client's connection is gone, and "bretry" leads back to the companies.
  ExpectCleanRun(RunClientWithPause(server, script, [this](pid_t) {
    server.Kill();
    server.Restart();
  }));
  server.Stop();
  // Equal dumps mean that neither the form nor any part of it was stored.
  EXPECT_EQ(server.Dump(), before);
}

}  // namespace
}  // namespace zv
