// The structure's resources, its tables and indexes, and its users.

#include "platform/base/bytes.h"
#include "server/schema.h"
#include "tests/server/test_server.h"

namespace zv::server {
namespace {

// Drives a live server through numbered requests and compares the replies byte for byte. Each test
// starts its own server and connects one or more clients; two tests pass a path instead, so that a
// second server opens what the first one left. Ask sends one request and returns its reply, while
// Play runs rows of request number, request, expected body and expected status. The rows of a Play
// build on one another, so their order matters. Bytes turns the compact notation into raw bytes:
// hex digits, quoted text, z for a run of zeros and p for a text padded to a fixed width.
TEST(Structure, TellsOthersWhatChanged) {
  const TestServer server;
  TestClient client(server), other(server);
  client.Ask(32, Bytes("00000001"));
  other.Ask(32, Bytes("00000001"));
  const std::string key = "00000001 'TEXT' 0080";
  Play(client, {
                   {24, (key + "0000").c_str(), "", -5},
                   {33, "00000001 'TEXT' 0000 0000", "0001"},
                   {25, (key + "'old'").c_str()},
                   {26, (key + "'newer'").c_str()},
                   {170, "'TEXT' 0080 p32'Greeting'"},
                   {168, "'TEXT' 0000 p32'greeting'", "'TEXT' 0080 p32'greeting'"},
                   {30, "00000001 'TEXT' 0001 0000", "'newer'"},
                   {201, "00000001 'TEXT' 0001 01 01", "00000005 'newer' 0080 0008 'Greeting'"},
                   {25, key.c_str()},  // an echo without data changes nothing
               });
  // The changes wait for the other client until it asks again, then come as one block in the order
  // they were made: kind 02 for what was added, 01 for what was changed. Naming the text added the
  // 'NAM#' entry. The refused read and the repeated 25 without data left no entry.
  const Reply reply = other.Ask(41);
  ASSERT_EQ(1u, reply.pushed.size());
  EXPECT_EQ(3, reply.pushed[0].status);
  EXPECT_EQ(Hex(Bytes("'TEXT' 0080 00000001 02 00 'TEXT' 0080 00000001 01 00"
                      "'NAM#' 0080 00000001 02 00")),
            Hex(reply.pushed[0].block));
  // The names of a type are a resource themselves. Its last four bytes are not part of the list
  // and are cut off before comparing.
  const std::string names = other.Ask(24, Bytes("00000001 'NAM#' 0080 0000")).body;
  EXPECT_EQ(Hex(Bytes("00000001 'TEXT' 00000001 0080 p32'Greeting'")),
            Hex(names.substr(0, names.size() - 4)));
  EXPECT_EQ("newer", other.Ask(24, Bytes(key + "0000")).body.substr(0, 5));
  // Whoever makes a change isn't told of it, and the other client's waiting changes were used up
  // by its last request.
  EXPECT_TRUE(client.Ask(41).pushed.empty());
  EXPECT_TRUE(other.Ask(41).pushed.empty());

  const std::string change = "0007 0100 z38 00000001 00000002";
  // The second delete fails with -5, as the text is gone by then, and must not be reported: the
  // block below has a single entry, of kind 03.
  Play(client,
       {{29, (key + "0000").c_str()}, {29, (key + "0000").c_str(), "", -5}, {163, change.c_str()}});
  // A request of another kind brings the waiting changes along too. Resource changes come under
  // status 3, and the block sent with 163 comes unaltered under status 5.
  const Reply last = other.Ask(132, Bytes("0001"));
  ASSERT_EQ(2u, last.pushed.size());
  EXPECT_EQ(Hex(Bytes("'TEXT' 0080 00000001 03 00")), Hex(last.pushed[0].block));
  EXPECT_EQ(5, last.pushed[1].status);
  EXPECT_EQ(Hex(Bytes(change)), Hex(last.pushed[1].block));
}

TEST(Structure, IsEditedByOneClientAtATime) {
  const TestServer server;
  TestClient client(server), other(server);
  const std::string key = Bytes("00000001 'Look' 0080 0000");
  EXPECT_EQ(0, client.Ask(42, key).status);
  // Asking again for what one already holds succeeds and isn't counted: the single 43 further down
  // is enough to let go of it.
  EXPECT_EQ(0, client.Ask(42, key).status);
  const Reply refused = other.Ask(42, key);
  EXPECT_EQ(-4444, refused.status);
  EXPECT_EQ(5u, refused.body.size());
  EXPECT_EQ(Bytes("0001"), other.Ask(45, key).body);
  // Only the holder can let go. This release by the other client changes nothing, so its next
  // attempt is still refused.
  other.Ask(43, key);
  EXPECT_EQ(-4444, other.Ask(42, key).status);
  client.Ask(43, key);
  EXPECT_EQ(0, other.Ask(42, key).status);
}

TEST(Structure, IsChangedOnlyByWhoEditsIt) {
  const TestServer server;
  TestClient client(server), other(server);
  const std::string key = "00000001 'TEXT' 0080";
  Play(client, {{25, (key + "'mine'").c_str()}});
  EXPECT_EQ(0, client.Ask(42, Bytes(key + "0000")).status);
  // While the first client holds the text, setting, changing and deleting it are all refused to
  // others with -4444, and the content read next is still 'mine'.
  Play(other, {{25, (key + "'his'").c_str(), "", -4444},
               {26, (key + "'his'").c_str(), "", -4444},
               {29, (key + "0000").c_str(), "", -4444}});
  EXPECT_EQ("mine", client.Ask(24, Bytes(key + "0000")).body.substr(0, 4));
  Play(client, {{26, (key + "'new'").c_str()}});
  // A new table has to be entered in this resource, so holding it also keeps others from adding
  // tables with 67.
  EXPECT_EQ(0, client.Ask(42, Bytes("00000001 'PRZv' 0000 0000")).status);
  EXPECT_EQ(-4444, other.Ask(67, WriteTable({})).status);
}

// The definition of the test database's firms, as it is now.
TableDefinition Firms(TestClient& client) {
  // The last four bytes of the reply follow the definition and have to go before it is parsed.
  const std::string bytes = client.Ask(24, Bytes("00000001 'FIZv' 0001 0000")).body;
  return ReadTable(std::string_view(bytes).substr(0, bytes.size() - 4)).value();
}

TEST(Structure, KeepsRecordsInTheirFields) {
  const TestServer server;
  TestClient client(server);
  const TableDefinition firms = Firms(client);
  // Positions in the firms' field list; they must follow the order of the fields in the test
  // database.
  enum { kID, kName, kSince, kTurnover, kNotes };
  // Changes that would part stored values from their fields get -10601, and those that existing
  // records would violate get -10602. The refused cases stand first, so that each of them meets
  // the database's original definition; the two accepted ones really change it.
  const struct {
    const char* change;
    int16_t status;
    std::function<void(std::vector<FieldDefinition>&)> make;
  } cases[] = {
      {"cut out", -10601, [](auto& fields) { fields.erase(fields.begin() + kSince); }},
      {"cut out, and one added", -10601,
       [](auto& fields) {
         fields.erase(fields.begin() + kSince);
         fields.push_back({"Rank", kLongintField});
       }},
      {"exchanged", -10601, [](auto& fields) { std::swap(fields[kName], fields[kNotes]); }},
      {"two firms of one day", -10602,
       [](auto& fields) { fields[kSince].attributes |= kFieldUnique; }},
      {"all have none", -10602,
       [](auto& fields) {
         // The new field is empty in every existing firm, so all of them would share one value,
         // which counts as a duplicate.
         fields.push_back({"Rank", kLongintField, 0, 0, 0, {}, -1, -1, 0x4C});
       }},
      {"different names", 0, [](auto& fields) { fields[kName].attributes |= kFieldUnique; }},
      {"renamed, longer, of another type, and a new one with the old name", 0,
       [](auto& fields) {
         // The field keeps its place, so its records stay with it under the new name, even though
         // the field added at the end now bears the old one.
         fields[kName].name = "Full name";
         fields[kName].alphaLength = 60;
         fields[kTurnover].type = kLongintField;
         fields.push_back({"Name", kTextField});
       }},
  };
  for (const auto& [change, status, make] : cases) {
    // Each case starts from the definition read at the beginning, not from the result of the case
    // before.
    TableDefinition changed = firms;
    make(changed.fields);
    EXPECT_EQ(status, client.Ask(26, Bytes("00000001 'FIZv' 0001") + WriteTable(changed)).status)
        << change;
  }
  // A table less.
  std::string tables = client.Ask(24, Bytes("00000001 'PRZv' 0000 0000")).body;
  // Cuts off all entries after the first, and the bytes behind them; the byte set next makes the
  // header agree with the one entry left.
  tables.resize(sizeof(StructurePrefs) + sizeof(zv::TableEntry));
  tables[1] = 1;
  EXPECT_EQ(-10601, client.Ask(26, Bytes("00000001 'PRZv' 0000") + tables).status);
}

TEST(Structure, TellsOfManyChangesAtOnce) {
  const TestServer server;
  TestClient client(server), other(server);
  // Equal changes are kept once: 300 blocks of 2 + 40 + 8 bytes arrive as a single one of 50.
  for (int i = 0; i < 300; ++i) client.Ask(163, Bytes("0002 z40 z8"));
  const Reply once = other.Ask(41);
  ASSERT_EQ(1u, once.pushed.size());
  EXPECT_EQ(50, once.pushed[0].length);
  // The counter in the last two bytes makes all 300 blocks differ, so they can't be merged.
  // Instead of a long list, the client gets one block of 0001 and 48 zeros.
  for (int i = 0; i < 300; ++i) client.Ask(163, Bytes("0003 z40 z6") + char(i >> 8) + char(i));
  const Reply many = other.Ask(41);
  ASSERT_EQ(1u, many.pushed.size());
  EXPECT_EQ(Hex(Bytes("0001 z48")), Hex(many.pushed[0].block));
}

// Forms go on naming what is gone, so another one with its number would show there.
TEST(Structure, GivesNoNumberTwice) {
  const std::string path = MakeTestDatabase();
  {
    // The inner scope ends this server before the next one opens the same database.
    const TestServer server(path);
    TestClient client(server);
    Play(client, {{25, "00000001 'HEZv' 0001 'one'"},
                  {25, "00000001 'HEZv' 0002 'two'"},
                  {29, "00000001 'HEZv' 0002"},
                  {33, "00000001 'HEZv' 0000 0000", "0003"},
                  {25, "00000001 'HEZv' 0002 'back again'"},  // by Undo, under its own
                  {29, "00000001 'HEZv' 0002"}});
  }
  const TestServer server(path);
  TestClient client(server);
  // Only number 1 is left in the database, so counting from what exists would give 2. The answer 3
  // shows that the highest number used is kept with the database. The 3 offered earlier was never
  // used and may be offered again.
  Play(client, {{33, "00000001 'HEZv' 0000 0000", "0003"}});
}

TEST(Structure, KeepsItsIndexesInStep) {
  const TestServer server;
  TestClient client(server);
  const std::string key = "00000001 'FIZv' 0001";
  const Reply reply = client.Ask(24, Bytes(key + "0000"));
  auto table = ReadTable(std::string_view(reply.body).substr(0, reply.body.size() - 4));
  ASSERT_TRUE(table);
  EXPECT_EQ(kNoIndex, table->fields[2].index);

  // Asked for on its own, or with a changed definition.
  Play(client,
       {{48, "0001 0003 0000 0000"}, {79, "04 00 001F 000C 07CF z78 0005 FFFF", "00000001"}});
  // Without the unique attribute and its index, the ID 1 may occur twice, so saving the twin
  // succeeds below.
  table->fields[0].attributes = kFieldEnterable;
  table->fields[0].index = kNoIndex;
  table->fields.push_back({"Rank", kLongintField});
  EXPECT_EQ(0, client.Ask(26, Bytes(key) + WriteTable(*table)).status);
  EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(1, "Twin")).status);
  // Each index is searched after it has gone and answers -10603: the first went with the changed
  // definition, the second by 47, the fifth by 115. The definition that ends too early is refused.
  Play(client, {
                   {79, "09 00 00000001 z80 0001 FFFF", "", -10603},
                   {47, "0002"},
                   {79, "00 00 03'Rio' z80 0002 FFFF", "", -10603},
                   {115, "03 00 0003 0001 0000 z32"},
                   {79, "04 00 001F 000C 07CF z78 0005 FFFF", "", -10603},
                   {26, (key + "0001 0000 0000 0000").c_str(), "", -10601},
                   {18, "0001", "00000004"},
               });
}

