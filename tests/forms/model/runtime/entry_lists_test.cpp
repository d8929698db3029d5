/*
 * Checks entries against choice lists, where a required list admits only its items and an excluded
 * list bars them. Each test stores a list and puts its id into the display attributes that the
 * check functions read.
 */
#include <utility>

#include "data/lists/choice_lists.h"
#include "forms/model/runtime/entry_text.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

class EntryListsTest : public StructureResourcesTest {};
INSTANTIATE_TEST_SUITE_P(Server, EntryListsTest, testing::Values(std::vector<std::string>()));

TEST_P(EntryListsTest, HoldTextsAndNoPatterns) {
  ChoiceList list;
  list.items.emplace_back().text = "ann@rio.com";
  int16_t id = 0, position = 0;
  ASSERT_EQ(CreateChoiceList(list, "Addresses", id, position), 0);
  DisplayAttributes required, excluded;
  required.requiredList = excluded.excludedList = id;
  // Case doesn't matter, but the "@" is an ordinary character on both sides: "ann@" doesn't stand
  // for everything that begins with it.
  for (const auto& [text, isInList] :
       {std::pair{"ann@rio.com", true}, {"Ann@Rio.com", true}, {"ann@", false}, {"a@", false}}) {
    EXPECT_EQ(CheckTextEntry(text, &required), isInList) << text;
    EXPECT_EQ(CheckTextEntry(text, &excluded), !isInList) << text;
  }
}

TEST_P(EntryListsTest, HoldTheSameNumbersOnOtherDesktops) {
  ChoiceList list;
  // Items can be single numbers or ranges: "2..3" covers 2.5.
  for (const char* rate : {"0,5", "2..3", "1.500"}) list.items.emplace_back().text = rate;
  int16_t id = 0, position = 0;
  ASSERT_EQ(CreateChoiceList(list, "Rates", id, position), 0);
  DisplayAttributes excluded;
  excluded.excludedList = id;
  const auto isExcluded = [&](double number) { return !CheckRealEntry(number, &excluded); };
  EXPECT_TRUE(isExcluded(0.5));
  EXPECT_TRUE(isExcluded(2.5));
  // 5 would be barred if the comma in "0,5" were taken for a thousands separator.
  EXPECT_FALSE(isExcluded(5));
  std::swap(gSettings.decimalSeparator, gSettings.thousandsSeparator);
  EXPECT_TRUE(isExcluded(0.5));
  EXPECT_TRUE(isExcluded(1500)) << "as its author writes it";
}

}  // namespace
}  // namespace zv
