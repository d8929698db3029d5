// The products of a firm in a list box of the real program.

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// The script that leads to the products of one firm. It picks the form "Products", then
// double-clicks row 2 of the list. The raw string ends with a line break, so a test can append its
// own first command directly.
constexpr char kOpenProducts[] = R"(wait "Companies"
click "Tables" 13 12                # the table's input forms
popup "Products"
click obj "Name" 2 x2
)";

// The lines that only one of two dumps has. A changed record shows up twice: its old line in
// removed, its new one in added.
struct Difference {
  std::vector<std::string> removed, added;
};

// Compares two dumps as sorted bags of lines, so the order in which records were written doesn't
// count. Duplicates do: a line that is there twice before and once after is reported once as
// removed.
Difference Compare(const std::string& before, const std::string& after) {
  const auto linesOf = [](const std::string& text) {
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
      if (!line.starts_with("  form ")) lines.push_back(line);  // the user chooses another one
    // set_difference needs both ranges in the same ascending order.
    std::ranges::sort(lines);
    return lines;
  };
  const std::vector<std::string> old = linesOf(before), now = linesOf(after);
  Difference difference;
  std::ranges::set_difference(old, now, std::back_inserter(difference.removed));
  // The same call with the ranges swapped gives what is new.
  std::ranges::set_difference(now, old, std::back_inserter(difference.added));
  return difference;
}

