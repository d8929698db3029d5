#include "forms/model/runtime/list_object.h"
#include "tests/forms/model/runtime/control_fixture.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

constexpr Rect kPlace{10, 10, 90, 170};

class ListControlsTest : public ControlTest {
 protected:
  HList& AddList(PView variable) {
    HListItem* red = HListAppendNewItem(*fList, {.text = "red"});
    HListAppendNewItem(*fList, {.text = "dark red"}, red);
    HListAppendNewItem(*fList, {.text = "green"});
    OwnedValue reference;
    reference.type = kZvLongint;
    reference.longint = static_cast<int32_t>(reinterpret_cast<uintptr_t>(fList.get()));
    Set(variable, std::move(reference));
    return *fList;
  }

  std::unique_ptr<HList> fList = std::make_unique<HList>();
};

TEST_F(ListControlsTest, ShowsAHierarchicalListAndTellsWhatHappensInIt) {
  constexpr int32_t kSelectionChange = 31;
  HList& list = AddList("colours");
  Add(kHierarchicalListDisplay, "colours", kPlace).lookVariant = 6;
  Show();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/list.png");
  EXPECT_EQ(list.owner == nullptr, false);
  Press("colours", {24, 80});
  EXPECT_EQ(HListGetSelectedItem(list)->text, "green");
  const std::vector<int32_t>& events = context->host.events;
  EXPECT_EQ(std::ranges::count(events, kSelectionChange), 1);
  EXPECT_EQ(events.back(), kEventClick);
  context.reset();  // the list outlives the form
  EXPECT_EQ(list.owner, nullptr);
  EXPECT_EQ(list.view.scrollBar, nullptr);
}

TEST_F(ListControlsTest, LivesWithoutItsList) {
  AddList("colours");
  Add(kHierarchicalListDisplay, "colours", kPlace);
  Show();
  fList.reset();
  Draw();
  Press("colours", {24, 80});
  EXPECT_FALSE(Object("colours").CanTakeFocus(FocusReason::kClick));
}

TEST_F(ListControlsTest, AComboBoxTakesChoicesAndTypedTexts) {
  SetTexts("colour", {"red", "green", "blue"});
  Add(kComboBoxDisplay, "colour", {10, 10, 32, 130});
  Show();
  UiClick(window, {20, 120});
  VClic click(Next(1 << kMouseDown), window);
  UiKey("down");
  UiKey("down");
  UiKey("return");
  Object("colour").MouseDown(click);
  TakeAll();
  EXPECT_EQ(ArrayElementText(Get("colour"), 0), "green");
  VText text;
  Object("colour").GetEditText(text);
  EXPECT_TRUE(text.EqualsCString("green"));

  for (const char* key : {"p", "i", "n", "k"}) Key("colour", key);
  EXPECT_TRUE(context->host.ActivateObject(nullptr, FocusReason::kProgram));
  EXPECT_EQ(ArrayElementText(Get("colour"), 0), "pink");
  EXPECT_EQ(Get("colour").array.count, 3);
}

}  // namespace
}  // namespace zv