TEST(Structure, KeepsValuesUniqueWithoutTheirIndex) {
  std::string path = MakeTestDatabase();
  // The second round opens the database again and finds what the first one left: a unique field
  // without its index.
  for (const bool isLater : {false, true}) {
    const TestServer server(path);
    TestClient client(server);
    // Checks the attributes of the ID field, then tries a second firm with ID 1. The refusal must
    // come with and without an index, since uniqueness doesn't depend on having one.
    const auto expect = [&](uint8_t attributes) {
      const Reply reply = client.Ask(24, Bytes("00000001 'FIZv' 0001 0000"));
      const auto table = ReadTable(std::string_view(reply.body).substr(0, reply.body.size() - 4));
      ASSERT_TRUE(table);
      EXPECT_EQ(attributes, table->fields[0].attributes & (kFieldIndexed | kFieldUnique));
      EXPECT_EQ(-10602, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(1, "Twin")).status);
    };
    expect(isLater ? kFieldUnique : kFieldIndexed | kFieldUnique);
    if (isLater) Play(client, {{48, "0001 0001 0000 0000"}});
    expect(kFieldIndexed | kFieldUnique);
    Play(client, {{47, "0001"}});
    expect(kFieldUnique);
  }
}

TEST(Structure, GetsIndexesWhoseAskerHasLeft) {
  const TestServer server;
  TestClient client(server);
  // Enough records to make building the index outlast at least one other request; with few, the
  // count at the end could stay zero.
  constexpr int32_t kFirms = 6000;
  ByteWriter ids;
  ids.Bytes(Bytes("0001 0001 0000 0001 0001 10"));
  ids.U32(kFirms);
  ids.Zeros(8);
  // The IDs run from 100 to 6099, clear of the ID 1 that the database already has.
  for (int32_t i = 0; i < kFirms; ++i) ids.U32(uint32_t(100 + i));
  ASSERT_EQ(0, client.Ask(92, ids.View()).status);
  {
    TestClient asker(server);
    // Sent without waiting for the reply; the client is gone at the end of this scope, while its
    // request must still be carried out.
    asker.Send(48, Bytes("0001 0003 0000 0000"));
  }
  const auto hasIndex = [&] {
    const Reply reply = client.Ask(24, Bytes("00000001 'FIZv' 0001 0000"));
    const auto table = ReadTable(std::string_view(reply.body).substr(0, reply.body.size() - 4));
    return table && table->fields[2].index != kNoIndex;
  };
  // Every round is a full request answered by the server. The loop ends only when the index shows
  // up in the definition.
  int meanwhile = 0;
  while (!hasIndex()) ++meanwhile;
  EXPECT_GT(meanwhile, 0) << "others are served while it is built";
}

