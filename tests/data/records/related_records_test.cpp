/*
 * Checks which related records are loaded, locked, listed and let go when a record changes. People
 * lead to firms and firms to countries, but people also lead to countries by their home, so two
 * paths can claim the one current country. Country shows which has won, and IsFree asks a second
 * client whether it gets the lock. Record numbers count from 0 and IDs from 1, so the firm Rio is
 * record 0 with ID 1, and a key of 0 leads nowhere.
 */
#include "data/records/related_records.h"

#include <fstream>
#include <optional>
#include <string>

#include "data/records/data_host.h"
#include "data/records/earlier_changes.h"
#include "data/records/entered_record.h"
#include "data/records/record_save.h"
#include "data/records/run_locks.h"
#include "data/records/table_context.h"
#include "tests/data/records/records_fixture.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// People lead to countries by their firms, which also lead back to people, their owners.
class RelatedRecordsTest : public RecordsTest {
 protected:
  // The first is a table number, the others are field numbers.
  enum : int16_t { kCountries = 3, kCountryOfFirm = 3, kFirmOfPerson = 3, kHomeOfPerson = 4 };
  static constexpr int32_t kAnn = 0, kBob = 1, kZed = 2;

  // WithCountries runs before the base class is built, so it has to be static. It writes the files
  // before the database that names them is set up.
  RelatedRecordsTest() : RecordsTest(WithCountries()) {}

  // What the user enters into a field of the current person.
  static void Enter(int16_t field, int32_t key) {
    // The key goes in first, because the relations are followed from what the field holds now.
    SetLongint(kPeople, field, key);
    LoadRelatedRecords(kPeople, {.manyToOne = true}, GetTable(kPeople), State(kPeople).buffer.get(),
                       field);
  }
  // By somebody else.
  void Change(int16_t table, int32_t record, int16_t field, int32_t key) {
    // Loads without relations and unloads at the end, so the other client leaves no lock behind.
    fOther->Do([&] {
      LoadRecord(record, table);
      SetLongint(table, field, key);
      EXPECT_TRUE(UpdateRecord(table));
      UnloadCurrentRecord(table);
    });
  }
  static std::string Country() { return State(kCountries).isLoaded ? Text(kCountries, 2) : "none"; }
  // Whether somebody else gets the country with its lock.
  bool IsFree(int32_t country) {
    bool isFree = false;
    fOther->Do([&] {
      LoadRecord(country, kCountries);
      isFree = !State(kCountries).withoutLock;
      // Gives back the lock that the question itself has taken.
      UnloadCurrentRecord(kCountries);
    });
    return isFree;
  }

 private:
  void SetUp() override {
    RecordsTest::SetUp();
    // The other client needs the connection data that the base class has just set up.
    fOther.emplace();
  }
  void TearDown() override {
    fOther.reset();
    RecordsTest::TearDown();
  }
  static std::string WithCountries() {
    const auto write = [](const char* file, const char* rows) {
      // The stream is a temporary, so the file is complete and closed at the end of this
      // statement.
      std::ofstream(TestHomeFolder() + "/" + file) << rows;
    };
    // Ann and Bob work for Rio in Brazil, Bob lives in Spain, and Zed has neither firm nor home.
    // The third country differs from the first only in case, which the last test needs.
    write("firms.csv", "ID,Name,Country,Owner\n1,Rio,1,1\n2,Avila,2,2\n3,Nowhere,0,0\n");
    write("people.csv", "ID,Name,Firm,Home\n1,Ann,1,0\n2,Bob,1,2\n3,Zed,0,0\n");
    write("countries.csv", "ID,Name\n1,Brazil\n2,Spain\n3,BRAZIL\n");
    // Home has no auto-one, so it leads nowhere by itself until a test turns that on.
    return R"(
database "Test"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Country" longint -> 3.1 auto-one
  field 4 "Owner" longint -> 2.1 auto-one
table 2 "People"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Firm" longint -> 1.1 auto-one
  field 4 "Home" longint -> 3.1
table 3 "Countries"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
data 3 from countries.csv
)";
  }

  std::optional<OtherClient> fOther;
};

TEST_F(RelatedRecordsTest, GoWithTheRecordThatHasLedToThem) {
  // None of these leads to a firm, so the country that came with Ann must go, and its lock too.
  for (const int32_t next : {kZed, kNewRecord, kNoRecord}) {
    LoadRecord(kAnn, kPeople, kAllRelations);
    EXPECT_EQ(Country(), "Brazil");
    EXPECT_FALSE(IsFree(0));
    LoadRecord(next, kPeople, kAllRelations);
    EXPECT_EQ(Country(), "none") << next;
    EXPECT_TRUE(IsFree(0));
  }
}

