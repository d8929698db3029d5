// Values keep what was written: unique ones stay unique, and what doesn't fit is refused.

#include <fstream>

#include "platform/base/bytes.h"
#include "server/building.h"
#include "server/record_stream.h"
#include "tests/server/test_server.h"
#include "tests/support/test_places.h"

namespace zv::server {
namespace {

// The server's answers to a value that a unique field already has, and to one that its field can't
// hold.
constexpr int16_t kDouble = -10602, kUnfit = -10608;

// Adds the user "Designer", as whom TestClient signs in by default. The text must end with a line
// break, since that line is put directly behind it. Files that the design names have to be written
// with Data() before.
std::string Build(std::string_view text) {
  const std::string path = TestHomeFolder() + "/own.zvt";
  std::ofstream(path, std::ios::binary) << text << "user 1 \"Designer\"\n";
  BuildDatabase(path, {}, TestHomeFolder() + "/own.zvdb");
  return TestHomeFolder() + "/own.zvdb";
}

std::string Data(const std::string& name, std::string_view text) {
  std::ofstream(TestHomeFolder() + "/" + name, std::ios::binary) << text;
  return name;
}

// The ID is the unique field. Both firms exist only within the transaction, and still the second 9
// is refused.
TEST(UniqueValues, AreComparedInsideATransactionToo) {
  const TestServer server;
  TestClient client(server);
  Play(client, {{11, "0000"}});
  EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "Rom")).status);
  EXPECT_EQ(kDouble, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "Bern")).status);
  // What a record had before is free again.
  EXPECT_EQ(0, client.Ask(4, Bytes("0112A880 0001") + Firm(8, "Rom")).status);
  EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "Bern")).status);
  // Three firms from the file, Rom and Bern make five.
  Play(client, {{12, "44556677 FFFFFFFF FFFFFFFF", "00000000 FFFFFFFF FFFFFFFF"},
                {18, "0001", "00000005"}});
}

// The highest ID in the file is 3, so the counter has to jump over what was typed: it answers 5 at
// first, and 7 once the other client has stored a 6.
TEST(UniqueValues, AreSteppedOverByTheCounter) {
  const TestServer server;
  TestClient client(server), other(server);
  EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(5, "Typed")).status);
  Play(client, {{88, "0001", "00000005"}});  // the next one is 6
  // Somebody types the number that was given out.
  EXPECT_EQ(0, other.Ask(4, Bytes("FFFFFFFD 0001") + Firm(6, "Typed, too")).status);
  Play(client, {{88, "0001", "00000007"}});
}

// Writes 2, 3, 4 over the IDs 1, 2, 3. Record 0 gets its 2 while record 1 still has one, so only
// the values at the end may be compared. The row 7, 8, 7 is double in itself; reading the field
// again shows that none of it was written.
TEST(UniqueValues, MayWanderThroughAnArray) {
  const TestServer server;
  TestClient client(server);
  Play(client,
       {
           {17, "0001", "00000003"},
           {92, "0001 0001 0001 0001 0001 10 00000003 z8 00000002 00000003 00000004"},
           {91, "00000000 00000002 0001 0001 0001 0001 000C 0000",
            "10 00000003 z8 00000002 00000003 00000004"},
           {92, "0001 0001 0001 0001 0001 10 00000003 z8 00000007 00000008 00000007", "", kDouble},
           {91, "00000000 00000002 0001 0001 0001 0001 000C 0000",
            "10 00000003 z8 00000002 00000003 00000004"},
       });
}

// The texts are 1001 characters long and differ in the last one only, so comparing a beginning
// isn't enough. "A" is refused because it equals the "a" stored before.
TEST(UniqueValues, HoldForLongTexts) {
  const TestServer server(Build("database \"T\"\ntable 1 \"T\"\nfield 1 \"Note\" text unique\n"));
  TestClient client(server);
  const auto save = [&](const std::string& text) {
    RecordWriter record;
    record.Add(kTextField, text);
    return client.Ask(4, Bytes("FFFFFFFD 0001") + record.Finish()).status;
  };
  const std::string beginning(1000, 'x');
  EXPECT_EQ(0, save(beginning + "a"));
  EXPECT_EQ(0, save(beginning + "b"));
  EXPECT_EQ(kDouble, save(beginning + "A"));
}

