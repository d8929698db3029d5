// Selections, sets, queries and sorts, arrays.

#include <cmath>
#include <fstream>

#include "platform/base/bytes.h"
#include "server/building.h"
#include "server/record_stream.h"
#include "tests/server/test_server.h"
#include "tests/support/test_places.h"

namespace zv::server {
namespace {

// One line of a query or sort, 96 bytes long. Eight bytes stand before the value, and the
// conjunction has to be at byte 92, so a value may take up to 84 bytes. Table 0 means the table
// that is searched. Comparisons 1 to 6 are equal, not equal, greater, greater or equal, less, less
// or equal; 7 and 8 are containing and not containing. The conjunctions are 1 for and, 2 for or, 3
// for except; the first line needs none.
std::string Line(int16_t field, int16_t table, uint8_t comparison, uint8_t type,
                 const std::string& value, uint8_t conjunction = 0) {
  ByteWriter line;
  line.U16(uint16_t(field));
  line.U16(uint16_t(table));
  line.U8(comparison);
  line.U8(0);
  line.U8(type);
  line.U8(0);
  line.Bytes(value);
  line.Zeros(92 - line.Size());
  line.U8(conjunction);
  line.Zeros(3);
  return std::string(line.View());
}

// The count of lines goes first and must agree with what follows, as the lines carry no end mark.
std::string Query(int16_t table, const std::vector<std::string>& lines) {
  ByteWriter body;
  body.U16(uint16_t(lines.size()));
  body.U16(uint16_t(table));
  for (const std::string& line : lines) body.Bytes(line);
  return std::string(body.View());
}

// The length has one byte, and with it at most 83 characters fit into a Line.
std::string Text(std::string_view text) {
  return std::string(1, char(text.size())) + std::string(text);
}
std::string Real(double value) { return ValueBytes(kRealField, RealValue(value)); }

// The table's selection as digits: "02".
std::string Selected(TestClient& client, int16_t table = 1) {
  ByteWriter body;
  body.U16(uint16_t(table));
  // The second number of the reply, four bytes in, is the size of the selection.
  const std::string counts = client.Ask(23, body.View()).body;
  const int32_t count = ByteReader(std::string_view(counts).substr(4)).S32();
  if (count == 0) return {};
  body.U32(0);
  body.U32(uint32_t(count));
  const std::string numbers = client.Ask(37, body.View()).body;
  std::string text;
  // The numbers are joined without anything between them and keep the order of the selection, so
  // sorts can be checked too. Expected strings are easy to read as long as the records have one
  // digit.
  for (ByteReader reader(numbers); reader.Left() > 0;) text += std::to_string(reader.S32());
  return text;
}

// After the work is done, 16 bytes with its result follow. They must be taken from the connection
// before Selected asks, or they would be read as its answer. A refused query has no such bytes.
// What comes back is the selection of table 1, whatever table the query names.
std::string Search(TestClient& client, const std::string& query, int16_t code = 35) {
  if (client.AskPatiently(code, query).status != 0) return "refused";
  client.Receive(16);
  return Selected(client);
}

TEST(Queries, AreAnsweredByteForByte) {
  const TestServer server;
  TestClient client(server);
  // The steps that AskPatiently otherwise takes are done by hand here: the reply, then a message
  // about the work's state, which the client answers with 0000 to go on. The result begins with
  // the number found, two for the IDs from 2 on.
  client.Send(35, Query(1, {Line(1, 1, 4, 9, Bytes("00000002"))}));
  EXPECT_EQ(Hex(Bytes("00000003")), Hex(client.ReceiveReply().body));
  EXPECT_EQ(Hex(Bytes("0000 FFFFFFFF")), Hex(client.Receive(6)));
  client.SendMessage(Bytes("0000"));
  EXPECT_EQ(Hex(Bytes("00000002 00000002 00000000 00000002")), Hex(client.Receive(16)));
  // Who wants it stopped finds nothing and keeps his selection.
  client.Send(35, Query(1, {Line(1, 1, 1, 9, Bytes("00000001"))}));
  client.ReceiveReply();
  client.Receive(6);
  client.SendMessage(Bytes("FFFF"));
  EXPECT_EQ(Hex(Bytes("00000000 00000002 00000000 00000002")), Hex(client.Receive(16)));
  EXPECT_EQ("12", Selected(client));
}

TEST(Queries, FindWhatTheirLinesSay) {
  const TestServer server;
  TestClient client(server);
  const std::string since = Bytes("0003 0002 07D1");  // 3 February 2001
  // Records 0, 1 and 2 have the IDs 1, 2 and 3, so an ID greater than 2 finds "2". A sign @ at
  // either end stands for any text, one in the middle for itself. Reals that differ by 1e-9 count
  // as equal, hence also as not less. Lines are joined in their order: (r@ or o@) and ID 3 gives
  // "2", while joining the and first would give "02". B2D05E00 is 3,000,000,000, more than a
  // longint holds: every ID is less and none is greater, and it must not be cut to 32 bits.
  const struct {
    const char* what;
    std::vector<std::string> lines;
    const char* found;
  } cases[] = {
      {"equal", {Line(1, 0, 1, 9, Bytes("00000002"))}, "1"},
      {"not equal", {Line(1, 0, 2, 9, Bytes("00000002"))}, "02"},
      {"greater", {Line(1, 0, 3, 9, Bytes("00000002"))}, "2"},
      {"less or equal", {Line(1, 0, 6, 9, Bytes("00000002"))}, "01"},
      {"a real", {Line(4, 0, 3, 1, Real(99.5))}, "02"},
      {"a computed real", {Line(4, 0, 1, 1, Real(100.5 + 1e-9))}, "0"},
      {"no less than it", {Line(4, 0, 5, 1, Real(100.5 + 1e-9))}, "1"},
      {"a date", {Line(3, 0, 1, 4, since)}, "02"},
      {"an earlier date", {Line(3, 0, 5, 4, since)}, "1"},
      {"text without accents and case", {Line(2, 0, 1, 0, Text("avila"))}, "1"},
      {"a beginning", {Line(2, 0, 1, 2, Text("o@"))}, "2"},
      {"an end", {Line(2, 0, 1, 2, Text("@o"))}, "02"},
      {"at both ends", {Line(5, 0, 1, 2, Text("@aw@"))}, "2"},
      {"no sign in the middle", {Line(5, 0, 1, 2, Text("@and@aw@"))}, ""},
      {"not that beginning", {Line(2, 0, 2, 0, Text("o@"))}, "01"},
      {"containing", {Line(2, 0, 7, 0, Text("SL"))}, "2"},
      {"not containing", {Line(2, 0, 8, 0, Text("sl"))}, "01"},
      {"a number that was a text before", {Line(1, 0, 7, 9, Bytes("00000002"))}, "1"},
      {"not that number", {Line(1, 0, 8, 9, Bytes("00000002"))}, "02"},
      {"and", {Line(3, 0, 1, 4, since), Line(2, 0, 1, 0, Text("r@"), 1)}, "0"},
      {"or", {Line(1, 0, 1, 9, Bytes("00000002")), Line(2, 0, 1, 0, Text("r@"), 2)}, "01"},
      {"except", {Line(1, 0, 3, 9, Bytes("00000000")), Line(2, 0, 1, 0, Text("r@"), 3)}, "12"},
      {"from left to right",
       {Line(2, 0, 1, 0, Text("r@")), Line(2, 0, 1, 0, Text("o@"), 2),
        Line(1, 0, 1, 9, Bytes("00000003"), 1)},
       "2"},
      {"people of a firm", {Line(3, 2, 1, 0, Text("bob"))}, "0"},
      {"a number that the field can't hold", {Line(1, 0, 5, 25, Bytes("00000000B2D05E00"))}, "012"},
      {"one that is larger than all", {Line(1, 0, 3, 25, Bytes("00000000B2D05E00"))}, ""},
      {"no such field", {Line(9, 0, 1, 9, Bytes("00000002"))}, "refused"},
      {"no such table", {Line(1, 9, 1, 9, Bytes("00000002"))}, "refused"},
  };
  for (const auto& [what, lines, found] : cases)
    EXPECT_EQ(found, Search(client, Query(1, lines))) << what;
  // Inside the selection only.
  Play(client, {{22, "00000000 0001 00000002"}});
  // Request 97 searches what is selected, here record 2 alone. In the whole table the same line
  // would find "12".
  EXPECT_EQ("2", Search(client, Query(1, {Line(1, 0, 2, 9, Bytes("00000001"))}), 97));
}

TEST(Queries, FindTheSameByIndexesAndWithout) {
  constexpr int16_t kInTable = 35, kInSelection = 97;
  const TestServer server;
  TestClient client(server);
  // A fourth firm, record 3, with the values that an index could easily treat otherwise than a
  // plain comparison: a real that is not a number, and an empty text.
  RecordWriter firm;
  firm.Add(kLongintField, ValueBytes(kLongintField, IntegerValue(4)));
  firm.Add(kAlphaField, "Nowhere");
  firm.Add(kDateField, std::string(6, '\0'));
  firm.Add(kRealField, Real(NAN));
  firm.Add(kTextField, "");
  client.Ask(4, Bytes("FFFFFFFD 0001") + firm.Finish());
  // No ID equals 2.5, and it must not be rounded: as 3 it would let "less or equal" find record 2
  // as well. NaN is neither below nor above 100.5 and doesn't equal itself, so record 3 is missing
  // from the three lines on field 4. The empty text finds records 1 and 3, while @ finds the four
  // of them.
  const struct {
    std::string line;
    const char* found;
  } cases[] = {
      {Line(1, 0, 1, 1, Real(2.5)), ""},     {Line(1, 0, 4, 1, Real(2.5)), "23"},
      {Line(1, 0, 6, 1, Real(2.5)), "01"},   {Line(4, 0, 4, 1, Real(100.5)), "02"},
      {Line(4, 0, 6, 1, Real(100.5)), "01"}, {Line(4, 0, 1, 1, Real(NAN)), ""},
      {Line(5, 0, 1, 0, Text("")), "13"},    {Line(5, 0, 1, 0, Text("@")), "0123"},
  };
  // The round without indexes has to come first, since nothing here removes them again.
  for (const bool isIndexed : {false, true}) {
    for (const char* field : {"0001 0004", "0001 0005"})
      if (isIndexed) client.Ask(48, Bytes(field));
    for (const auto& [line, found] : cases)
      for (const int16_t code : {kInTable, kInSelection}) {
        // Request 97 would otherwise search within the result of the case before. With the whole
        // table selected both codes must find the same.
        client.Ask(17, Bytes("0001"));
        EXPECT_EQ(found, Search(client, Query(1, {line}), code))
            << code << (isIndexed ? " with" : " without") << " an index "
            << Hex(line.substr(0, 18));
      }
  }
}

TEST(Queries, SeeTheTransactionThatIndexesDontKnow) {
  const TestServer server;
  TestClient client(server), other(server);
  // Opens the transaction in which the next two records are saved; it stays open to the end of the
  // test.
  Play(client, {{11, "0000"}});
  client.Ask(4, Bytes("00000000 0001") + Firm(1, "Pisa"));
  client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "Pula"));
  const std::string query = Query(1, {Line(2, 0, 1, 0, Text("p@"))});
  // Two numbers: 0 is Pisa, saved over Rio, and 18000000 is what Pula's new record is called
  // inside the transaction.
  EXPECT_EQ("018000000", Search(client, query));
  // The old name must not be found any more, even if an index still leads from it to record 0.
  EXPECT_EQ("", Search(client, Query(1, {Line(2, 0, 1, 0, Text("rio"))})));
  // The other user stands outside the transaction and finds neither of the new names.
  EXPECT_EQ("", Search(other, query));
}

