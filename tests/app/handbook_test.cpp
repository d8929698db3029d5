// The examples of the handbook do what it says.

#include <fstream>
#include <map>
#include <sstream>
#include <string_view>

#include "gtest/gtest.h"
#include "tests/app/client_process.h"
#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"
#include "tests/support/server_process.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"
#include "xml/soap/base64.h"

namespace zv {
namespace {

// Each begins with its kind and the file that it stands in: "```zvt firm.zvt".
void WriteExamples(const std::string& page) {
  // The line break belongs to the mark, so backquotes within a line don't count, and neither would
  // a fence at the very start of a page.
  constexpr std::string_view kFence = "\n```";
  const std::string text = ReadTestFile(TestSourceFolder() + "/docs/" + page);
  // Each turn goes from an opening fence to its closing one, and the search continues behind that;
  // otherwise the closing fence would be taken for the next opening one.
  for (size_t at = text.find(kFence); at != text.npos; at = text.find(kFence, at + 1)) {
    // If the fence's line break is at 0 and "zvt firm.zvt" follows the three backquotes, name is 8
    // and start is 17. A body of one letter puts the closing fence at 18, which gives a name of 17
    // - 1 - 8 = 8 characters and a body of two, the letter and its line break. A fence without a
    // file name would break this, as the search for the space would run on into the text.
    const size_t name = text.find(' ', at) + 1, start = text.find('\n', name) + 1;
    at = text.find(kFence, start);
    // If two examples name the same file, the later one replaces the earlier.
    std::ofstream(TestHomeFolder() + "/" + text.substr(name, start - 1 - name))
        << text.substr(start, at + 1 - start);
  }
}

TEST(Handbook, ItsDatabaseCanBeBuiltAndServed) {
  WriteExamples("databases.md");
  // The database is built from the example's own text, so an example that no longer compiles fails
  // here.
  ServerProcess server(ReadTestFile(TestHomeFolder() + "/firm.zvt"));
  server.Stop();
  EXPECT_NE(server.Dump().find("(1, \"Miller, Ann\", \"private\""), std::string::npos);

  // A form that the text doesn't name stays where it is, and so does what was entered.
  const std::string text = ReadTestFile(TestHomeFolder() + "/firm.zvt");
  std::ofstream(TestHomeFolder() + "/entry2.form")
      << "form \"Entry\"\nfield Amount at 1,1 60x20\nmethod <<\nRaise\n>>\n";
  // The form's file has to be written before the update that names it.
  server.Update(text + "form 2 \"Entry\" input from entry2.form\n");
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("form 2 \"Entry\" input"), dump.npos) << dump;
  // The first text again, now without form 2. The dump must be the same as before, which covers
  // both the form and the records, and the form's method is looked for separately.
  server.Update(text);
  EXPECT_EQ(server.Dump(), dump);
  EXPECT_NE(server.DumpForm("Entry").find("\nRaise\n"), std::string::npos);
}

// Its methods for orders, in forms with what these need. A button of the order opens the customer.
constexpr char kShop[] = R"(database "Shop"
start user
table 1 "Orders"
  field 1 "ID" longint unique
  field 2 "Customer" longint -> 2.1 auto-one auto-many copy
  field 3 "Total" real
table 2 "Customers"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Paid" real
  field 4 "Owes" real
table 3 "Items"
  field 1 "ID" longint unique
  field 2 "Price" real
  field 3 "Received" longint
table 4 "Lines"
  field 1 "ID" longint unique
  field 2 "Quantity" longint
  field 3 "Order" longint -> 1.1 auto-one auto-many copy
  field 4 "Item" longint -> 3.1 auto-one
  field 5 "Price" real
  field 6 "Amount" real
form 1 "Entry" input from order.form
form 2 "Entry" input from customer.form
form 4 "List" output from lines.form
method "Stock" from stock.txt
method "Balance" from balance.txt
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from orders.csv
data 2 from customers.csv
data 3 from items.csv
data 4 from lines.csv
)";

// The methods of an example by their first lines, which say where they stand.
std::map<std::string, std::string> MethodsOf(const std::string& example) {
  std::istringstream lines(ReadTestFile(TestHomeFolder() + "/" + example));
  std::map<std::string, std::string> methods;
  // Nothing has begun yet, so the first line of an example must be a heading, a backquote and a
  // space at its start. The pointer stays good while others are added, as a std::map doesn't move
  // its values.
  std::string* method = nullptr;
  for (std::string line; std::getline(lines, line);) {
    // The key is what stands between the backquote's space and the first colon or comma, so a
    // heading that goes on with ": adds up" after "The form of an order" is found under "The form
    // of an order". Without either sign the key is the rest of the line. The heading itself stays
    // in the method's text, and a later comment that starts a line in the same way would begin
    // another method.
    if (line.starts_with("` ")) method = &methods[line.substr(2, line.find_first_of(":,") - 2)];
    *method += line + "\n";
  }
  return methods;
}

