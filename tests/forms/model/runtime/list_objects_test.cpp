/*
 * Covers two helpers of list objects: the one that fills an array variable from the choices of its
 * object, and the one that finds the hierarchical list whose number a variable holds. Filling
 * depends on the display type and keeps the current element while it exists. Finding also claims
 * the list for one owner, and others get null until it is detached.
 */
#include "forms/model/runtime/list_objects.h"

#include "forms/model/runtime/control_kinds.h"
#include "lang/values/array_value.h"
#include "tests/forms/model/runtime/test_context.h"

namespace zv {
namespace {

TEST_F(FormTest, BeginsWithTheChoicesOfItsLists) {
  InstallFormControls();
  AddVariable("kind", {}, kDropDownListDisplay).choices = {"customer", "supplier", "partner"};
  AddVariable("plain", {}, kDropDownListDisplay);
  AddVariable("text").choices = {"no list"};
  ASSERT_TRUE(Load());
  // Fills the variable of "kind" and makes its first element current. "plain" has no choices and
  // "text" is no list, so both variables stay undefined.
  context->PrepareObjectsForRecord();
  EXPECT_EQ(TextsOf(Variable("kind")),
            (std::vector<std::string>{"customer", "supplier", "partner"}));
  EXPECT_EQ(Variable("kind").array.current, 1);
  EXPECT_EQ(Variable("plain").type, kZvUndefined);
  EXPECT_EQ(Variable("text").type, kZvUndefined);

  // The assignment chooses the second element, and filling the array again must keep that choice.
  Run("kind:=2");
  FillListObjectFromArray(Object("kind"), ArrayUse::kShowsOne);
  EXPECT_EQ(Variable("kind").array.current, 2);
  // With one choice left, element 2 is gone and the current element falls back to 0, none.
  AsActiveRecord(&Object("kind").GetRecord())->choices->resize(1);
  FillListObjectFromArray(Object("kind"), ArrayUse::kShowsOne);
  EXPECT_EQ(Variable("kind").array.current, 0) << "that element is gone";
}

TEST_F(FormTest, FindsTheListOfItsVariable) {
  // Two owners that do nothing, as only their identity matters here.
  struct Owner final : ListOwner {
    void SetActiveEditor(VFrameTextEdit*) override {}
    void Invalidate() override {}
  } first, second;
  AddVariable("list", {}, kHierarchicalListDisplay);
  ASSERT_TRUE(Load());
  // The variable is still undefined, so there is nothing to find.
  EXPECT_EQ(GetObjectHierList(Object("list"), &first), nullptr);
  const auto list = std::make_unique<HList>();
  Object("list").SetLongValue(AddrToRef(list.get()));
  // The first successful call makes its caller the owner.
  EXPECT_EQ(GetObjectHierList(Object("list"), &first), list.get());
  EXPECT_EQ(GetObjectHierList(Object("list"), &second), nullptr) << "another object shows it";
  // A number that belongs to no list must give null and not be used as an address.
  Object("list").SetLongValue(12345);
  EXPECT_EQ(GetObjectHierList(Object("list"), &first), nullptr);
  // The claim of the local owner is given back by hand before owner and list go out of scope.
  HListDetachOwner(*list, &first);
}

}  // namespace
}  // namespace zv
