/*
 * Drives the form editor's property list as a designer would: objects are selected in a
 * LayoutEditor, a row is looked up by name, text goes to its set function, and both the row and
 * the stored object are checked afterwards. An empty answer from set means that the value was
 * taken, other text that it was refused. Rows describe the selection at the moment they are
 * listed, so selecting comes before the lookup, and a row is looked up again after a change.
 * InsertNewObject leaves the new object selected, which is why many tests don't select it
 * themselves.
 */
#include "design/formeditor/properties/property_rows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <set>
#include <string>
#include <utility>

#include "design/formeditor/edit/arrange.h"
#include "design/formeditor/edit/natural_size.h"
#include "design/formeditor/edit/new_looks.h"
#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/properties/more_properties.h"
#include "design/formeditor/properties/property_texts.h"
#include "forms/grid/install_grids.h"
#include "forms/grid/list_box_object.h"
#include "forms/model/layout/object_kinds.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

class PropertyRowsTest : public UiTest {
 protected:
  void SetUp() override {
    // The editor below is a member, so it is built before this runs; resources and the additional
    // properties are there only from here on.
    UiTest::SetUp();
    OpenTestResources();
    RegisterMoreProperties();
  }

  // Two buttons of 40 by 20 on page 1, with left edges at 0 and 50 and so right edges at 40 and
  // 90. Tests count on these numbers, and on a footer that ends at 90.
  static DesignedForm Form() {
    DesignedForm form;
    for (const int16_t left : {0, 50}) {
      auto button = std::make_shared<VarObject>();
      button->displayType = kButtonDisplay;
      // Name and variable start out equal; a left of 0 counts as false and gives bLeft.
      button->name = button->variable = left ? "bRight" : "bLeft";
      button->bounds = {0, left, 20, static_cast<int16_t>(left + 40)};
      form.layout.pages[1].push_back(button);
    }
    form.entry.usage = 2;
    form.entry.footerEnd = 90;
    return form;
  }
  // A name that isn't listed gives an empty row, so a missing row and one that can't be changed
  // both have no set. The row is returned as a copy because the list ends with this call.
  PropertyRow Row(PView name) {
    std::vector<PropertyRow> rows = ListProperties(editor);
    const auto row = std::ranges::find(rows, name, &PropertyRow::name);
    return row == rows.end() ? PropertyRow() : *row;
  }
  // Covers the page the editor is on, and takes the keys first, so that nothing walks the page
  // while the selection changes.
  void SelectAll() {
    std::vector<ObjectKey> keys;
    for (const ObjectRef& object : editor.GetPageObjects()) keys.push_back(object->key);
    editor.Select(std::move(keys));
  }

  // Has no table behind it; tests that need fields make a table of their own.
  LayoutEditor editor{TableDefinition(), 1, Form()};
};

TEST_F(PropertyRowsTest, SetAllSelectedObjectsInOneStep) {
  SelectAll();
  EXPECT_EQ(Row("Width").text, "40");
  // The lefts are 0 and 50; a single dash stands for values that differ, while the common width of
  // 40 is shown as it is.
  EXPECT_EQ(Row("Left").text, "\xD0");
  // Reaches both buttons but makes one step, which carries the name of the row.
  EXPECT_EQ(Row("Width").set("60"), "");
  EXPECT_EQ(editor.GetSteps().GetUndoName(), "Width");
  EXPECT_EQ(Row("Kind").set("Check Box"), "");
  for (const ObjectRef& object : editor.GetPageObjects()) {
    EXPECT_EQ(object->bounds.right - object->bounds.left, 60);
    EXPECT_EQ(static_cast<const VarObject&>(*object).displayType, kCheckBoxDisplay);
  }
  // One Undo for the kind and one for the width. Were each object a step of its own, the form
  // would still count as changed after two.
  editor.Undo();
  editor.Undo();
  EXPECT_FALSE(editor.IsChanged());
}

// Lengths are never below 0 for the designer, whatever is stored.
TEST_F(PropertyRowsTest, AFormEndsBehindItsObjectsOrAtAFixedPlace) {
  // Read again after each set below, so it has to go on referring to the block that the editor
  // changes.
  const FormPropertiesBlock& properties = editor.GetForm().properties;
  EXPECT_EQ(Row("Size").set("As Its Objects"), "");
  // The free space shares a field with the width and is told apart by its sign: 30 behind the
  // objects is stored as -30. The Width row can't be set as long as that holds.
  EXPECT_EQ(Row("Free at the Right").set("30"), "");
  EXPECT_EQ(Row("Free at the Right").text, "30");
  EXPECT_EQ(properties.width, -30);
  EXPECT_FALSE(Row("Width").set);

  EXPECT_EQ(Row("Size").set("Fixed"), "");
  EXPECT_FALSE(Row("Free at the Right").set);
  // The right button begins at 50 and is 40 wide, so a fixed width starts at the place where the
  // objects end now, 50 + 40 = 90.
  EXPECT_EQ(Row("Width").text, "90");  // both buttons
  // Zero is accepted but stored as 1, since only a width above 0 means a fixed place.
  EXPECT_EQ(Row("Width").set("0"), "");
  EXPECT_EQ(properties.width, 1) << "0 would end behind the objects";

  // An object can be chosen by its name. The free space is then 20, stored as -20; the 30 from
  // before doesn't come back.
  EXPECT_EQ(Row("Size").set("bLeft"), "");
  EXPECT_EQ(Row("Size").text, "bLeft");
  EXPECT_EQ(properties.width, -20);
  // No object has this name, so there is nothing the form could end behind.
  EXPECT_NE(Row("Size").set("bMiddle"), "");
}

