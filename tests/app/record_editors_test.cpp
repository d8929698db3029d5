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

// The firm that comes first is deleted: a search for the others finds all that are left.
TEST(RecordEditors, SortsByWhatTheUserLeavesInTheList) {
  WorkWithCompanies(R"(menu 1800 9
wait "Order By"
click obj "tFields" "Name" x2
click obj "tFields" "ID" x2
click obj "tSortedFields" 1
key del
click "Order By" 572 47
click obj "bOK"
gone "Order By"
click obj "Name" 1
key del
key return
wait "Companies: 119 of"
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