// The order of texts changes while others work: relations find their records all the time, and no
// value that must be unique comes twice.
TEST(Structure, FindsAndKeepsUniqueWhatIsIndexedAnew) {
  const TestServer server;
  TestClient designer(server), user(server);
  constexpr int32_t kFirms = 6000;
  ByteWriter firms;
  firms.Bytes(Bytes("0002 0001 0000 0001 0001 0001 0002 10"));
  firms.U32(kFirms);
  firms.Zeros(8);
  // The values come column by column: first all IDs, 11 to 6010, then all names, in the same order
  // of records and each with its length in front.
  for (int32_t i = 1; i <= kFirms; ++i) firms.U32(uint32_t(10 + i));
  firms.U8(0x12);
  firms.U32(kFirms);
  firms.Zeros(6);
  for (int32_t i = 1; i <= kFirms; ++i) {
    const std::string name = "Firm " + std::to_string(i);
    firms.U16(uint16_t(name.size()));
    firms.Bytes(name);
  }
  ASSERT_EQ(0, user.Ask(92, firms.View()).status);
  const std::string key = "00000001 'FIZv' 0001";
  const std::string definition = user.Ask(24, Bytes(key + "0000")).body;
  auto table = ReadTable(std::string_view(definition).substr(0, definition.size() - 4));
  ASSERT_TRUE(table);
  // Made unique first, so that the names have a rule to keep while their index is built anew.
  table->fields[1].attributes |= kFieldUnique;
  ASSERT_EQ(0, designer.Ask(26, Bytes(key) + WriteTable(*table)).status);

  const auto work = [&] {
    // Firm 6000 has the ID 6010, hex 177A, and lies in record 6002, hex 1772. Both the search by
    // ID and the one by name must lead there at any moment.
    Play(user, {{79, "09 00 0000177A z80 0001 FFFF", "00001772"},
                {79, "00 00 09'Firm 6000' z74 0002 FFFF", "00001772 09'Firm 6000'"},
                {79, "00 00 09'Firm 6000' z74 0002 FFFE", "", -10603}});  // no index of People
    // The ID 9 lies below the imported ones, so it is the name that clashes: capitals make no
    // difference to uniqueness.
    EXPECT_EQ(-10602, user.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "FIRM 6000")).status);
  };
  // Only sent, not waited for, so the rounds of work run while the server deals with the new
  // order. The last round, after the reply, checks the finished state.
  designer.Send(25, Bytes("00000001 'TRI2' FFFD 5356"));
  for (int i = 0; i < 5; ++i) work();
  EXPECT_EQ(0, designer.ReceiveReply().status);
  work();
}