// What the designer keeps for himself, users neither see nor drag.
TEST_F(PropertyRowsTest, DesignersSayWhichPartsAreForUsers) {
  // No row is used for the stamp; it is written straight into the properties before the rows for
  // users are tried.
  FormEdit(editor, UndoKind::kProperty).Properties().userStamp = 1;
  SelectAll();
  EXPECT_EQ(Row("For Users").set("Yes"), "");
  // Giving objects to users gives them the places too, until the second row takes these back.
  EXPECT_EQ(Row("Places for Users").text, "Yes");
  EXPECT_EQ(Row("Places for Users").set("No"), "");
  // From here the editor treats the designer as a user. Places were kept back, so Left can't be
  // set, while the title and the font can.
  editor.SetForUsers();
  EXPECT_FALSE(Row("Left").set);
  EXPECT_TRUE(Row("Title").set);
  EXPECT_TRUE(Row("Font").set);
}

// A running form knows no groups.
TEST_F(PropertyRowsTest, WhatIsSetForAGroupReachesItsMembers) {
  SelectAll();
  GroupSelection(editor);
  EXPECT_EQ(Row("Hidden").set("Yes"), "");
  EXPECT_EQ(Row("When Wider").set("Moves"), "");
  // Grouping puts the group last on the page, and the cast depends on that.
  const auto& group = static_cast<const GroupObject&>(*editor.GetPageObjects().back());
  ASSERT_FALSE(group.members.empty());
  for (const ObjectRef& member : group.members) {
    EXPECT_TRUE(member->isHidden);
    // Only this bit is compared, because the flags may hold others.
    EXPECT_EQ(member->resizeFlags & kMovesHorizontally, kMovesHorizontally);
  }
  // A member can be selected by its key while it stays in the group. It alone becomes visible, so
  // the members differ and the group's own row has to say so; the row is worked out from the
  // members.
  editor.Select({group.members.front()->key});
  EXPECT_EQ(Row("Hidden").set("No"), "");
  editor.Select({group.key});
  EXPECT_EQ(Row("Hidden").text, kDifferentValues);
}

TEST_F(PropertyRowsTest, TheSizeOfTheFormFollowsTheNameOfItsObject) {
  // The form keeps the name of the object that sets its size, not its key. Renaming the object
  // therefore has to rename that entry as well, or the form would point to nothing.
  editor.Select({editor.GetPageObjects()[0]->key});
  FormEdit(editor, UndoKind::kProperty).Properties().sizeObject = editor.GetPageObjects()[0]->name;
  EXPECT_EQ(Row("Name").set("Corner"), "");
  EXPECT_EQ(editor.GetForm().properties.sizeObject, "Corner");
  // An empty name is no error, but the object still has a name afterwards.
  EXPECT_EQ(Row("Name").set(""), "");
  EXPECT_FALSE(editor.GetPageObjects()[0]->name.IsEmpty());
}

// Others would be gone when the form opens next.
TEST_F(PropertyRowsTest, AListBoxTakesOnlyWhatCanBeStored) {
  auto box = std::make_shared<VLayoutGrid>();
  box->bounds = {30, 0, 90, 90};
  // The editor gets a clone of its own, while the bounds are still read from the box made here.
  const ObjectKey key = InsertNewObject(editor, box->Clone(), box->bounds);
  editor.Select({key});
  EXPECT_EQ(Row("Locked Columns").set("2"), "");
  // Below zero, more than 16 bits hold, more than 32 bits hold, and no number at all. The large
  // ones must be refused and not cut down: 70000 kept in 16 bits would turn into 4464.
  for (const char* refused : {"-5", "70000", "99999999999", "two"})
    EXPECT_NE(Row("Locked Columns").set(refused), "") << refused;
  // A refused value leaves the last good one in place.
  EXPECT_EQ(Row("Locked Columns").text, "2");
}

// Until the form says that they can be renamed.
TEST_F(PropertyRowsTest, RowsOfAListWithBranchesKeepTheirNamesWhateverElseIsSet) {
  editor.Select({InsertNewObject(editor, NewObjectOfTool(kHierarchicalListTool, editor), {})});
  // Enterable is looked at after each switch of Several Rows, once while it is No and once while
  // it is Yes, so a switch that resets it either way is noticed.
  EXPECT_EQ(Row("Several Rows").set("Yes"), "");
  EXPECT_EQ(Row("Enterable").text, "No");
  EXPECT_EQ(Row("Enterable").set("Yes"), "");
  EXPECT_EQ(Row("Several Rows").set("No"), "");
  EXPECT_EQ(Row("Enterable").text, "Yes");
}

