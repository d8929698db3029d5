/*
 * Checks the table that keeps variables by name: lookup, creation, deletion, assignment with
 * conversion, and the stamp that tells watchers that an entry changed. Most tests use a table of
 * their own and keep a reference to an entry while they change it. The last one goes through the
 * functions that choose a table by scope, and so depends on whether a process has been adopted.
 * Handle counts and a memory limit show that nothing leaks and that a failed creation leaves the
 * table as it was.
 */
#include "lang/interp/process/variable_table.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

#include "lang/interp/process/process_start.h"
#include "net/link/process_status.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/lang/values/test_values.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

TEST(VariableTableTest, FindsNamesWhateverTheirCase) {
  VZvVariables variables;
  std::vector<int> numbers(200);
  std::iota(numbers.begin(), numbers.end(), 0);
  // A mixed order makes insertion happen in the middle and not just at the end; the fixed seed
  // repeats the same order on each run.
  std::ranges::shuffle(numbers, std::mt19937(1));
  for (const int number : numbers) {
    variables.CreateVariable("Value" + std::to_string(number), LongValue(number));
  }
  EXPECT_EQ(variables.GetCount(), 200);
  for (const int number : numbers) {
    for (const char* spelling : {"Value", "VALUE", "value"}) {
      VariableEntry* entry = variables.FindVariableEntry(spelling + std::to_string(number));
      ASSERT_NE(entry, nullptr);
      EXPECT_EQ(entry->value.longint, number);
    }
  }
  EXPECT_EQ(variables.FindVariableEntry("Value200"), nullptr);
  EXPECT_EQ(variables.FindVariableEntry(""), nullptr);
  EXPECT_EQ(variables.FindVariableEntry("Value1@"), nullptr);  // no pattern
  EXPECT_EQ(variables.CreateVariable(""), nullptr);
}

// Creation cuts the name to 31 characters before it looks for an existing variable, so the second
// call overwrites the first. A search does not cut, so the 40 characters find nothing while the
// first 31 do.
TEST(VariableTableTest, CutsLongNamesOnce) {
  VZvVariables variables;
  const std::string name(40, 'n');
  variables.CreateVariable(name, LongValue(1));
  variables.CreateVariable(name, LongValue(2));
  EXPECT_EQ(variables.GetCount(), 1);
  EXPECT_EQ(variables.FindVariableEntry(name), nullptr);  // the whole name is compared
  EXPECT_EQ(variables.FindVariableEntry(name.substr(0, 31))->value.longint, 2);
}

TEST(VariableTableTest, DeletesOneVariableOnly) {
  VZvVariables variables;
  for (const char* name : {"a", "b", "c"}) variables.CreateVariable(name, TextValue(name));
  ASSERT_NE(variables.FindVariableEntry("b"), nullptr);
  // Kept as a number, since the entry is gone after the deletion.
  const uint32_t stamp = variables.FindVariableEntry("b")->changeStamp;
  variables.DeleteVariable("b");
  // Deleting a name that is no longer there does nothing.
  variables.DeleteVariable("b");
  EXPECT_EQ(variables.GetCount(), 2);
  EXPECT_EQ(variables.FindVariableEntry("b"), nullptr);
  EXPECT_EQ(TextOf(variables.FindVariableEntry("c")->value), "c");
  // A variable made anew under the old name gets another stamp, so whoever remembered the old one
  // notices the change.
  EXPECT_NE(variables.CreateVariable("b")->changeStamp, stamp);
}

TEST(VariableTableTest, StampsChanges) {
  VZvVariables variables;
  VariableEntry& entry = *variables.CreateVariable("x", LongValue(1));
  const uint32_t created = entry.changeStamp;
  // Writing an equal value is no change, so the stamp stays; `force` raises it all the same.
  variables.SetVariableEntryValue(entry, LongValue(1), {});
  EXPECT_EQ(entry.changeStamp, created);
  variables.SetVariableEntryValue(entry, LongValue(1), {.force = true});
  EXPECT_EQ(entry.changeStamp, created + 1);
  variables.SetVariableEntryMarks(entry, {.flag = true});
  EXPECT_TRUE(entry.flag);
  EXPECT_EQ(entry.changeStamp, created + 2);
  // The flag is already set, so nothing changes and the stamp stays.
  variables.SetVariableEntryMarks(entry, {.flag = true});
  EXPECT_EQ(entry.changeStamp, created + 2);
  // A given stamp is taken as it is and not raised by one; the next change counts on from it, from
  // 77 to 78.
  variables.SetVariableEntryMarks(entry, {.stamp = 77});
  EXPECT_EQ(entry.changeStamp, 77u);
  variables.AssignVariable("x", LongValue(2), BooleanNumbers::kKeptApart);
  EXPECT_EQ(entry.changeStamp, 78u);
}

