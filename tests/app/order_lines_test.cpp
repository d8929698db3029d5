// The lines of an order, whose customer is the order's own one: nothing in a line names him.
#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <utility>

#include "tests/app/client_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Checks which customer the methods see when an order's form holds lines that reach him through
// the order, and the lines' own methods then select another. Each test hands a client script to
// Work, which writes forms and tables, runs the client against a server, and returns the dump of
// the stopped server. The rates tell the customers apart: 3 for Rio and 5 for Avila, so a total of
// 300 or 500 shows whose rate was used.
constexpr char kDatabase[] = R"(
database "Trade"
start user
table 1 "Orders"
  field 1 "ID" longint unique
  field 2 "Firm" longint -> 3.1 auto-one auto-many copy
  field 3 "Total" longint
  field 4 "Seen" alpha 60
table 2 "Lines"
  field 1 "ID" longint unique
  field 2 "Order" longint -> 1.1 auto-one auto-many copy
  field 3 "Quantity" longint
  field 4 "Price" longint
  field 5 "Cost" longint
table 3 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Rate" longint
  field 4 "Turnover" longint
table 4 "Returns"
  field 1 "ID" longint unique
  field 2 "Order" longint -> 1.1 auto-one auto-many copy
  field 3 "Line" longint -> 2.1 auto-one
  field 4 "Quantity" longint
form 1 "List" output from orders.form
form 1 "Entry" input from order.form
form 2 "List" output from lines.form
form 2 "Entry" input from line.form
form 3 "Entry" input from firm.form
form 4 "List" output from returns.form
form 4 "Entry" input from return.form
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from orders.csv
data 2 from lines.csv
data 3 from firms.csv
data 4 from returns.csv
)";

constexpr char kOrders[] = R"(form "List"
markers header 0 detail 20 break 20 footer 20
field ID at 6,2 40x16 readonly border=none
)";
constexpr char kOrder[] = R"(form "Entry"
field ID at 10,10 60x22 readonly
field [Firms]Name at 80,10 100x22
subform Lines at 10,40 400x110 table=Lines list="List" detail="Entry"
button bCancel "Cancel" at 10,170 70x20 action=cancel key=esc
button bFine "OK" at 90,170 70x20 action=accept
button bTotal "Total" at 170,170 70x20
button bCount "Count" at 250,170 70x20
button bRaise "Raise" at 330,170 70x20
button bOther "Other" at 410,170 70x20
button bNext "Next" at 490,170 70x20
button bAsk "Ask" at 410,10 70x20
method bAsk <<
Confirm("Add it up?")
[Orders]Total:=[Orders]Total+100*[Firms]Rate
[Orders]Seen:=vDrawn
>>
subform Returns at 10,200 400x110 table=Returns list="List" detail="Entry"
button bEdit "Edit" at 10,320 70x20
method bEdit <<
Modify record([Firms])
>>
method bOther <<
[Orders]Firm:=2
Relate one([Orders]Firm)
>>
method bNext <<
Next record([Orders])
>>
method bCount <<
[Orders]Total:=Records in selection([Lines])
>>
method bRaise <<
[Firms]Rate:=[Firms]Rate+1
>>
method bTotal <<
[Orders]Total:=[Orders]Total+100*[Firms]Rate
[Orders]Seen:=vDrawn
>>
)";
// Methods of lines look for another firm, too, also while the first line is drawn beside others.
constexpr char kLines[] = R"(form "List"
markers header 0 detail 20 break 20 footer 40
field Price at 6,2 60x16 readonly
field Quantity at 76,2 200x16
field Cost at 280,2 60x16
on +8
method Quantity <<
If (Form event=20)
[Lines]Price:=[Lines]Quantity*[Firms]Rate
[Firms]Turnover:=[Firms]Turnover+[Lines]Price
Query([Firms];[Firms]ID;=;2)
End if
>>
method Cost <<
If (Form event=20)
[Lines]Cost:=[Lines]Quantity*[Firms]Rate
End if
>>
method <<
If ((Form event=8) & ([Lines]ID=1))
vDrawn:=[Firms]Name
Query([Firms];[Firms]ID;=;2)
End if
>>
)";
// Quantity and Cost have the same methods as in the list, so the same typing must give the same
// figures. bBack returns to the order's customer and copies his turnover into Cost before adding
// 1: a turnover of 24 leaves 24 in the line and 25 in the firm.
constexpr char kLine[] = R"(form "Entry"
field Quantity at 10,10 60x22
field Cost at 80,10 60x22
field [Firms]Name at 150,10 100x22
default bDone "Done" at 10,50 70x20 action=accept
button bDrop "Cancel" at 90,50 70x20 action=cancel
button bBack "Back" at 170,50 70x20
method bBack <<
Relate one([Orders]Firm)
[Lines]Cost:=[Firms]Turnover
[Firms]Turnover:=[Firms]Turnover+1
>>
method Quantity <<
If (Form event=20)
[Lines]Price:=[Lines]Quantity*[Firms]Rate
[Firms]Turnover:=[Firms]Turnover+[Lines]Price
Query([Firms];[Firms]ID;=;2)
End if
>>
method Cost <<
If (Form event=20)
[Lines]Cost:=[Lines]Quantity*[Firms]Rate
End if
>>
)";