TEST_F(PropertyRowsTest, AVariableForThePictureOfAHeaderIsStored) {
  InstallGrids();
  editor.Select({InsertNewObject(editor, NewObjectOfTool(kListBoxTool, editor), {0, 0, 90, 90})});
  editor.SelectColumn(1);
  EXPECT_EQ(Row("Header Picture").set("vSign"), "");
  // The variable goes through the stored bytes into a new form, so what is read at the end can't
  // come from the objects in memory.
  const OwnedHandle stored = editor.GetForm().Write();
  DesignedForm form;
  FormLayout::Read(stored.get(), form.layout);
  editor.ReplaceForm(form);
  // The form was replaced, so the object and its column are selected anew; the list box is still
  // last on the page.
  editor.Select({editor.GetPageObjects().back()->key});
  editor.SelectColumn(1);
  EXPECT_EQ(Row("Header Picture").text, "vSign");
}

TEST_F(PropertyRowsTest, LanguagesHaveNames) {
  InsertNewObject(editor, NewObjectOfTool(kEntryTool, editor), {});
  EXPECT_EQ(Row("Language").set("French (Canada)"), "");
  EXPECT_EQ(Row("Language").text, "French (Canada)");
  // The number Windows uses for this language: 3 * 1024 + 12, where 12 is French and 3 the variant
  // for Canada.
  EXPECT_EQ(static_cast<const VarObject&>(*editor.GetPageObjects().back()).script, 3084);
  EXPECT_NE(Row("Language").set("Klingon"), "");
}

// Nobody types into a button. With several objects all must be able to use a setting.
TEST_F(PropertyRowsTest, ControlsShowWhatMeansSomethingForThem) {
  // A row that isn't listed and one that is listed without a set both count as not offered.
  const auto isOffered = [&](PView name) { return Row(name).set != nullptr; };
  SelectAll();
  for (const char* row : {"Mandatory", "Entry Filter", "Choice List", "Language", "Vertical Bar"})
    EXPECT_FALSE(isOffered(row)) << row;
  EXPECT_TRUE(isOffered("Font"));
  EXPECT_TRUE(isOffered("Click"));
  EXPECT_FALSE(isOffered("Timer")) << "it goes to the form alone";
  InsertNewObject(editor, NewObjectOfTool(kEntryTool, editor), {});
  for (const char* row : {"Entry Filter", "Choice List", "Checks Spelling", "Alignment"})
    EXPECT_TRUE(isOffered(row)) << row;
  for (const char* row : {"Mandatory", "Takes Focus", "Action"})
    EXPECT_FALSE(isOffered(row)) << row;
  // What a variable holds decides its rows: numbers have limits but no spelling.
  EXPECT_EQ(Row("Holds").set("Number"), "");
  EXPECT_FALSE(isOffered("Checks Spelling"));
  EXPECT_TRUE(isOffered("Minimum"));
  // Now the entry is selected together with the buttons, which have no limits, so the row goes
  // although one of the objects could use it.
  SelectAll();
  EXPECT_FALSE(isOffered("Minimum"));
  InsertNewObject(editor, NewObjectOfTool(kPictureButtonTool, editor), {});
  EXPECT_FALSE(isOffered("Font"));
  InsertNewObject(editor, NewObjectOfTool(kComboBoxTool, editor), {});
  EXPECT_TRUE(isOffered("Checks Spelling"));
  EXPECT_FALSE(isOffered("Grows on Paper")) << "it has one line";
  InsertNewObject(editor, NewObjectOfTool(kPopupTool, editor), {});
  EXPECT_TRUE(isOffered("Font"));
  // Without a title there is nothing for a font to act on, but the menu still needs its choices.
  // Switching back shows that the rows are worked out anew each time.
  EXPECT_EQ(Row("Menu Alone").set("Yes"), "");
  EXPECT_EQ(Row("Menu Alone").text, "Yes");
  EXPECT_FALSE(isOffered("Font"));
  EXPECT_TRUE(isOffered("Choice List"));
  EXPECT_EQ(Row("Menu Alone").set("No"), "");
  EXPECT_TRUE(isOffered("Format"));
}

// With the user's separators, whose numbers may look like dates.
TEST_F(PropertyRowsTest, LimitsAreNumbersDatesOrTimes) {
  InsertNewObject(editor, NewObjectOfTool(kEntryTool, editor), {});
  // Looks the row up twice, since the first copy would still hold the text from before the change.
  const auto shownFor = [&](const char* typed) {
    EXPECT_EQ(Row("Minimum").set(typed), "") << typed;
    return Row("Minimum").text;
  };
  EXPECT_EQ(shownFor("5"), "5");
  // Grouping is dropped and the decimal sign kept: -1,005.25 becomes -1005.25. Below, dates are
  // filled up to two digits and times get their seconds.
  EXPECT_EQ(shownFor("-1,005.25"), "-1005.25");
  EXPECT_EQ(shownFor("1,005,025"), "1005025");
  EXPECT_EQ(shownFor("2/3/2004"), "02/03/2004");
  EXPECT_EQ(shownFor("8:30"), "08:30:00");
  // From here the comma is the decimal sign and the point groups thousands.
  std::swap(gSettings.decimalSeparator, gSettings.thousandsSeparator);
  EXPECT_EQ(shownFor("1.005,25"), "1005,25");
  // The point groups digits now, but 12 isn't a group of three, so this is no number and is read
  // as a date. It is shown with the date's own separator.
  EXPECT_EQ(shownFor("1.12.2004"), "01/12/2004");
  // Empty text is accepted and takes the limit away.
  EXPECT_EQ(shownFor(""), "");
  EXPECT_NE(Row("Minimum").set("soon"), "");
}