TEST(ListBox, ChangesSortsAndArrangesProducts) {
  // Both servers start from the same sample. The second is stopped before any client runs, so its
  // dump shows the state before the test.
  SampleServer server, untouched;
  untouched.Stop();
  // The idle times keep two clicks on a cell from counting as a double click. Tab goes from the
  // price on to the group, where the up key picks the entry before "Chairs", which the check below
  // expects to be "Lamps". Sorting and moving columns come before OK, so they are part of what
  // must leave the stored data alone.
  ExpectCleanRun(server, kOpenProducts + std::string(R"(png products.png
click obj "aPrice"                  # a column without a row: its header
png products_sorted.png
click obj "aPrice"
click obj "aPrice" 2
idle 60
click obj "aPrice" 2                # a slow second click opens the cell
idle 60
type "12.5"
key tab
key up                              # the choice before "Chairs"
png products_open.png
key return
click "Entry for" 599 95            # the box in row 2
drag "Entry for" 545 56 300 56      # "Since" before "Price"
drag "Entry for" 269 56 309 56      # "Product" wider
png products_arranged.png
click obj "bOK"
wait "Companies: 120 of 120"
click "Tables" 90 108
wait "Products: 300 of 300"         # not only those that the form has looked for
key cmd+q
)"));
  server.Stop();
  const Difference difference = Compare(untouched.Dump(), server.Dump());
  // One line out and one in means that a single product has changed, and that neither the sorting
  // nor the new column order was written to other records. The assertions stop the test before
  // added[0] is read from an empty list.
  ASSERT_EQ(difference.removed.size(), 1u);
  ASSERT_EQ(difference.added.size(), 1u);
  EXPECT_NE(difference.added[0].find("\"Product 080\", 12.5, \"Lamps\", 2001-09-25, no"),
            std::string::npos)
      << difference.added[0];
}

// Escape, Cancel and a removed row: the cell first, then the record.
TEST(ListBox, AddsAndRemovesRows) {
  SampleServer server, untouched;
  untouched.Stop();
  // Row 1 is removed at once, then a new row is filled in. OK with "abc" in the price cell must
  // fail with a message and leave that cell open, since "4.5" is typed with no click in between.
  // The second OK closes the form.
  ExpectCleanRun(server, kOpenProducts + std::string(R"(click obj "aName" 1
click obj "bRemove"
click obj "bAdd"
type "New one"
key tab
type "abc"                          # no price
click obj "bOK"
key return                          # the message; the cell stays open
type "4.5"
click obj "bOK"
wait "Companies: 120 of 120"
key cmd+q
)"));
  server.Stop();
  const Difference difference = Compare(untouched.Dump(), server.Dump());
  // The first row held Product 061. The new row accounts for the single added line, so the refused
  // OK hasn't stored a product of its own.
  ASSERT_EQ(difference.removed.size(), 1u);
  EXPECT_NE(difference.removed[0].find("Product 061"), std::string::npos);
  ASSERT_EQ(difference.added.size(), 1u);
  EXPECT_NE(difference.added[0].find("\"New one\", 4.5"), std::string::npos) << difference.added[0];
}

// The button takes the focus. A row whose cell was open then counts as selected.
TEST(ListBox, RemovesAllSelectedRows) {
  SampleServer server, untouched;
  untouched.Stop();
  // The rows start with Product 061, so rows 2 to 4 are 062 to 064. Once they are gone, row 5 is
  // 068. Five tabs pass its price, group, date and stock cells and reach the name of row 6, which
  // is 069. The button must then remove that row, with the text still in its open cell.
  ExpectCleanRun(server, kOpenProducts + std::string(R"(click obj "aName" 2
click obj "aName" 4 shift
click obj "bRemove"
click obj "aName" 5
idle 60
click obj "aName" 5                 # opens the cell
idle 60
key tab
key tab
key tab
key tab
key tab                             # the name in the next row
type "Gone"
click obj "bRemove"
png products_removed.png
click obj "bOK"
wait "Companies: 120 of 120"
key cmd+q
)"));
  server.Stop();
  const Difference difference = Compare(untouched.Dump(), server.Dump());
  ASSERT_EQ(difference.removed.size(), 4u);
  for (const char* name : {"Product 062", "Product 063", "Product 064", "Product 069"})
    EXPECT_TRUE(std::ranges::any_of(difference.removed, [name](const std::string& line) {
      return line.find(name) != line.npos;
    })) << name;
  // "Gone" was typed into a row that was removed afterwards, so it must not turn up as a changed
  // record.
  EXPECT_TRUE(difference.added.empty());
}

// Before the click can't become a double click any more.
TEST(ListBox, TakesWhatIsTypedRightBehindTheClick) {
  SampleServer server;
  // No idle stands between the second click and the typing, so the keys arrive while the program
  // may still wait for a double click. They must go into the cell once it opens, with none lost.
  ExpectCleanRun(server, kOpenProducts + std::string(R"(click obj "aPrice" 3
idle 60
click obj "aPrice" 3
type "1250.5"
idle 60
click obj "bOK"
wait "Companies: 120 of 120"
key cmd+q
)"));
  server.Stop();
  // The commas on both sides make sure that the whole field is 1250.5 and not a part of a longer
  // number.
  EXPECT_NE(server.Dump().find(", 1250.5, "), std::string::npos);
}

TEST(ListBox, IsStoredWhenTheUserQuitsAndSaves) {
  SampleServer server;
  // The form is never closed with OK. The text is still in the open cell when the program is told
  // to quit, so saving has to take over the cell first and then store the record.
  ExpectCleanRun(server, kOpenProducts + std::string(R"(click obj "aName" 3
idle 60
click obj "aName" 3                 # opens the cell
idle 60
type "Typed last"
key cmd+q
idle 60
key return                          # "Save"
)"));
  server.Stop();
  EXPECT_NE(server.Dump().find("\"Typed last\""), std::string::npos);
}

// The form stays open with what was typed until the method has stored the product and the program
// the firm, and neither is stored twice.
TEST(ListBox, KeepsWhatTheServerRefuses) {
  SampleServer server, untouched;
  untouched.Stop();
  // The script pauses three times, and the list has three entries: two refusals and an empty one.
  // The OK behind the first two pauses brings a message, the one behind the last leads back to the
  // list. The row isn't typed again, so the later attempts depend on the form having kept it.
  ExpectCleanRun(RunRefusedClient(server, kOpenProducts + std::string(R"(click obj "bAdd"
type "New one"
key tab
type "4.5"
pause
click obj "bOK"
key return                          # the message
click obj "Name"
pause
click obj "bOK"
key return                          # that of the firm
click obj "Name"
pause
click obj "bOK"
wait "Companies: 120 of 120"
key cmd+q
)"),
                                  {"4 -10605", "4 -10605 1", ""}));
  server.Stop();
  const Difference difference = Compare(untouched.Dump(), server.Dump());
  EXPECT_TRUE(difference.removed.empty());
  // A second line here would mean that a product stored in an earlier attempt was stored once more
  // by a later one.
  ASSERT_EQ(difference.added.size(), 1u);
  EXPECT_NE(difference.added[0].find("\"New one\", 4.5"), std::string::npos) << difference.added[0];
}

// Every command for list boxes, while a cell is open. What they answer is stored with the firm.
TEST(ListBox, IsBuiltAndAskedByMethods) {
  std::string text = PrepareSample();
  // aPrice gets one element more than aName, so the list box has to cope with arrays of different
  // lengths. bDo writes its answers one behind the other into the firm's notes, where the test can
  // read them from the dump.
  std::ofstream(TestHomeFolder() + "/forms/commands.form") << R"(form "Commands"
listbox lBox at 20,20 500x200 vscroll rowheight=20 rowstyles=aStyles movablerows
  column aName "Name" width=100
  column aPrice "Price" width=80 type=real
button bDo "Do" at 20,240 80x20
default bOK "OK" at 440,240 80x20 action=accept
method <<
If (Form event=1)
Declare text array(aName;3)
aName{1}:="b"
aName{2}:="c"
aName{3}:="a"
Declare real array(aPrice;4)
End if
>>
method bDo <<
Note(Count list box columns(lBox))
Insert list box column(lBox;1;"cNew";aNew;"hNew";vNew)
Note(Count list box columns(lBox))
Set column width(*;"cNew";33)
Note(Get column width(*;"cNew"))
Set row height(lBox;25)
Note(Get row height(lBox))
Declare text array(aNew;3)
Insert list box row(lBox;1)
Note(Array size(aNew))
Sort list box(lBox;2;>)
[Companies]Notes:=[Companies]Notes+aName{2}+aName{4}+" "
Delete list box row(lBox;1)
Select list box row(lBox;2)
Get current cell(lBox;$column;$row)
Note($column)
Note($row)
Note(Count list box rows(lBox))
Note(Get list box measure(lBox;4))
Set grid lines(lBox;False;True)
Set grid colour(lBox;255;True;True)
Get list box arrays(lBox;names;headers;arrays;variables;shown;rows)
[Companies]Notes:=[Companies]Notes+names{1}+headers{1}+" "
Delete list box columns(lBox;1)
Note(Count list box columns(lBox))
Get moved row(lBox;$from;$to)
Note($from)
Note($to)
Get moved column(lBox;$from;$to)
Note($from)
Note($to)
>>
)";
  // Puts a number and a blank behind the notes, so that the answers stay apart.
  std::ofstream(TestHomeFolder() + "/methods/note.txt")
      << "[Companies]Notes:=[Companies]Notes+Number to text($1)+\" \"\n";
  // The form and the method become known through these lines, which must be in the text before the
  // server is started with it.
  text +=
      "form 1 \"Commands\" input from forms/commands.form\nmethod \"Note\" from methods/note.txt\n";
  ServerProcess server(text);
  // The names b, c, a become b, a, c when row 2 moves, then d, a, c by typing. The button must
  // take over the open cell before its method runs, or the "d" would be missing from the answer.
  ExpectCleanRun(server, R"(wait "Companies"
click "Tables" 13 12
popup "Commands"
click obj "Name" 2 x2
png commands.png
drag "Entry for" 60 65 60 105       # row 2 behind row 3
drag "Entry for" 200 28 40 28       # "Price" before "Name"
click obj "aName" 1
idle 60
click obj "aName" 1                 # opens the cell
idle 60
type "d"
click obj "bDo"
png commands_done.png
click obj "bOK"
key cmd+q
)");
  server.Stop();
  const std::string dump = server.Dump();
  const size_t answers = dump.find("\"2 3 33 25 ");
  ASSERT_NE(answers, std::string::npos);
  // "dc" comes from the sort: with the inserted row the names are "", d, a, c, and column 2 is now
  // the price, because it was dragged to the front and cNew then went before it. All prices are 0,
  // so the order stays and elements 2 and 4 are d and c. The last four numbers are the moves: row
  // 2 to 3, column 2 to 1.
  EXPECT_EQ(dump.substr(answers + 1, dump.find('"', answers + 1) - answers - 1),
            "2 3 33 25 4 dc 0 2 3 1 cNewhNew 2 2 3 2 1 ");
}

// A timer fills all arrays anew: each time one comes above,
// and each wait is what the next one's was.
TEST(ListBox, KeepsWhatIsTypedWhileATimerMovesTheRows) {
  std::string text = PrepareSample();
  // In turn 1 the rows are Visitor 0 to -3, in turn 2 Visitor 1 to -3. Visitor -1 thus goes from
  // row 2 to row 3 and, after turn 6, to row 7. The notes are emptied each time, so typed text
  // survives only if the open cell keeps it and follows its row.
  std::ofstream(TestHomeFolder() + "/forms/waiting.form") << R"(form "Waiting"
listbox lWaiting at 20,20 500x200 vscroll rowheight=20
  column aWait "Minutes" width=80 type=real
  column aWho "Who" width=100
  column aNote "Note" width=200
button bCall "Call" at 20,240 80x20
default bOK "OK" at 440,240 80x20 action=accept
method <<
If (Form event=1)
vTurn:=0
Set form timer(30)
End if
If (((Form event=1) | (Form event=27)) & (vTurn<6))
vTurn:=vTurn+1
Declare real array(aWait;0)
Declare text array(aWho;0)
Declare text array(aNote;0)
For ($i;1;vTurn+3)
Append to array(aWait;$i)
Append to array(aWho;"Visitor "+Number to text(vTurn-$i))
Append to array(aNote;"")
End for
End if
>>
method lWaiting <<
If (Form event=20)
[Companies]Notes:=aWho{aWho}+": "+aNote{aNote}
End if
>>
method bCall <<
Go to object(aNote;Find in array(aWho;"Visitor -1"))
>>
)";
  text += "form 1 \"Waiting\" input from forms/waiting.form\n";
  ServerProcess server(text);
  // The pauses between the three pieces of text let the timer move the rows while the cell is
  // open.
  ExpectCleanRun(server, R"(wait "Companies"
click "Tables" 13 12
popup "Waiting"
click obj "Name" 2 x2
png waiting.png
click obj "bCall"
type "in "
idle 45
type "a "
idle 45
type "hurry"
png waiting_typed.png
key return
click obj "bOK"
wait "Companies: 120 of 120"
key cmd+q
)");
  server.Stop();
  // Name and note are read at the same row, so this fails if the text ends up with another
  // visitor.
  EXPECT_NE(server.Dump().find("\"Visitor -1: in a hurry\""), std::string::npos);
}

// One firm with very many products: the first and the last row, sorted, changed and added.
TEST(ListBox, ShowsAsManyRowsAsThereAre) {
  constexpr int kProducts = 15000;
  const std::string text = PrepareSample();
  {
    // All products go to the firm that kOpenProducts opens. Adding 100000 gives the names equal
    // length, so that sorting them as text also sorts them by number. The block closes the file
    // before the servers start.
    std::ofstream file(TestHomeFolder() + "/data/products.csv");
    file << "ID,Company,Name,Price,Group,Since,InStock\n";
    for (int n = 1; n <= kProducts; ++n)
      file << n << ",2,Product " << 100000 + n << "," << n % 997 << ",Paper,2001-02-03,yes\n";
  }
  ServerProcess server(text), untouched(text);
  untouched.Stop();
  // The second click on the header turns the order round, which brings the last product, 115000,
  // to row 1. Its price is changed from 15000 % 997 = 45 to 7.25.
  ExpectCleanRun(server, kOpenProducts + std::string(R"(wheel -20
click obj "aName"
click obj "aName"
key home
png products_many.png
click obj "aPrice" 1
idle 60
click obj "aPrice" 1
idle 60
type "7.25"
key return
click obj "bAdd"
type "One more"
key return
click obj "bOK"
key cmd+q
)"));
  server.Stop();
  const Difference difference = Compare(untouched.Dump(), server.Dump());
  ASSERT_EQ(difference.removed.size(), 1u);
  EXPECT_NE(difference.removed[0].find("Product 115000"), std::string::npos);
  // The changed product and the new one.
  EXPECT_EQ(difference.added.size(), 2u);
}

}  // namespace
}  // namespace zv