TEST(Queries, PutTheirResultWhereTheUserWantsIt) {
  const TestServer server;
  TestClient client(server);
  const std::string query = Query(1, {Line(1, 0, 3, 9, Bytes("00000001"))});
  // The query finds records 1 and 2 but puts them into the set, so the selection remains "012".
  // The next step asks for the set in small letters, as case doesn't count in its name.
  Play(client, {{17, "0001", "00000003"}, {151, "0001 0000 00000000 p82'Found' z42"}});
  EXPECT_EQ("012", Search(client, query));
  // Now the result goes to the selection again, but with a limit of one: of records 1 and 2 the
  // first is kept. Request 150 with zero lifts the limit.
  Play(client, {{153, "p81'found'", "00000002"}, {151, "0000 0001 00000001 z124"}});
  EXPECT_EQ("1", Search(client, query));
  Play(client, {{150, "00000000"}});
  EXPECT_EQ("12", Search(client, query));
  Play(client,
       {{184, "0000 0002 0001 0000 z80 12 00000002 z4 0000 0003'rio' 0001'x'", "00000001"}});
  EXPECT_EQ("0", Selected(client));
}

// Its end says so, and nothing follows that the next request would take for its answer.
TEST(Work, TellsThatItHasFailed) {
  Options options;
  options.refusals = TestHomeFolder() + "/refusals";
  // The codes in this file must be those of the requests below. The stream is a temporary, so the
  // file is written and closed before the server starts.
  std::ofstream(options.refusals) << "-35 0\n-36 0\n-93 0\n-97 0\n-122 0\n-166 0\n";
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server);
  // With everything selected, a failed request that still changed the selection would show at the
  // end of the loop.
  Play(client, {{17, "0001", "00000003"}, {17, "0002", "00000004"}});
  const std::string query = Query(1, {Line(2, 0, 1, 0, Text("Rio"))});
  const std::pair<int16_t, std::string> requests[] = {{35, query},
                                                      {36, query},
                                                      {93, Bytes("0000 0002 0002")},
                                                      {97, query},
                                                      {122, Bytes("0002 0001")},
                                                      {166, Bytes("0001 FFFD 04 11 0000")}};
  for (const auto& [code, body] : requests) {
    SCOPED_TRACE(code);
    EXPECT_EQ(0, client.Ask(code, body).status);
    // The request itself was accepted with status 0; the failure comes with the work. D693 is
    // -10605 as a signed number and stands where work that goes on sends 0000.
    EXPECT_EQ(Hex(Bytes("D693 FFFFFFFF")), Hex(client.Receive(6)));
    // The client owes an answer to this message too. Then request 41 must get its own empty reply,
    // which shows that no result was sent after the failure.
    client.SendMessage(Bytes("FFFF"));
    Play(client, {{41, ""}});
    EXPECT_EQ("012", Selected(client));
  }
}