TEST_F(PropertyRowsTest, DefaultValuesAreStoredForAllDesktops) {
  // Each case is typed on a desktop with decimal comma and day first, stored in a form that
  // belongs to no desktop, then shown there and on one with decimal point and month first. So
  // 5.6.2024 is stored as 2024-06-05 and shown as 05.06.2024 here, 06/05/2024 there. Plain text
  // and the codes with # pass through unchanged. The long integer is 2 to the power of 53, plus 1,
  // which a double would round to its neighbour.
  const struct {
    FieldType type;
    const char *typed, *stored, *shown, *elsewhere;
  } cases[] = {{kRealField, "1.500", "1500", "1500", "1500"},
               {kRealField, "0,125", "0.125", "0,125", "0.125"},
               {kLongintField, "-1.500", "-1500", "-1500", "-1500"},
               {kInteger64Field, "9.007.199.254.740.993", "9007199254740993", "9007199254740993",
                "9007199254740993"},
               {kDateField, "5.6.2024", "2024-06-05", "05.06.2024", "06/05/2024"},
               {kTimeField, "8:30", "08:30:00", "08:30:00", "08:30:00"},
               {kBooleanField, "Yes", "Yes", "Yes", "Yes"},
               {kAlphaField, "1.500", "1.500", "1.500", "1.500"},
               {kDateField, "#D", "#D", "#D", "#D"},
               {kLongintField, "#N", "#N", "#N", "#N"}};
  // Reading and writing a value both look at these global settings at the time of the call, so
  // they have to be right before each set or get.
  const auto useDesktop = [](char decimal, char thousands, char date, DateOrder order) {
    gSettings.decimalSeparator = decimal;
    gSettings.thousandsSeparator = thousands;
    gSettings.dateSeparator = date;
    gSettings.dateOrder = order;
  };
  // One table record with one field record behind it, all zero. The definition works on these
  // bytes, so they must live at least as long as it does.
  const OwnedHandle bytes(NewHandleClear(sizeof(TableRecord) + sizeof(FieldRecord)));
  const TableDefinition table(bytes.get());
  // Fields count from 1, and this makes Field(1) a valid one.
  table->fieldCount = 1;
  // Used without an editor, so it answers with a PropertyFault instead of the text a row gives.
  const ObjectProperty& property = *FindObjectProperty(kDefaultValueProperty);
  constexpr int16_t kVariable = 13;
  for (const auto& c : cases) {
    // The field's type decides how the text is read, so it is set before the property is.
    table.Field(1).type = c.type;
    FieldObject field;
    field.fieldNumber = 1;
    useDesktop(',', '.', '.', kDayMonthYear);
    EXPECT_EQ(property.set(field, c.typed, table), PropertyFault::kNone) << c.typed;
    EXPECT_EQ(field.entry->defaultValue.View(), c.stored);
    EXPECT_EQ(property.get(field, table), PropertyValue(c.shown));
    // The conversion must carry over the stored text, not the shown one, or the value would depend
    // on the desktop it was converted on.
    const auto variable = ConvertObject(field, kVariable, table);
    EXPECT_EQ(static_cast<const VarObject&>(*variable).entry->defaultValue.View(), c.stored);
    // Only the settings change here. The object is the same, which shows that the stored text is
    // enough for any of the two desktops.
    useDesktop('.', ',', '/', kMonthDayYear);
    EXPECT_EQ(property.get(field, table), PropertyValue(c.elsewhere));
  }
  // Read with the settings of the last loop: the comma groups thousands, and a lone 5 is no group;
  // 3000000000 is above the 2147483647 of a Longint; with the month first there is no month 31.
  const std::pair<FieldType, const char*> refused[] = {{kRealField, "1,5"},
                                                       {kLongintField, "3000000000"},
                                                       {kIntegerField, "soon"},
                                                       {kDateField, "31/12/2024"},
                                                       {kBooleanField, "Ja"}};
  for (const auto& [type, typed] : refused) {
    table.Field(1).type = type;
    FieldObject field;
    field.fieldNumber = 1;
    EXPECT_NE(property.set(field, typed, table), PropertyFault::kNone) << typed;
    // The entry settings are made only for a value that is accepted; a refused one leaves the
    // object as it was.
    EXPECT_FALSE(field.entry);
  }
}

