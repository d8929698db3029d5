/*
 * Fills arrays of numbers by name or by registration and checks their order and the positions that
 * Find gives, which count from 0. The structure calls are replaced by lambdas, so the names come
 * from the test and not from a database.
 */
#include "toolbox/containers/name_arrays.h"

#include <gtest/gtest.h>

#include <vector>

#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

using Numbers = std::vector<int16_t>;

TEST(NameArraysTest, ListTablesAndFieldsByName) {
  gStructure.TableCount = []() -> int16_t { return 2; };
  gStructure.TableName = [](int16_t table) { return PStr<31>(table == 1 ? "Orders" : "Clients"); };
  gStructure.FieldCount = [](int16_t table) -> int16_t { return table == 2 ? 3 : 0; };
  gStructure.FieldName = [](int16_t, int16_t field) {
    static constexpr const char* kNames[] = {"Cat", "ant", "Bee"};
    return PStr<31>(kNames[field - 1]);
  };

  AFieldNumberArray fields;
  // The second round shows that SetTable replaces the numbers. Case is ignored in sorting: ant,
  // Bee, Cat are fields 2, 3, 1.
  for (int times = 0; times < 2; ++times) {
    fields.SetTable(2);
    EXPECT_EQ(Numbers(fields.begin(), fields.end()), (Numbers{2, 3, 1}));
  }
  EXPECT_EQ(fields.Find(3), 1);
  AFileNumberArray tables;
  tables.FillAll();
  EXPECT_EQ(Numbers(tables.begin(), tables.end()), (Numbers{2, 1}));
  // gStructure is global, so the lambdas must not stay for later tests.
  gStructure = Structure();
}

TEST(NameArraysTest, PairsOfTableAndFieldAreOrderedByBoth) {
  AFieldDescArray pairs(1, kSortedArray);
  pairs.AddField(3, 7);
  pairs.AddField(1, 9);
  pairs.AddField(3, 2);
  EXPECT_EQ(pairs[0], (FieldDesc{1, 9}));
  // Sorted by table, then field: {1, 9}, {3, 2}, {3, 7}.
  EXPECT_EQ(pairs.Find({3, 7}), 2);
}

TEST(NameArraysTest, HandlesKeepTheirFirstNumber) {
  const OwnedHandle first(NewHandle(0)), second(NewHandle(0));
  AHandleRegistrator registrator;
  registrator.Register(1, first.get());
  // A handle known already keeps number 1, and null is not counted.
  registrator.Register(2, first.get());
  registrator.Register(3, second.get());
  registrator.Register(4, nullptr);
  EXPECT_EQ(registrator.GetCount(), 2);
  int16_t value = 0;
  EXPECT_TRUE(registrator.IsRegistered(second.get(), &value));
  EXPECT_EQ(value, 3);
  EXPECT_EQ(registrator.Unregister(first.get()), 1);
  EXPECT_EQ(registrator.Unregister(first.get()), 0);
  EXPECT_FALSE(registrator.IsRegistered(first.get()));
  EXPECT_EQ(registrator.GetCount(), 1);
}

}  // namespace
}  // namespace zv