TEST(Sorts, KeepTheOrderOfEqualKeys) {
  const TestServer server;
  TestClient client(server);
  Play(client, {{17, "0001", "00000003"}});
  const auto sort = [&](const std::vector<std::string>& lines) {
    client.AskPatiently(36, Query(1, lines));
    return Selected(client);
  };
  // In a sort, comparison 3 means rising and 5 falling: Ávila, Oslo, Rio.
  EXPECT_EQ("120", sort({Line(2, 0, 3, 5, "")}));
  // Records 0 and 2 have the same date. They come as "20" because the sort before left them so,
  // and not in the order of their numbers.
  EXPECT_EQ("201", sort({Line(3, 0, 5, 5, "")}));
  // The second key decides between equal dates: record 0 has the smaller turnover and goes before
  // 2.
  EXPECT_EQ("021", sort({Line(3, 0, 5, 5, ""), Line(4, 0, 3, 5, "")}));
  // Names that count as equal stay together, in the order of the second key.
  for (const auto& [id, name] : {std::pair{10, "muller"}, {11, "MULLER"}, {12, "muller"}})
    client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(id, name));
  Play(client, {{17, "0001", "00000006"}});
  // Records 3, 4 and 5 are the three spellings of one name, in the order of their IDs. If case
  // counted, 4 could not stand between the other two.
  EXPECT_EQ("134520", sort({Line(2, 0, 3, 5, ""), Line(1, 0, 3, 5, "")}));
  for (const char* record : {"00000003 0001", "00000004 0001", "00000005 0001"})
    client.Ask(8, Bytes(record));
  // The first and the last names of the whole table.
  Play(client, {{124, "00000002 0001 0002"}});
  // Two from the beginning, then one from the end, as FFFF turns the direction. The second request
  // finds Rio although the selection was "12" by then.
  EXPECT_EQ("12", Selected(client));
  Play(client, {{124, "00000001 FFFF 0002"}});
  EXPECT_EQ("0", Selected(client));
}