// Nobody says what most variables hold.
TEST_F(PropertyRowsTest, DefaultNumbersOfVariablesAreTheSameElsewhere) {
  InsertNewObject(editor, NewObjectOfTool(kEntryTool, editor), {});
  std::swap(gSettings.decimalSeparator, gSettings.thousandsSeparator);
  // Gets the object from the editor after each change and returns a copy of the text, as the view
  // belongs to the object.
  const auto stored = [&](const char* typed) {
    EXPECT_EQ(Row("Default Value").set(typed), "") << typed;
    EXPECT_TRUE(editor.GetSelectedObjects().size() == 1);
    const auto& variable = static_cast<const VarObject&>(*editor.GetSelectedObjects().front());
    return std::string(variable.entry->defaultValue.View());
  };
  // With the point for thousands this is clearly a number, so the grouping goes. The texts after
  // it stay as typed, since the variable may well hold text.
  EXPECT_EQ(stored("1.500"), "1500");
  EXPECT_EQ(stored("0,125"), "0,125");  // is the same everywhere
  EXPECT_EQ(Row("Default Value").text, "0,125");
  EXPECT_EQ(stored("1,5 m"), "1,5 m");
  EXPECT_EQ(stored("A.125"), "A.125");

  gSettings.dateOrder = kDayMonthYear;
  EXPECT_EQ(stored("5.6.2024"), "5.6.2024");
  // Once the type is known, the default that was kept as typed is read as a date: with the day
  // first, 5.6.2024 is the fifth of June.
  EXPECT_EQ(Row("Holds").set("Date"), "");
  const auto& date = static_cast<const VarObject&>(*editor.GetSelectedObjects().front());
  EXPECT_EQ(date.entry->defaultValue.View(), "2024-06-05");
}

TEST_F(PropertyRowsTest, AnotherKindBeginsWithTheUsualPartsOfItsFormat) {
  const ObjectKey key = editor.GetPageObjects()[0]->key;
  editor.Select({key});
  EXPECT_EQ(Row("Title").set("Go"), "");
  // Each call starts from the kind the last one left, so the order of the calls matters. The key
  // stays the same through all of them.
  const auto become = [&](const char* kind) {
    EXPECT_EQ(Row("Kind").set(kind), "");
    return std::string(static_cast<const VarObject&>(*editor.FindObject(key)).format.View());
  };
  // The title moves into the first part and the others get their usual values; the check box then
  // keeps the title alone.
  EXPECT_EQ(become("3D Button"), "Go;;;;1;1;8;;;;");
  EXPECT_EQ(become("Check Box"), "Go");
  // This format has no part for a title, so Go is lost here and doesn't return with the next kind.
  EXPECT_EQ(become("Picture Button"), "2;1;:806;2") << "as solid as it was";
  EXPECT_EQ(become("Highlight Button"), "");
}

TEST_F(PropertyRowsTest, AListOfOneArrayAndAListBoxBecomeEachOther) {
  InstallGrids();
  const ObjectKey key = InsertNewObject(editor, NewObjectOfTool(kArrayTool, editor), {});
  // The variable and the method are what must survive the change of kind in both directions.
  FormEdit(editor, UndoKind::kProperty).Change(key, [](LayoutObject& object) {
    static_cast<VarObject&>(object).variable = "vNames";
    static_cast<VarObject&>(object).objectMethod = 300;
  });
  EXPECT_EQ(Row("Kind").set("List Box"), "");
  // The object is now of another class under the same key, so it is fetched again and its type
  // checked before use.
  const auto box = std::dynamic_pointer_cast<const VLayoutGrid>(editor.FindObject(key));
  ASSERT_TRUE(box);
  ASSERT_EQ(box->settings.columns.size(), 1u);
  // The array moves to the first column, since a list box shows its data by columns.
  EXPECT_EQ(box->settings.columns[0].variable.name.View(), "vNames");
  EXPECT_NE(box->variable.name.View(), "vNames") << "that one says what is selected";
  EXPECT_EQ(box->objectMethod, 300);
  EXPECT_EQ(Row("Kind").set("Scrollable Area"), "");
  const auto& area = static_cast<const VarObject&>(*editor.FindObject(key));
  EXPECT_EQ(area.variable.View(), "vNames");
  EXPECT_EQ(area.objectMethod, 300);
  EXPECT_EQ(area.text.foreColour, kLookForeColour) << "not black on black";

  // The area gets one typed choice, which is enough for the same change of kind to be refused.
  FormEdit(editor, UndoKind::kProperty).Change(key, [](LayoutObject& object) {
    static_cast<VarObject&>(object).choices.emplace(1, "Red");
  });
  EXPECT_NE(Row("Kind").set("List Box"), "") << "it has no place for typed values";
}

