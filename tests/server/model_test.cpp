// Three clients do what comes, and a plain model of the same operations says what they must see.
// Between them the server is killed. A run that fails names its seed.

#include <algorithm>
#include <map>
#include <optional>
#include <random>

#include "platform/base/bytes.h"
#include "tests/server/test_server.h"

namespace zv::server {
namespace {

// A seeded random run drives several clients against one server, while plain maps follow the same
// rules and say what each reply must be. A Player holds its connection, its uncommitted changes,
// its selection and its kept set; the committed rows and the table of who holds which record are
// shared by reference. Saving and deleting work out the expected status before they ask and change
// the model only after the server agreed. The committed rows outlive a round, so the server
// started next on the same database is also checked for what survived the kill.
constexpr int kClients = 3, kRounds = 4, kSteps = 500;
// Rows created in an open transaction carry provisional numbers from here up. They get their real
// numbers at the commit, so every number is tested against this bound before it is held or kept.
constexpr int32_t kFirstCreated = 18'000'000;
constexpr int16_t kDone = 0, kNoSuchRecord = -10011, kDouble = -10602, kNotLocked = -10604,
                  kInUse = -9986;

// The id is the field that must be unique. The record number is something else: it is the key in
// Rows.
struct Row {
  int32_t id;
  std::string name;
};
using Rows = std::map<int32_t, Row>;
using Numbers = std::vector<int32_t>;

std::string Words(std::initializer_list<int32_t> longs, int16_t last) {
  ByteWriter bytes;
  for (const int32_t number : longs) bytes.U32(uint32_t(number));
  bytes.U16(uint16_t(last));
  return std::string(bytes.View());
}

// One client with what its open transaction has changed.
class Player {
 public:
  using All = std::vector<std::unique_ptr<Player>>;
  // The number is the length of the list so far, so each player must be appended before the next
  // one is built. The first gets 0, the second 1.
  Player(const TestServer& server, const All& players, Rows& all, std::map<int32_t, int>& holders)
      : fClient(server),
        fNumber(int(players.size())),
        fPlayers(players),
        fAll(all),
        fHolders(holders) {}

  // The row is drawn even for steps that don't use it. One draw more, less or in another order
  // changes what every seed does, and a seed noted from a failed run no longer repeats it.
  void Step(std::mt19937& random) {
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    const Row row{pick(60), std::string(1, char('a' + pick(6)))};
    switch (pick(10)) {
      case 0:
      case 1: return Create(row);
      case 2:
      case 3: return Change(AnyRecord(random), row);
      case 4: return Delete(AnyRecord(random));
      case 5: return Find(row);
      case 6: return Sort();
      case 7: return KeepSet();
      case 8: return UseSet();
      default: return fIsOpen ? End(pick(3) > 0) : Begin();
    }
  }

 private:
  // The committed rows with this client's own changes laid over them. What others have changed in
  // open transactions doesn't show here.
  Rows View() const {
    Rows rows = fAll;
    for (const auto& [record, row] : fChanged) {
      if (row)
        rows[record] = *row;
      else
        rows.erase(record);
    }
    return rows;
  }

  // About one time in ten, and when there are no rows, the number is drawn blindly from 0 to 79,
  // so that refusals for records that don't exist are tried too.
  int32_t AnyRecord(std::mt19937& random) const {
    const Rows rows = View();
    if (rows.empty() || random() % 10 == 0) return int32_t(random() % 80);
    return std::next(rows.begin(), std::ptrdiff_t(random() % rows.size()))->first;
  }

  // Also what others have entered in a transaction is taken.
  bool IsDouble(int32_t record, int32_t id) const {
    const Rows rows = View();
    // The record itself is left out, so a row may be saved again with its own ID. Create passes
    // -1, which is no record's number.
    return std::ranges::any_of(
               rows,
               [&](const auto& other) { return other.first != record && other.second.id == id; }) ||
           std::ranges::any_of(fPlayers, [&](const auto& player) {
             return player.get() != this &&
                    std::ranges::any_of(player->fChanged, [&](const auto& changed) {
                      // An empty optional is a deletion and claims no ID. The ID of a row deleted
                      // by another client stays taken all the same, because fAll has the row until
                      // that client commits.
                      return changed.second && changed.second->id == id;
                    });
           });
  }

  bool IsHeldByOther(int32_t record) const {
    const auto holder = fHolders.find(record);
    return holder != fHolders.end() && holder->second != fNumber;
  }

  // Outside a transaction the change is final at once. Inside, it waits in fChanged and the record
  // is held against the others. Provisional numbers need no holder, since no other client's View()
  // has them.
  void Keep(int32_t record, std::optional<Row> row) {
    if (!fIsOpen) {
      if (row)
        fAll[record] = *row;
      else
        fAll.erase(record);
      return;
    }
    fChanged[record] = std::move(row);
    if (record < kFirstCreated) fHolders[record] = fNumber;
  }

