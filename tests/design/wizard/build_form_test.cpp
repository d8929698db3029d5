/*
 * Builds forms from recipes over made-up tables and judges them by counting and geometry, not by
 * comparing pictures. The fixture's generators draw tables, field groups and recipes from one
 * random engine, so one more draw in any of them changes what later rounds get. LookAt reduces a
 * built form to a count for each field and a text of faults, which the random test checks. The
 * other tests use small fixed tables, where the expected names and numbers can be told by hand.
 */
#include "design/wizard/build_form.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "design/wizard/sample_store.h"
#include "forms/model/layout/form_preview.h"
#include "forms/model/layout/text_styles.h"
#include "forms/model/records/text_metrics.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

constexpr FieldType kTypes[] = {kAlphaField, kRealField,     kTextField,    kPictureField,
                                kDateField,  kBooleanField,  kIntegerField, kLongintField,
                                kTimeField,  kInteger64Field};
// RandomSample picks from these by an index of 0 to 3, so a fifth kind would not be drawn until
// that range grows.
constexpr FormKind kKinds[] = {FormKind::kEntry, FormKind::kList, FormKind::kPrintedPage,
                               FormKind::kPrintedList};

// A table that no database has.
class LoneTable {
 public:
  // The resource is one TableRecord followed directly by its FieldRecords, and fieldCount has to
  // agree with how many follow.
  explicit LoneTable(const std::vector<FieldRecord>& fields) {
    TableRecord table{};
    table.number = 1;
    table.fieldCount = static_cast<int16_t>(fields.size());
    std::string bytes(reinterpret_cast<const char*>(&table), sizeof table);
    for (const FieldRecord& field : fields)
      bytes.append(reinterpret_cast<const char*>(&field), sizeof field);
    fResource.reset(NewHandleOf(bytes.data(), bytes.size()));
  }
  // The definition is made from the handle that this object owns, so a test keeps the LoneTable in
  // a variable for as long as it uses the definition.
  TableDefinition Get() const { return TableDefinition(fResource.get()); }

 private:
  OwnedHandle fResource;
};

// The record starts zeroed, so relation flags stay 0 unless a test sets them.
FieldRecord Field(std::string_view name, FieldType type, int16_t length = 20) {
  FieldRecord field{};
  field.name = name;
  field.type = type;
  field.length = length;
  field.attributes = kFieldEnterable | kFieldModifiable;
  return field;
}

class BuildFormTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
  }

  int Pick(int lowest, int highest) {
    return std::uniform_int_distribution(lowest, highest)(random);
  }

  LoneTable RandomTable() {
    // One draw in ten allows up to 511 fields, the other nine stop at 40. Big tables come up that
    // way without slowing each round.
    std::vector<FieldRecord> fields(static_cast<size_t>(Pick(0, 9) ? Pick(1, 40) : Pick(1, 511)));
    for (FieldRecord& field : fields) {
      std::string name(static_cast<size_t>(Pick(1, 31)), 'W');
      // Between 'Z' and 'a' ASCII has brackets, the backslash, the caret, the underscore and the
      // backquote, so names aren't made of letters alone.
      for (char& letter : name) letter = static_cast<char>(Pick('A', 'z'));
      field =
          Field(name, kTypes[Pick(0, std::size(kTypes) - 1)], static_cast<int16_t>(Pick(1, 80)));
      // Any mix of attributes may come except the invisible one, because the test counts on each
      // field being placed or reported missing.
      field.attributes = static_cast<uint8_t>(Pick(0, 255) & ~kFieldInvisible);
    }
    return LoneTable(fields);
  }

  // Deals out each field once, in table order, and starts a new group before about one field in
  // eight. When that happens before field 1, the first group stays empty, so BuildForm also gets
  // groups without fields.
  AFieldGroupArray RandomGroups(TableDefinition table) {
    AFieldGroupArray groups(1);
    for (int16_t field = 1; field <= table.FieldCount(); ++field) {
      if (Pick(0, 7) == 0) groups.push_back({.name = Pick(0, 1) ? "Group" : ""});
      groups.back().fields.push_back({0, field});
    }
    return groups;
  }

  AFormSample RandomSample() {
    AFormSample sample = LoadSampleOrPlain(kKinds[Pick(0, 3)], 862);
    // One recipe in three stays as loaded. The others get random option bits, a style and a place
    // for the button bar, in whatever combination comes.
    if (Pick(0, 2) == 0) return sample;
    sample.options = static_cast<uint16_t>(Pick(0, 0xFFFF));
    sample.decorator = static_cast<int16_t>(Pick(1, kLastStyle));
    sample.buttons.position = static_cast<int16_t>(Pick(1, 12));
    return sample;
  }

  // GoogleTest makes a new fixture for each test, so each starts again from seed 7 and a failing
  // round can be repeated.
  std::mt19937 random{7};
};