TEST_F(PropertyRowsTest, ATextOfSeveralLinesIsWholeInItsRow) {
  InsertNewObject(editor, NewObjectOfTool(kTextTool, editor), {});
  const auto text = [&] {
    return static_cast<const StaticTextObject&>(*editor.GetPageObjects().back()).text;
  };
  EXPECT_EQ(Row("Text").set("One\rTwo"), "");
  // A row has one line, so a line break is shown as a paragraph sign, and that sign becomes a
  // break again when it is typed.
  EXPECT_EQ(Row("Text").text, "One\xA6Two");
  EXPECT_EQ(Row("Text").set("One\xA6Three"), "");
  EXPECT_EQ(text(), "One\rThree");
  EXPECT_EQ(Row("Text").set("One"), "");
  // The text before this was One, without a break, so no sign in the row stood for one and the
  // typed sign is kept as a character. After a text with a break it would have been turned into
  // one, as above.
  EXPECT_EQ(Row("Text").set("\xA6 5"), "");
  EXPECT_EQ(text(), "\xA6 5") << "where it stands for itself";
}

TEST_F(PropertyRowsTest, ASubformSaysWhichRowsArePrinted) {
  InsertNewObject(editor, NewObjectOfTool(kSubformTool, editor), {});
  const auto options = [&] {
    return static_cast<const SubFormObject&>(*editor.GetPageObjects().back()).options;
  };
  // The low five bits belong to other options. Choosing the rows sets 0x20 and must leave them
  // alone.
  const int others = options() & 0x1F;
  EXPECT_EQ(Row("Printed").text, "All Rows");
  EXPECT_EQ(Row("Printed").set("Next Rows on Each Page"), "");
  EXPECT_EQ(Row("Printed").text, "Next Rows on Each Page");
  EXPECT_EQ(options(), others | 0x20);
}

// Each control keeps its settings in the parts of one text.
TEST_F(PropertyRowsTest, PartsOfAControlAreSettingsOfTheirOwn) {
  // One row changes one part and keeps the rest. Some rows are single bits of a number: Numbers
  // takes 2 from 18 and leaves 16, and Rolls Over adds 16 to 66 and gives 82. A text with too few
  // parts, like Go alone, is filled up with the usual ones first.
  const struct {
    DisplayType type;
    const char *before, *row, *value, *after;
  } kCases[] = {
      {kThermometerDisplay, "0;100;10;10;18;##0", "Greatest Value", "40", "0;40;10;10;18;##0"},
      {kThermometerDisplay, "0;100;10;10;18;##0", "Numbers", "No", "0;100;10;10;16;##0"},
      {kDialDisplay, "0;100;10;10;18;##0", "Format of Numbers", "##0%", "0;100;10;10;18;##0%"},
      {kPictureButtonDisplay, "2;1;?5;66;0", "Picture", "vStar", "2;1;vStar;66;0"},
      {kPictureButtonDisplay, "2;1;?5;66;0", "Rolls Over", "Yes", "2;1;?5;82;0"},
      {kPictureMenuDisplay, "1;4;?5;4;4;64", "Picture Rows", "3", "1;3;?5;4;4;64"},
      {kButtonGridDisplay, "2;2", "Columns", "7", "7;2"},
      {kBevelButtonDisplay, "Go;;;4;1;1;8;0;0;0;0;0", "Pop-Up Menu", "On Its Arrow",
       "Go;;;4;1;1;8;0;0;0;2;0"},
      {kBevelButtonDisplay, "Go;;;4;1;1;8;0;0;0;0;0", "Title Stands", "Above",
       "Go;;;2;1;1;8;0;0;0;0;0"},
      {kBevelButtonDisplay, "Go", "Button Style", "Push Button", "Go;;;;1;1;2;;;;"},
  };
  const ObjectKey key = editor.GetPageObjects()[0]->key;
  editor.Select({key});
  for (const auto& each : kCases) {
    {
      // The block ends the edit before the rows are listed.
      FormEdit edit(editor, UndoKind::kKind);
      // Kind and format change together, because the parts have a meaning only for their kind.
      // This also wipes out what the case before left in the object.
      edit.Change(key, [&](LayoutObject& object) {
        static_cast<VarObject&>(object).displayType = each.type;
        static_cast<VarObject&>(object).format = each.before;
      });
    }
    // Stops here if the row is missing, since the next line calls its set.
    ASSERT_TRUE(Row(each.row).set) << each.row;
    EXPECT_EQ(Row(each.row).set(each.value), "");
    EXPECT_EQ(Row(each.row).text, each.value);
    const auto& changed = static_cast<const VarObject&>(*editor.FindObject(key));
    EXPECT_EQ(changed.format.View(), each.after) << each.row;
    EXPECT_EQ(Row("Format").set, nullptr) << "nobody should have to read it";
  }
}

TEST_F(PropertyRowsTest, FormatsOfDatesAndTimesHaveNames) {
  const ObjectKey key = editor.GetPageObjects()[0]->key;
  editor.Select({key});
  EXPECT_EQ(Row("Kind").set("Button"), "");
  // Turns the button into an entry directly, below the rows, so that only the format is under test
  // afterwards.
  FormEdit(editor, UndoKind::kKind).Change(key, [](LayoutObject& object) {
    static_cast<VarObject&>(object).displayType = kEntryDisplay;
  });
  const auto format = [&] {
    return std::string(static_cast<const VarObject&>(*editor.FindObject(key)).format.View());
  };
  EXPECT_EQ(Row("Holds").set("Date"), "");
  EXPECT_EQ(Row("Format").set("Long"), "");
  // Named formats of dates and times are stored as one character whose code is their number;
  // formats of numbers are stored as the text itself.
  EXPECT_EQ(format(), "\x03");
  EXPECT_EQ(Row("Format").text, "Long");
  EXPECT_EQ(Row("Holds").set("Time"), "");
  EXPECT_EQ(Row("Format").set("HH:MM"), "");
  EXPECT_EQ(format(), "\x0A");
  // The code of a time format would be taken for a pattern of digits, so it is cleared when the
  // type changes.
  EXPECT_EQ(Row("Holds").set("Number"), "");
  EXPECT_EQ(format(), "") << "a form of times is none of numbers";
  EXPECT_EQ(Row("Format").set("##0.00"), "");
  EXPECT_EQ(format(), "##0.00");
}

