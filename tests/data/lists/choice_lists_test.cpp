/*
 * Checks storing, finding, renaming and deleting choice lists on a structure server. Lists are
 * built with Item and compared as text made by Shown, so one comparison covers nested items and
 * their fields. Besides its own resource, each list has an entry in a table, which gives its name,
 * number and position.
 */
#include "data/lists/choice_lists.h"

#include <random>

#include "data/pseudores/edit_lock.h"
#include "platform/files/file_types.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

class ChoiceListsTest : public StructureResourcesTest {};

// Each test runs twice, the second time with the option for the other byte order, so code that
// relies on one order fails there.
INSTANTIATE_TEST_SUITE_P(Servers, ChoiceListsTest,
                         testing::Values(std::vector<std::string>{},
                                         std::vector<std::string>{"--order=little"}),
                         [](const auto& info) {
                           return info.param.empty() ? "Ours" : "OtherOrder";
                         });

// The icon comes from the length of the text, so items of different lengths also differ in their
// icons and a mix-up shows.
ChoiceItem Item(std::string_view text, std::vector<ChoiceItem> sublist = {}) {
  ChoiceItem item;
  item.text = text;
  item.icon = static_cast<int32_t>(text.size()) << 20;
  item.reference = -7;
  item.style = 3;
  item.state = 1;
  item.sublist = std::move(sublist);
  return item;
}

// An item "home" gives "home:4-7/31 ": icon 4, reference -7, style 3, state 1. A sublist follows
// in brackets.
std::string Shown(const std::vector<ChoiceItem>& items) {
  std::string text;
  for (const ChoiceItem& item : items) {
    text += item.text.View();
    text += ":" + std::to_string(item.icon >> 20) + std::to_string(item.reference) + "/" +
            std::to_string(item.style) + std::to_string(item.state);
    if (!item.sublist.empty()) text += "(" + Shown(item.sublist) + ")";
    text += " ";
  }
  return text;
}

TEST_P(ChoiceListsTest, ComeBackAsTheyWereStored) {
  ChoiceList list;
  list.items = {Item("home"),
                Item(std::string(31, 'a'), {Item(std::string(32, 'b'), {Item("deepest")})}),
                Item(std::string(255, 'c')), Item("")};
  list.attribute = 70000;
  list.shortAttribute = -2;
  list.mayBeModified = true;
  int16_t id = 0, position = 0;
  ASSERT_EQ(CreateChoiceList(list, "Kinds", id, position), 0);
  EXPECT_EQ(position, 1);
  EXPECT_GT(id, 0);
  // The table has 10 bytes of its own and 34 for each list.
  EXPECT_EQ(GetPseudoResourceSize("LEZv"_4, 0), 10 + 34);

  // A new connection makes sure that the list comes from the server and not from what this client
  // remembers.
  Disconnect();
  Connect();
  ChoiceList loaded;
  ASSERT_EQ(LoadChoiceList(FindChoiceListByName("kinds"), loaded), 0);
  EXPECT_EQ(Shown(loaded.items), Shown(list.items));
  EXPECT_EQ(loaded.attribute, 70000);
  EXPECT_EQ(loaded.shortAttribute, -2);
  EXPECT_TRUE(loaded.mayBeModified);
}

TEST_P(ChoiceListsTest, TableKnowsThemByNameIDAndPosition) {
  int16_t first = 0, second = -1, position = 0;
  ASSERT_EQ(CreateChoiceList({}, "First", first, position), 0);
  // Passing a number already in use makes the call choose another and hand it back.
  second = first;
  ASSERT_EQ(CreateChoiceList({}, "Second", second, position), 0);
  EXPECT_NE(second, first) << "the id was taken";
  EXPECT_EQ(position, 2);
  EXPECT_EQ(FindChoiceListIndexByName("second"), 2);
  EXPECT_EQ(FindChoiceListById(second), 2);
  EXPECT_EQ(FindChoiceListByName("none"), -1);

  // Names are cut to 30 characters, not refused.
  EXPECT_EQ(RenameChoiceList(std::string(40, 'n'), first), 0);
  EXPECT_EQ(GetChoiceListName(1), std::string(30, 'n'));
  EXPECT_EQ(RenameChoiceList("x", 999), kPseudoResNotFound);

  EXPECT_EQ(DeleteChoiceList(first), 0);
  // Positions close up after a deletion, so the second list moves to 1.
  EXPECT_EQ(GetChoiceListName(1), "Second");
  ChoiceList list;
  EXPECT_EQ(LoadChoiceList(first, list), kPseudoResNotFound);
  EXPECT_EQ(DeleteChoiceList(second), 0);
  EXPECT_EQ(CountChoiceLists(), 0);
  EXPECT_EQ(GetPseudoResourceSize("LEZv"_4, 0), 10);
}

TEST_P(ChoiceListsTest, TwoProgramsMakeOneListOfAName) {
  static int16_t id, position;
  Disconnect();
  const OtherProgram other(*this,
                           {[] { EXPECT_EQ(CreateChoiceList({}, "Kinds", id = 0, position), 0); }});
  Connect();
  // This client has now seen that the name is free, and the other program takes it afterwards.
  // Creating must look again instead of trusting that answer, and treat names that differ in case
  // as the same.
  ASSERT_EQ(FindChoiceListByName("kinds"), -1);
  other.DoNext();
  EXPECT_EQ(CreateChoiceList({}, "kinds", id = 0, position), kErrExists);
  EXPECT_EQ(CountChoiceLists(), 1);
}

TEST_P(ChoiceListsTest, DamagedListsAreRefused) {
  ChoiceList list;
  list.items = {Item("one", {Item("two"), Item(std::string(40, 'x'))}), Item("three")};
  ASSERT_EQ(SaveChoiceList(5, list), 0);
  const std::string sound = Text(GetPseudoResource("List"_4, 5));
  // Repeats one stretch of 52 bytes 40 times to get sublists nested far deeper than a real list
  // here. Loading must give up with an error instead of following them down.
  std::string nested = sound.substr(0, 44);
  for (int depth = 0; depth < 40; ++depth) {
    nested += sound.substr(44, 52);  // each says that it has a sublist
  }
  for (const std::string& stored :
       {sound.substr(0, 20), sound.substr(0, 60), sound.substr(0, sound.size() - 1),
        nested + std::string(90, '\0')}) {
    ASSERT_TRUE(PutPseudoResource(stored, "List"_4, 5));
    EXPECT_EQ(LoadChoiceList(5, list), kDamagedPseudoRes);
    // The list still holds the items built above on the first pass, so this shows that a failed
    // load empties it.
    EXPECT_TRUE(list.items.empty());
  }
}

}  // namespace
}  // namespace zv