TEST(Selections, ChangeByPosition) {
  const TestServer server;
  TestClient client(server);
  // The steps build on each other and can't be reordered. Request 5 gives a record's place, or
  // FFFFFFFF if it isn't selected. A selection may hold a record twice, as record 2 here. Request
  // 123 with 1 keeps the first place alone. Sets of records travel as bits, the lowest first: 04
  // is record 2, and 05 is 1 + 4, records 0 and 2. Places behind the end read as FFFFFFFF.
  Play(client, {
                   {17, "0001", "00000003"},
                   {5, "00000002 0001", "00000002"},
                   {5, "00000003 0001", "FFFFFFFF"},
                   {6, "00000000 0001 00000002"},
                   {40, "00000001 0001"},
                   {131, "00000001 0001"},
                   {23, "0001", "00000003 00000003 z8 00000004"},
                   {37, "0001 00000000 00000003", "00000002 00000002 00000001"},
                   {21, "0001 00000001", "00000002"},
                   {7, "0001 00000005"},
                   {5, "00000004 0001", "FFFFFFFF"},
                   {123, "00000001 0001"},
                   {20, "0001", "04000000"},
                   {19, "0500 0001 00000003"},
                   {37, "0001 00000000 00000003", "00000000 00000002 FFFFFFFF"},
                   {114, "0001 00000000 00000001", "05000000"},
                   {7, "0000 00000000"},
                   {23, "0001", "00000003 00000000 z8 00000008"},
                   {7, "0001 7FFFFFFF", "", -10606},
                   {17, "0009", "", -10603},
               });
}

