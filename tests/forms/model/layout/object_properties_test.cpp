/*
 * Checks how layout objects are edited through their properties, and how whole layouts are named
 * and put in entry order. A property is looked up by number; its get yields a value or nothing for
 * an object, and its set changes the object or returns a fault. The geometry tests use rectangles
 * in the order top, left, bottom, right. The later tests convert an object to another kind, and
 * fill page 1 of a FormLayout for ObjectNames and SortEntryOrder to work on.
 */
#include "forms/model/layout/object_properties.h"

#include <gtest/gtest.h>

#include "forms/model/layout/entry_order.h"
#include "forms/model/layout/object_kinds.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/layout/object_places.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class ObjectPropertiesTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
  }

  // The bounds are 80 wide and 30 high, so setting any one edge or extent to the value it already
  // has must leave a valid rectangle.
  static std::vector<std::unique_ptr<LayoutObject>> AllKinds() {
    std::vector<std::unique_ptr<LayoutObject>> all;
    for (const int32_t id : {"RECT"_4, "LINE"_4, "GRID"_4, "TEXT"_4, "GRPB"_4, "PICT"_4, "GRUP"_4,
                             "MULT"_4, "FILD"_4, "VAR "_4}) {
      all.push_back(NewObjectForChunk(id));
      all.back()->bounds = {10, 20, 40, 100};
    }
    return all;
  }
};

// What an object offers it also takes: the value that it has changes nothing.
TEST_F(ObjectPropertiesTest, TakeTheirOwnValues) {
  for (const auto& object : AllKinds()) {
    for (const ObjectProperty& property : ObjectProperties()) {
      const auto value = property.get(*object, {});
      // The field property is left out because it needs a structure, and this fixture sets up
      // none.
      const bool needsStructure = property.number == kFieldProperty;
      // No value means that this kind of object doesn't have the property.
      if (!value || needsStructure) continue;
      EXPECT_EQ(property.set(*object, *value, {}), PropertyFault::kNone) << property.number;
      EXPECT_EQ(property.get(*object, {}), value) << property.number;
    }
    EXPECT_EQ(object->bounds, (Rect{10, 20, 40, 100}));
  }
}

// Whose rows can be renamed is told by the list, until the form says so.
TEST_F(ObjectPropertiesTest, AListWithBranchesIsEnterableOnceItIsSet) {
  VarObject list;
  const ObjectProperty& enterable = *FindObjectProperty(kEnterableProperty);
  EXPECT_EQ(enterable.get(list, {}), PropertyValue(1));
  list.displayType = kHierarchicalListDisplay;
  EXPECT_EQ(enterable.get(list, {}), PropertyValue(0));
  EXPECT_EQ(enterable.set(list, PropertyValue(1), {}), PropertyFault::kNone);
  EXPECT_EQ(enterable.get(list, {}), PropertyValue(1));
  // Setting the property creates the entry settings, and from then on they outweigh what the
  // display type implies.
  EXPECT_TRUE(list.entry && list.entry->isEnterable);
}

TEST_F(ObjectPropertiesTest, RefuseWhatLeavesNoObject) {
  // Coordinates have 16 bits, so the largest is 32767. Left 32760 is refused although it fits by
  // itself: the width of 80 is kept, and the right edge would be 32840. Right 20 equals the left
  // edge and would leave a width of 0. Top 0 moves the object and keeps its height of 30, so the
  // bottom becomes 30.
  struct Case {
    PropertyNumber property;
    int32_t value;
    PropertyFault fault;
    Rect bounds;
  } constexpr kCases[] = {
      {kWidthProperty, 0, PropertyFault::kTooSmall, {10, 20, 40, 100}},
      {kWidthProperty, -5, PropertyFault::kTooSmall, {10, 20, 40, 100}},
      {kWidthProperty, 40000, PropertyFault::kTooLarge, {10, 20, 40, 100}},
      {kLeftProperty, 32760, PropertyFault::kTooLarge, {10, 20, 40, 100}},
      {kRightProperty, 20, PropertyFault::kTooSmall, {10, 20, 40, 100}},
      {kWidthProperty, 5, PropertyFault::kNone, {10, 20, 40, 25}},
      {kTopProperty, 0, PropertyFault::kNone, {0, 20, 30, 100}},
  };
  for (const Case& c : kCases) {
    RectObject object;
    object.bounds = {10, 20, 40, 100};
    EXPECT_EQ(FindObjectProperty(c.property)->set(object, c.value, {}), c.fault) << c.value;
    // After a refusal the table expects the bounds from before, so a set must not change the
    // object halfway.
    EXPECT_EQ(object.bounds, c.bounds) << c.value;
  }
}

TEST_F(ObjectPropertiesTest, LinesKeepTheirDirection) {
  LineObject line;
  line.bounds = {40, 100, 10, 20};  // to the left and up
  // The smaller horizontal end, 20, stays where it is and the larger one moves from 100 to 70. The
  // ends aren't swapped, as that would mirror the line.
  FindObjectProperty(kWidthProperty)->set(line, 50, {});
  EXPECT_EQ(line.bounds, (Rect{40, 70, 10, 20}));
  // The middle of the line from (40, 70) to (10, 20). The next point lies near the opposite
  // diagonal and would be hit if the direction were lost.
  EXPECT_TRUE(HitsObject(line, {25, 45}));
  EXPECT_FALSE(HitsObject(line, {15, 65}));
}