// Field numbers start at 1, so shown has one slot more than there are fields, and the tests don't
// look at slot 0.
struct Entries {
  std::vector<int> shown;  // how often each field stands in the form
  std::string faults;
};

// Strict comparisons let rectangles touch: with a.right = 50 and b.left = 50, 50 < 50 is false and
// there is no overlap.
bool Overlap(const Rect& a, const Rect& b) {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

// A variable that merely shows text is left out, so such text may touch or cover other things
// without counting as a fault. Other variables, buttons among them, count like fields.
bool TakesInput(const LayoutObject& object) {
  if (object.isHidden) return false;  // the numbers of new rows
  const auto* variable = dynamic_cast<const VarObject*>(&object);
  return variable ? variable->displayType != kShownTextDisplay
                  : dynamic_cast<const FieldObject*>(&object) != nullptr;
}

// Gathers faults as text instead of failing at once, so that one round tells what is wrong with
// its form in several places.
Entries LookAt(const BuiltForm& built, int16_t fieldCount) {
  Entries entries{.shown = std::vector<int>(static_cast<size_t>(fieldCount) + 1)};
  const FormExtent size = ComputeFormSize(built.form);
  for (size_t page = 1; page < built.form.pages.size(); ++page) {
    std::vector<const LayoutObject*> inputs;
    // The objects of page 0 are checked together with those of each other page, so a button there
    // may not cover a field on page 3 either.
    for (const size_t part : {size_t{0}, page})
      for (const ObjectRef& object : built.form.pages[part])
        if (TakesInput(*object)) inputs.push_back(object.get());
    for (const LayoutObject* object : inputs) {
      const Rect& bounds = object->bounds;
      if (bounds.left < 0 || bounds.top < 0 || bounds.right > size.width ||
          bounds.bottom > size.height || bounds.right <= bounds.left || bounds.bottom <= bounds.top)
        entries.faults += std::string(object->name.View()) + " lies outside\n";
      // Comparing addresses keeps an object from meeting itself and names a pair from one side
      // only. Of several objects that it overlaps, just the first one found is named.
      const auto other = std::ranges::find_if(inputs, [&](const LayoutObject* before) {
        return before < object && Overlap(before->bounds, bounds);
      });
      if (other != inputs.end())
        entries.faults += std::string(object->name.View()) + " lies over " +
                          std::string((*other)->name.View()) + "\n";
    }
    for (const ObjectRef& object : built.form.pages[page])
      if (const auto* field = dynamic_cast<const FieldObject*>(object.get());
          field && !field->isHidden)
        ++entries.shown[static_cast<size_t>(field->fieldNumber)];
  }
  // A field that found no room counts as well. One that is neither placed nor reported ends at 0,
  // one that is both at 2, and the random test wants exactly 1.
  for (const ChosenField& field : built.missing) ++entries.shown[static_cast<size_t>(field.field)];
  // Writes the form and reads it back. The handle has to live until Read is done, and besides
  // success only the number of pages is compared.
  const bool isStored = [&] {
    const OwnedHandle stored = built.form.Write();
    FormLayout again;
    return stored && FormLayout::Read(stored.get(), again) == FormError::kNone &&
           again.pages.size() == built.form.pages.size();
  }();
  if (!isStored) entries.faults += "the form can't be stored\n";
  return entries;
}

TEST_F(BuildFormTest, LosesNoFieldAndLaysNoneOverAnother) {
  for (int round = 0; round < 150; ++round) {
    const LoneTable table = RandomTable();
    const AFieldGroupArray groups = RandomGroups(table.Get());
    const AFormSample sample = RandomSample();
    const BuiltForm built = BuildForm(sample, table.Get(), groups);
    const Entries entries = LookAt(built, table.Get().FieldCount());
    SCOPED_TRACE("round " + std::to_string(round) + ", style " + std::to_string(sample.decorator) +
                 ", kind " + std::to_string(static_cast<int>(sample.kind)) + ", options " +
                 std::to_string(sample.options) + ", bar " +
                 std::to_string(sample.buttons.position));
    EXPECT_EQ(entries.faults, "");
    for (size_t field = 1; field < entries.shown.size(); ++field)
      ASSERT_EQ(entries.shown[field], 1) << "field " << field;
    // EXPECT_EQ lets the test go on, so without this the later rounds would add their own messages
    // to the first bad one.
    if (HasFailure()) break;
  }
}

TEST_F(BuildFormTest, LeavesTheNumbersAloneByWhichOthersNameRecords) {
  FieldRecord room = Field("Room", kLongintField), id = Field("ID", kLongintField);
  // This replaces the enterable and modifiable bits that Field has set, so Room is expected to be
  // enterable even without them.
  room.attributes = id.attributes = kFieldUnique;
  id.relationFlags = kRelationTarget;
  const LoneTable table({id, room});
  const AFieldGroupArray groups{{.fields = {{0, 1}, {0, 2}}}};
  const BuiltForm built = BuildForm(LoadSampleOrPlain(FormKind::kEntry, 864), table.Get(), groups);
  for (const ObjectRef& object : built.form.pages[1]) {
    const auto* field = dynamic_cast<const FieldObject*>(object.get());
    if (!field) continue;
    EXPECT_EQ(field->entry->isEnterable, field->name == "Room");
  }
}

// The second record would have 0 as the first one. In lists only what lies in the rows is filled.
TEST_F(BuildFormTest, NumbersNewRecordsAlsoWhereTheirNumberDoesntShow) {
  FieldRecord id = Field("ID", kLongintField);
  id.attributes |= kFieldUnique;
  const LoneTable table({id, Field("Name", kAlphaField)});
  // Only field 2 is chosen, so ID can stand in the form just because BuildForm adds it by itself.
  const AFieldGroupArray groups{{.fields = {{0, 2}}}};
  for (const FormKind kind : {FormKind::kList, FormKind::kEntry}) {
    const BuiltForm built = BuildForm(LoadSampleOrPlain(kind, 862), table.Get(), groups);
    int numbers = 0;
    for (const ObjectRef& object : built.form.pages[1]) {
      const auto* field = dynamic_cast<const FieldObject*>(object.get());
      if (!field || !field->isHidden) continue;
      ++numbers;
      EXPECT_EQ(field->entry->defaultValue, "#N");
      EXPECT_GE(field->bounds.top, built.entry.headerEnd);
      EXPECT_LE(field->bounds.bottom, built.entry.detailEnd);
    }
    EXPECT_EQ(numbers, 1);
  }
}

// Nobody can scroll there. Beside each other, two texts that grow would print each record twice.
TEST_F(BuildFormTest, PrintsWholeTexts) {
  const LoneTable table({Field("Name", kAlphaField), Field("Notes", kTextField),
                         Field("Paid", kBooleanField), Field("More", kTextField),
                         Field("Price", kRealField)});
  const AFieldGroupArray groups{{.fields = {{0, 1}, {0, 2}, {0, 3}, {0, 4}, {0, 5}}}};
  // Takes a field as growing when its multiLine is zero, and gives the names in the order of the
  // page.
  const auto growing = [&](FormKind kind) {
    std::string names;
    const BuiltForm built = BuildForm(LoadSampleOrPlain(kind, 862), table.Get(), groups);
    for (const ObjectRef& object : built.form.pages[1])
      if (const auto* field = dynamic_cast<const FieldObject*>(object.get());
          field && !field->multiLine)
        names += std::string(field->name.View()) + " ";
    return names;
  };
  EXPECT_EQ(growing(FormKind::kPrintedPage), "Notes More ");
  EXPECT_EQ(growing(FormKind::kPrintedList), "More ");
  // The joined names are empty only if neither kind has such a field.
  EXPECT_EQ(growing(FormKind::kEntry) + growing(FormKind::kList), "");
}

// What designers may tell of a form by its recipe.
TEST_F(BuildFormTest, FollowsItsRecipe) {
  const LoneTable table({Field("Name", kAlphaField), Field("Notes", kTextField),
                         Field("Paid", kBooleanField), Field("Price", kRealField)});
  const AFieldGroupArray groups{{.fields = {{0, 1}, {0, 2}, {0, 3}, {0, 4}}}};

  const BuiltForm entry = BuildForm(LoadSampleOrPlain(FormKind::kEntry, 864), table.Get(), groups);
  EXPECT_EQ(entry.form.LastPage(), 1);
  EXPECT_EQ(entry.missing.size(), 0U);
  std::string names;
  for (const ObjectRef& object : entry.form.pages[1])
    if (TakesInput(*object)) names += std::string(object->name.View()) + " ";
  // Buttons are variables that pass TakesInput, so they appear here too, in the order in which the
  // page holds its objects.
  EXPECT_EQ(names, "Name Notes Paid Price bDelete bCancel bOK ");

  AFormSample list = LoadSampleOrPlain(FormKind::kList, 862);
  const BuiltForm wide = BuildForm(list, table.Get(), groups);
  EXPECT_LT(0, wide.entry.headerEnd);
  EXPECT_LT(wide.entry.headerEnd, wide.entry.detailEnd);
  for (const ObjectRef& object : wide.form.pages[1])
    if (dynamic_cast<const FieldObject*>(object.get())) {
      EXPECT_GT(object->bounds.bottom - object->bounds.top, LineHeight(*ShownTextLook(*object)))
          << "accents on capitals are cut";
    }
  // The four fields don't fit into 200. With kStrictWidth the form may not grow for them, so some
  // must end up in missing.
  list.window.width = 200;
  list.Set(kStrictWidth, true);
  const BuiltForm narrow = BuildForm(list, table.Get(), groups);
  EXPECT_GT(narrow.missing.size(), 0U);
  EXPECT_LE(ComputeFormSize(narrow.form).width, 200);
}

}  // namespace
}  // namespace zv