TEST(Selections, LeaveWhatOthersHoldWhenTheyAreDeleted) {
  const TestServer server;
  TestClient client(server), other(server);
  other.Ask(2, Bytes("00000001 0001"));
  // Records 0 and 2 are deleted although the request reports -9986; record 1, held by the other
  // user, stays selected and is put into LockedSet. Request 39 deletes by bits: 0F is people 0 to
  // 3, and none is left. A second attempt on the firms fails for the same record.
  Play(client, {
                   {17, "0001", "00000003"},
                   {16, "0001", "", -9986},
                   {37, "0001 00000000 00000002", "00000001 FFFFFFFF"},
                   {152, "00000001 p81'LockedSet'", "0001"},
                   {39, "0F00 00000004 0002"},
                   {18, "0002", "00000000"},
                   {16, "0001", "", -9986},
                   {153, "p81'LockedSet'", "00000001"},
               });
  other.Ask(10, Bytes("00000001 0001"));
  // Once record 1 is free it goes too, and LockedSet is emptied: it tells of the last deletion,
  // not of earlier ones.
  Play(client, {{16, "0001"}, {153, "p81'LockedSet'", "00000000"}});
}

// The fifth element stands for the fifth record, also when others have deleted some.
TEST(Selections, HaveThePlacesOfWhatWasAnswered) {
  const TestServer server;
  TestClient client(server), other(server);
  const auto deleteOne = [&](const char* record) {
    EXPECT_EQ(0, other.Ask(8, Bytes(record)).status);
  };
  Play(client, {{17, "0002", "00000004"}});
  deleteOne("00000001 0002");
  // The deleted person keeps place 1 for requests by place: 37 still names her record, and an
  // array read from places 1 to 2 has a zero for it. Reading the selection as a whole leaves her
  // out instead, and from then on the places have moved up: 0, 2, 3 and nothing.
  Play(client, {{37, "0002 00000000 00000004", "00000000 00000001 00000002 00000003"},
                {91, "00000001 00000002 0002 0001 0002 0001 0010 0000",
                 "10 00000002 00000000 00000000 00000000 00000003 00000001"},  // the first is gone
                {37, "0002 00000000 00000004", "00000000 00000001 00000002 00000003"},
                {91, "00000000 7FFFFFFF 0002 0001 0002 0001 0010 0000",
                 "10 00000003 00000000 00000000 00000001 00000003 00000004"},
                {37, "0002 00000000 00000004", "00000000 00000002 00000003 FFFFFFFF"}});
  deleteOne("00000000 0002");
  // Here 183 closes the gap: it answers with the records that still exist, and 37 afterwards has
  // them at places 0 and 1.
  Play(client, {{183, "0002 z82 z4", "00000002 00000003"},
                {37, "0002 00000000 00000003", "00000002 00000003 FFFFFFFF"}});
}

// Arrays with the names of all who are selected: read, and written for four.
constexpr char kReadNames[] = "00000000 7FFFFFFF 0002 0001 0002 0003 0012 0000";
constexpr char kFourNames[] = "12 00000004 00000000 0000 0003'Ann' 0003'Bob' 0003'Cid' 0003'Dan'";
constexpr char kThreeNames[] = "12 00000003 00000000 0000 0003'Ann' 0003'Cid' 0003'Dan'";
// Written to the three who are left, b would go to Cid although it was meant for Bob, and so on to
// the end.
constexpr char kWriteFour[] =
    "0001 0002 0001 0002 0003 12 00000004 00000000 0000 0001'a' 0001'b' 0001'c' 0001'd'";

TEST(Selections, RefuseArraysThatAreOlderThanADeletion) {
  const TestServer server;
  TestClient client(server), other(server);
  Play(client, {{17, "0002", "00000004"}, {91, kReadNames, kFourNames}});
  EXPECT_EQ(0, other.Ask(8, Bytes("00000001 0002")).status);
  // Reading three names doesn't make a write of four acceptable, because the client may still have
  // the array of four from before the deletion. Selecting anew with 17 ends that doubt: four
  // elements then mean three changes and one new person.
  Play(client, {{91, kReadNames, kThreeNames},
                {92, kWriteFour, "", -10011},
                {91, kReadNames, kThreeNames},
                {17, "0002", "00000003"},
                {92, kWriteFour},  // one more than there are: it is made
                {18, "0002", "00000004"}});
}

// A method has looked for others meanwhile, and come back.
TEST(Selections, RefuseOldArraysAlsoWhenTheyHadANameMeanwhile) {
  const TestServer server;
  TestClient client(server), other(server);
  Play(client, {{17, "0002", "00000004"}, {91, kReadNames, kFourNames}});
  EXPECT_EQ(0, other.Ask(8, Bytes("00000001 0002")).status);
  // The selection comes back from its name with what was read from it before, so the four elements
  // are refused although 17 was sent in between. Fetched once more and then read, it has three
  // names, and the fourth element makes a new record.
  Play(client, {{83, "0002 p81'Old' 00 00000000"},
                {17, "0002", "00000003"},
                {84, "0000 p81'Old' 00 00000000", "0002 00000000"},
                {92, kWriteFour, "", -10011},
                {84, "0000 p81'Old' 00 00000000", "0002 00000000"},  // to begin anew
                {91, kReadNames, kThreeNames},
                {92, kWriteFour},  // one more than there are: it is made
                {18, "0002", "00000004"}});
}

