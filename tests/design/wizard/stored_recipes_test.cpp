// What recipes are made of lies in resources, which can be damaged or of another version.

#include <gtest/gtest.h>

#include <algorithm>

#include "design/wizard/build_form.h"
#include "design/wizard/sample_store.h"
#include "platform/base/text_memory.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class StoredRecipesTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
  }

  static std::string ProgramResource(ResType type, int16_t id) {
    const Handle resource = GetResource(type, id);
    return resource ? std::string(BytesOfHandle(resource)) : std::string();
  }
  // In place of the last one.
  static void Store(ResType type, int16_t id, std::string_view bytes) {
    // Get1Resource looks in the current resource file alone, so one with the same id in another
    // file stays. RemoveResource takes the resource off the map without freeing its memory, hence
    // DisposeHandle.
    if (const Handle before = Get1Resource(type, id)) {
      RemoveResource(before);
      DisposeHandle(before);
    }
    // From here on the resource file owns the new handle.
    AddResource(NewHandleOf(bytes.data(), bytes.size()), type, id, PStr<31>("Test"));
  }
};

TEST_F(StoredRecipesTest, AreTakenWholeOrNotAtAll) {
  constexpr int16_t kId = 900;
  const std::string styles = ProgramResource("StyS"_4, 851);
  const std::string buttons = ProgramResource("FGb#"_4, 853);
  const std::string recipe = ProgramResource("FGps"_4, 864);
  // An empty resource would let the loops below run zero times and pass.
  ASSERT_FALSE(styles.empty() || buttons.empty() || recipe.empty());
  // Each length is below the full size, so each piece lacks its end, and the first one is empty.
  for (size_t length = 0; length < styles.size(); length += 3) {
    const auto read = ReadStyleSet(styles.substr(0, length));
    EXPECT_FALSE(read) << length;
  }
  // Writing what was read must give the same bytes, so nothing of a style set gets lost on the
  // way.
  EXPECT_EQ(WriteStyleSet(*ReadStyleSet(styles)), styles);
  for (size_t length = 0; length < buttons.size(); length += 17) {
    Store("FGb#"_4, kId, buttons.substr(0, length));
    EXPECT_FALSE(LoadButtonFamily(kId)) << length;
  }
  // LoadSample reports the damage by giving nothing, while LoadSampleOrPlain puts the recipe named
  // Plain in its place.
  for (size_t length = 0; length < recipe.size(); length += 7) {
    Store("FGps"_4, kId, recipe.substr(0, length));
    EXPECT_FALSE(LoadSample(FormKind::kEntry, kId)) << length;
    EXPECT_EQ(LoadSampleOrPlain(FormKind::kEntry, kId).name, PStr<31>("Plain"));
  }
  // The whole recipe loads under the same id, so the refusals above came from the cut and not from
  // kId.
  Store("FGps"_4, kId, recipe);
  EXPECT_TRUE(LoadSample(FormKind::kEntry, kId));
}

// Each kind of button of a family, from left to right.
TEST_F(StoredRecipesTest, ShowButtonsAsTheirFamilyDoes) {
  constexpr int16_t kId = 901, kIcon = 24101;
  ByteWriter family;
  // The second value repeats the id under which the family is stored below.
  const int16_t head[] = {1, kId, 0, 1, 0, 11, 11, 0, 0, 1000, 1001};
  for (const int16_t number : head) family.U16(static_cast<uint16_t>(number));
  family.Zeros(64);
  family.U16(8);
  const ButtonKind kinds[] = {
      ButtonKind::kTitled,        ButtonKind::kPicture, ButtonKind::kHighlightPicture,
      ButtonKind::kPictureButton, ButtonKind::kBevel,   ButtonKind::kOrnament};
  family.U16(std::size(kinds));
  AFormSample sample = LoadSampleOrPlain(FormKind::kEntry, 864);
  sample.buttons = {.family = kId, .position = 9};
  // Entry i gets the action i + 1, so 1 to 6, and the recipe asks for the same numbers in the same
  // order. That way the form has each kind once.
  for (size_t i = 0; i < std::size(kinds); ++i) {
    const auto action = static_cast<int16_t>(i + 1);
    family.PStringSlot("Name", 64);
    family.U16(static_cast<uint16_t>(action));
    family.U16(static_cast<uint16_t>(kinds[i]));
    family.PStringSlot("", 32);
    family.U16(kIcon);
    sample.buttons.buttons.push_back({.action = action});
  }
  Store("FGb#"_4, kId, family.View());

  // With no fields and no groups, the variables on page 1 can only come from the buttons.
  TableRecord table{};
  table.number = 1;
  const OwnedHandle definition(NewHandleOf(&table, sizeof table));
  const BuiltForm built = BuildForm(sample, TableDefinition(definition.get()), {});
  std::vector<int> types;
  int pictures = 0, names = 0;
  for (const ObjectRef& object : built.form.pages[1]) {
    if (const auto* button = dynamic_cast<const VarObject*>(object.get()))
      types.push_back(button->displayType);
    pictures += object->GetRecordKind() == kLibraryPictureObject;
    names += object->GetRecordKind() == kTextObject;
  }
  // Six kinds give five variables, since the ornament is nothing to click on.
  EXPECT_EQ(types,
            (std::vector<int>{kButtonDisplay, kInvisibleButtonDisplay, kHighlightButtonDisplay,
                              kPictureButtonDisplay, kBevelButtonDisplay}));
  EXPECT_EQ(pictures, 3);
  EXPECT_EQ(names, 3);
  // needs has an entry for each use, so the one picture counts four times.
  EXPECT_EQ(std::ranges::count(built.needs, kIcon, &ButtonNeed::picture), 4);
}

}  // namespace
}  // namespace zv