  void Create(const Row& row) {
    const bool isDouble = IsDouble(-1, row.id);
    const Reply reply = fClient.Ask(4, Words({-3}, 1) + Firm(row.id, row.name));
    ASSERT_EQ(isDouble ? kDouble : kDone, reply.status);
    if (isDouble) return;
    const int32_t record = ByteReader(reply.body).S32();
    EXPECT_EQ(fIsOpen, record >= kFirstCreated);
    EXPECT_EQ(0u, View().count(record)) << "the number is taken";
    Keep(record, row);
    fClient.Ask(10, Words({record}, 1));
  }

  void Change(int32_t record, const Row& row) {
    // The order counts when several reasons apply: for a record held by another client and an ID
    // that is taken, kNotLocked is expected and not kDouble.
    const int16_t expected = View().count(record) == 0  ? kNoSuchRecord
                             : IsHeldByOther(record)    ? kNotLocked
                             : IsDouble(record, row.id) ? kDouble
                                                        : kDone;
    ASSERT_EQ(expected, fClient.Ask(4, Words({record}, 1) + Firm(row.id, row.name)).status);
    if (expected == kDone) Keep(record, row);
  }

  void Delete(int32_t record) {
    const int16_t expected = View().count(record) == 0 ? kNoSuchRecord
                             : IsHeldByOther(record)   ? kInUse
                                                       : kDone;
    ASSERT_EQ(expected, fClient.Ask(8, Words({record}, 1)).status);
    if (expected != kDone) return;
    Keep(record, {});
    // Only the selection loses the record now. The kept set still has it, and Living() drops it
    // when the set is used, unless a rollback has brought it back.
    std::erase(fSelection, record);
  }

  Numbers Living(Numbers records) const {
    const Rows rows = View();
    std::erase_if(records, [&](int32_t record) { return rows.count(record) == 0; });
    return records;
  }

  Numbers Selected() {
    const std::string counts = fClient.Ask(23, Bytes("0001")).body;
    const int32_t count = ByteReader(std::string_view(counts).substr(4)).S32();
    Numbers records;
    // Fetched in portions of at most 64: a selection of 150 comes as 64, 64 and 22.
    while (int32_t(records.size()) < count) {
      ByteWriter body;
      body.U16(1);
      body.U32(uint32_t(records.size()));
      body.U32(uint32_t(std::min<int32_t>(64, count - int32_t(records.size()))));
      const std::string numbers = fClient.Ask(37, body.View()).body;
      // An empty portion would never bring the count nearer, and the loop wouldn't end.
      if (numbers.empty()) return {};
      for (ByteReader reader(numbers); reader.Left() > 0;) records.push_back(reader.S32());
    }
    return records;
  }

  // Those whose name is greater than the row's, or who have its ID.
  void Find(const Row& row) {
    ByteWriter query;
    for (const uint16_t word : {2, 1, 2, 1, 0x0300, 0}) query.U16(word);
    query.PStringSlot(row.name, 84);
    query.U32(0);
    for (const uint16_t word : {1, 1, 0x0100, 0x0900}) query.U16(word);
    query.U32(uint32_t(row.id));
    query.Zeros(80);
    query.U32(0x02000000);
    ASSERT_EQ(kDone, fClient.AskPatiently(35, query.View()).status);
    fClient.Receive(16);
    fSelection.clear();
    // The map is walked in order of record numbers, and the server must list what it finds in the
    // same order.
    for (const auto& [record, other] : View())
      if (other.name > row.name || other.id == row.id) fSelection.push_back(record);
    EXPECT_EQ(fSelection, Selected());
  }

  void Sort() {
    ByteWriter keys;
    for (const uint16_t word : {1, 1, 2, 1, 0x0500, 0x0500}) keys.U16(word);
    keys.Zeros(88);
    ASSERT_EQ(kDone, fClient.AskPatiently(36, keys.View()).status);
    const Rows rows = View();
    // Must come before the sort, because rows.at() throws for a record that is gone.
    fSelection = Living(fSelection);
    // Descending and stable: records 1, 2, 3 named b, a, b become 1, 3, 2. The server has to leave
    // equal names in their order as well.
    std::ranges::stable_sort(fSelection, std::greater(),
                             [&](int32_t record) { return rows.at(record).name; });
    EXPECT_EQ(fSelection, Selected());
  }

  void KeepSet() {
    ASSERT_EQ(kDone, fClient.Ask(154, Bytes("p81'Kept' 00 00000001 00000000 00000000")).status);
    fSet = Living(fSelection);
    // A set doesn't remember the order of the selection; it comes back by record number.
    std::ranges::sort(fSet);
  }