// By which the list knows the chosen one.
TEST_F(PropertyRowsTest, EachPropertyHasANameOfItsOwn) {
  const auto expectNames = [&](const std::string& of) {
    std::set<std::string> names;
    // Rows without a set can't be chosen and may repeat a name; they are skipped before the name
    // is put into the set.
    for (const PropertyRow& row : ListProperties(editor))
      EXPECT_TRUE(!row.set || names.insert(row.name).second) << row.name << " of " << of;
  };
  expectNames("the form");
  for (int16_t tool = kTextTool; tool <= kMatrixTool; ++tool) {
    std::unique_ptr<LayoutObject> object = NewObjectOfTool(tool, editor);
    // Not each number in this range is a tool that makes an object.
    if (!object) continue;
    // Taken before the object is moved into the editor.
    const std::string kind(NameOfKind(KindOfObject(*object)).View());
    editor.Select({InsertNewObject(editor, std::move(object), {0, 0, 90, 90})});
    expectNames(kind);
    editor.SelectColumn(1);
    if (tool == kListBoxTool) expectNames("a column");
  }
}

// Which have other numbers for it.
TEST_F(PropertyRowsTest, AFieldTurnedIntoAVariableHoldsTheSameInTheSameFormat) {
  const OwnedHandle definition(NewHandleClear(sizeof(TableRecord) + sizeof(FieldRecord)));
  const TableDefinition table(definition.get());
  table->fieldCount = 1;
  table.Field(1).type = kTimeField;
  // The editor of the fixture has no table, so this one gets its own with a single field of times.
  LayoutEditor ofTable(table, 1, Form());
  const auto row = [&](PView name) {
    const std::vector<PropertyRow> rows = ListProperties(ofTable);
    // Here the row must exist, as the result of the search isn't checked.
    return *std::ranges::find(rows, name, &PropertyRow::name);
  };
  InsertNewObject(ofTable, NewObjectOfTool(kFieldTool, ofTable), {});
  EXPECT_EQ(row("Format").set("HH:MM"), "");
  // Kind 13 is the variable and 12 the field. The variable takes type and format from the field it
  // came from; on the way back the field's number is not known, so no format is left.
  EXPECT_EQ(row("Kind").set(std::string(NameOfKind(13).View())), "");
  EXPECT_EQ(row("Holds").text, "Time");
  EXPECT_EQ(row("Format").text, "HH:MM");
  EXPECT_EQ(row("Kind").set(std::string(NameOfKind(12).View())), "");
  EXPECT_EQ(row("Format").text, "") << "it shows no field yet";
}

TEST_F(PropertyRowsTest, AFormHasOneDefaultButton) {
  // Walks a copy of the page, as setting the property changes the objects on it.
  for (const ObjectRef& object : PageObjects(editor.GetPageObjects())) {
    editor.Select({object->key});
    EXPECT_EQ(Row("Default Button").set("Yes"), "");
  }
  // The last button is still selected. Giving it the property has taken it from the first one,
  // which is looked at next.
  EXPECT_EQ(Row("Default Button").text, "Yes");
  editor.Select({editor.GetPageObjects().front()->key});
  EXPECT_EQ(Row("Default Button").text, "No");
}

// What has no text keeps out of it, and members of groups follow.
TEST_F(PropertyRowsTest, MenusSetTheLooksOfWhateverHasThem) {
  const auto find = [&](PView name) {
    std::vector<PropertyRow> rows = ListLooks(editor);
    const auto row = std::ranges::find(rows, name, &PropertyRow::name);
    return row == rows.end() ? PropertyRow() : *row;
  };
  SelectAll();
  GroupSelection(editor);
  // A rectangle has no text and the buttons in the group do, so the selection is mixed on purpose:
  // the size goes to the group's members, the line width to whatever has lines.
  InsertNewObject(editor, std::make_unique<RectObject>(), {0, 0, 9, 9});
  SelectAll();
  EXPECT_EQ(find("Size").set("18"), "");
  EXPECT_EQ(find("Line Width").set("3"), "");
  EXPECT_EQ(find("Size").text, "18");
  EXPECT_FALSE(Row("Size").set) << "the list has what all have";
  // Two sets were made, so two steps bring the old size back, whatever the number of objects each
  // of them touched.
  editor.Undo();
  editor.Undo();
  EXPECT_NE(find("Size").text, "18");
  InsertNewObject(editor, NewObjectOfTool(kPictureButtonTool, editor), {});
  EXPECT_FALSE(find("Size").set) << "it shows no text";
}

