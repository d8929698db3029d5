/*
 * Checks how records of two related tables find each other, with the people table pointing at
 * firms through its field 2 and firms keyed by field 1. Record numbers start at 0 while the keys
 * start at 1, so the firm with key 3 is record 2. The tests go from selections and relation paths
 * to key lookup, queries by array and the bookkeeping for records added under a firm. Where an
 * index changes, the resources are cleared and the tables loaded again, so that the definitions
 * come from the server.
 */
#include "data/records/relations.h"

#include <tuple>

#include "data/records/added_records.h"
#include "data/records/field_index.h"
#include "data/records/record_save.h"
#include "data/structure/relation_paths.h"
#include "lang/values/array_value.h"
#include "lang/values/value_ops.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

using RelationsTest = RecordsTest;

TEST_F(RelationsTest, SelectionsOfRelatedTables) {
  GotoRecordNumber(0, kFirms, true);
  EXPECT_TRUE(RelateSelection(kPeople, 2));
  EXPECT_EQ(State(kPeople).selectionCount, 2);

  // Ann and Bob lead to firm record 0 and Cid to record 2, while Dan has no firm. Four people
  // therefore give two firms, without duplicates.
  SelectAllRecords(kPeople);
  EXPECT_TRUE(JoinSelections(kPeople, kFirms));
  EXPECT_EQ(State(kFirms).selectionCount, 2);
  EXPECT_EQ(GetSelectedRecordNumber(1, kFirms), 2);
}

TEST_F(RelationsTest, PathsLeadFromTheFieldToTheRelatedOne) {
  EXPECT_EQ(FindRelationPath(kPeople, kFirms),
            (std::vector<TableField>{{kFirms, 1}, {kPeople, 2}}));
  EXPECT_TRUE(FindRelationPath(kFirms, kPeople).empty());
  EXPECT_TRUE(FindRelationPath(kFirms, kFirms).empty());
}

TEST_F(RelationsTest, RecordsAreFoundByTheirKey) {
  const TableDefinition firms = GetTable(kFirms);
  TypedValue key = Alpha("oslo");
  EXPECT_EQ(FindRecordByKey(key, GetFieldIndexRef(firms, 2), kFirms), 2);
  // A match ignores case and puts the stored spelling into the key, so the key has to be set again
  // before the next lookup.
  EXPECT_EQ(std::string_view(PView(key.alpha)), "Oslo");
  key = Alpha("O@");
  EXPECT_EQ(FindRecordByKey(key, GetFieldIndexRef(firms, 2), kFirms), -1);
  // The same key is used as in the miss before. "@" matches any ending just when the caller asks
  // for wildcards.
  EXPECT_EQ(FindRecordByKey(key, GetFieldIndexRef(firms, 2), kFirms, Wildcards::kAsSet), 2);
  key = Longint(2);
  EXPECT_EQ(FindRecordByKey(key, GetFieldIndexRef(firms, 1), kFirms), 1);
  key = Longint(99);
  EXPECT_EQ(FindRecordByKey(key, GetFieldIndexRef(firms, 1), kFirms), -1);
  EXPECT_EQ(GetFieldIndexRef(firms, 5), -1);
}

TEST_F(RelationsTest, QueriesByAListOfValues) {
  OwnedValue values;
  InitLongintArrayValue(values);
  // 77 belongs to no firm and is passed over, so three values select two records. Sorting turns 3,
  // 77, 1 into 1, 3, 77 in the caller's own array.
  for (const int32_t number : {3, 77, 1}) AppendArrayElement(values, number);
  EXPECT_TRUE(QueryWithArray({1, kFirms, 0, {}}, values));
  EXPECT_EQ(State(kFirms).selectionCount, 2);
  EXPECT_EQ(State(kFirms).record, 0);
  EXPECT_EQ(GetArrayElementAsLong(values, 1), 1) << "the array is sorted";

  // Static, because the lambda below captures nothing.
  static int32_t found = 0;
  gRecordHost.Current().queryDestination.kind = QueryDestination::kVariable;
  gLanguageHost.SetVariable = [](const VariableRef&, OwnedValue value) { found = value.longint; };
  EXPECT_TRUE(QueryWithArray({1, kFirms, 0, {}}, values));
  EXPECT_EQ(found, 2);
}

