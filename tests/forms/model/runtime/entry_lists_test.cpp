#include "data/lists/choice_lists.h"
#include "forms/model/runtime/entry_text.h"
#include "tests/data/pseudores/structure_fixture.h"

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
  for (const auto& [text, isInList] :
       {std::pair{"ann@rio.com", true}, {"Ann@Rio.com", true}, {"ann@", false}, {"a@", false}}) {
    EXPECT_EQ(CheckTextEntry(text, &required), isInList) << text;
    EXPECT_EQ(CheckTextEntry(text, &excluded), !isInList) << text;
  }
}

}  // namespace
}  // namespace zv
