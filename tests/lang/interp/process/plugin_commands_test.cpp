/*
 * Checks how plug-ins are read: command declarations are parsed into names, parameter cells and
 * results, and resources are turned into definitions and constants. Positions in the lists matter
 * throughout, because they become routine and item numbers. Problems in a declaration are
 * collected as faults while the usable remainder is kept. The last test feeds damaged resources to
 * the same readers.
 */
#include "lang/interp/process/plugin_commands.h"

#include "tests/lang/values/test_values.h"
#include "tests/support/damage.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

using enum PluginCommandFault::Kind;
using Cells = std::vector<PluginCell>;

TEST(PluginCommands, AreReadFromTheirDeclarations) {
  // The faults are listed by number, in the order in which they are found. In "Odd(&Q;&L&):X" the
  // unusable pieces are dropped and told as three faults, while the good &L survives. An
  // underscore makes a menu command of _Refresh, but not of _Go, which has a parameter. Names are
  // cut at 30 characters.
  const struct {
    const char* declaration;
    const char* name;
    Cells parameters;
    PluginCell result;
    bool servesAreas, isInMenu;
    std::vector<int> faults;
  } cases[] = {
      {"Foo(&L;&s):r", "Foo", {kLongCell, kStringCell}, kExtendedCell, false, false, {}},
      {"_Refresh", "_Refresh", {}, kNoCell, true, true, {}},
      {"%Area", "%Area", {}, kNoCell, true, false, {}},
      {"_Go(&I)", "_Go", {kShortCell}, kNoCell, false, false, {}},
      {"Now:H", "Now", {}, kTimeCell, false, false, {}},
      {"Odd(&Q;&L&):X", "Odd", {kLongCell}, kNoCell, false, false, {2, 2, 3}},
      {"A name of forty characters, cut at thirty",
       "A name of forty characters, cu",
       {},
       kNoCell,
       false,
       false,
       {}},
  };
  for (const auto& example : cases) {
    std::vector<PluginCommandFault> faults;
    const PluginNames::Command command = ParsePluginCommand(example.declaration, faults);
    EXPECT_EQ(command.name, example.name);
    EXPECT_EQ(command.parameters, example.parameters) << example.name;
    EXPECT_EQ(command.result, example.result) << example.name;
    EXPECT_EQ(command.servesAreas, example.servesAreas) << example.name;
    EXPECT_EQ(command.isInMenu, example.isInMenu) << example.name;
    ASSERT_EQ(faults.size(), example.faults.size()) << example.name;
    for (size_t i = 0; i < faults.size(); ++i) EXPECT_EQ(faults[i].kind, example.faults[i]);
  }
}

TEST(PluginCommands, WithTooManyParametersTellSoOnce) {
  std::string declaration = "Long(";
  // Of 27 parameters 25 are kept. The two left over make a single fault, and the missing closing
  // parenthesis adds none.
  for (int i = 0; i < 27; ++i) declaration += "&L;";
  std::vector<PluginCommandFault> faults;
  EXPECT_EQ(ParsePluginCommand(declaration, faults).parameters.size(), 25u);
  ASSERT_EQ(faults.size(), 1u);
  EXPECT_EQ(faults[0].kind, kTooManyParameters);
}

void AddBytes(std::string_view bytes, ResType type, int16_t id, ConstStr255Param name = nullptr) {
  AddResource(NewHandleOf(bytes.data(), bytes.size()), type, id, name);
}

// Builds the layout of a string list resource: a 16-bit count, then each string behind its length
// byte.
std::string ListOf(const std::vector<std::string_view>& items) {
  ByteWriter list;
  list.U16(static_cast<uint16_t>(items.size()));
  for (const std::string_view item : items) list.PString(item);
  return std::string(list.View());
}

