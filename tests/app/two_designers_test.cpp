// What one designer has open, another one can't rename under him.
#include <gtest/gtest.h>

#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Runs two clients against one sample server to see what each keeps of the other's work. At a
// `pause` in the script of the first one, the callback of RunClientWithPause plays a whole second
// client, up to cmd+q, so its edits are stored at a known point between two steps of the first.
// Most tests then stop the server and search its dump, where missing text means lost work and
// stale text means that too much was written.
constexpr char kMethods[] = R"(
  wait "Companies: 120 of 120"
  menu 1702 1
  wait "Explorer"
  click obj "explo_pages" "Methods"
)";
// The question whether calls follow, and the alert if there is one.
constexpr char kRename[] = R"(
  click obj "explo_lh_list" "ProductIsFree"
  key f2
  idle 5
  key cmd+a
  type "IsFree"
  key return
  idle 20
  key return
  idle 30
  png renamed.png
)";

TEST(TwoDesigners, AMethodIsRenamedWhenNobodyElseEditsIt) {
  SampleServer server;
  const std::string open =
      std::string(kMethods) +
      "click obj \"explo_lh_list\" \"ProductIsFree\" x2\nwait \"Method: ProductIsFree\"\n";
  ExpectCleanRun(RunClientWithPause(server, open + "pause\nkey cmd+q\n", [&](pid_t) {
    // The return that follows kRename closes the alert which refuses the new name. The second half
    // goes without it, because there the rename goes through.
    ExpectCleanRun(server, std::string(kMethods) + kRename + "key return\nidle 5\nkey cmd+q\n");
  }));
  server.Stop();
  EXPECT_NE(server.Dump().find("method \"ProductIsFree\""), std::string::npos);
  server.Restart();
  // Now it is. The Explorer of the first one shows the new name.
  const std::string watch =
      std::string(kMethods) + "pause\nclick obj \"explo_lh_list\" \"IsFree\"\nkey cmd+q\n";
  ExpectCleanRun(RunClientWithPause(server, watch, [&](pid_t) {
    ExpectCleanRun(server, std::string(kMethods) + kRename + "key cmd+q\n");
  }));
  server.Stop();
  EXPECT_NE(server.Dump().find("method \"IsFree\""), std::string::npos);
  const std::string form = server.DumpForm("Products");
  EXPECT_NE(form.find("IsFree"), std::string::npos) << form;
  // The old name would meet the check above too, because "ProductIsFree" ends in "IsFree". Only
  // both together prove that the form follows the rename.
  EXPECT_EQ(form.find("ProductIsFree"), std::string::npos) << form;
}

// What the window showed before says nothing about the rest.
TEST(TwoDesigners, APropertyOfAMethodIsStoredOnlyWhenItWasChanged) {
  constexpr char kProperties[] = R"(
    click obj "explo_lh_list" "Count"
    click obj "explo_properties"
    wait "Method Properties"
  )";
  SampleServer server;
  const std::string slow = std::string(kMethods) + kProperties + R"(
    pause
    click obj "cbInvisible104"
    click obj "bOK"
    idle 20
    key cmd+q
  )";
  // The first dialog is open before the second client stores its checkbox, so it still shows the
  // old state of that one. An OK that wrote every checkbox would put it back.
  ExpectCleanRun(RunClientWithPause(server, slow, [&](pid_t) {
    ExpectCleanRun(server, std::string(kMethods) + kProperties + R"(
      click obj "cbZvACTION107"
      click obj "bOK"
      idle 20
      key cmd+q
    )");
  }));
  server.Stop();
  EXPECT_NE(server.Dump().find("\nmethod \"Count\" noweb"), std::string::npos);
}