TEST(Handbook, ItsOrdersAreAddedUp) {
  WriteExamples("methods.md");
  const std::string folder = TestHomeFolder() + "/";
  const std::map<std::string, std::string> methods = MethodsOf("orders.txt");
  // The files below take all five by their headings, so at() throws if the handbook words one
  // differently.
  ASSERT_EQ(methods.size(), 5u);
  // The text ends with a line break already, which puts the closing mark on a line of its own.
  const auto in = [&](const char* place) { return " <<\n" + methods.at(place) + ">>\n"; };
  // These files must be written before the server starts, as kShop reads its forms, methods and
  // records from them. The first line of a csv file names the fields, so its columns may stand in
  // another order: Quantity is the second field of Lines but the fourth column here.
  for (const auto& [name, text] : std::map<std::string, std::string>{
           {"order.form",
            "form \"Entry\"\nfield ID at 10,10 60x22 default=\"#N\"\n"
            "field Customer at 80,10 60x22\n"
            "subform Lines at 10,40 400x50 table=Lines list=\"List\"\n"  // shows two lines
            "button bAdd \"Add\" at 10,170 70x20 action=14\n"
            "button bOpen \"Open\" at 90,170 70x20\n"
            "button bCancel \"Cancel\" at 170,170 70x20 action=cancel\n"
            "button bFine \"OK\" at 250,170 70x20 action=accept\n"
            "method bOpen <<\nModify record([Customers])\n>>\nmethod" +
                in("The form of an order")},
           {"customer.form",
            "form \"Entry\"\nfield Name at 10,10 90x22\n"
            "button bStored \"OK\" at 10,40 70x20 action=accept\n"
            "method <<\nIf (Form event=3)\n[Customers]Owes:=Balance\nEnd if\n>>\n"},
           {"lines.form",
            "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
            "field Item at 6,2 60x16\nfield Quantity at 76,2 60x16\n"
            "field ID at 146,2 60x16 default=\"#N\"\nmethod Item" +
                in("The field Item in the list of lines") + "method" + in("The form of that list")},
           {"stock.txt", methods.at("The method \"Stock\"")},
           {"balance.txt", methods.at("The method \"Balance\"")},
           {"orders.csv", "ID,Customer,Total\n1,1,35\n2,2,40\n"},
           {"customers.csv", "ID,Name,Paid\n1,Ann,5\n2,Bob,0\n"},
           {"lines.csv",
            "ID,Order,Item,Quantity,Price,Amount\n1,1,1,3,10,30\n2,1,2,1,5,5\n3,2,1,4,10,40\n"},
           {"items.csv", "ID,Price,Received\n1,10,20\n2,5,9\n"}})
    std::ofstream(folder + name) << text;
  // The last tab leaves the quantity, so that it is entered before the next step.
  const auto addLine = [](const std::string& item, const std::string& quantity) {
    return "click obj \"bAdd\"\nidle 5\ntype \"" + item + "\"\nkey tab\ntype \"" + quantity +
           "\"\nkey tab\n";
  };

  ServerProcess server(kShop);
  // Order 1 gets two more of item 1, and its customer is renamed while the order is still open.
  // Order 3 takes three of item 2. After it is accepted the next new order is already there, so
  // twelve of item 1 go into order 4 without another menu step. Of the 20 received, 3 + 4 + 2 are
  // taken by then, which leaves the eleven; the return key answers the message, and the order can
  // still be stored. Cancel then leaves the empty fifth one.
  ExpectCleanRun(server, "wait \"Orders: 2 of 2\"\nclick obj \"ID\" 1 x2\nwait obj \"bFine\"\n" +
                             addLine("1", "2") + R"(
    click obj "bOpen"
    wait obj "bStored"
    click obj "Name"
    key cmd+a
    type "Anna"
    click obj "bStored"
    wait obj "bFine"
    click obj "bFine"
    wait "Orders: 2 of 2"
    menu "Records" "New Record"
    wait obj "bFine"
  )" + addLine("2", "3") + "click obj \"bFine\"\nidle 5\n" +
                             // Eleven of these are left.
                             addLine("1", "12") + R"(
    key return
    click obj "bFine"
    idle 5
    click obj "bCancel"
    wait "Orders: 4 of 4"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // Order 1 grows from 35 by 2 * 10 to 55, order 3 comes to 3 * 5 = 15 and order 4 to 12 * 10 =
  // 120; both new ones have customer 0, as none was entered. Anna owes 30, which is 35 less the 5
  // paid: she is stored while the order's 55 isn't yet. The last record is the new line, with its
  // fields in the order of the table: number, quantity, order, item, price and amount.
  for (const char* record : {"(1, 1, 55)", "(2, 2, 40)", "(3, 0, 15)", "(4, 0, 120)",
                             "(1, \"Anna\", 5, 30)", "(4, 2, 1, 1, 10, 20)"})
    EXPECT_NE(dump.find(record), dump.npos) << record << dump;
}

