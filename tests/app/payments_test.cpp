// A firm's payments, each of which names an invoice, beside what the form itself has of these.
#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <utility>

#include "tests/app/client_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Checks that a payment entered in a firm's form finds the invoice it names without narrowing the
// firm's own list of invoices. Work writes the files, opens a firm, runs the test's script,
// accepts the form and returns the dump. Firm 1 has invoices of 100 and 20, so a sum of 120 shows
// the list whole, and 20 in Last shows the invoice of payment 1.
constexpr char kDatabase[] = R"(
database "Bank"
start user
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Balance" longint
  field 3 "Last" longint
table 2 "Invoices"
  field 1 "ID" longint unique
  field 2 "Firm" longint -> 1.1 auto-one auto-many
  field 3 "Amount" longint
  field 4 "Billed with" longint -> 2.1 auto-one
table 3 "Payments"
  field 1 "ID" longint unique
  field 2 "Firm" longint -> 1.1 auto-one auto-many copy
  field 3 "Invoice" longint -> 2.1 auto-one
  field 4 "Paid" longint
form 1 "List" output from firms.form
form 1 "Entry" input from firm.form
form 3 "List" output from payments.form
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from firms.csv
data 2 from invoices.csv
data 3 from payments.csv
)";

// Nothing in the firm leads to a single invoice, so the button finds that of the payment in hand.
constexpr char kFirm[] = R"(form "Entry"
field ID at 10,10 60x22 readonly
field Last at 80,10 60x22
subform Payments at 10,40 400x110 table=Payments list="List"
button bFine "OK" at 90,170 70x20 action=accept
button bBalance "Balance" at 170,170 70x20
method bBalance <<
[Firms]Last:=[Invoices]Amount
[Firms]Balance:=[Firms]Balance*1000+Sum([Invoices]Amount)
>>
button bFind "Find" at 330,170 70x20
method bFind <<
Query([Invoices];[Invoices]ID;=;3)
>>
button bTake "Take" at 490,40 70x20
method bTake <<
[Payments]Invoice:=[Invoices]ID
>>
)";

class Payments : public testing::Test {
 protected:
  // The number picks a row of the list, which equals the ID because firms.csv has 1, 2, 3 in
  // order. The script must leave the firm's form open for the click on bFine that follows.
  static std::string Work(const std::string& script, int firm = 1) {
    const std::pair<const char*, std::string> files[] = {
        {"firms.form",
         "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
         "field ID at 6,2 40x16 readonly border=none\n"},
        {"firm.form", kFirm},
        {"payments.form",
         "form \"List\"\nmarkers header 0 detail 20 break 20 footer 40\n"
         "field ID at 6,2 60x16 readonly\nfield Invoice at 76,2 100x16\n"
         "field Paid at 186,2 100x16\nmethod Paid <<\nIf (Form event=20)\n"
         "[Invoices]Amount:=[Invoices]Amount-[Payments]Paid\nSave record([Invoices])\n"
         "End if\n>>\n"},
        {"firms.csv", "ID\n1\n2\n3\n"},
        {"invoices.csv", "ID,Firm,Amount,Billed with\n1,1,100,1\n2,1,20,2\n3,2,5,3\n"},
        {"payments.csv", "ID,Firm,Invoice\n1,1,2\n2,1,1\n3,3,1\n"}};
    for (const auto& [name, text] : files) std::ofstream(TestHomeFolder() + "/" + name) << text;
    ServerProcess server(kDatabase);
    ExpectCleanRun(server, R"(
      wait "Firms: 3 of 3"
      click obj "ID" )" + std::to_string(firm) +
                               R"( x2
      wait obj "bFine"
    )" + script + R"(
      click obj "bFine"
      wait "Firms: 3 of 3"
      key cmd+q
    )");
    server.Stop();
    return server.Dump();
  }
};

TEST_F(Payments, LeaveTheirFirmItsInvoices) {
  const std::string highlight = "click obj \"Payments\" 1\nidle 60\n",
                    balance = "click obj \"bBalance\"\n";
  const std::string enter = highlight + highlight;
  // The values are Balance and Last. A payment merely highlighted leads to no invoice, so Last is
  // 0; once entered it leads to invoice 2, with 20. Two presses give 120*1000+120=120120, so each
  // sum can be read from its own three digits.
  for (const auto& [script, values] :
       {std::pair(highlight + balance, "120, 0"), std::pair(enter + balance, "120, 20"),
        std::pair(enter + balance + "click obj \"Last\"\n" + balance, "120120, ")}) {
    const std::string dump = Work(script);
    EXPECT_NE(dump.find("(1, " + std::string(values)), dump.npos) << script << dump;
  }
  // It pays for another firm, and has none itself.
  const std::string dump = Work(enter + "click obj \"Last\"\n" + balance, 3);
  // Payment 3 names invoice 1, which belongs to firm 1, so the sum for firm 3 must be 0 and not
  // 100.
  EXPECT_NE(dump.find("(3, 0, "), dump.npos) << dump;
}

// Each button goes on with what the one before has found.
TEST_F(Payments, GetTheInvoiceThatOneButtonHasFoundByTheNext) {
  // Counted from the form's corner, 200, 52 lies in the Paid cell of the first row, x 196 to 296
  // and y 42 to 58. Payment 1 starts with invoice 2; the 3 expected below is the one bFind
  // selected and bTake copied.
  const std::string dump = Work(R"(
    click obj "Payments" 1
    idle 60
    click "Entry" 200 52
    idle 60
    click obj "bFind"
    click obj "bTake"
    png taken.png
  )");
  EXPECT_NE(dump.find("0 (1, 1, 3, "), dump.npos) << dump;
}

}  // namespace
}  // namespace zv