TEST(PluginCommands, KeepTheirNumbersBehindAnEmptyDeclaration) {
  OpenTestResources();
  EXPECT_FALSE(ReadPluginDefinition());
  AddBytes(std::string_view("\0\0\0\0\0\0\0\0\x30\x39", 10), "ZBNX"_4, 15900);
  // The header resource alone does not make a plug-in; the definition appears after the lists
  // below have been added.
  EXPECT_FALSE(ReadPluginDefinition());
  AddBytes(ListOf({"One", "", "Three(&T)"}), "STR#"_4, 12345);
  AddBytes(std::string_view("\0\1\4Mine", 7), "THM#"_4, 15900);

  const std::optional<PluginDefinition> plugin = ReadPluginDefinition();
  ASSERT_TRUE(plugin);
  EXPECT_EQ(plugin->id, 15900);
  EXPECT_EQ(plugin->name, "Mine");  // as its themes are called
  ASSERT_EQ(plugin->commands.size(), 2u);
  // The empty second declaration yields no command but uses up its number. "Three" is therefore
  // the second command and still calls routine 3, so dropping empty entries from the count would
  // call the wrong routine.
  EXPECT_EQ(plugin->commands[1].routine, 3);

  EXPECT_EQ(AddPluginNames(*plugin, 7), 1);
  // Positions among the names count only real commands, hence 2 here and not the routine number 3.
  EXPECT_EQ(FindPluginCommand("three"), 2);
}

TEST(PluginConstants, HaveTheTypesOfTheirLists) {
  OpenTestResources();
  // "no value" has no colon and is skipped, yet it counts as item 2, so Pi is item 3. Of the two
  // Dozen entries the later one wins, with 13 and item 7. A comma serves as decimal point, and the
  // unknown type q gives a long integer of 0.
  AddBytes(ListOf({"Dozen:12", "no value", "Pi:3.14159:R", "Comma:1,5:r", "Word:abc:s",
                   "Strange:7:q", "Dozen:13"}),
           "ZvK#"_4, 1000);
  LoadPluginConstants(CurResFile());
  const struct {
    const char* name;
    uint8_t type;
    double number;
    int item;
  } cases[] = {{"dozen", kZvLongint, 13, 7},
               {"Pi", kZvReal, 3.14159, 3},
               {"Comma", kZvReal, 1.5, 4},
               {"Strange", kZvLongint, 0, 6}};
  for (const auto& example : cases) {
    const PluginConstant* constant = FindPluginConstant(PView(example.name));
    ASSERT_TRUE(constant) << example.name;
    EXPECT_EQ(constant->value.type, example.type) << example.name;
    EXPECT_EQ(ValueToReal(constant->value), example.number) << example.name;
    EXPECT_EQ(constant->item, example.item) << example.name;
  }
  // This form looks a constant up by its list and item, without the name.
  const PluginConstant* word = FindPluginConstant(1000, 5);
  ASSERT_TRUE(word);
  EXPECT_EQ(ValueText(word->value), "abc");
  EXPECT_FALSE(FindPluginConstant("no value"));
  ReleasePluginConstants();
  EXPECT_FALSE(FindPluginConstant("Pi"));
}

// Plug-ins come from anywhere.
TEST(PluginCommands, DamagedResourcesDoNoHarm) {
  OpenTestResources();
  const std::string head("\0\0\0\0\0\0\0\0\x3E\x1C", 10), themes("\0\1\4Mine", 7);
  const std::string commands = ListOf({"One(&L;&T):R", "%Two", "_Three"});
  const std::string constants = ListOf({"Dozen:12", "Pi:3.14:r", "Word:abc:t"});
  // The fixed seed gives the same damage on every run, so a round that fails can be repeated.
  std::mt19937 random(27);
  for (int round = 0; round < 3000; ++round) {
    const std::pair<ResType, std::string> all[] = {{"ZBNX"_4, Damaged(head, random)},
                                                   {"STR#"_4, Damaged(commands, random)},
                                                   {"THM#"_4, Damaged(themes, random)},
                                                   {"ZvK#"_4, Damaged(constants, random)}};
    for (const auto& [type, bytes] : all) AddBytes(bytes, type, 15900);
    // The results are not compared, as damaged bytes may still form a valid definition. The test
    // is about getting through all rounds without a crash.
    ReadPluginDefinition();
    LoadPluginConstants(CurResFile());
    for (const auto& [type, bytes] : all) {
      const Handle resource = Get1Resource(type, 15900);
      // RemoveResource has to come first: it takes the handle out of the resource map and leaves
      // it to the caller to dispose of. Without this, the next round would add a second resource
      // with the same type and id.
      RemoveResource(resource);
      DisposeHandle(resource);
    }
  }
}

}  // namespace
}  // namespace zv