// An order that takes too much isn't stored, and leaves no gap in the numbers of invoices.
TEST(Handbook, ItsShopSellsWhatIsThere) {
  WriteExamples("methods.md");
  const std::string folder = TestHomeFolder() + "/";
  const std::map<std::string, std::string> methods = MethodsOf("orders.txt"),
                                           selling = MethodsOf("selling.txt");
  // Stock still comes from the first example, while the order's form and SoldOut come from this
  // one.
  ASSERT_EQ(selling.size(), 2u);
  for (const auto& [name, text] : std::map<std::string, std::string>{
           {"order.form",
            "form \"Entry\"\nfield ID at 10,10 60x22 default=\"#N\"\n"
            "subform Lines at 10,40 400x50 table=Lines list=\"List\"\n"
            "button bAdd \"Add\" at 10,170 70x20 action=14\n"
            "button bCancel \"Cancel\" at 170,170 70x20 action=cancel\n"
            "button bFine \"OK\" at 250,170 70x20 action=accept\n"
            "method <<\n" +
                selling.at("The form of an order") + ">>\n"},
           {"lines.form",
            "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
            "field Item at 6,2 60x16\nfield Quantity at 76,2 60x16\n"
            "field ID at 146,2 60x16 default=\"#N\"\n"},
           {"stock.txt", methods.at("The method \"Stock\"")},
           {"sold-out.txt", selling.at("The method \"SoldOut\"")},
           {"orders.csv", "ID\n1\n"},
           {"items.csv", "ID,Name,Received\n1,Saw,10\n"},
           {"lines.csv", "ID,Order,Item,Quantity\n1,1,1,4\n"}})
    std::ofstream(folder + name) << text;
  ServerProcess server(R"(database "Shop"
start user
table 1 "Orders"
  field 1 "ID" longint unique
  field 2 "Total" real
  field 3 "Invoice" longint
table 2 "Lines"
  field 1 "ID" longint unique
  field 2 "Quantity" longint
  field 3 "Order" longint -> 1.1 auto-one auto-many copy
  field 4 "Item" longint -> 3.1 auto-one
  field 5 "Amount" real
table 3 "Items"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Received" longint
table 4 "Invoices"
  field 1 "Number" longint unique
  field 2 "Order" longint -> 1.1
form 1 "Entry" input from order.form
form 2 "List" output from lines.form
method "Stock" from stock.txt
method "SoldOut" from sold-out.txt
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from orders.csv
data 2 from lines.csv
data 3 from items.csv
)");
  // Accepting a new order opens the next one, so the caller has to cancel that afterwards.
  const auto order = [](const std::string& quantity) {
    return "menu \"Records\" \"New Record\"\nwait obj \"bFine\"\nclick obj \"bAdd\"\nidle 5\n"
           "type \"1\"\nkey tab\ntype \"" +
           quantity + "\"\nkey tab\nclick obj \"bFine\"\nidle 10\n";
  };
  // Seven are more than the six left: a message comes up, and once it is answered the order is
  // still open and must be cancelled. Six are accepted.
  ExpectCleanRun(server, "wait \"Orders: 1 of 1\"\n" + std::string(kAutomaticTransactions) +
                             order("7") + R"(
    wait obj "mess0"
    key return
    wait obj "bFine"
    click obj "bCancel"
    wait "Orders"
  )" + order("6") + R"(
    click obj "bCancel"
    wait "Orders"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // The second order gets number 2 and invoice 1, and the invoice points back to order 2, so the
  // refused one has used up neither. The number of the new line is left out of the search, which
  // begins with its quantity, so the test doesn't depend on it.
  for (const char* record : {"(1, 4, 1, 1, 0)", ", 6, 2, 1, 0)", "(2, 0, 1)", "(1, 2)"})
    EXPECT_NE(dump.find(record), dump.npos) << record << dump;
  // The quantity of the refused order mustn't stand in any line.
  EXPECT_EQ(dump.find(", 7, "), dump.npos) << dump;
}

TEST(Handbook, ItsPricesComeBackFromASpreadsheet) {
  WriteExamples("methods.md");
  const std::string folder = TestHomeFolder() + "/";
  std::ofstream(folder + "list.form")
      << "form \"List\"\nmarkers header 0 detail 20 break 20 footer "
         "20\nfield ID at 6,2 60x16 readonly\n";
  std::ofstream(folder + "items.csv") << "ID,Name,Price\n1,Pipe,10\n2,Lamp,5\n";
  // Tabs part the columns, and the rows try what a spreadsheet may write: a quoted name with a
  // doubled quote and an accent, a number that no record has, and a name of 41 characters for a
  // field of 40. The last row has no line break.
  std::ofstream(folder + "changed.txt")
      << "ID\tName\tPrice\r\n1\t\"3\"\" pipé\"\t12.5\r\n9\tUnknown\t1\r\n2\t"
      << std::string(41, 'x') << "\t7";
  ServerProcess server(R"(database "Shop"
start user
table 1 "Items"
  field 1 "ID" longint unique
  field 2 "Name" alpha 40
  field 3 "Price" real
form 1 "List" output from list.form
method "Prices" from prices.txt
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from items.csv
)");
  ExpectCleanRun(server, R"(
    wait "Items: 2 of 2"
    menu 1703 3
    wait obj "listeProc"
    click obj "listeProc" "Prices"
    file ")" + folder + R"(changed.txt"
    click obj "bex"
    idle 30
    key return
    wait "Items: 2 of 2"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // The first row changes both name and price; the dump doubles the quote again. The row with the
  // long name changes nothing, not even the price, which stays 5 instead of 7.
  for (const char* record : {"(1, \"3\"\" pipé\", 12.5)", "(2, \"Lamp\", 5)"})
    EXPECT_NE(dump.find(record), dump.npos) << record << dump;
}

using HandbookOfTheWeb = WebServerTest;

TEST_F(HandbookOfTheWeb, ItsLoginHoldsAndFilesArrive) {
  std::string text = Sample(
      "method 4 from authentication.txt\nmethod \"SameText\" from same-text.txt\n"
      "method \"Photo\" from photo.txt\nresource 'wpas' -102 hex 00000001\n");
  WriteExamples("web.md");
  const std::string login = TestHomeFolder() + "/authentication.txt";
  std::string method = ReadTestFile(login);
  // The handbook's table is replaced by one that the sample database has. The table alone comes
  // last: if it came first, "[Pupils]Mail" would become "[Companies]Mail", and the pairs for the
  // fields would find nothing.
  for (const auto& [own, sample] : {std::pair{"[Pupils]Mail", "[Companies]Name"},
                                    {"[Pupils]Code", "[Companies]Phone"},
                                    {"[Pupils]", "[Companies]"}})
    for (size_t at; (at = method.find(own)) != method.npos;)
      method.replace(at, std::string_view(own).size(), sample);
  std::ofstream(login) << method;
  // Added to the example's method so that the reply carries the uploaded file's content back,
  // where the test can compare it.
  std::ofstream(TestHomeFolder() + "/photo.txt", std::ios::app)
      << "Send HTML text(BLOB to text(bPhoto;3))\n";
  // The added line uses bPhoto as a BLOB, so it is declared as one.
  std::ofstream(TestHomeFolder() + "/methods/compiler-web.txt", std::ios::app)
      << "Declare BLOB(bPhoto)\n";

  // The boundary XX must be the same as in the request's header below, where it stands without the
  // two leading hyphens.
  const std::string form =
      "--XX\r\nContent-Disposition: form-data; name=\"bPhoto\"; filename=\"a.txt\"\r\n"
      "Content-Type: text/plain\r\n\r\nall of it\r\n--XX--\r\n";
  // Uploads the file as the user "Firm 007", so the password is the only thing that differs
  // between the calls.
  const auto ask = [&](const std::string& password) {
    return ReadReply(Exchange(
        fPort, "POST /ZvACTION/Photo HTTP/1.1\r\nAuthorization: Basic " +
                   EncodeBase64("Firm 007:" + password) +
                   "\r\nContent-Type: multipart/form-data; boundary=XX\r\nContent-Length: " +
                   std::to_string(form.size()) + "\r\n\r\n" + form));
  };
  Serve(ServerProcess(text), [&](pid_t) {
    EXPECT_EQ(ask("5550007").body, "all of it");
    // Besides another number and none at all, these are the start of the right one and two with @,
    // which would get in if the comparison took @ for any text.
    for (const char* wrong : {"5550008", "@", "555@", "", "555000"})
      EXPECT_EQ(ask(wrong).status, 401) << wrong;
  });
}

}  // namespace
}  // namespace zv