// The next key must not be for another one, and nothing stays of a method that was deleted.
TEST(TwoDesigners, WhatSomebodyElseDeletesIsNoLongerSelected) {
  SampleServer server;
  // The comment is still being typed when its method goes. If the list then selected a neighbour,
  // the delete key would be meant for that one, and no step here answers a question about it.
  const std::string typing = std::string(kMethods) + R"(
    click obj "explo_new"
    idle 20
    key escape
    idle 20
    click obj "explo_lh_list" "Count"
    click obj "explo_comment"
    type "Of nothing"
    pause
    gone obj "explo_lh_list" "Count"
    click obj "explo_pages" "Methods"
    key tab
    key delete
    idle 20
    png nothing_selected.png
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, typing, [&](pid_t) {
    ExpectCleanRun(server, std::string(kMethods) + R"(
      click obj "explo_lh_list" "Count"
      click obj "explo_delete"
      click obj "bOK"
      idle 20
      key cmd+q
    )");
  }));
  server.Stop();
  const std::string stored = server.Dump();
  EXPECT_EQ(stored.find("\nmethod \"Count\""), std::string::npos);
  EXPECT_EQ(stored.find("\nmethod \"Method 1\""), std::string::npos);
  EXPECT_EQ(stored.find("Of nothing"), std::string::npos);
}

TEST(TwoDesigners, ANameIsTypedToItsEndWhileOthersMakeMethods) {
  SampleServer server;
  // The pause cuts the name in two. If the news of "Another" closed the field, " Total" would be
  // lost. The click at the end shows that the news did reach the list.
  const std::string typing = std::string(kMethods) + R"(
    click obj "explo_new"
    idle 10
    key cmd+a
    type "Invoice"
    pause
    idle 150  # the news has come
    type " Total"
    png typing.png
    key return
    idle 40
    click obj "explo_lh_list" "Another"
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, typing, [&](pid_t) {
    ExpectCleanRun(server, std::string(kMethods) + R"(
      click obj "explo_new"
      idle 10
      key cmd+a
      type "Another"
      key return
      idle 20
      key cmd+q
    )");
  }));
  server.Stop();
  // The closing quote matters: a method stored as "Invoice" alone doesn't match.
  EXPECT_NE(server.Dump().find("\nmethod \"Invoice Total\""), std::string::npos);
}

// Both leave the comment in the same moment.
TEST(TwoDesigners, KeepBothCommentsOnAMethod) {
  SampleServer server;
  const std::string typing = std::string(kMethods) + R"(
    click obj "explo_lh_list" "Count"
    click obj "explo_comment"
)";
  const std::string first = typing + R"(
    type "By one"
    restless
    pause
    click obj "explo_lh_list" "Relay"
    idle 20
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, first, [&](pid_t) {
    ExpectCleanRun(server, typing + "type \"By another\"\nkey cmd+q\n");
  }));
  server.Stop();
  // "By another" was stored while "By one" still stood in its open field. Leaving that field for
  // "Relay" must add to the stored comment, not replace it, so the later text comes second, after
  // a blank.
  EXPECT_NE(server.Dump().find("comment \"By another By one\""), std::string::npos);
}

// One types an item while the other adds one and deletes one.
TEST(TwoDesigners, WorkOnOneChoiceListAndKeepAllOfIt) {
  constexpr char kLists[] = R"(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    menu 162 6
    wait "Toolkit: Choice Lists"
  )";
  SampleServer server;
  const std::string slow = std::string(kLists) + R"(
    click obj "bat_lh_enum" "Tools"
    click obj "bat_enum_bnew"
    type "Mi"
    pause
    type "ne"
    idle 20
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, slow, [&](pid_t) {
    ExpectCleanRun(server, std::string(kLists) + R"(
      click obj "bat_lh_enum" "Paper"
      click obj "bat_enum_bDel"
      click obj "bat_lh_enum" "Chairs"
      click obj "bat_enum_bnew"
      type "Theirs"
      key cmd+q
    )");
  }));
  server.Stop();
  const std::string stored = server.Dump();
  // A new item goes behind the selected one: "Mine" behind "Tools", "Theirs" behind "Chairs".
  // "Paper" is gone. Had either client written back its own old copy of the list, the other's
  // changes would be missing.
  EXPECT_NE(stored.find("\"Groups\" \"Tools\" \"Mine\" \"Lamps\" \"Chairs\" \"Theirs\"\n"),
            std::string::npos)
      << stored;
}

