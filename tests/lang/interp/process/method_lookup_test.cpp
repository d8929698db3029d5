/*
 * Checks how names and ids lead to project methods, methods of the program and commands of
 * plug-ins. Project methods and commands are found as positions that count from 1, with 0 for
 * nothing found.
 */
#include "lang/interp/process/method_lookup.h"

#include <gtest/gtest.h>

#include "tests/lang/interp/process/test_structure.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

TEST(MethodLookupTest, FindsMethodsAfterEveryChange) {
  // Asked before there are methods, so an empty result that was remembered would spoil the lookups
  // after AddMethods.
  EXPECT_EQ(FindProjectMethodByName("b", MethodsFound::kAll), 0);
  AddMethods({{"c", 13}, {"a", 11}, {"b", 12}});
  EXPECT_EQ(FindProjectMethodByName("B", MethodsFound::kAll), 3);
  EXPECT_EQ(FindProjectMethodByName("c", MethodsFound::kVisible), 1);
  EXPECT_EQ(FindProjectMethodByName("d", MethodsFound::kAll), 0);
  EXPECT_EQ(FindProjectMethodIndexById(11), 2);
  EXPECT_EQ(FindProjectMethodIndexById(14), 0);
  // The new list replaces the old one: b moves from 3 to 1 and c disappears.
  AddMethods({{"b", 12}, {"d", 14}, {"a", 11}});
  EXPECT_EQ(FindProjectMethodByName("b", MethodsFound::kAll), 1);
  EXPECT_EQ(FindProjectMethodByName("d", MethodsFound::kAll), 2);
  EXPECT_EQ(FindProjectMethodByName("c", MethodsFound::kAll), 0);
}

TEST(MethodLookupTest, FindsMethodsOfTheProgram) {
  OpenTestResources();
  std::string list;
  for (const char* name : {"z", "m"}) {
    MethodRecord method{};
    method.name = name;
    // The first letter serves as the code id, so the result 'm' shows that the lookup returns this
    // id and not a position.
    method.codeId = name[0];
    Append(list, method);
  }
  AddResource(NewHandleOf(list.data(), list.size()), "TPZv"_4, 0, nullptr);
  EXPECT_EQ(FindApplicationMethod("m"), 'm');
  EXPECT_EQ(FindApplicationMethod("n"), 0);
}

TEST(MethodLookupTest, FindsCommandsOfPlugins) {
  // The third number of a plug-in is where its commands start, counting from 0. The second plug-in
  // 100 starts at 2, so its command 1 is 2 + 1 = 3.
  gPluginNames.plugins = {{100, 1, 0}, {100, 2, 2}, {200, 1, 3}};
  gPluginNames.commands = {{"Open", 1}, {"Close", 1}, {"Open area", 2}, {"@Secret", 3}};
  gPluginNames.elementKeys = {1, 7};
  EXPECT_EQ(FindPluginById(100), 2);
  EXPECT_EQ(FindPluginByKeys(100, 1), 1);
  EXPECT_EQ(GetPluginElementKey(-1), -1);
  EXPECT_EQ(GetPluginElementKey(2), -1);

  EXPECT_EQ(FindPluginCommand(100, 1), 3);     // of the last plug-in with that id
  EXPECT_EQ(FindPluginCommand(100, 2, 0), 2);  // of the one that the element means
  EXPECT_EQ(FindPluginCommand(100, 3, 0), 0);  // belongs to the next one
  // Element 1 has key 7, and no plug-in 100 has that key.
  EXPECT_EQ(FindPluginCommand(100, 1, 1), 0);  // not loaded
  EXPECT_EQ(FindPluginCommand(200, 1), 4);

  EXPECT_EQ(FindPluginCommand("close"), 2);
  // A name beginning with @ cannot be found by name, though its number still leads to it above.
  EXPECT_EQ(FindPluginCommand("@Secret"), 0);
  EXPECT_EQ(FindPluginCommand(""), 0);
}

}  // namespace
}  // namespace zv