TEST_F(RelatedRecordsTest, GiveWayToThoseOfOtherFields) {
  // Without a firm only the home is left: Ann's is 0 and gives no country, Bob's is 2 and gives
  // Spain.
  const struct {
    int32_t person;
    const char* country;
  } kCases[] = {{kAnn, "none"}, {kBob, "Spain"}};
  ASSERT_TRUE(SetFieldAutoRelations(GetTable(kPeople), kHomeOfPerson, RelationChange::kAutomatic,
                                    RelationChange::kNone));
  for (const auto& [person, country] : kCases) {
    LoadRecord(person, kPeople, kAllRelations);
    EXPECT_EQ(Country(), "Brazil");
    Enter(kFirmOfPerson, 0);
    EXPECT_EQ(Country(), country);
    Enter(kFirmOfPerson, 1);
    EXPECT_EQ(Country(), "Brazil");
    // Ann gets a home as well, while Bob has had this one all along, so both must end in Spain
    // once the firm is gone.
    Enter(kHomeOfPerson, 2);
    Enter(kFirmOfPerson, 0);
    EXPECT_EQ(Country(), "Spain") << "his home still leads there";
  }
}

// People belong to their firm, and to the country where they live, which is another firm's.
TEST_F(RelatedRecordsTest, ListWhatBelongsToTheRecordItselfBeforeThoseOfOthers) {
  constexpr int16_t kOwnerOfFirm = 4;
  // Otherwise a firm would also load its owner, from the very table whose selection is counted
  // below.
  ASSERT_TRUE(SetFieldAutoRelations(GetTable(kFirms), kOwnerOfFirm, RelationChange::kManual,
                                    RelationChange::kNone));
  for (const int16_t field : {kFirmOfPerson, kHomeOfPerson})
    ASSERT_TRUE(SetFieldAutoRelations(GetTable(kPeople), field, RelationChange::kNone,
                                      RelationChange::kAutomatic));
  // Rio has two people, but nobody lives in its country, Brazil. Avila has none, but Bob lives in
  // its country, Spain. A list by the country would thus give 0 and 1 instead of 2 and 0.
  for (const auto& [firm, people] : {std::pair(0, 2), {1, 0}}) {
    for (const int32_t record : {firm, kKeepRecord}) {
      LoadRecord(record, kFirms, kAllRelations);
      EXPECT_EQ(State(kPeople).selectionCount, people) << firm << ", " << record;
    }
  }
}

// A method has sorted or searched, which follows no relations; a list goes on with the first one.
TEST_F(RelatedRecordsTest, AreThoseOfTheFirstRowBehindASearch) {
  // Bob brings Rio and Brazil, then Avila is loaded by itself and brings Spain. Firm and country
  // no longer fit the first person, so both must be replaced.
  LoadRecord(kBob, kPeople, kAllRelations);
  LoadRecord(1, kFirms, kAllRelations);
  EXPECT_EQ(Country(), "Spain");
  SelectAllRecords(kPeople);
  EXPECT_TRUE(VDBTableContext::Make(GetTable(kPeople))->LoadRecordAt(0, {.manyToOne = true}));
  EXPECT_EQ(Text(kPeople, 2) + ", " + Text(kFirms, 2) + ", " + Country(), "Ann, Rio, Brazil");
}

// A method has looked at one, and then for another.
TEST_F(RelatedRecordsTest, ComeBackToTheFormThoughTheyWereReadMeanwhile) {
  LoadRecord(kAnn, kPeople, kAllRelations);
  {
    TableSet related;
    related.Add(kFirms);
    // Brings the kept firm back when the block ends, in place of Avila, which was loaded last.
    const EnteredRecords form(related);
    KeepEnteredRecord(State(kFirms));
    EXPECT_EQ(Text(kFirms, 2), "Rio");
    LoadRecord(1, kFirms);
  }
  EXPECT_EQ(Text(kFirms, 2), "Rio");
}

TEST_F(RelatedRecordsTest, StayWhereNoRelationHasLedThere) {
  // Loaded directly and not by a relation, so an empty firm must not take it away.
  LoadRecord(0, kCountries);
  LoadRecord(kZed, kPeople, kAllRelations);
  Enter(kFirmOfPerson, 0);
  EXPECT_EQ(Country(), "Brazil");
}

TEST_F(RelatedRecordsTest, AreLeftToOthersUnlessTheyWereLockedBefore) {
  for (const bool isLoaded : {false, true}) {
    UnloadCurrentRecord(kCountries);
    // A lock from this direct load was there before the relation came, so ReleaseRelatedLocks must
    // leave it. Otherwise the lock came with the relation and goes, while the record stays loaded
    // in both cases.
    if (isLoaded) LoadRecord(0, kCountries);
    LoadRecord(kAnn, kPeople, kAllRelations);
    EXPECT_FALSE(IsFree(0));
    ReleaseRelatedLocks(kPeople);
    EXPECT_EQ(IsFree(0), !isLoaded);
    EXPECT_EQ(Country(), "Brazil");
  }
  LoadRecord(kAnn, kPeople, kAllRelations);
  SetAlpha(kCountries, 2, "Brasil");
  ReleaseRelatedLocks(kPeople);
  EXPECT_FALSE(IsFree(0)) << "it isn't saved yet";
}