constexpr char kFirm[] = R"(form "Entry"
field Name at 10,10 100x22
default bStored "Done" at 10,50 70x20 action=accept
)";

constexpr char kReturns[] = R"(form "List"
markers header 0 detail 20 break 20 footer 40
field Quantity at 76,2 300x16
)";

class OrderLines : public testing::Test {
 protected:
  // Answers the records afterwards. `customer`: that of the order.
  static std::string Work(const std::string& script, const std::string& customer = "1") {
    const std::pair<const char*, std::string> files[] = {
        {"orders.form", kOrders},
        {"order.form", kOrder},
        {"lines.form", kLines},
        {"line.form", kLine},
        {"firm.form", kFirm},
        {"returns.form", kReturns},
        {"return.form", "form \"Entry\"\nfield Quantity at 10,10 60x22\n"},
        {"orders.csv", "ID,Firm\n1," + customer + "\n2,2\n"},
        {"lines.csv", "ID,Order,Quantity,Price\n1,1,1,1\n2,1,1,1\n3,2,1,1\n"},
        {"firms.csv", "ID,Name,Rate,Turnover\n1,Rio,3,0\n2,Avila,5,0\n"},
        {"returns.csv", "ID,Order,Line,Quantity\n1,1,2,1\n"}};
    // Each stream is a temporary that closes with its statement, so the files are complete before
    // the server starts. Opening truncates, which lets one test call Work repeatedly.
    for (const auto& [name, text] : files) std::ofstream(TestHomeFolder() + "/" + name) << text;
    ServerProcess server(kDatabase);
    // The test's script begins in the open form of order 1 and must not quit, since the quit key
    // is added after it.
    ExpectCleanRun(server, R"(
      wait "Orders: 2 of 2"
      click obj "ID" 1 x2
      wait obj "bFine"
    )" + script + "\nkey cmd+q\n");
    server.Stop();
    return server.Dump();
  }
  // The second click opens the cell, once it can't be a double click any more.
  static std::string TypeQuantity(const std::string& quantity) {
    const std::string click = "click obj \"Lines\" 1\nidle 60\n";
    // Cmd+a selects the old value, so typing replaces it. Tab leaves Quantity, which runs its
    // method, and moves on to Cost in the same row, where some tests continue typing.
    return click + click + "key cmd+a\ntype \"" + quantity + "\"\nkey tab\n";
  }
  static bool Has(const std::string& dump, std::string_view part) {
    return dump.find(part) != dump.npos;
  }
};