// The menu is still open when another form goes.
TEST(TwoDesigners, TheFormThatAUserChoosesIsShownFromThenOn) {
  SampleServer server;
  // The menu is held open from `press` to `release`, and the pause falls in between. A choice that
  // went by position in a list which has since lost "Customer List" could hit another form.
  const std::string choosing = R"(
    wait "Companies: 120 of 120"
    press "Tables" 20 12
    idle 20
    restless
    pause
    popup "Products"
    release
    idle 20
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, choosing, [&](pid_t) {
    ExpectCleanRun(server, kToForms + R"(
      click obj "explo_lh_list" "Customer List"
      click obj "explo_delete"
      click obj "bOK"
      idle 20
      key cmd+q
    )");
  }));
  server.Stop();
  const std::string stored = server.Dump();
  EXPECT_NE(stored.find("\n  form 1 \"Products\" input\n"), std::string::npos) << stored;
}

// The second number of `menu 162` picks the toolkit editor: 3 for Menus, 4 for Pictures, 5 for
// Help Tips, 6 for Choice Lists. The `wait` behind it names the window that has to appear.
constexpr char kPictures[] = R"(
  wait "Companies: 120 of 120"
  menu 1702 1
  wait "Explorer"
  menu 162 4
  wait "Toolkit: Pictures"
)";

// Neither the name that is being typed nor an open dialog is for the picture that is selected next.
TEST(TwoDesigners, WhatWasMeantForADeletedPictureChangesNoOther) {
  SampleServer server;
  // "Count" goes while a new name is being typed for it, then "Bert" goes while its settings are
  // open with "Chosen" typed. The long idle lets the second deletion arrive before return confirms
  // the dialog.
  const std::string slow = std::string(kPictures) + R"(
    click obj "ext_ListImage" "Count"
    click obj "bat_pict_name"
    key cmd+a
    type "Typed"
    pause
    gone obj "ext_ListImage" "Count"
    click obj "ext_ListImage" "Bert"
    click obj "bat_bInfo"
    wait "Picture Settings"
    type "Chosen"
    pause
    idle 150
    key return
    idle 20
    click obj "bOK"
    idle 60
    png deleted.png
    key cmd+q
  )";
  const char* deleted = "Count";
  ExpectCleanRun(RunClientWithPause(server, slow, [&](pid_t) {
    ExpectCleanRun(server,
                   std::string(kPictures) + "click obj \"ext_ListImage\" \"" + deleted +
                       "\"\nclick obj \"bat_bDel\"\nclick obj \"bOK\"\nidle 20\nkey cmd+q\n");
    // The callback runs once for each pause and reads `deleted` by reference, so this sets the
    // picture for the second pause. It has to come after the run that deletes "Count".
    deleted = "Bert";
  }));
  server.Stop();
  const std::string stored = server.Dump();
  for (const char* gone : {"\"Count\"\n", "\"Bert\"\n", "\"Typed\"", "\"Chosen\""})
    EXPECT_EQ(stored.find(std::string("\npicture ") + gone), std::string::npos) << gone;
  for (const char* other : {"picture 131 \"Clara\"", "picture 136 \"David\""})
    EXPECT_NE(stored.find(other), std::string::npos) << stored;
}

