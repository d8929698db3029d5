// Numbers and dates stay what they are on the roads that users and methods take, whatever their
// desktop writes.
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "tests/app/client_process.h"
#include "tests/app/printed_documents.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Runs a client on small databases and checks that numbers, dates and long texts survive formulas,
// cells, methods, searches and reports. Data and form files are written to the test's home folder
// before the server starts, as the database text refers to them by name. AccountsWith writes the
// records and returns that text for the table most used here, with a method "Try" only if one is
// given. Scripts are then joined from pieces, and results are read from the server's dump after it
// has stopped, from a log that the method writes, or from a printed page.
std::string AccountsWith(const std::string& records, const std::string& method = {}) {
  std::ofstream(TestHomeFolder() + "/accounts.csv") << "ID,Amount,Code,Day\n" << records;
  std::string text = R"(database "Accounts"
start user
table 1 "Accounts"
  field 1 "ID" longint unique
  field 2 "Amount" real
  field 3 "Code" int64
  field 4 "Day" date
user 1 "Designer"
user 2 "Administrator"
data 1 from accounts.csv
)";
  if (!method.empty()) {
    std::ofstream(TestHomeFolder() + "/try.txt") << method;
    text += "method \"Try\" from try.txt\n";
  }
  return text;
}

std::string Execute(const std::string& method) { return ExecuteMethod(method) + "idle 30\n"; }

// Selects all before typing, so the formula replaces whatever the field still holds. It stands in
// double quotes in the script, so it can't contain any itself.
std::string Formula(const std::string& menu, const std::string& formula) {
  return "menu " + menu + "\nidle 10\nclick obj \"vFormula\"\nkey cmd+a\ntype \"" + formula +
         "\"\nidle 5\nclick obj \"bOK\"\nidle 20\n";
}
const std::string kSearch = "181 4", kApply = "1800 13";

// The codes are too long for a double: 9007199254740993 is 2^53+1, which would become an even
// number, and the last is the largest that int64 holds.
constexpr char kThreeAccounts[] =
    "1,1250000.5,123456789012345678,2024-06-05\n"
    "2,5,9007199254740993,2024-05-06\n"
    "3,5000,9223372036854775807,2024-06-06\n";

// How one desktop writes 5000, one half and 5 June 2024.
struct Desktop {
  const char *locale, *thousand, *half, *day;
};
// GoogleTest finds this through the namespace of Desktop and names a failing case by its locale
// instead of by the bytes of its pointers.
void PrintTo(const Desktop& desktop, std::ostream* out) { *out << desktop.locale; }

class ValuesOnDesktop : public testing::TestWithParam<Desktop> {};
INSTANTIATE_TEST_SUITE_P(, ValuesOnDesktop,
                         testing::Values(Desktop{"en_US.UTF-8", "5,000", "0.5", "06/05/24"},
                                         Desktop{"de_DE.UTF-8", "5.000", "0,5", "05.06.24"},
                                         Desktop{"fr_FR.UTF-8", "5 000", "0,5", "05/06/24"},
                                         Desktop{"sv_SE.UTF-8", "5 000", "0,5", "24-06-05"}));

// Account 2 is too small and account 1 lies on the day itself, so only account 3 is found and
// becomes 5000+5000+0.5. If 5,000 were read as 5, it would become 5005.5. If 06/05/24 were read as
// 6 May, account 1 would be found too and the wait for "1 of 3" would fail.
TEST_P(ValuesOnDesktop, MeanInFormulasWhatTheyMeanThere) {
  setenv("LANG", GetParam().locale, 1);
  const auto& [locale, thousand, half, day] = GetParam();
  ServerProcess server(AccountsWith(kThreeAccounts));
  ExpectCleanRun(
      server,
      "wait \"Accounts: 3 of 3\"\n" +
          Formula(kSearch, std::string("(Amount>=") + thousand + ") & (Day>!" + day + "!)") +
          "wait \"Accounts: 1 of 3\"\n" +
          Formula(kApply, std::string("Amount:=Amount+") + thousand + "+" + half) + "key cmd+q\n");
  server.Stop();
  EXPECT_NE(server.Dump().find("(3, 10000.5, "), std::string::npos);
}