TEST(Structure, TakesNewTables) {
  const TestServer server;
  TestClient client(server);
  client.Ask(32, Bytes("00000001"));
  TableDefinition table;
  table.fields = {{"ID", kLongintField, 0, 0, 0, {}, kNoIndex, -1, kFieldUnique | kFieldIndexed}};
  const Reply reply = client.Ask(67, WriteTable(table));
  EXPECT_EQ(0, reply.status);
  // The server did it: its originator hears of it, too.
  EXPECT_FALSE(reply.pushed.empty());
  // The first record of the new table gets number 0. Adding the same value 7 again is refused, as
  // its only field is unique.
  EXPECT_EQ(
      Bytes("00000000"),
      client.Ask(4, Bytes("FFFFFFFD 0003") + Bytes("0001 0004 0001 0000 0900 0000 00000007")).body);
  EXPECT_EQ(-10602,
            client.Ask(4, Bytes("FFFFFFFD 0003") + Bytes("0001 0004 0001 0000 0900 0000 00000007"))
                .status);
  // A name may follow the definition; without one, the table is called after its number. Names
  // take 32 bytes each, so those of tables 3 and 4 start at byte 64.
  EXPECT_EQ(0, client.Ask(67, WriteTable(table) + Bytes("p32'Projects'")).status);
  EXPECT_EQ(Hex(Bytes("p32'Table3' p32'Projects'")),
            Hex(client.Ask(24, Bytes("00000001 'WNZv' 0000 0000")).body.substr(64, 64)));

  // Subtables have numbers of their own.
  Play(client, {{33, "00000001 'FIZv' 0000 0000", "2712"},
                {33, "00000001 'FIZv' 0000 0000", "2713"},
                {33, "00000001 'TFZv' 0000 0000", "2712"}});
  // The client takes number 5 for a definition of its own. With four tables present, the next
  // table would need just that number, so 67 is refused.
  EXPECT_EQ(0, client.Ask(25, Bytes("00000001 'FIZv' 0005") + WriteTable(table)).status);
  EXPECT_EQ(-10602, client.Ask(67, WriteTable(table)).status);
}

