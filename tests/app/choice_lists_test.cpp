// A field with a list of choices, in the real dialogs. The title of the list tells what was found.

#include <gtest/gtest.h>

#include <fstream>

#include "tests/app/client_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Drives the client by scripts against a small database of seven firms, where only the field Kind
// has a list of choices. Each script changes records or the list itself through the dialogs, then
// searches by kind and waits for a count in the title. A wrong value in any record thus shows as a
// wait that is not met.
constexpr char kDatabase[] = R"(
database "Choices"
start user
choices "Kinds" "customer" "supplier" "partner"
table 1 "Firms"
  field 1 "Name" alpha 20
  field 2 "Kind" alpha 20 choices "Kinds"
form 1 "List" output from list.form
form 1 "Entry" input from entry.form
user 1 "Designer" window 24 72 500 400
user 2 "Administrator"
data 1 from firms.csv
)";
constexpr char kListForm[] = R"(form "List"
markers header 22 detail 42 break 42 footer 42
field Name at 6,24 120x16 readonly border=none
field Kind at 136,24 120x16 readonly border=none
)";
constexpr char kEntryForm[] = R"(form "Entry"
field Name at 10,10 200x22
field Kind at 10,40 200x22
button bCancel "Cancel" at 10,80 70x20 action=cancel
default bOK "OK" at 90,80 70x20 action=accept
)";
// One customer, two suppliers, three partners, and Graz with no kind: the counts in the tests
// start from these. The scripts open records by their place here, Rio as 1 and Graz as 7.
constexpr char kFirms[] =
    "Name,Kind\nRio,customer\nAvila,supplier\nOslo,supplier\nLima,partner\nQuito,partner\n"
    "Bern,partner\nGraz,\n";

void WorkWithFirms(const std::string& script) {
  std::ofstream(TestHomeFolder() + "/list.form") << kListForm;
  std::ofstream(TestHomeFolder() + "/entry.form") << kEntryForm;
  std::ofstream(TestHomeFolder() + "/firms.csv") << kFirms;
  ExpectCleanRun(ServerProcess(kDatabase), "wait \"Firms\"\n" + script + "key cmd+q\n");
}

// Clearing all conditions first lets several searches follow one another in a script.
constexpr char kBeginSearch[] = R"(menu 181 1
wait "Search"
click obj "bClearAll"
click obj "lfields" "Kind"
click obj "lcomp" "is equal to"
)";

std::string ExpectFirmsOfKind(const std::string& kind, int count) {
  return kBeginSearch + ("type \"" + kind) + "\"\nclick obj \"bOK\"\ngone \"Search\"\n" +
         "wait \"Firms: " + std::to_string(count) + " of\"\n";
}

TEST(ChoiceLists, AreOfferedInSearches) {
  // The second search adds its line without bClearAll, so both conditions hold: of the suppliers
  // Avila and Oslo only Avila is left.
  WorkWithFirms(kBeginSearch + std::string(R"(click "Search" 612 375
png search_choice_open.png
key down
key down
key return
png search_choice.png
click obj "sval" "supplier"
click obj "bOK"
wait "Firms: 2 of"
menu 181 1
wait "Search"
click obj "badd"
click obj "lfields" "Name"
click obj "lcomp" "is not equal to"
type "Oslo"
click obj "sfields" 1
click obj "bOK"
wait "Firms: 1 of"
)") + ExpectFirmsOfKind("partner", 3));
}

// A choice replaces what the field holds, however it was reached.
TEST(ChoiceLists, FillTheFieldOfARecord) {
  // Rio and Avila become partners, 3 + 2 = 5. Escape leaves the list without taking the choice, so
  // Oslo remains as the one supplier.
  WorkWithFirms(R"(click obj "Name" 1 x2
key tab
png choice_list.png
click obj "MyEnumList" "partner"
click obj "bOK"
click obj "bOK"
click obj "Name" 2 x2
click obj "Kind"
click obj "MyEnumList" "partner"
click obj "bOK"
click obj "bOK"
click obj "Name" 3 x2
key tab
click obj "MyEnumList" "partner"
key escape
click obj "bOK"
)" + ExpectFirmsOfKind("partner", 5) +
                ExpectFirmsOfKind("supplier", 1));
}

// Who only puts the list in order keeps the value of the record.
TEST(ChoiceLists, AreSortedWhileARecordIsEntered) {
  // Sorting moves partner into the second place, where supplier stood. A value kept by its place
  // would make Avila a partner and leave one supplier.
  WorkWithFirms(R"(click obj "Name" 2 x2
key tab
click obj "bModify"
click obj "bSort"
click obj "bOk"
click obj "bOK"
)" + ExpectFirmsOfKind("supplier", 2) +
                ExpectFirmsOfKind("customer", 1));
}

TEST(ChoiceLists, GrowWhileARecordIsEntered) {
  // Rio gets the appended word without another click in the list, and Graz, empty until now, picks
  // it there: two rivals.
  WorkWithFirms(R"(click obj "Name" 1 x2
key tab
click obj "bModify"
click obj "bAppend"
type "rival"
png choice_list_modified.png
click obj "bOk"
click obj "bOK"
click obj "Name" 7 x2
key tab
click obj "MyEnumList" "rival"
key return
click obj "bOK"
)" + ExpectFirmsOfKind("rival", 2));
}

}  // namespace
}  // namespace zv