TEST_F(ObjectPropertiesTest, GroupsTakeTheirMembersAlong) {
  GroupObject group;
  auto member = std::make_shared<RectObject>();
  member->bounds = {10, 20, 20, 40};
  group.members = {member};
  group.bounds = {10, 20, 40, 100};
  // From 80 to 160 is a factor of 2, so the member, which starts at the group's left edge, grows
  // from 20 to 40 wide and ends at 60.
  FindObjectProperty(kWidthProperty)->set(group, 160, {});
  EXPECT_EQ(group.members[0]->bounds, (Rect{10, 20, 20, 60}));
  // The group now holds a changed copy of its member; whoever still has the old pointer sees the
  // old bounds.
  EXPECT_EQ(member->bounds.right, 40) << "versions don't change";
}

TEST_F(ObjectPropertiesTest, AnotherKindKeepsWhatBothHave) {
  constexpr int16_t kButton = 14, kCheckBox = 20, kField = 12;
  VarObject button;
  button.displayType = kDefaultButtonDisplay;
  button.name = button.variable = "bPaid";
  button.bounds = {10, 20, 30, 100};
  button.SetMethods({7});
  const auto title = [](const LayoutObject& object) {
    return FindObjectProperty(kTitleProperty)->get(object, {});
  };
  // The title goes in and out through its property, so the test doesn't depend on where each kind
  // keeps it.
  FindObjectProperty(kTitleProperty)->set(button, "Paid", {});
  ASSERT_EQ(KindOfObject(button), kButton);
  const auto box = ConvertObject(button, kCheckBox, {});
  ASSERT_TRUE(box);
  EXPECT_EQ(KindOfObject(*box), kCheckBox);
  EXPECT_EQ(box->key, button.key);
  EXPECT_EQ(box->bounds, button.bounds);
  EXPECT_EQ(box->GetMethods(), button.GetMethods());
  EXPECT_EQ(title(*box), title(button));
  EXPECT_EQ(static_cast<VarObject&>(*box).variable, "bPaid");
  EXPECT_EQ(KindOfObject(*ConvertObject(button, kField, {})), kField);
}

TEST_F(ObjectPropertiesTest, NewNamesAreFree) {
  FormLayout form;
  // The last name is 31 digits long, more than a 64-bit integer can hold, and must not upset the
  // numbering.
  for (const char* name : {"Button", "Field12", "1234567890123456789012345678901"}) {
    auto object = std::make_shared<VarObject>();
    object->name = name;
    form.pages[1].push_back(object);
  }
  ObjectNames names(form);
  EXPECT_EQ(names.MakeUniqueObjectName("Button"), "Button1");
  // The second request gets another number, since a name counts as taken once it has been handed
  // out.
  EXPECT_EQ(names.MakeUniqueObjectName("Button"), "Button2");
  // Digits at the end are dropped before counting starts at 1. Case matters as well: "button" is
  // free beside "Button".
  EXPECT_EQ(names.MakeUniqueObjectName("Field12"), "Field1");
  EXPECT_EQ(names.MakeUniqueObjectName("button"), "button");
  EXPECT_EQ(names.MakeUniqueObjectName("a\tb"), "ab");
}

// No object covers another one that it didn't cover before.
TEST_F(ObjectPropertiesTest, EntryOrderFollowsTheEye) {
  const auto add = [](FormLayout& form, std::shared_ptr<LayoutObject> object, PView name,
                      const Rect& bounds) {
    object->name = name;
    object->bounds = bounds;
    form.pages[1].push_back(std::move(object));
  };
  const auto order = [](const FormLayout& form) {
    std::string names;
    for (const ObjectRef& object : form.pages[1]) names += object->name.View();
    return names;
  };
  FormLayout form;
  add(form, std::make_shared<VarObject>(), "c", {50, 0, 60, 10});
  add(form, std::make_shared<StaticTextObject>(), "t", {200, 0, 210, 10});
  add(form, std::make_shared<VarObject>(), "b", {3, 50, 13, 60});
  add(form, std::make_shared<VarObject>(), "a", {0, 0, 10, 10});
  SortEntryOrder(form);
  // "a" and "b" overlap vertically and count as one row, read from left to right, and "c" follows
  // below. The static text takes no part and keeps the second place.
  EXPECT_EQ(order(form), "atbc");

  FormLayout panels;
  add(panels, std::make_shared<VarObject>(), "low", {50, 0, 60, 10});
  add(panels, std::make_shared<RectObject>(), "Panel", {0, 0, 100, 100});
  add(panels, std::make_shared<VarObject>(), "high", {10, 0, 20, 10});
  SortEntryOrder(panels);
  // By position "high" would come first, but Panel would then follow it in the list and cover it,
  // so the order stays.
  EXPECT_EQ(order(panels), "lowPanelhigh");
}

}  // namespace
}  // namespace zv