// 'secret' behind the usual key.
constexpr char kSecret[] = "291340 43F981";

TEST(Users, NeedTheirPassword) {
  const TestServer server;
  TestClient designer(server);
  // The length 06, six bytes and nine zeros fill 16 bytes, the same width as the plain 'wrong'
  // sent with 73 below.
  const std::string user = std::string("z4 p32'Designer' 06") + kSecret + "z9 z60 0001";
  Play(designer, {{78, "", "00000003"}, {75, user.c_str()}, {78, "", "00000004"}});

  TestClient client(server, "");
  Play(client, {
                   {72, "", "0001"},
                   {73, "p16'wrong' 0001"},
                   {73, (std::string("06") + kSecret + "z9 0001").c_str(), "0001"},
               });
  // A wrong password, a missing one and an unknown user all get the same status. Capitals in the
  // user's name don't matter, as the accepted 'designer' shows.
  EXPECT_EQ(-9978, client.Identify(1, "Designer", "wrong").status);
  EXPECT_EQ(-9978, client.Identify(1, "Designer").status);
  EXPECT_EQ(-9978, client.Identify(1, "Nobody").status);
  EXPECT_EQ(0, client.Identify(1, "designer", Bytes(kSecret)).status);
  // Its other processes are trusted; those of other clients are not.
  client.Open(2);
  client.Identify(2, "");
  EXPECT_EQ(0, client.Identify(2, "Designer").status);
  TestClient stranger(server, "");
  EXPECT_EQ(-9978, stranger.Identify(1, "Designer").status);
}