// A row is highlighted, and a button of the list works with what belongs to it.
TEST_F(RelatedRecordsTest, AreThoseOfTheRecordAsOthersHaveLeftIt) {
  // The other client writes the key in now and afterwards puts back the one in before. In the
  // fourth case the home changes, which isn't followed automatically, so Brazil stays.
  const struct {
    int32_t person;
    int16_t table, field;
    int32_t now, before;
    const char *was, *country;
  } kCases[] = {{kAnn, kPeople, kFirmOfPerson, 2, 1, "Brazil", "Spain"},
                {kAnn, kPeople, kFirmOfPerson, 0, 1, "Brazil", "none"},
                {kZed, kPeople, kFirmOfPerson, 1, 0, "none", "Brazil"},
                {kAnn, kPeople, kHomeOfPerson, 2, 0, "Brazil", "Brazil"},
                {kAnn, kFirms, kCountryOfFirm, 2, 1, "Brazil", "Spain"},
                {kAnn, kFirms, kCountryOfFirm, 0, 1, "Brazil", "none"}};
  gRecordHost.Current().tablesLeftAlone.Add(kPeople);  // its list is open
  for (const auto& one : kCases) {
    LoadRecord(one.person, kPeople, {.manyToOne = true});
    // With the locks released the other client can save its change, while this one still has the
    // old content.
    ReleaseCurrentLock(kPeople);
    ReleaseRelatedLocks(kPeople);
    EXPECT_EQ(Country(), one.was);
    // Record 0 is Rio, Ann's firm.
    const int32_t changed = one.table == kFirms ? 0 : one.person;
    Change(one.table, changed, one.field, one.now);
    // Spain is record 1 and Brazil record 0. Where no country is expected, Brazil is asked about
    // and must be free.
    const int32_t country = one.country == std::string("Spain") ? 1 : 0;
    {
      // While this lives, the records are up to date and locked again. The block ends before the
      // next check, which expects the lock to be gone.
      const ReleasedRecords button;
      EXPECT_EQ(Country(), one.country);
      EXPECT_EQ(IsFree(country), !State(kCountries).isLoaded);
    }
    EXPECT_TRUE(IsFree(country));
    // The cases share one database, so each has to leave it as it was.
    Change(one.table, changed, one.field, one.before);
  }
}

TEST_F(RelatedRecordsTest, AreStoredWithTheRecordThatHasLedToThem) {
  LoadRecord(kAnn, kPeople, kAllRelations);
  // Only the buffer has this change when the relation is cut, so it must be kept until the person
  // is saved. Loading the country again shows what was stored.
  SetAlpha(kCountries, 2, "Brasil");
  Enter(kFirmOfPerson, 0);
  EXPECT_EQ(Country(), "none");
  EXPECT_TRUE(SaveCurrentRecordAndRelated(kPeople, {}, true));
  LoadRecord(0, kCountries);
  EXPECT_EQ(Country(), "Brasil");
}

TEST_F(RelatedRecordsTest, ComeBackWhenTheChangeIsGivenUp) {
  // 0 leads nowhere and 2 leads by Avila to Spain, so the country is once lost and once replaced.
  for (const int32_t firm : {0, 2}) {
    LoadRecord(kAnn, kPeople, kAllRelations);
    EarlierChanges earlier;
    // Has to come before the change, as BringBack returns to what was noted here.
    earlier.Note();
    Enter(kFirmOfPerson, firm);
    EXPECT_NE(Country(), "Brazil");
    earlier.BringBack(kPeople);
    EXPECT_EQ(Country(), "Brazil");
    // The country that came back must still count as Ann's, and so go when she does.
    LoadRecord(kZed, kPeople, kAllRelations);
    EXPECT_EQ(Country(), "none");
  }
}

// While the user looked at the list of those that there are.
TEST_F(RelatedRecordsTest, LeaveTheFieldAloneWhenOthersHaveDeletedTheChosenOne) {
  LoadRecord(kZed, kPeople, kAllRelations);
  // Starts at 1, so that the 0 below shows the refusal.
  ProcessOK() = 1;
  // Answers in place of the user. There are only three firms, so record 77 is as good as deleted.
  gDataHost.SelectRecord = [](int16_t, int16_t, int16_t, const TypedValue&) {
    return RelatedRecordChoice{.record = 77, .wasChosen = true};
  };
  // No firm has the ID 9, so a choice is asked for.
  Enter(kFirmOfPerson, 9);
  // The host is global, so this answer would otherwise reach later tests.
  gDataHost = {};
  EXPECT_EQ(Text(kPeople, kFirmOfPerson), "9");
  EXPECT_EQ(ProcessOK(), 0) << "he is asked again";
}

// Its field has no index.
TEST_F(RelatedRecordsTest, AreFoundByTheirOwnLetters) {
  // A name in the same case wins, so BRAZIL finds record 2 although record 0 comes first. Without
  // such a name case doesn't matter, and brazil gets record 0.
  for (const auto& [name, record] : {std::pair("Brazil", 0), {"BRAZIL", 2}, {"brazil", 0}})
    EXPECT_EQ(FindRecordByValue(kCountries, 2, Alpha(name)), record) << name;
}

}  // namespace
}  // namespace zv