// What a line has looked up lasts for its next field. The order goes on with its own customer.
TEST_F(OrderLines, AreWorkedOutWithItsCustomer) {
  // The price is 7*3=21 and is added to Rio's turnover. The method then selects firm 2, so the
  // cost is 7*5=35. The total must be back at Rio's rate, 100*3=300, and Avila must stay
  // unchanged.
  const std::string dump = Work(TypeQuantity("7") + R"(
    type "1"
    key tab
    click obj "Name"
    click obj "bTotal"
    click obj "bFine"
    wait "Orders: 2 of 2"
  )");
  for (const char* record : {R"((1, 1, 7, 21, 35))", R"((1, 1, 300, "Rio"))",
                             R"((1, "Rio", 3, 21))", R"((2, "Avila", 5, 0))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

TEST_F(OrderLines, LeaveItsCustomerToItsButtonsWhileTheyAreEntered) {
  const std::string dump = Work(R"(
    click obj "Lines" 2
    idle 60
    click obj "Lines" 2
    idle 20
    click obj "bTotal"
    click obj "bRaise"
    click obj "bFine"
    wait "Orders: 2 of 2"
  )");
  for (const char* record : {R"((1, 1, 300, "Rio"))", R"((1, "Rio", 4, 0))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// Also where a line has looked for others, and where the button asks first.
TEST_F(OrderLines, LeaveItsCustomerToItsButtonsWhileTheyWorkWithOthers) {
  for (const std::string total : {"click obj \"bTotal\"", "click obj \"bAsk\"\nkey return"}) {
    // The typing after the buttons goes into the line's Cost, which must find firm 2 again as the
    // line left it: 7*5=35, where Rio's raised rate would give 28. The total was taken before the
    // raise, at rate 3.
    const std::string dump = Work(TypeQuantity("7") + total + R"(
      click obj "bRaise"
      type "1"
      key tab
      click obj "bFine"
      wait "Orders: 2 of 2"
    )");
    for (const char* record : {R"((1, 1, 7, 21, 35))", R"((1, 1, 300, "Rio"))",
                               R"((1, "Rio", 4, 21))", R"((2, "Avila", 5, 0))"})
      EXPECT_TRUE(Has(dump, record)) << total << record << dump;
  }
}

// The lines' methods have selected another one.
TEST_F(OrderLines, LeaveItsCustomerToBeOpened) {
  const std::string edit = R"(
    click obj "bEdit"
    wait obj "bStored"
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "bStored"
    wait obj "bFine"
  )";
  // Covers no line entered, the cursor still in a line that has selected firm 2, and the cursor
  // moved out to Name. The turnover differs between them, so the expected text for firm 1 ends
  // before it.
  for (const std::string& first :
       {std::string(), TypeQuantity("7"), TypeQuantity("7") + "click obj \"Name\"\n"}) {
    const std::string dump = Work(first + edit + "click obj \"bFine\"\nwait \"Orders: 2 of 2\"\n");
    EXPECT_TRUE(Has(dump, "(1, \"Bergen\", 3, ")) << first << dump;
    EXPECT_TRUE(Has(dump, "(2, \"Avila\", 5, 0)")) << first << dump;
  }
}

// A button gives the order another customer, or goes to the next order, while a line is entered.
TEST_F(OrderLines, FollowTheirOrderToAnotherCustomer) {
  // A std::string rather than a const char*, so that + joins the script and == compares characters
  // instead of pointers.
  for (const std::string button : {"bOther", "bNext"}) {
    const std::string dump = Work(R"(
      click obj "Lines" 1
      idle 60
      click obj "Lines" 1
      idle 60
      click obj ")" + button + R"("
      click obj "Name"
      click obj "bTotal"
      click obj "bFine"
      wait "Orders: 2 of 2"
    )");
    // bOther gives order 1 firm 2, and bNext moves to order 2, which has firm 2 already; both must
    // give 100*5=500.
    EXPECT_TRUE(Has(dump, button == "bOther" ? R"((1, 2, 500, )" : R"((2, 2, 500, )")) << dump;
  }
}

TEST_F(OrderLines, AreWorkedOutWithItsCustomerInTheirOwnForm) {
  // Quantity 8 gives the price 8*3=24 and selects firm 2, so the cost is 8*5=40. No tab follows
  // the typed 1: the click on bDone has to finish that field and run its method.
  const std::string dump = Work(R"(
    click obj "Lines" 2 x2
    wait obj "bDone"
    click obj "Quantity"
    key cmd+a
    type "8"
    key tab
    type "1"
    click obj "bDone"
    wait obj "bFine"
    click obj "bTotal"
    click obj "bFine"
    wait "Orders: 2 of 2"
  )");
  for (const char* record : {R"((2, 1, 8, 24, 40))", R"((1, 1, 300, "Rio"))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// What a line changes in the order's customer goes with the line, also while that has others in
// hand.
TEST_F(OrderLines, ChangeItsCustomerOnceTheyAreKept) {
  for (const std::string end : {"bDrop", "bDone"}) {
    const std::string dump = Work(R"(
      click obj "Lines" 2 x2
      wait obj "bDone"
      click obj "Name"
      key cmd+a
      type "Bergen"
      click obj "Quantity"
      key cmd+a
      type "8"
      key tab
      click obj ")" + end + R"("
      wait obj "bFine"
      click obj "bFine"
      wait "Orders: 2 of 2"
    )");
    const bool isKept = end == "bDone";
    EXPECT_TRUE(Has(dump, isKept ? R"((2, 1, 8, 24, 0))" : R"((2, 1, 1, 1, 0))")) << dump;
    EXPECT_TRUE(Has(dump, isKept ? R"((1, "Bergen", 3, 24))" : R"((1, "Rio", 3, 0))")) << dump;
  }
}

TEST_F(OrderLines, ComeBackToItsCustomerAsHeStandsInTheOrder) {
  // Bergen is typed in the order but not yet stored when the line is opened. Relate one in bBack
  // must return to that unsaved record with its turnover of 24; reading the stored firm again
  // would bring back Rio and 0.
  const std::string dump = Work(R"(
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "Lines" 2 x2
    wait obj "bDone"
    click obj "Quantity"
    key cmd+a
    type "8"
    key tab
    click obj "bBack"
    click obj "bDone"
    wait obj "bFine"
    click obj "bFine"
    wait "Orders: 2 of 2"
  )");
  for (const char* record : {R"((2, 1, 8, 24, 24))", R"((1, "Bergen", 3, 25))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

TEST_F(OrderLines, GiveTheirOrderNoCustomer) {
  // Customer 0 matches no firm, so the price drops from 1 to 7*0=0. The line's method has selected
  // firm 2 by the time bTotal is clicked; a total of 500 would mean that this firm had leaked into
  // the order.
  const std::string dump = Work(TypeQuantity("7") + R"(
    click obj "Lines" 2
    click obj "bTotal"
    click obj "bFine"
    wait "Orders: 2 of 2"
  )",
                                "0");
  for (const char* record : {R"((1, 1, 7, 0, 0))", R"((1, 0, 0, )"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// What is typed for the customer is stored with the order, or not at all.
TEST_F(OrderLines, LeaveWhatIsTypedForItsCustomerToTheOrder) {
  for (const std::string end : {"bCancel", "bFine"}) {
    const std::string dump = Work(R"(
      click obj "Name"
      key cmd+a
      type "Bergen"
    )" + TypeQuantity("7") + R"(
      click obj "Lines" 2
      idle 60
      click obj "Lines" 2
      idle 20
      click obj ")" + end + R"("
      wait "Orders: 2 of 2"
    )");
    EXPECT_TRUE(Has(dump, R"((1, 1, 7, 21, 0))")) << dump;
    EXPECT_TRUE(Has(dump, end == "bFine" ? R"((1, "Bergen", 3, 21))" : R"((1, "Rio", 3, 0))"))
        << dump;
  }
}

// The order had another one when it was given up. Nothing of that is stored with the next order.
TEST_F(OrderLines, LeaveNothingThatWasTypedForItsEarlierCustomer) {
  // Order 1 is cancelled while it stands on firm 2, with Bergen still typed for firm 1. Accepting
  // order 2 afterwards must not save that name.
  const std::string dump = Work(R"(
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "bOther"
    click obj "Lines" 1
    idle 60
    click obj "Lines" 1
    idle 60
    click obj "bCancel"
    wait "Orders: 2 of 2"
    click obj "ID" 2 x2
    wait obj "bFine"
    click obj "bTotal"
    click obj "bFine"
    wait "Orders: 2 of 2"
  )");
  for (const char* record : {R"((2, 2, 500, )", R"((1, "Rio", 3, 0))", R"((2, "Avila", 5, 0))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// What was sent back names its line, and the list of lines stays as it is.
TEST_F(OrderLines, StayBesideRowsThatNameOneOfThem) {
  const std::string dump = Work(R"(
    click obj "Returns" 1
    idle 60
    click obj "Returns" 1
    idle 40
    key cmd+a
    type "5"
    key tab
    click obj "Name"
    click obj "bCount"
    click obj "bFine"
    wait "Orders: 2 of 2"
  )");
  // The first is the return, with its quantity of 5; the second is the order, with the total 2 and
  // an empty Seen.
  for (const char* record : {R"((1, 1, 2, 5))", R"((1, 1, 2, ""))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

}  // namespace
}  // namespace zv