// Any number would count as the "yes" that is taken.
TEST(UniqueValues, OfYesAndNoLeaveNumbersForNewRecords) {
  const TestServer server(
      Build("database \"T\"\ntable 1 \"T\"\nfield 1 \"Main\" boolean unique\n"));
  TestClient client(server);
  RecordWriter record;
  record.Add(kBooleanField, "\1\1");
  EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + record.Finish()).status);
  // No unused value is left to suggest, yet the request must succeed.
  EXPECT_EQ(0, client.Ask(88, Bytes("0001")).status);
}

// 00011170 is 70000, and an integer field ends at 32767, which is 7FFF. The count of 0 after the
// refusal shows that no empty record stays behind.
TEST(ArraysIntoRecords, RefuseWhatDoesNotFit) {
  const TestServer server(Build("database \"T\"\ntable 1 \"T\"\nfield 1 \"Small\" integer\n"));
  TestClient client(server);
  Play(client, {
                   {92, "0001 0001 0000 0001 0001 10 00000001 z8 00011170", "", kUnfit},
                   {18, "0001", "00000000"},
                   {92, "0001 0001 0000 0001 0001 10 00000001 z8 00007FFF"},
                   {18, "0001", "00000001"},
               });
}

// The number is above 2^53, the limit up to which a double holds every integer. A detour through
// one would make it 12345678901234568.
TEST(ArraysIntoRecords, KeepAllDigitsOfNumbersWithBlanksAroundThem) {
  for (const char* text : {"12345678901234567", " 12345678901234567 \r"})
    EXPECT_EQ(12345678901234567, ConvertValue(TextValue(text), kInteger64Field).integer);
}

// Every value fits its own field, but together they make a record of 40000 characters. It has to
// be refused when it is written.
TEST(Records, AreRefusedWhenNobodyCouldReadThemAgain) {
  std::string text = "database \"T\"\ntable 1 \"T\"\n";
  for (int i = 1; i <= 500; ++i)
    text += "field " + std::to_string(i) + " \"F" + std::to_string(i) + "\" alpha 80\n";
  const TestServer server(Build(text));
  TestClient client(server);
  ByteWriter body;
  for (const int word : {500, 1, 0}) body.U16(uint16_t(word));
  // First come 500 pairs of table and field, then 500 arrays of one text each, in the same order.
  // The 0050 in front of each text is its length, 80.
  for (int i = 1; i <= 500; ++i) {
    body.U16(1);
    body.U16(uint16_t(i));
  }
  for (int i = 1; i <= 500; ++i) {
    body.Bytes(Bytes("12 00000001 z4 0000 0050"));
    body.Bytes(std::string(80, 'x'));
  }
  EXPECT_EQ(-10606, client.Ask(92, body.View()).status);
}

// Changes the type of a field in the definition only, then writes another field of the same
// record. The value stored under the old type must come through unchanged.
TEST(Fields, KeepWhatTheyHeldUnderAnotherType) {
  const TestServer server;
  TestClient client(server);
  // "Since" becomes a text; then the names alone are written.
  const std::string key = Bytes("00000001 'FIZv' 0001");
  std::string firms = client.Ask(24, key).body;
  // The answer ends with four bytes that don't belong to the definition and must not be sent back
  // with it.
  firms.resize(firms.size() - 4);
  // Each field takes 66 bytes behind the first 30, with its type at offset 32. "Since" is the
  // third, so the byte is at 30 + 132 + 32 = 194.
  firms[30 + 2 * 66 + 32] = char(kTextField);
  EXPECT_EQ(0, client.Ask(26, key + firms).status);
  // Read after the change of type, so that the comparison at the end shows only what writing the
  // name did.
  const std::string before = client.Ask(2, Bytes("00000000 FFFF")).body;
  Play(client,
       {{17, "0001", "00000003"}, {92, "0001 0001 0001 0001 0002 12 00000001 z4 0000 0003 'Rio'"}});
  EXPECT_EQ(Hex(before), Hex(client.Ask(2, Bytes("00000000 FFFF")).body));
}