// Who draws stores the cells with the picture.
TEST(TwoDesigners, AreToldThatSomebodyDrawsInThePictureThatTheyDivide) {
  const std::string stars = std::string(kPictures) + "click obj \"ext_ListImage\" \"Stars\"\n";
  SampleServer server;
  const std::string drawing = stars + R"(
    drag "Toolkit: Pictures" 520 230 560 260
    pause
    key cmd+q
  )";
  // No dump is read here, the script of the second client is the check: its settings close, and
  // then an alert with "bOK" has to appear while the first client is still in the picture.
  ExpectCleanRun(RunClientWithPause(server, drawing, [&](pid_t) {
    ExpectCleanRun(server, stars + R"(
      click obj "bat_bInfo"
      wait "Picture Settings"
      click obj "vCol"
      key cmd+a
      type "2"
      key return
      gone "Picture Settings"
      wait obj "bOK"
      png drawn.png
      key return
      gone obj "bOK"
      key cmd+q
    )");
  }));
}

// One of them types over what the other has just stored.
constexpr char kTypeTip[] = R"(
  wait "Companies: 120 of 120"
  menu 1702 1
  wait "Explorer"
  menu 162 5
  wait "Toolkit: Help Tips"
  click obj "bat_lh_tips" "Since"
  click obj "bat_tips_text"
  key cmd+a
)";

TEST(TwoDesigners, AreAskedBeforeATextOfTheOtherGoes) {
  SampleServer server;
  // The tab leaves the field and brings up the question, because the stored text has changed since
  // the typing began. Return takes the default answer, which keeps "Theirs". The second tip shows
  // that quitting stores a text that nobody else has touched.
  const std::string slow = std::string(kTypeTip) + R"(
    type "Mine"
    pause
    key tab
    wait obj "bOK"
    png asked.png
    key return
    gone obj "bOK"
    click obj "bat_lh_tips" "Rating"
    click obj "bat_tips_text"
    key cmd+a
    type "Mine, too"
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, slow, [&](pid_t) {
    ExpectCleanRun(server, std::string(kTypeTip) + "type \"Theirs\"\nkey cmd+q\n");
  }));
  server.Stop();
  const std::string stored = server.Dump();
  EXPECT_NE(stored.find("tip \"Since\" \"Theirs\""), std::string::npos);
  EXPECT_NE(stored.find("tip \"Rating\" \"Mine, too\""), std::string::npos);
}

// There is nothing to ask about, and nothing is stored for a tip that is no more.
TEST(TwoDesigners, AreToldThatTheTipTheyTypeIsDeleted) {
  SampleServer server;
  // Unlike in the test above, no step answers a question after the tab: the row has to go, and
  // "Rating" must be selectable at once.
  const std::string slow = std::string(kTypeTip) + R"(
    type "Mine"
    restless
    pause
    key tab
    gone obj "bat_lh_tips" "Since"
    png deleted_tip.png
    click obj "bat_lh_tips" "Rating"
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, slow, [&](pid_t) {
    ExpectCleanRun(server, std::string(kTypeTip) + R"(
      click obj "bat_bDel"
      click obj "bOK"
      idle 20
      key cmd+q
    )");
  }));
  server.Stop();
  const std::string stored = server.Dump();
  // The whole dump is searched, so the text would also be found if it had ended up at "Rating".
  EXPECT_EQ(stored.find("Mine"), std::string::npos);
  EXPECT_EQ(stored.find("tip \"Since\""), std::string::npos);
}

constexpr char kMenus[] = R"(
  wait "Companies: 120 of 120"
  menu 1702 1
  wait "Explorer"
  menu 162 3
  wait "Toolkit: Menus"
)";