TEST(Users, BelongToGroups) {
  const TestServer server;
  TestClient client(server, "Administrator");
  // Members above 15000 are groups: 3A9A is 15002, the second group, Heads, which holds user 2.
  // Request 180 therefore succeeds for both groups, and 15003 names none. The last block announces
  // two groups but ends within the first.
  Play(client,
       {
           // Staff holds the administrator by way of the group Heads.
           {77, "0002 0001 p32'Staff' 0001 0001 3A9A 0001 p32'Heads' 0001 0001 0002"},
           {180, "3A99"},
           {180, "3A9A"},
           {180, "3A9B", "", -9991},
           {181, "", "0004 05'Staff' 0001 05'Heads' 0002 08'Designer' 0001 0D'Administrator' 0002"},
           {77, "0002 0001 p32'Cut off' 0001", "", -10601},
       });
  Play(client, {{80, "0001 0000 p32'Guests' 0000 0002"}, {76, "0009", "", -10603}});
  EXPECT_EQ(Hex(Bytes("z4 p32'Administrator'")),
            Hex(client.Ask(76, Bytes("0002")).body.substr(0, 36)));
  // What 81 returns can be handed back with 82, followed by two more bytes, and reads the same
  // afterwards.
  const std::string block = client.Ask(81, Bytes("0000")).body;
  EXPECT_EQ(0, client.Ask(82, block + Bytes("0000")).status);
  EXPECT_EQ(block, client.Ask(81, Bytes("0000")).body);
}

TEST(Helpers, RunMethodsForOthers) {
  const TestServer server;
  TestClient helper(server), client(server);
  const std::string name = "p32'mac' p32'Printer'";
  const std::string call = "p32'Print' p32'printer' z68 0002";
  Play(helper, {{173, name.c_str()}, {177, name.c_str()}});
  // The number after the helper's name in the reply to 175 counts the calls waiting for it. It
  // rises to 1 with the complete call; the one cut off within its argument is refused and not
  // counted. The helper's name is found whatever its capitals.
  Play(client, {
                   {175, "00", "0001 p32'Printer' 00000000"},
                   {176, (call + "09 00000005  z32 FFFFFFFF FFFFFFFF 03 z5  02 0002 'ab'").c_str()},
                   {176, (call + "09 000000").c_str(), "", -10601},
                   {175, "00", "0001 p32'Printer' 00000001"},
               });
  // The helper fetches the call with its arguments packed together, without the filler between
  // them. Fetching takes it off the queue, so the next 177 brings nothing.
  Play(helper, {{177, name.c_str(), (call + "09 00000005 02 0002 'ab'").c_str()},
                {177, name.c_str()},
                {174, name.c_str()}});
  Play(client, {{175, "00", "0000"}});
}

TEST(Helpers, OfOneNameAllRunAMethodOrNone) {
  const TestServer server;
  TestClient first(server), second(server), client(server);
  const char* const name = "p32'mac' p32'Printer'";
  const std::string call = Bytes("p32'Print' p32'Printer' z68 0000");
  for (TestClient* helper : {&first, &second}) Play(*helper, {{173, name}});
  // Fills the queues of both helpers, as each call goes to every helper of that name, until one is
  // refused.
  while (client.Ask(176, call).status == 0) {
  }
  first.Ask(177, Bytes(name));  // only this one has room now
  // The second helper still has 1000 calls waiting and can't take another, so the first must not
  // get it either: its count stays at 999, hex 3E7, rather than returning to 1000.
  EXPECT_NE(0, client.Ask(176, call).status);
  Play(client, {{175, "00", "0002 p32'Printer' 000003E7 p32'Printer' 000003E8"}});
}

TEST(Helpers, KeepFilesForPlugIns) {
  const TestServer server;
  TestClient client(server);
  const std::string file = "z34 00000001 00000002 02 0004 'Plan'";
  // Reading fails with -5 until the file is written. Request 133 answers -1 for the name and
  // numbers of that file, capitals aside, and 0 as soon as the last number differs.
  Play(client, {
                   {107, file.c_str(), "", -5},
                   {108, (file + "'content'").c_str()},
                   {107, file.c_str(), "'content'"},
                   {133, "p34'plan' 00000001 00000002 z4", "", -1},
                   {133, "p34'plan' 00000001 00000003 z4"},
                   {110, "0001 00000002 0003 'data'"},
                   {109, "0001 00000002 0003 0000", "'data'"},
               });
}

}  // namespace
}  // namespace zv::server