  void UseSet() {
    if (fSet.empty()) return;
    ASSERT_EQ(kDone, fClient.Ask(160, Bytes("p81'Kept'")).status);
    fSelection = Living(fSet);
    EXPECT_EQ(fSelection, Selected());
  }

  void Begin() {
    ASSERT_EQ(kDone, fClient.Ask(11, Bytes("0000")).status);
    fIsOpen = true;
  }

  void End(bool isKept) {
    fIsOpen = false;
    // The records are free again after a commit as well as after a rollback.
    std::erase_if(fHolders, [&](const auto& holder) { return holder.second == fNumber; });
    const auto changed = std::exchange(fChanged, {});
    Rows after = fAll;
    Rows created;
    for (const auto& [record, row] : changed) {
      after.erase(record);
      // Created rows are kept apart, because their final numbers are known only from the server.
      if (row) (record < kFirstCreated ? after : created)[record] = *row;
    }
    std::map<int32_t, int> ids;
    for (const Rows* rows : {&after, &created})
      for (const auto& [record, row] : *rows) ++ids[row.id];
    const bool isSound =
        std::ranges::all_of(ids, [](const auto& entry) { return entry.second == 1; });
    const Reply reply = isKept ? fClient.Ask(12, Bytes("44556677")) : fClient.Ask(13);
    ASSERT_EQ(kDone, reply.status);
    // A refused commit still has the status kDone; its outcome stands in the body.
    const int32_t result = isKept ? ByteReader(reply.body).S32() : int32_t{kDone};
    EXPECT_EQ(!isKept || isSound ? kDone : kDouble, result);
    std::map<int32_t, int32_t> numbers;
    if (isKept && isSound) {
      fAll = after;
      // The ID finds the row without doubt here, since a sound commit has each ID once.
      for (const auto& [record, row] : created) fAll[numbers[record] = NumberOf(row.id)] = row;
    }
    Renumber(fSelection, numbers);
    Renumber(fSet, numbers);
    // Real numbers needn't follow the order of the provisional ones, so the set is sorted anew.
    std::ranges::sort(fSet);
  }

  // With 18000000 becoming 7, the list 3, 18000000, 18000001 turns into 3, 7. After a rollback the
  // map is empty and all provisional numbers go.
  static void Renumber(Numbers& records, const std::map<int32_t, int32_t>& numbers) {
    Numbers renumbered;
    for (const int32_t record : records) {
      const auto number = numbers.find(record);
      if (record < kFirstCreated)
        renumbered.push_back(record);
      else if (number != numbers.end())
        renumbered.push_back(number->second);
    }
    records = std::move(renumbered);
  }

  // By the index of the IDs, which leaves the selection alone.
  int32_t NumberOf(int32_t id) {
    ByteWriter body;
    body.U16(0x0900);
    body.U32(uint32_t(id));
    body.Zeros(80);
    body.U16(1);
    body.U16(0xFFFF);
    return ByteReader(fClient.Ask(79, body.View()).body).S32();
  }

  TestClient fClient;
  const int fNumber;
  const All& fPlayers;
  Rows& fAll;
  std::map<int32_t, int>& fHolders;
  bool fIsOpen = false;
  // An empty optional means deleted; a record that isn't in the map is unchanged.
  std::map<int32_t, std::optional<Row>> fChanged;
  Numbers fSelection, fSet;
};

TEST(Model, AgreesWithTheServerWhateverClientsDo) {
  const char* given = std::getenv("ZV_SEED");  // others are tried by hand
  const unsigned seed = given ? unsigned(std::atoi(given)) : 1;
  SCOPED_TRACE("ZV_SEED=" + std::to_string(seed));
  std::mt19937 random(seed);
  const std::string database = MakeTestDatabase();
  Rows all = {{0, {1, "rio"}}, {1, {2, "\xCAvila"}}, {2, {3, "oslo"}}};
  // Strings are compared by bytes here, and 0xCA would stand behind z. Spelled this way the name
  // sorts between a and b.
  all[1].name = "avila";
  for (int round = 0; round < kRounds && !testing::Test::HasFailure(); ++round) {
    TestServer server(database);
    std::map<int32_t, int> holders;
    Player::All players;
    for (int i = 0; i < kClients; ++i)
      players.push_back(std::make_unique<Player>(server, players, all, holders));
    // Stops at the first failure, since model and server differ from then on and later failures
    // would say nothing new.
    for (int step = 0; step < kSteps && !testing::Test::HasFailure(); ++step) {
      SCOPED_TRACE("round " + std::to_string(round) + ", step " + std::to_string(step));
      players[random() % players.size()]->Step(random);
    }
    // Transactions still open die with the server. Their changes were never in all, so the next
    // round expects them to be gone.
    server.Kill();
  }
}

}  // namespace
}  // namespace zv::server
