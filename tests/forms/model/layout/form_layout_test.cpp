/*
 * Writes forms with FormLayout, reads them back and compares the result with the original, then
 * does the same with bytes that were cut or changed. FormWithAll supplies a form that has
 * something in most places, and BytesOf turns a stored handle into a string that tests can search,
 * cut and compare. Reading fills the form as far as it gets and reports trouble through a
 * FormError, so several tests check both the error and what was kept.
 */
#include "forms/model/layout/form_layout.h"

#include <gtest/gtest.h>

#include "tests/forms/model/layout/stored_kinds.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

// The size comes from the handle and not from a terminator, because stored forms contain zero
// bytes. An empty handle gives an empty string.
std::string BytesOf(const OwnedHandle& stored) {
  return stored ? std::string(*stored, static_cast<size_t>(GetHandleSize(stored.get()))) : "";
}

std::shared_ptr<VarObject> Variable(PView name) {
  auto object = std::make_shared<VarObject>();
  object->name = name;
  object->variable = name;
  return object;
}

// The values differ from one another where they can, and one is negative, so that a mixed-up field
// or a lost sign shows when the form is compared. Page 0 is left empty.
FormLayout FormWithAll() {
  FormLayout form;
  form.pages.resize(3);
  form.nameCounters[9] = 7;
  FormPropertiesBlock& block = form.properties;
  block.windowTitle = "Title";
  block.look = 3;
  block.inheritedTable = 2;
  block.inheritedForm = "Base";
  block.width = 300;
  block.height = -12;
  block.minimumWidth = 100;
  block.userStamp = 12345;
  block.horizontalResolution = 72;
  block.paper = {1, 2, 3, 4};
  block.layers[9] = {"Hints", false, true};
  block.currentLayer = 9;
  block.keepsDirection = true;

  auto group = std::make_shared<GroupObject>();
  group->members = {std::make_shared<OvalObject>(), Variable("inner")};
  auto list = Variable("list");
  list->choices = {{PStr<255>("one"), PStr<255>("two")}};
  list->themes = {5, 9};
  list->valueType = 4;
  // The rules are optional: emplace creates them and sets the minimum in one go, and the line for
  // the maximum relies on their being there.
  list->entry.emplace().minimum = {.type = EntryLimit::kDate, .date = {24, 12, 1999}};
  list->entry->maximum = {.type = EntryLimit::kReal, .number = 1.5};
  auto text = std::make_shared<StaticTextObject>();
  text->text = "words";
  form.pages[1] = {group, text, list};
  form.pages[2] = {std::make_shared<MatrixObject>()};
  return form;
}

class FormLayoutTest : public testing::Test {
 protected:
  FormLayoutTest() { OpenTestResources(); }

  static FormError Read(const std::string& bytes, FormLayout& form) {
    return FormLayout::Read(OwnedHandle(NewHandleOf(bytes.data(), bytes.size())).get(), form);
  }
};

TEST_F(FormLayoutTest, KeepsAllThatItWrites) {
  const FormLayout form = FormWithAll();
  const std::string stored = BytesOf(form.Write());
  FormLayout again;
  ASSERT_EQ(Read(stored, again), FormError::kNone);
  EXPECT_EQ(again.properties, form.properties);
  EXPECT_EQ(again.nameCounters, form.nameCounters);
  ASSERT_EQ(again.pages.size(), 3u);
  ASSERT_EQ(again.pages[1].size(), 3u);
  const auto& group = dynamic_cast<const GroupObject&>(*again.pages[1][0]);
  ASSERT_EQ(group.members.size(), 2u);
  EXPECT_EQ(group.members[1]->name, "inner");
  const auto& list = dynamic_cast<const VarObject&>(*again.pages[1][2]);
  EXPECT_EQ(list.themes, (std::vector<int32_t>{5, 9}));
  EXPECT_EQ(list.choices->at(1), "two");
  EXPECT_EQ(list.valueType, 4);
  EXPECT_EQ(list.entry, dynamic_cast<const VarObject&>(*form.pages[1][2]).entry);
  // Writing the form that was read must give the same bytes again. This also covers stored fields
  // that aren't compared one by one above.
  EXPECT_EQ(BytesOf(again.Write()), stored);
}