// Cells show numbers and dates in a format. The user cuts them, pastes them again, and chooses a
// rate of a list that was written on another desktop.
TEST(Values, StayThemselvesInCells) {
  setenv("LANG", "de_DE.UTF-8", 1);
  // The cells are arrays of one element, filled from the record at form event 1 and written back
  // at event 3. The format shows two decimals, so 1250.125 would lose its third if the shown text
  // were what is cut and pasted.
  std::ofstream(TestHomeFolder() + "/entry.form") << R"(form "Entry"
listbox lAll at 10,10 600x80 rowheight=20
  column aAmount "Amount" width=100 type=real format="###,##0.00"
  column aRate "Rate" width=100 type=real choices=1
  column aDay "Day" width=100 type=date
default bOK "OK" at 600,300 70x20 action=accept
method <<
If (Form event=1)
Declare real array(aAmount;1)
Declare real array(aRate;1)
Declare date array(aDay;1)
aAmount{1}:=[Accounts]Amount
aRate{1}:=[Accounts]Rate
aDay{1}:=[Accounts]Day
End if
If (Form event=3)
[Accounts]Amount:=aAmount{1}
[Accounts]Rate:=aRate{1}
[Accounts]Day:=aDay{1}
End if
>>
method lAll <<
[Accounts]ID:=[Accounts]ID
>>
)";
  std::ofstream(TestHomeFolder() + "/list.form")
      << "form \"List\"\nmarkers header 22 detail 42 break 42 footer 42\n"
         "field ID at 6,24 60x16 readonly border=none\n";
  // There is no column for Rate, so the 0.125 expected in both records can only come from the list
  // of choices. Two digits of a year can't tell 1905 from 2005 or 2057 from 1957.
  std::ofstream(TestHomeFolder() + "/accounts.csv")
      << "ID,Amount,Day\n1,1250.125,1905-03-05\n2,-0.125,2057-12-31\n";
  ServerProcess server(R"(database "Accounts"
start user
choices "Rates" "0.125" "7.5"
table 1 "Accounts"
  field 1 "ID" longint
  field 2 "Amount" real
  field 3 "Rate" real
  field 4 "Day" date
form 1 "List" output from list.form
form 1 "Entry" input from entry.form
user 1 "Designer"
user 2 "Administrator"
data 1 from accounts.csv
)");
  std::string script = "wait \"Accounts: 2 of 2\"\n";
  const std::string touch = "key cmd+a\nkey cmd+x\nkey cmd+v\nkey tab\n";
  // The first touch cuts and pastes the amount and tabs on to the rate, where the down key picks
  // from the list. The next tab leads to the day, which is cut and pasted as well.
  for (const char* record : {"1", "2"})
    script += "click obj \"ID\" " + std::string(record) +
              " x2\nwait \"Entry for\"\nclick obj \"aAmount\" 1\nidle 60\nclick obj \"aAmount\" 1\n"
              "idle 60\n" +
              touch + "key down\nkey tab\n" + touch + "click obj \"bOK\"\ngone \"Entry for\"\n";
  ExpectCleanRun(server, script + "key cmd+q\n");
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* record : {"(1, 1250.125, 0.125, 1905-03-05)", "(2, -0.125, 0.125, 2057-12-31)"})
    EXPECT_NE(dump.find(record), dump.npos) << dump;
}

// What is only carried, compared or added.
TEST(Values, KeepEighteenDigits) {
  const std::string log = TestHomeFolder() + "/log.txt";
  // Makes an empty file for the method to append to. With parentheses in place of the braces this
  // would declare a second variable named log.
  std::ofstream{log};
  // The first search finds one record and its neighbour none, so the log begins with "10". As
  // doubles both numbers would be equal. Account 2 goes from ...993 to ...994 and then to ...992,
  // where doubles would end at ...990. Account 1 gets its code back through Old value, and account
  // 3 through the third distinct value, the largest.
  ServerProcess server(AccountsWith(kThreeAccounts, R"(
Declare long integer(vCode)
Query([Accounts];[Accounts]Code;=;123456789012345678)
$found:=Number to text(Records in selection([Accounts]))
Query([Accounts];[Accounts]Code;=;123456789012345679)
$found:=$found+Number to text(Records in selection([Accounts]))
Select all records([Accounts])
$found:=$found+" "+Number to text(Maximum([Accounts]Code))+" "+Number to text(Minimum([Accounts]Code))
Fields to arrays([Accounts]Code;aCode)
Arrays to fields(aCode;[Accounts]Code)
Query([Accounts];[Accounts]ID;=;2)
vCode:=[Accounts]Code
vCode:=vCode+1
[Accounts]Code:=vCode-2
Save record([Accounts])
Query([Accounts];[Accounts]ID;=;1)
[Accounts]Code:=7
[Accounts]Code:=Old value([Accounts]Code)
Save record([Accounts])
Select all records([Accounts])
Distinct values([Accounts]Code;aCodes)
Distinct values([Accounts]Code;aCodes)
Query([Accounts];[Accounts]ID;=;3)
[Accounts]Code:=aCodes{3}
Save record([Accounts])
$log:=Append to document(")" + log + R"(")
Send text($log;$found)
Close document($log)
Select all records([Accounts])
)"));
  // Code:=Code sends each number through a formula and must leave it as it is, since the method
  // then searches for the exact values.
  ExpectCleanRun(server, "wait \"Accounts: 3 of 3\"\n" + Formula(kApply, "Code:=Code") +
                             Execute("Try") + Formula(kSearch, "Code>=123456789012345678") +
                             "wait \"Accounts: 2 of 3\"\nkey cmd+q\n");
  EXPECT_EQ(ReadTestFile(log), "10 9223372036854775807 9007199254740993");
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* code : {"123456789012345678", "9007199254740992", "9223372036854775807"})
    EXPECT_NE(dump.find(code), dump.npos) << code;
}