TEST_F(PropertyRowsTest, MenusWithoutASelectionSayHowNewObjectsBegin) {
  // The numbers under which FindNewLook knows these two properties.
  constexpr int16_t kSize = 20, kLineWidth = 27;
  const auto draw = [&](int16_t tool, PView property) {
    // Draws an object as the tool would and says what one of its rows shows, so the looks are
    // checked on a real object.
    editor.Select({InsertNewObject(editor, NewObjectOfTool(tool, editor), {0, 0, 40, 40})});
    return Row(property).text;
  };
  // Looks for new objects are kept outside the editor. They are remembered here and put back at
  // the end, or later tests would start with 18 and 3.
  const std::string size = FindNewLook(kSize)->text, width = FindNewLook(kLineWidth)->text;
  EXPECT_EQ(draw(kTextTool, "Size"), size);
  EXPECT_EQ(FindNewLook(kSize)->set("18"), "");
  EXPECT_EQ(FindNewLook(kLineWidth)->set("3"), "");
  EXPECT_EQ(FindNewLook(kLineWidth)->text, "3");
  EXPECT_EQ(draw(kTextTool, "Size"), "18");
  EXPECT_EQ(draw(kRectangleTool, "Line Width"), "3");
  EXPECT_EQ(FindNewLook(kSize)->set(size), "");
  EXPECT_EQ(FindNewLook(kLineWidth)->set(width), "");
  EXPECT_EQ(draw(kRectangleTool, "Line Width"), width);
}

TEST_F(PropertyRowsTest, TextsKeepTheirLinesWhenTheseGrow) {
  const ObjectKey key =
      InsertNewObject(editor, NewObjectOfTool(kTextTool, editor), {100, 0, 140, 80});
  const auto height = [&] {
    const Rect& bounds = editor.FindObject(key)->bounds;
    return bounds.bottom - bounds.top;
  };
  // How often the height of the text fits into the box of 40. A larger font must make the box grow
  // so that this number stays.
  const int lines = height() / HeightOfLines(*editor.FindObject(key));
  ASSERT_GT(lines, 1);
  EXPECT_EQ(Row("Size").set("24"), "");
  EXPECT_EQ(height() / HeightOfLines(*editor.FindObject(key)), lines);
  EXPECT_EQ(Row("Text").set("A much longer text"), "");
  // The box shrinks to the height of its text and widens from 80 to beyond 100 for the longer
  // text, all in one step that a single Undo takes back.
  UseNaturalSize(editor);
  EXPECT_EQ(height(), HeightOfLines(*editor.FindObject(key)));
  EXPECT_GT(editor.FindObject(key)->bounds.right, 100);
  editor.Undo();
  EXPECT_EQ(editor.FindObject(key)->bounds.right, 80);
}

TEST_F(PropertyRowsTest, SayWhyAValueIsRefused) {
  SelectAll();
  // No number, below zero, above the 32767 of a coordinate, a number with something behind it, and
  // nothing.
  for (const char* wrong : {"abc", "-5", "40000", "3x", ""})
    EXPECT_NE(Row("Width").set(wrong), "") << wrong;
  EXPECT_NE(Row("Kind").set("Elephant"), "");
  EXPECT_NE(Row("Text or Line").set("#12345"), "");
  // A refused value must not leave an empty step behind, which Undo would then offer.
  EXPECT_FALSE(editor.IsChanged() || editor.GetSteps().CanUndo());
}

TEST_F(PropertyRowsTest, ShowTheFormWithoutASelection) {
  EXPECT_EQ(Row("Title").set("People of \xC7"
                             "Town\xC8"),
            "");
  // Comes from Form(). With nothing selected the rows are those of the form itself.
  EXPECT_EQ(Row("Footer").text, "90");
  EXPECT_EQ(Row("Footer").set("120"), "");
  EXPECT_EQ(editor.GetEntry().footerEnd, 120);
  // Makes two lines with rows of their own, counted from 0.
  EXPECT_EQ(Row("Breaks").set("2"), "");
  EXPECT_EQ(Row("Break 0").set("110"), "") << "each line has a name of its own";
  EXPECT_NE(Row("Break 1").text, "110");
  // Emptying a break removes it and lowers the count from 2 to 1, while the line before it keeps
  // its place. The footer has to exist, so the same is refused for it below.
  EXPECT_EQ(Row("Break 1").set(""), "") << "it goes";
  EXPECT_EQ(editor.GetEntry().breakCount, 1);
  EXPECT_EQ(Row("Break 0").text, "110");
  EXPECT_NE(Row("Footer").set(""), "");
  EXPECT_EQ(Row("Click").set("No"), "");
  // The click is bit 4 of the form's events.
  EXPECT_EQ(editor.GetForm().properties.events >> 4 & 1, 0u);
  EXPECT_EQ(Row("Used For").set("List on Paper"), "");
  EXPECT_EQ(editor.GetEntry().usage, 4);
}

}  // namespace
}  // namespace zv