TEST_F(RelationsTest, NewRecordsTakeRelatedValues) {
  const TableDefinition people = GetTable(kPeople);
  // The flag has to reach the shared definition, since CopyRelatedFieldValues gets just a table
  // number and looks the rest up itself.
  people.Field(2).relationFlags |= kRelationFillsNewRecords;
  LoadRecord(2, kFirms);
  LoadRecord(kNewRecord, kPeople);
  CopyRelatedFieldValues(kPeople);
  EXPECT_EQ(Text(kPeople, 2), "3");
}

TEST_F(RelationsTest, RecordsOfOneThatIsGivenUpGoWithIt) {
  // Without this index, the search for a stored firm has to manage without one.
  std::ignore = DropIndex(GetFieldIndexRef(GetTable(kFirms), 1));
  gResources.clear();
  ASSERT_TRUE(LoadTables());
  // Neither new firm is saved. Key 3 is also that of stored record 2, so its person stays; the
  // person of firm 9 would belong to nobody and is deleted. That makes 4 + 2 - 1 = 5 people.
  for (const int32_t firm : {3, 9}) {  // nobody has stored 9
    LoadRecord(kNewRecord, kFirms);
    SetLongint(kFirms, 1, firm);
    LoadRecord(kNewRecord, kPeople);
    SetLongint(kPeople, 1, 10 + firm);
    SetLongint(kPeople, 2, firm);
    ASSERT_TRUE(SaveCurrentRecord(kPeople));
    AddedRecords added;
    added.Note(kPeople, kFirms);
    UnloadCurrentRecord(kPeople);
    added.Delete();
  }
  EXPECT_EQ(CountRecordsOnServer(kPeople), 5);
}

// A firm whose number is typed by hand, after somebody was added.
TEST_F(RelationsTest, RecordsOfOneWithoutAKeyFollowItsKey) {
  LoadRecord(kNewRecord, kPeople);
  SetLongint(kPeople, 1, 20);  // who belongs to nobody
  ASSERT_TRUE(SaveCurrentRecord(kPeople));
  // The new firm's key is still empty, just like the firm field of person 20. Two empty values
  // must not count as a relation.
  LoadRecord(kNewRecord, kFirms, {.oneToMany = true});
  EXPECT_EQ(State(kPeople).selectionCount, 0);

  LoadRecord(kNewRecord, kPeople);
  SetLongint(kPeople, 1, 21);
  ASSERT_TRUE(SaveCurrentRecord(kPeople));
  AddedRecords added;
  added.Note(kPeople, kFirms);
  SetLongint(kFirms, 1, 9);
  // Writes the key 9 into the noted person 21. Person 20 was never noted and stays without a firm,
  // hence one related record below.
  added.FollowKey(kFirms);
  LoadRecord(kKeepRecord, kFirms, {.oneToMany = true});
  EXPECT_EQ(State(kPeople).selectionCount, 1);
}

TEST_F(RelationsTest, IndexesAreMadeAndDropped) {
  const TableDefinition people = GetTable(kPeople);
  EXPECT_FALSE(people.Field(3).IsIndexed());
  EXPECT_TRUE(CreateFieldIndex(people, 3, 0));
  EXPECT_TRUE(people.Field(3).IsIndexed());
  gResources.clear();
  // The index must also be there in definitions that are loaded afresh, not just in the one that
  // CreateFieldIndex was given.
  ASSERT_TRUE(LoadTables());
  const int16_t index = GetFieldIndexRef(GetTable(kPeople), 3);
  TypedValue key = Alpha("Cid");
  EXPECT_EQ(FindRecordByKey(key, index, kPeople), 2);
  std::ignore = DropIndex(index);
  gResources.clear();
  ASSERT_TRUE(LoadTables());
  EXPECT_EQ(GetFieldIndexRef(GetTable(kPeople), 3), -1);
  // With the server gone the creation fails, and the definition must not claim an index that
  // doesn't exist.
  fServer.Kill();
  EXPECT_FALSE(CreateFieldIndex(GetTable(kPeople), 3, 0));
  EXPECT_FALSE(GetTable(kPeople).Field(3).IsIndexed());
  fServer.Restart();
}

}  // namespace
}  // namespace zv