TEST(VariableTableTest, ConvertsToTheTypeOfTheVariable) {
  VZvVariables variables;
  VariableEntry& entry = *variables.CreateVariable("x", LongValue(1));
  EXPECT_TRUE(variables.AssignVariable("x", RealValue(2.6), BooleanNumbers::kKeptApart));
  EXPECT_EQ(entry.value.longint, 3);
  // A typed variable refuses what cannot be converted and keeps both value and stamp. Once it is
  // untyped again, the same assignment replaces the type.
  entry.typed = true;
  const uint32_t stamp = entry.changeStamp;
  EXPECT_FALSE(variables.AssignVariable("x", TextValue("text"), BooleanNumbers::kKeptApart));
  EXPECT_EQ(entry.value.longint, 3);
  EXPECT_EQ(entry.changeStamp, stamp);
  entry.typed = false;
  EXPECT_TRUE(variables.AssignVariable("x", TextValue("text"), BooleanNumbers::kKeptApart));
  EXPECT_EQ(TextOf(entry.value), "text");
  // Assigning to an unknown name creates the variable.
  EXPECT_TRUE(variables.AssignVariable("new", TextValue("text"), BooleanNumbers::kKeptApart));
}

// `shared` is never reset, so the handle count can balance only if it borrows the handles of the
// variable. `changed` owns its copy and passes it to the table.
TEST(VariableTableTest, TakesAChangedValueBackWithoutCopyingIt) {
  const int32_t before = TestLiveHandles();
  {
    // The inner block destroys the table and `changed` before the handles are counted.
    VZvVariables variables;
    variables.CreateVariable("texts", TextArray({"one"}));
    TypedValue shared;
    ASSERT_TRUE(variables.FindVariable("TEXTS", shared));
    AppendTextArrayElement(shared, "two");
    OwnedValue changed;
    CopyValue(shared, changed);
    variables.CreateVariable("texts", std::move(changed));
    EXPECT_EQ(TextsOf(variables.FindVariableEntry("texts")->value),
              (std::vector<std::string>{"one", "two"}));
  }
  EXPECT_EQ(TestLiveHandles(), before);
}

TEST(VariableTableTest, ReportsThatMemoryIsShort) {
  InstallTestDialogs();
  VZvVariables variables;
  variables.CreateVariable("a");
  // No allocation succeeds from here until the limit is lifted with -1, which happens before the
  // checks. "a" was made earlier to show that a failure does not harm existing entries.
  TestMemoryLimit(0);
  EXPECT_EQ(variables.CreateVariable("b"), nullptr);
  TestMemoryLimit(-1);
  EXPECT_EQ(variables.GetCount(), 1);
  EXPECT_EQ(gTestDialogs.shown.size(), 1u);
  EXPECT_EQ(PendingRuntimeError(), 10001);
}

TEST(VariableTableTest, FindsTheTableOfAScope) {
  TypedValue value;
  // Without a process there is no table, so the value is dropped without a crash.
  SetVariableByName(kProcessScope, "x", LongValue(1));  // nobody's: there is no process
  EXPECT_FALSE(GetVariableByName(kProcessScope, "x", value));

  AdoptProcess("test", kApplicationProcess);
  // The same name gets a different value in each scope, which shows that the tables are separate.
  // The local one is dropped, as no method runs.
  SetVariableByName(kProcessScope, "x", LongValue(1));
  SetVariableByName(kInterprocessScope, "x", LongValue(2));
  SetVariableByName(kLocalScope, "x", LongValue(3));  // no method runs
  EXPECT_TRUE(GetVariableByName(kProcessScope, "x", value));
  EXPECT_EQ(value.longint, 1);
  EXPECT_TRUE(GetVariableByName(kInterprocessScope, "x", value));
  EXPECT_EQ(value.longint, 2);
  EXPECT_FALSE(GetVariableByName(kLocalScope, "x", value));
  // An unknown scope finds nothing and leaves the value undefined, clearing the 2 from the read
  // before.
  EXPECT_FALSE(GetVariableByName(3, "x", value));
  EXPECT_EQ(value.type, kZvUndefined);
  ReleaseInterprocessVariables();
  EXPECT_FALSE(GetVariableByName(kInterprocessScope, "x", value));
}

}  // namespace
}  // namespace zv
