// Searching and sorting the sample in the real dialogs. The title of the list tells what was found.

#include <gtest/gtest.h>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

void WorkWithCompanies(const std::string& script) {
  ExpectCleanRun(SampleServer(), "wait \"Companies\"\n" + script + "key cmd+q\n");
}

TEST(RecordEditors, SearchesLineByLineAndKeepsTheLines) {
  WorkWithCompanies(R"(menu 181 1
wait "Search"
click obj "lfields" "Turnover"
click obj "lcomp" "is greater than"
type "11500"
key return
click obj "lfields" "Active"
click obj "xboolrechval1"
key enter
wait "Companies: 3 of"
menu 181 1
wait "Search"
click obj "bdel"
click obj "bOK"
wait "Companies: 60 of"
menu 181 1
wait "Search"
click obj "bClearAll"
click obj "lfields" "Name"
click obj "lcomp" "contains"
type "Firm 11"
click obj "bOK2"
wait "Companies: 5 of"
)");
}

TEST(RecordEditors, CanBeWorkedByKeysAlone) {
  WorkWithCompanies(R"(key cmd+t
wait "Sort"
key down                    # Active
key tab
key tab                     # past the sorted fields to Add
png keys_add.png
key space
key cmd+return
gone "Sort"
key cmd+s
wait "Search"
png keys_search.png
type "Na"
idle 40
key tab
key tab
type "Firm 01@"
key cmd+return
wait "Companies: 10 of"
)");
}

// The two richest firms, or the third one.
TEST(RecordEditors, JoinsLinesAsTheMenuSaysAndTakesTypedDates) {
  WorkWithCompanies(R"(menu 181 1
wait "Search"
click obj "lfields" "Turnover"
click obj "lcomp" "is greater than"
type "11800"
key return
click obj "lfields" "Since"
click obj "lcomp" "is equal to"
click obj "rechval"
type "4 May x"
click obj "bOK"
idle 30
key return                         # this is not a valid date
idle 30
click obj "rechval"
key cmd+a
type "4/4/1988"
click obj "llogic"
key down
key return
click obj "bOK"
wait "Companies: 3 of"
)");
}

// Left open, its Delete button would hit the first of the records found.
TEST(RecordEditors, ASearchClosesTheOpenRecordUnlessItIsCancelled) {
  WorkWithCompanies(R"(click obj "Name" 3 x2
wait "Entry for Companies"
key cmd+s
wait "Search"
click obj "bCancel"
move obj "bReport"
key cmd+s
wait "Search"
click obj "lfields" "ID"
click obj "lcomp" "is less than"
type "3"
key enter
wait "Companies: 2 of 120"
)");
}

// The firm that comes first is deleted: a search for the others finds all that are left.
TEST(RecordEditors, SortsByWhatTheUserLeavesInTheList) {
  WorkWithCompanies(R"(menu 1800 9
wait "Sort"
click obj "tFields" "Name" x2
click obj "tFields" "ID" x2
click obj "tSortedFields" 1
key del
click "Sort" 572 47
click obj "bOK"
gone "Sort"
click obj "Name" 1
key del
key return
wait "Companies: 119 of 119"
menu 181 1
wait "Search"
click obj "lfields" "ID"
click obj "lcomp" "is less than"
type "120"
click obj "bOK"
gone "Search"
idle 10
wait "Companies: 119 of"
)");
}

}  // namespace
}  // namespace zv