TEST(Selections, RefuseArraysOfPlacesThatHaveMovedUp) {
  const TestServer server;
  TestClient client(server), other(server);
  const auto read = [](const char* range) {
    return std::string(range) + "0002 0001 0002 0003 0012 0000";
  };
  // The ranges give the first and last place, both included. The selection is read in two pieces
  // first, so the server has to know for either array which places it was about.
  const std::string two = read("00000000 00000001 "), third = read("00000002 00000002 "),
                    all = read("00000000 7FFFFFFF ");
  const char* const keptAll = "12 00000003 00000000 0000 0003'Ann' 0003'Cid' 0003'Dan'";
  const char* const writtenOne = "0001 0002 0001 0002 0003 12 00000001 00000000 0000 0001'a'";
  const char* const writtenTwo =
      "0001 0002 0001 0002 0003 12 00000002 00000000 0000 0001'a' 0001'b'";
  Play(client, {{17, "0002", "00000004"},
                {91, two.c_str(), "12 00000002 00000000 0000 0003'Ann' 0003'Bob'"},
                {91, third.c_str(), "12 00000001 00000000 0000 0003'Cid'"}});
  EXPECT_EQ(0, other.Ask(8, Bytes("00000001 0002")).status);
  // Cid moves from place 2 to place 1 when Bob is gone. An array of two from before would give Cid
  // the name meant for Bob, and reading the whole selection doesn't change that. An array of one
  // is accepted, as Ann is still at place 0. Two elements are accepted after places 0 and 1 have
  // been read again: b then goes to Cid, and Dan keeps his name.
  Play(client, {{91, all.c_str(), keptAll},
                {92, writtenTwo, "", -10011},
                {91, all.c_str(), keptAll},
                {92, writtenOne},  // it stands where it stood
                {92, writtenTwo, "", -10011},
                {91, two.c_str(), "12 00000002 00000000 0000 0001'a' 0003'Cid'"},
                {92, writtenTwo},
                {91, all.c_str(), "12 00000003 00000000 0000 0001'a' 0001'b' 0003'Dan'"}});
}

TEST(Sets, AreCombinedAndSent) {
  const TestServer server;
  TestClient client(server);
  // A holds records 0 to 2 and B holds 1. Operation 3 takes B from A, so C has the bits 05,
  // records 0 and 2; case doesn't matter in its name. Adding record 1 makes C three. Sets of
  // different tables can't be combined: A with People is refused. E is a copy and outlives the
  // clearing of C. F is made from the bits 02, which is record 1.
  Play(client, {
                   {17, "0001", "00000003"},
                   {154, "p81'A' 00 00000001 00000001 00000000"},
                   {22, "00000000 0001 00000001"},
                   {154, "p81'B' 00 00000001 00000000 00000000"},
                   {161, "0003 01'A' 01'B' 01'C'"},
                   {158, "p81'c'", "00000000 00000001 0001 00000003 p82'C' 05 0000"},
                   {160, "p81'C'", "0001 00000000"},
                   {37, "0001 00000000 00000002", "00000000 00000002"},
                   {156, "p81'C' 00 00000001 00000001 00000001"},
                   {153, "p81'C'", "00000003"},
                   {155, "p81'People' 00 00000002 00000000 00000000"},
                   {161, "0001 01'A' 06'People' 01'D'", "", -30035},
                   {164, "",
                    "01'A' 0001 00000003 01'B' 0001 00000001 01'C' 0001 00000003 06'People' 0002 "
                    "00000000 00"},
                   {162, "01'C' 03'<>E'"},
                   {159, "p81'C'"},
                   {153, "p81'C'", "", -30039},
                   {167, "p81'C'", "0000"},
                   {157, "00000000 FFFFFFFF 0001 00000003 p82'F' 02 0000"},
                   {152, "00000001 p81'F'", "0001"},
               });
  // A shared name serves the client's other sessions.
  client.Open(2);
  client.Identify(2, "");
  client.Identify(2, "Designer");
  EXPECT_EQ(Bytes("00000003"), client.Ask(153, Bytes("p81'<>E'"), 2).body);
  // F was made by the first session and has no <> before its name, so session 2 doesn't know it.
  EXPECT_EQ(-30039, client.Ask(153, Bytes("p81'F'"), 2).status);
}

