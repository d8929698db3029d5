// Whatever the user environment offers, does something.
#include <gtest/gtest.h>

#include <cstdlib>
#include <set>
#include <sstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/free_port.h"
#include "tests/support/test_files.h"

namespace zv {
namespace {

// Each item where it makes sense; one that is disabled there ends the script.
constexpr char kEveryItem[] = R"(
wait "Companies: 120 of 120"
click obj "Name" 2
idle 10
tree list.txt
menu 1800 6                    # Show Subset
wait "Companies: 1 of 120"
menu 1800 5                    # Show All
wait "Companies: 120 of 120"
idle 35                        # or this would be a double click
click obj "Name" 2
menu 1800 3                    # Modify Record
wait "Entry for"
click obj "Name"
key cmd+a
idle 10
tree entry.txt
menu 1701 5                    # Copy
menu 1701 4                    # Cut
idle 10
tree cut.txt
menu 1701 1                    # Undo
idle 10
tree undone.txt
key f1                         # the form's place in the help
menu 1701 2                    # Redo
click obj "btnTBUD4"
idle 10
click obj "btnTBUD5"
menu 1701 6                    # Paste
menu 1701 8                    # Select All
menu 1701 7                    # Clear
menu 1800 15                   # Add Row, whose form opens
wait "Entry for People"
idle 35
click obj "bCancel"
wait "Entry for Companies"
idle 35
click obj "bCancel"
menu 1800 1                    # New Record in List, whose rows take none: a form opens
wait "Entry for"
idle 35                        # or this would be a double click
click obj "bCancel"
menu 1800 2                    # New Record
wait "Entry for"
idle 35
click obj "bCancel"
menu 181 1                     # Search
wait "Search"
idle 35
click obj "bCancel"
menu 181 2                     # by Example
idle 35
click obj "bCancel"
menu 181 3                     # and Modify
idle 35
click obj "bCancel"
menu 181 4                     # by Formula
wait "Search by Formula"
idle 35
click obj "bCancel"
menu 1800 9                    # Sort
wait "Sort"
idle 35
click obj "bCancel"
menu 1800 13                   # Apply Formula
wait "Formula"
idle 35
click obj "bCancel"
menu 1801 1                    # Quick Report
wait "Quick Report"
idle 35
key escape
menu 1801 2                    # Labels
wait "Labels for"
idle 35
key escape
wait "Companies"
menu 1801 3                    # Charts
wait "New Chart"
idle 35
key escape
wait "Companies"
menu 1801 5                    # Chart Page
wait "Chart Page"
idle 35
click "Chart Page" 14 -10      # its close box
gone "Chart Page"
menu 1800 11                   # Tables, twice
gone "Tables"
menu 1800 11
wait "Tables"
menu 172 1                     # another server
wait "Connect to"
idle 35
click obj "bCancel"
menu 1700 6                    # Flush Data Buffers
menu 256 1                     # characters of exported documents
wait "Export Characters"
idle 35
click obj "bCancel"
menu 256 2
wait "Import Characters"
idle 35
click obj "bCancel"
page ""
menu 1700 8                    # Page Setup
menu 1700 9                    # Print
wait "Choose a Form"
idle 35
click obj "bCancel"
menu 1703 3                    # Execute Method
wait "Execute Method"
idle 35
click obj "bCancel"
menu 1703 4                    # Runtime Explorer
wait "Runtime Explorer"
idle 35
click "Runtime Explorer" 14 -10
gone "Runtime Explorer"
menu 1703 6                    # Start Web Server, and stop it
menu 1703 7                    # Test Web Server
menu 1703 6
idle 35                        # so that the tool bar is no longer dimmed
click obj "btnTBUD2"
wait "Connect to"
idle 35
click obj "bCancel"
idle 35
click obj "btnTBUD3"
wait "Choose a Form"
idle 35
click obj "bCancel"
idle 35
click obj "btnTBUD7"
wait "Search"
idle 35
click obj "bCancel"
idle 35
click obj "btnTBUD8"
idle 35
click obj "btnTBUD9"
wait "Sort"
idle 35
click obj "bCancel"
idle 35
click obj "btnTBUD13"
wait "Execute Method"
idle 35
click obj "bCancel"
menu 1601 1                    # Minimize
menu 1800 2                    # brings the window back, where the record can be seen
click obj "bCancel"
wait "Companies"
menu 1601 1
menu 1601 4                    # Show All Windows
menu 1601 5                    # Cascade
menu 1601 2                    # Minimize All
menu 1601 4
menu -16490 1                  # help
menu -16490 3                  # of the database
menu 1701 10                   # Show Clipboard
wait "Clipboard"
menu 1702 1                    # Design, and back
wait "Explorer"
menu 1501 2
wait "Companies"
menu 1702 3                    # Custom Menus
wait "Custom Menus"
idle 20
menu "File" "Tables"
wait "Companies"
menu 1 1                       # About
key return
key cmd+q
)";

// As "menu 1800 5", and without those that open a submenu, or a window that is already there.
std::set<std::string> ItemsIn(std::string_view tree) {
  // These are compared as whole strings with what is built below, the menu's id and the item's
  // number apart by one blank. When an item moves within its menu, its entry here has to follow;
  // otherwise the test asks for a step that tries it, and passes over the item that took its
  // number.
  const std::set<std::string> others = {"menu 1700 1", "menu 1700 12", "menu 1800 7",
                                        "menu 0 1",    "menu 0 2",     "menu 1601 7",
                                        "menu 1601 8", "menu 1702 2"};
  std::set<std::string> items;
  std::istringstream lines{std::string(tree)};
  // Empty until the first heading of a menu, so that indented lines before it belong to nothing.
  std::string menu;
  for (std::string line; std::getline(lines, line);) {
    // A heading stays in force for the indented lines after it. The search starts behind "menu ",
    // so "menu 1800 Records" is cut at its second blank and leaves "menu 1800"; a heading without
    // a title is taken whole.
    if (line.starts_with("menu ")) menu = line.substr(0, line.find(' ', 5));
    const bool isItem = line.starts_with("  ") && !menu.empty();
    // A disabled item can't be asked for in this state. If another of the trees shows it enabled,
    // it counts there.
    if (!isItem || line.ends_with("---") || line.find("(disabled)") != line.npos) continue;
    // In "  5 Show All" the next blank is at 3, so one character is taken from 2 on, and "menu
    // 1800 5" comes out. Without a blank behind the number the count becomes huge, and substr
    // stops at the end of the line.
    const std::string item = menu + " " + line.substr(2, line.find(' ', 2) - 2);
    if (!others.contains(item)) items.insert(item);
  }
  return items;
}

// One run of the script leaves a log of what was opened, and four trees. The pages are looked for
// in the log; then the items of the trees are looked for in the text of the script itself, so a
// new menu item that is enabled there fails until a step tries it.
TEST(MenuItemsTest, AllDoSomething) {
  const std::string opened = TestHomeFolder() + "/opened";
  // Set before the client starts, since a process gets its environment at its start. The log is
  // read once the run is over.
  setenv("ZV_OPEN_LOG", opened.c_str(), true);
  const uint16_t port = FreePort();
  ExpectCleanRun(ServerProcess(PrepareSample(port)), kEveryItem);
  // The line ends matter: "Contacts.htm" alone would also be found in "Contacts.htm#1", and one
  // entry would pass for both.
  for (const std::string& page :
       {"http://localhost:" + std::to_string(port) + "/\n", std::string("ZvClient%20Help.htm"),
        std::string("Contacts.htm\n"), std::string("Contacts.htm#1\n")})
    EXPECT_NE(ReadTestFile(opened).find(page), std::string::npos) << page;
  for (const char* state : {"list.txt", "entry.txt", "cut.txt", "undone.txt"}) {
    const std::set<std::string> items = ItemsIn(ReadScriptFile(state));
    // A tree that is empty, or written in another form than ItemsIn reads, would yield no items,
    // and the loop below would pass without having compared anything.
    EXPECT_GT(items.size(), 10u);
    // The line break before and the blank behind make the match exact: "menu 1800 1" isn't found
    // in "menu 1800 11". It also means that a step counts only if something follows its number on
    // the line, so at least one step for each item needs a remark.
    for (const std::string& item : items)
      EXPECT_NE(std::string_view(kEveryItem).find("\n" + item + " "), std::string_view::npos)
          << "nothing is said to try " << item << " in " << state;
  }
}

}  // namespace
}  // namespace zv
