/*
 * Checks that a colon, a list number, a comma and an item number are replaced by that text of the
 * string list.
 */
#include "lang/interp/values/string_list_reference.h"

#include <gtest/gtest.h>

#include "lang/interp/process/variable_table.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

TEST(StringListReferenceTest, FindsTextsByNumbersAndVariables) {
  OpenTestResources();
  AddStringList(9000, {"one", "two", "three"});
  // The real 2.6 is rounded, so it picks item 3.
  SetVariableByName(kInterprocessScope, "item", OwnedValue::CopyOf({.type = kZvReal, .real = 2.6}));

  // An item past the end gives an empty text, but a malformed reference comes back as typed.
  const std::pair<const char*, const char*> cases[] = {
      {":9000,2", "two"},     {":9000,<>item", "three"}, {":9000,\xD7item", "three"},
      {":9000,7", ""},        {":9000", ":9000"},        {":,2", ":,2"},
      {":name,2", ":name,2"}, {"9000,2", "9000,2"},      {":9000,<item", ":9000,<item"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(ResolveStringListReference(text), expected);
  ReleaseInterprocessVariables();
}

}  // namespace
}  // namespace zv