TEST(Sets, KeepSelectionsUnderAName) {
  const TestServer server;
  TestClient client(server);
  // The selection is made in the order 2, 0, and the name has to keep that order. 86 takes it away
  // from the table, where record 0 has no place afterwards; 84 brings it back with its current
  // place, 1. The list then shows two records under either name. After 129 the name still gives 2
  // and 0. Once 85 has cleared it, 84 answers FFFF for the table.
  Play(client, {
                   {171, "p82'' 0000 0001 0000 00000002 00000002 00000000"},
                   {86, "0001 p81'Old' 00 00000001"},
                   {5, "00000000 0001", "FFFFFFFF"},
                   {84, "0000 p81'old' 00 00000000", "0001 00000001"},
                   {83, "0001 p81'Same' 00 00000000"},
                   {165, "", "03'Old' 0001 00000002 04'Same' 0001 00000002 00"},
                   {129, "0001"},
                   {183, "0001 p81'old' 00 00000000", "00000002 00000000"},
                   {85, "0000 p81'old' 00 00000000"},
                   {84, "0000 p81'old' 00 00000000", "FFFF 00000000"},
               });
}

TEST(Relations, LeadFromSelectionToSelection) {
  const TestServer server;
  TestClient client(server);
  // From firm 0 alone to its people, who are records 0 and 1 of table 2.
  Play(client, {{22, "00000000 0001 00000000"}});
  client.AskPatiently(93, Bytes("03 00 0002 0002 0000 z32"));
  EXPECT_EQ("01", Selected(client, 2));
  Play(client, {{17, "0002", "00000004"}});
  client.AskPatiently(122, Bytes("0002 0001"));
  // Four people lead to two firms: two of them share firm 0, one belongs to 2, and Dan has none.
  // The first number is that count, and the twelve bytes must be read before Selected asks.
  EXPECT_EQ(Hex(Bytes("00000002 00000003 00000003")), Hex(client.Receive(12)));
  EXPECT_EQ("02", Selected(client));
}

// Lines stand between customers and products. Other tables might, too, and have other customers.
TEST(Relations, AreFollowedOneWayOnly) {
  const std::string folder = TestHomeFolder() + "/";
  // The arrows are the relations from many to one: lines lead to invoices and on to customers, and
  // lines lead to products. From customers to products one would have to go against the arrows
  // first and then along them.
  std::ofstream(folder + "shop.zvt") << R"(database "Shop"
design
table 1 "Customers"
  field 1 "ID" longint unique
table 2 "Invoices"
  field 1 "ID" longint unique
  field 2 "Customer" longint -> 1.1
table 3 "Lines"
  field 1 "Invoice" longint -> 2.1
  field 2 "Product" longint -> 4.1
table 4 "Products"
  field 1 "ID" longint unique
user 1 "Designer"
user 2 "Administrator"
data 1 from customers.csv
data 2 from invoices.csv
data 3 from lines.csv
data 4 from products.csv
)";
  std::ofstream(folder + "customers.csv") << "ID\n1\n2\n";
  std::ofstream(folder + "invoices.csv") << "ID,Customer\n1,2\n2,1\n";
  std::ofstream(folder + "lines.csv") << "Invoice,Product\n1,1\n2,2\n";
  std::ofstream(folder + "products.csv") << "ID\n1\n2\n";
  BuildDatabase(folder + "shop.zvt", {}, folder + "shop.zvdb");
  const TestServer server(folder + "shop.zvdb");
  TestClient client(server);
  const auto search = [&](int16_t table, int16_t other, uint8_t conjunction = 0) {
    const std::string query = Query(table, {Line(1, other, 1, 9, Bytes("00000001"), conjunction)});
    if (client.AskPatiently(35, query).status != 0) return std::string("refused");
    client.Receive(16);
    return Selected(client, table);
  };
  // Against the arrows: the line for invoice 1 leads to that invoice, whose customer has ID 2 and
  // is record 1. IDs and records differ by one, so a mix-up of the two would show.
  EXPECT_EQ("1", search(1, 3));
  // Along the arrow, product 1 belongs to the first line.
  EXPECT_EQ("0", search(3, 4));
  EXPECT_EQ("refused", search(1, 4));
  // A path that doesn't exist is refused here too; taken as "nothing found", it would leave every
  // customer in the result.
  EXPECT_EQ("refused", search(1, 4, 3));  // all but those
  EXPECT_EQ("refused", search(4, 1));

  const auto sort = [&](int16_t table, int16_t other) {
    return client.AskPatiently(36, Query(table, {Line(1, other, 3, 5, {})})).status;
  };
  // A line has one invoice and that has one customer, so there is one value to sort by.
  EXPECT_EQ(0, sort(3, 1));
  EXPECT_EQ(-10603, sort(1, 3));  // a customer has many lines
  EXPECT_EQ(-10603, sort(1, 4));
  // By what is left, as sorts that are stored do.
  const std::string byNumber = Line(1, 1, 5, 5, {}), byInvoice = Line(1, 2, 3, 5, {});
  // The key from the invoices is passed over, be it first or second, and the falling ID decides:
  // "10". Selecting all customers anew puts them back to "01", so that the second round can't pass
  // with the order of the first.
  for (const auto& keys : {std::vector{byInvoice, byNumber}, std::vector{byNumber, byInvoice}}) {
    Play(client, {{17, "0001", "00000002"}});
    EXPECT_EQ(0, client.AskPatiently(36, Query(1, keys)).status);
    EXPECT_EQ("10", Selected(client));
  }
  EXPECT_EQ(-10603, client.AskPatiently(122, Bytes("0001 0004")).status);
}