// Notes that only their last letter tells apart, far behind what most fields hold.
TEST(Values, AreSearchedForWhole) {
  // A search that compared less than all 301 characters would find both notes, and the wait for "1
  // of 2" would fail.
  const std::string note(300, 'x');
  std::ofstream(TestHomeFolder() + "/notes.csv") << "Note\n" << note << "1\n" << note << "2\n";
  // The server is a temporary, which lives until ExpectCleanRun has returned.
  ExpectCleanRun(ServerProcess(R"(
database "Notes"
start user
table 1 "Notes"
  field 1 "Note" text
user 1 "Designer"
user 2 "Administrator"
data 1 from notes.csv
)"),
                 R"(wait "Notes: 2 of 2"
menu 181 1
wait "Search"
click obj "lfields" "Note"
click obj "lcomp" "is equal to"
type ")" + note + R"(2"
click obj "bOK"
wait "Notes: 1 of 2"
key cmd+q
)");
}

using PrintedValues = PrintedDocuments;

// Names that only an accent tells apart, the noise of a calculation, and eighteen digits.
TEST_F(PrintedValues, StandInGroupsOfTheirOwn) {
  // Müller and MÜLLER differ only in case and make one group, while Muller has its own. Their
  // 0.1+0.2 must print as 0.3, not with the tail that doubles leave.
  std::ofstream(TestHomeFolder() + "/sales.csv")
      << "Buyer,Amount,Code\nMüller,0.1,123456789012345678\nMuller,7,1\nMÜLLER,0.2,1\n"
         "a@b,99.94999999999709,2\nanna@b,1,2\n";
  ExpectCleanRun(ServerProcess(R"(
database "Sales"
start user
table 1 "Sales"
  field 1 "Buyer" alpha 20
  field 2 "Amount" real
  field 3 "Code" int64
user 1 "Designer"
user 2 "Administrator"
data 1 from sales.csv
)"),
                 R"(wait "Sales"
menu 1801 1
wait "Quick Report"
click obj "hl_Fields" "Buyer"
click obj "b_Group"
click obj "b_Run"
idle 35
click obj "b_Done"
wait "Sales"
key cmd+q
idle 5
click obj "bOK"                # it is in no document
)");
  const std::string text = OutputOf("pdftotext -layout " + fFolder + "/job-001.pdf - | tr -s ' '");
  // A group of one record prints the same line twice, as record and as sum, and keeps
  // 99.94999999999709 unrounded. The total of all five, 108.24999999999709, prints as 108.25. The
  // codes add up exactly, to ...684. The blanks were squeezed by tr, so one is enough here.
  for (const char* line : {"a@b 99.94999999999709 2\na@b 99.94999999999709 2\n",
                           "anna@b 1 2\nanna@b 1 2\n", "Muller 7 1\nMuller 7 1\n",
                           "Müller 0.3 123456789012345679\n", "Total 108.25 123456789012345684\n"})
    EXPECT_NE(text.find(line), text.npos) << line << "in\n" << text;
}

// Amounts with the noise of a long sum.
TEST_F(PrintedValues, AddUpToTheCent) {
  // The amounts are scattered from 0 to 999.90: record 1 gets 79.19, record 13 gets 29.56.
  // Counting them in whole cents gives an exact sum to hold against the one that the server makes
  // of reals.
  constexpr int kRecords = 20000;
  std::string records;
  int64_t cents = 0;
  for (int i = 1; i <= kRecords; ++i) {
    const int64_t amount = (int64_t{i} * 7919) % 99991;
    cents += amount;
    char line[80];
    std::snprintf(line, sizeof line, "%d,%.2f,0,\n", i, static_cast<double>(amount) / 100);
    records += line;
  }
  const std::string log = TestHomeFolder() + "/log.txt";
  std::ofstream{log};
  ServerProcess server(AccountsWith(records, R"(
$log:=Append to document(")" + log + R"(")
Send text($log;Number to text(Sum([Accounts]Amount);"#########0.00"))
Close document($log)
)"));
  ExpectCleanRun(server, "wait \"Accounts: 20000 of 20000\"\n" + Execute("Try") + "key cmd+q\n");
  char expected[40];
  // %02d keeps the zero in front of fewer than ten cents, as the method's format does.
  std::snprintf(expected, sizeof expected, "%d.%02d", static_cast<int>(cents / 100),
                static_cast<int>(cents % 100));
  EXPECT_EQ(ReadTestFile(log), expected);
}

}  // namespace
}  // namespace zv