// The two tables point at each other. From People through "Firm", Rio (ID 1) gives the people 1
// and 3, which are records 0 and 2. Going through "Contact" would give person 2, record 1. Three
// numbers are asked for, so the third is FFFFFFFF.
TEST(Queries, FollowTheRelationOfTheirOwnTable) {
  Data("f.csv", "ID,Name,Contact\n1,Rio,2\n2,Oslo,1\n");
  Data("p.csv", "ID,Firm\n1,1\n2,2\n3,1\n");
  const TestServer server(
      Build("database \"T\"\ntable 1 \"Firms\"\nfield 1 \"ID\" longint unique\n"
            "field 2 \"Name\" alpha 20\nfield 3 \"Contact\" longint -> 2.1\n"
            "table 2 \"People\"\nfield 1 \"ID\" longint unique\nfield 2 \"Firm\" longint -> 1.1\n"
            "data 1 from f.csv\ndata 2 from p.csv\n"));
  TestClient client(server);
  // People whose firm is Rio, not the person whom Rio names.
  const std::string query = Bytes("0001 0002 0002 0001 01 00 00 00 03'Rio' z80 z4");
  EXPECT_EQ(0, client.AskPatiently(35, query).status);
  // Takes the 16 bytes that follow a query, or Play would read them as its answer.
  client.Receive(16);
  Play(client, {{37, "0002 00000000 00000003", "00000000 00000002 FFFFFFFF"}});
}

// Two channels of one connection each have a transaction, and each calls its first new record
// 0112A880. The shared set has to keep the two apart.
TEST(Sets, OfAllProcessesKeepTheNewRecordsOfEach) {
  const TestServer server;
  TestClient client(server);
  client.Open(2);
  client.Identify(2, "");
  client.Identify(2, "Designer");
  EXPECT_EQ(0, client.Ask(155, Bytes("p81'<>All' 00 00000001 z8")).status);
  for (const uint16_t channel : {1, 2}) {
    EXPECT_EQ(0, client.Ask(11, Bytes("0000"), channel).status);
    EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(10 + channel, "New"), channel).status);
    EXPECT_EQ(0,
              client.Ask(156, Bytes("p81'<>All' 00 00000001 0112A880 00000001"), channel).status);
  }
  // Cancelling the second transaction takes away its own entry only: that channel then counts 0,
  // the first still 1.
  EXPECT_EQ(0, client.Ask(13, {}, 2).status);
  EXPECT_EQ(Hex(Bytes("00000000")), Hex(client.Ask(153, Bytes("p81'<>All'"), 2).body));
  EXPECT_EQ(Hex(Bytes("00000001")), Hex(client.Ask(153, Bytes("p81'<>All'")).body));
  // Once stored, the new firm is record 3, and the set must know it by that number.
  Play(client, {{12, "44556677 FFFFFFFF FFFFFFFF", "00000000 FFFFFFFF FFFFFFFF"},
                {152, "00000003 p81'<>All'", "0001"}});
}

// Writes the same content three times in quick succession, perhaps within one second, and still
// expects a new date each time.
TEST(Resources, HaveAnotherDateAfterEachChange) {
  const TestServer server;
  TestClient client(server);
  const std::string key = Bytes("00000001 'TEXT' 0001");
  std::string before;
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(0, client.Ask(i == 0 ? 25 : 26, key + "same").status);
    // Leaves out the four bytes of "same"; what remains is the date.
    const std::string date = client.Ask(24, key).body.substr(4);
    EXPECT_NE(before, date);
    before = date;
  }
}

// The answer must begin with two zero bytes and have six in all, so nothing of 'old' is left.
TEST(Resources, CanBeEmptied) {
  const TestServer server;
  TestClient client(server);
  Play(client, {{25, "00000001 'TEXT' 0001 'old'"}, {26, "00000001 'TEXT' 0001"}});
  EXPECT_EQ(Hex(Bytes("0000")),
            Hex(client.Ask(24, Bytes("00000001 'TEXT' 0001")).body).substr(0, 4));
  EXPECT_EQ(6u, client.Ask(24, Bytes("00000001 'TEXT' 0001")).body.size());
}

}  // namespace
}  // namespace zv::server