TEST(Arrays, TakeAndGiveTheValuesOfASelection) {
  const TestServer server;
  TestClient client(server);
  // Request 123 leaves record 0 selected, so of the pairs (1, Ulm) and (9, Ems) the first goes
  // into it and the second makes record 3, which joins the selection. In the last write ID 3
  // belongs to another record; the 10 beside it is free but must not be saved either, and the
  // count stays at four.
  Play(client, {
                   {17, "0001", "00000003"},
                   // ID, name and date from the second record on
                   {91,
                    "00000001 00000002 0001 0003 0001 0001 000C 0000  0001 0002 0015 0004  0001 "
                    "0003 000C 0000",
                    "10 00000002 00000000 00000000 00000002 00000003"
                    "15 00000002 00000000 0005 z5 04 E7'vil' 04'Oslo'"
                    "11 00000002 00000000 z6 001F 000C 07CF 0003 0002 07D1"},
                   // Two names: the first record changes, a fourth is made.
                   {123, "00000001 0001"},
                   {92,
                    "0002 0001 0001 0001 0001 0001 0002"
                    "10 00000002 00000000 00000000 00000001 00000009"
                    "12 00000002 00000000 0000 0003'Ulm' 0003'Ems'"},
                   {37, "0001 00000000 00000003", "00000000 00000003 FFFFFFFF"},
                   {79, "00 00 03'ems' z80 0002 FFFF", "00000003 03'Ems'"},
                   // A number that exists already: nothing is saved.
                   {92, "0001 0001 0000 0001 0001 10 00000002 z8 0000000A 00000003", "", -10602},
                   {18, "0001", "00000004"},
               });
}

TEST(Arrays, HoldWhatIsComputedOverASelection) {
  const TestServer server;
  TestClient client(server);
  Play(client, {{17, "0001", "00000003"}});
  const std::string field = Bytes("0004 0001");
  // A value and the place where it counts instead of the saved one, for a record changed in hand
  // but not yet saved. FFFFFFFF is no place, so the value is ignored.
  const std::string nobody = Real(0) + Bytes("FFFFFFFF"), second = Real(1) + Bytes("00000001");
  EXPECT_EQ(Hex(Real(3120.5)), Hex(client.Ask(103, field + nobody).body));
  // The turnovers are 100.5, 20 and 3000. With 1 in place of the 20 the sum falls by 19, from
  // 3120.5 to 3101.5.
  EXPECT_EQ(Hex(Real(3101.5)), Hex(client.Ask(103, field + second).body));
  // The smallest value is now the one in hand, which no record has saved.
  EXPECT_EQ(Hex(Real(1)), Hex(client.Ask(105, field + second).body));
  Play(client, {{7, "0001 00000002"}});
  // The selection was cut to its first two records: (100.5 + 20) / 2.
  EXPECT_EQ(Hex(Real(60.25)), Hex(client.Ask(104, field + nobody).body));
  Play(client, {{17, "0001", "00000003"}});
  EXPECT_EQ(Hex(Real(3000)), Hex(client.Ask(106, field + nobody).body));

  client.AskPatiently(166, Bytes("0001 FFFD 04 11 0000"));
  // The length goes first: 1B is the 27 bytes read below. The three firms have two different
  // dates, and each comes once, the earlier one first.
  EXPECT_EQ(Hex(Bytes("0000001B")), Hex(client.Receive(4)));
  EXPECT_EQ(Hex(Bytes("11 00000002 00000000 z6 001F 000C 07CF 0003 0002 07D1")),
            Hex(client.Receive(27)));
}

}  // namespace
}  // namespace zv::server