// What was typed for an item that is gone isn't for the next one.
TEST(TwoDesigners, LeaveWhatTheyHaveOnlyLookedAt) {
  SampleServer server;
  // Twice a field is only clicked while the other client changes the same value, and leaving it
  // must not write the old text back. In between, "Typed" loses its item, and at the end an item
  // is deleted from a list that has just got a new one.
  const std::string slow = std::string(kMenus) + R"(
    click obj "lCurMBar4" "Count"
    click obj "vProc9"
    pause
    idle 20
    click obj "lCurMBar4" "Count in a Process"
    click obj "vProc9"
    key cmd+a
    type "Typed"
    pause
    gone obj "lCurMBar4" "Count in a Process"
    png deleted_item.png
    click obj "bat_bEditor7"
    wait "Toolkit: Text Styles"
    click obj "bat_lh_styles" "Heading"
    click obj "_bat_styles_size_Mac"
    pause
    idle 20
    click obj "bat_bEditor6"
    wait "Toolkit: Choice Lists"
    click obj "bat_lh_enum" "Tools"
    pause
    wait obj "bat_lh_enum" "Theirs"
    click obj "bat_enum_bDel"
    idle 20
    key cmd+q
  )";
  const char* kOthers[] = {
      "click obj \"lCurMBar4\" \"Count\"\nclick obj \"vProc9\"\nkey cmd+a\ntype \"Report\"\n",
      "click obj \"lCurMBar4\" \"Count in a Process\"\nclick obj \"bDelItem\"\nidle 20\n",
      "click obj \"bat_bEditor7\"\nwait \"Toolkit: Text Styles\"\n"
      "click obj \"bat_lh_styles\" \"Heading\"\nclick obj \"_bat_styles_size_Mac\"\n"
      "key cmd+a\ntype \"20\"\n",
      "click obj \"bat_bEditor6\"\nwait \"Toolkit: Choice Lists\"\n"
      "click obj \"bat_lh_enum\" \"Paper\"\nclick obj \"bat_enum_bnew\"\ntype \"Theirs\"\n"};
  // Each `pause` takes the next script, so the array needs as many entries as the slow script has
  // pauses, in the same order. Now there are four of both.
  const char** other = kOthers;
  ExpectCleanRun(RunClientWithPause(server, slow, [&](pid_t) {
    ExpectCleanRun(server, kMenus + std::string(*other++) + "key cmd+q\n");
  }));
  server.Stop();
  const std::string stored = server.Dump();
  // "Report" has survived the field that was merely clicked. "More Menus" moves up behind "Count"
  // and keeps its own method, so "Typed" didn't slip to it.
  EXPECT_NE(stored.find("  menu \"Firms\"\n"
                        "    item \"Count\" method \"Report\" key K picture 2\n"
                        "    item \"More Menus\" method \"SwitchMenus\"\n"),
            std::string::npos)
      << stored;
  EXPECT_NE(stored.find("style \"Heading\" font \"Helvetica\" size 20 bold"), std::string::npos);
  EXPECT_NE(stored.find("\"Groups\" \"Paper\" \"Theirs\" \"Lamps\""), std::string::npos) << stored;
}

TEST(TwoDesigners, WorkOnOneMenuAndKeepAllOfIt) {
  SampleServer server;
  // The item is left by a change to another editor, not by a click in the list, and must be stored
  // that way too.
  const std::string slow = std::string(kMenus) + R"(
    click obj "lCurMBar4" "More Menus"
    click obj "bAddItem"
    type "Mi"
    pause
    type "ne"
    idle 20
    click obj "bat_bEditor6"
    wait "Toolkit: Choice Lists"
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, slow, [&](pid_t) {
    ExpectCleanRun(server, std::string(kMenus) + R"(
      click obj "lCurMBar4" "Count"
      click obj "bDelItem"
      click obj "lCurMBar4" "Count in a Process"
      click obj "bAddItem"
      type "Theirs"
      key cmd+q
    )");
  }));
  server.Stop();
  const std::string stored = server.Dump();
  // "Count" was deleted and "Theirs" added while "Mine" was half typed. Each new item still stands
  // behind the one that was selected for it: "Theirs" behind "Count in a Process", "Mine" behind
  // "More Menus".
  EXPECT_NE(stored.find("  menu \"Firms\"\n"
                        "    item \"Count in a Process\" method \"Count\" process\n"
                        "    item \"Theirs\"\n"
                        "    item \"More Menus\" method \"SwitchMenus\"\n"
                        "    item \"Mine\"\n"),
            std::string::npos)
      << stored;
}

}  // namespace
}  // namespace zv