// Each object has look and font in front only where they differ from the last ones.
TEST_F(FormLayoutTest, StoresSharedSettingsOnce) {
  // Finds the id anywhere in the bytes, so the texts of the forms counted here must not contain
  // it.
  const auto count = [](const FormLayout& form, std::string_view id) {
    const std::string stored = BytesOf(form.Write());
    int found = 0;
    for (size_t at = stored.find(id); at != std::string::npos; at = stored.find(id, at + 1))
      ++found;
    return found;
  };
  auto red = std::make_shared<RectObject>();
  red->drawing.foreColour = 0xFF0000;
  auto sheet = std::make_shared<StaticTextObject>(),
       sameSheet = std::make_shared<StaticTextObject>();
  sheet->textLook.size = sameSheet->textLook.size = 13;
  sheet->styleSheet = sameSheet->styleSheet = 4;
  // The font differs, yet no further FONT is stored: both texts name style sheet 4, and that
  // settles the font.
  sameSheet->textLook.font = 99;
  FormLayout form;
  form.pages[1] = {red, red, std::make_shared<RectObject>(), sheet, sameSheet};
  EXPECT_EQ(count(form, "DRAW"), 3) << "that of all forms, red, and the first one again";
  EXPECT_EQ(count(form, "FONT"), 2) << "a style sheet has a font of its own";
}

TEST_F(FormLayoutTest, ShowsWhatIsSoundOfADamagedForm) {
  const std::string whole = BytesOf(FormWithAll().Write());
  size_t most = 0;
  // Cuts the form at each length short of the whole. The error must be reported each time, while
  // page 1 may only gain objects as more bytes are there.
  for (size_t length = 0; length < whole.size(); ++length) {
    FormLayout form;
    ASSERT_EQ(Read(whole.substr(0, length), form), FormError::kDamaged) << length;
    // Must hold before page 1 is looked at, even when not a single byte was given.
    ASSERT_GE(form.pages.size(), 2u);
    EXPECT_GE(form.pages[1].size(), most) << length;
    most = std::max(most, form.pages[1].size());
  }
  EXPECT_EQ(most, 3u);
}

TEST_F(FormLayoutTest, TellsWhatItDoesntKnow) {
  std::string stored = BytesOf(FormWithAll().Write());
  // Four characters replace four, so the stored lengths stay right and the reader meets an intact
  // object of an unknown kind. Page 1 keeps its three objects.
  stored.replace(stored.find("GRID"), 4, "NEW?");
  FormLayout form;
  EXPECT_EQ(Read(stored, form), FormError::kUnknownObject);
  EXPECT_EQ(form.pages[1].size(), 3u);

  FormLayout deep;
  auto object = std::make_shared<GroupObject>();
  for (int depth = 0; depth < 100; ++depth) {
    auto outer = std::make_shared<GroupObject>();
    // Puts the previous group into the new one and makes the new one current. After 100 rounds
    // there are 101 groups, one inside the other.
    outer->members = {std::exchange(object, outer)};
  }
  deep.pages[1] = {object};
  EXPECT_EQ(Read(BytesOf(deep.Write()), form), FormError::kNestedTooDeep);
}

TEST_F(FormLayoutTest, CopiedObjectsBringTheirMethods) {
  auto button = Variable("button"), plain = Variable("plain");
  button->objectMethod = 77;
  auto group = std::make_shared<GroupObject>();
  group->members = {plain, button};
  // Supplies the code for a method's number, so the copy holds the code itself and doesn't depend
  // on the form it came from.
  const auto methods = [](int16_t id) { return "code of " + std::to_string(id); };
  const OwnedHandle stored = StoredObjects::Write({group}, {.methods = methods});
  StoredObjects copied;
  ASSERT_EQ(StoredObjects::Read(stored.get(), copied), FormError::kNone);
  ASSERT_EQ(copied.objects.size(), 1u);
  const auto& members = dynamic_cast<const GroupObject&>(*copied.objects[0]).members;
  ASSERT_EQ(copied.methods.size(), 1u);
  // The method names its object by the key that the object has in the copy. The member without a
  // method adds no entry, so one is found although the group has two.
  EXPECT_EQ(copied.methods[0].object, members.at(1)->key);
  EXPECT_EQ(copied.methods[0].bytes, "code of 77");
  FormLayout form;
  // Stored objects and forms are told apart when read, so a copy can't be opened as an empty form.
  EXPECT_EQ(FormLayout::Read(stored.get(), form), FormError::kDamaged) << "this is no form";
}

}  // namespace
}  // namespace zv
