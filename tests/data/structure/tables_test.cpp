/*
 * Checks how table definitions come out of the structure's resources, how they are laid out, named
 * and listed, and how references to fields and forms are resolved. The tests on tables start from
 * the database of their fixture, with People and Firms in it. They change loaded definitions,
 * resource bytes or host hooks in place, then ask again through the public functions. The last
 * test builds a table with a list of forms by hand and needs no database.
 */
#include "data/structure/tables.h"

#include "data/structure/design_process.h"
#include "data/structure/form_reference.h"
#include "data/structure/structure_prefs.h"
#include "data/structure/title_lists.h"
#include "data/structure/visible_lists.h"
#include "tests/data/database_test.h"

namespace zv {
namespace {

using TablesTest = DatabaseTest;

TEST_F(TablesTest, ComeWithTheirSubtables) {
  ASSERT_EQ(CountTables(), 2);
  EXPECT_EQ(GetTableName(kPeople), "People");
  EXPECT_FALSE(GetTable(3));
  // Subtable takes the number of a field, not a count of subtables: field 4 of People holds one,
  // and field 1 gives an empty definition.
  const TableDefinition people = GetTable(kPeople), phones = people.Subtable(4);
  ASSERT_TRUE(phones);
  EXPECT_EQ(people->number, kPeople);
  EXPECT_EQ(phones->number, 0);
  EXPECT_EQ(phones.Field(2).name, "Number");
  EXPECT_FALSE(people.Subtable(1));

  EXPECT_EQ(FindOwningTable(phones), people);
  EXPECT_EQ(FindOwningTable(people), people);
  EXPECT_TRUE(GetTable(kFirms).Field(1).relationFlags & kRelationTarget);

  // A subtable has number 0, so a reference names the owning table, the field there that holds the
  // subtable, and then the path down: People, field 4, one step, field 2. ResolveFieldToken walks
  // the same way back.
  const ZvFieldReference reference = MakeFieldReference(phones, 2);
  EXPECT_EQ(reference.table, kPeople);
  EXPECT_EQ(reference.field, 4);
  EXPECT_EQ(reference.depth, 1);
  EXPECT_EQ(reference.path[0], 2);
  const FieldPlace place = ResolveFieldToken(reference);
  EXPECT_EQ(place.definition, phones);
  EXPECT_EQ(place.field, 2);
  EXPECT_FALSE(ResolveFieldToken({9, kPeople, 0, {}}));
  EXPECT_FALSE(ResolveFieldToken({3, kPeople, 1, {2}})) << "the field has no subtable";
  // The field and the first step are those of the good reference above, so it is the depth of 6
  // that has this one refused.
  EXPECT_FALSE(ResolveFieldToken({4, kPeople, 6, {2}}));
}

TEST_F(TablesTest, LayoutGivesEachFieldItsPlace) {
  const TableDefinition firms = GetTable(kFirms);
  ComputeRecordLayout(firms);
  // The differences are the widths: 4, 2, 6, 10, 0, 2 and, up to the data size of 26, 2. The fifth
  // field takes no room, so the sixth shares its offset of 22.
  const int16_t offsets[] = {0, 4, 6, 12, 22, 22, 24};
  for (int16_t i = 1; i <= 7; ++i) EXPECT_EQ(firms.Field(i).offset, offsets[i - 1]) << i;
  EXPECT_EQ(firms->dataSize, 26);
  EXPECT_TRUE(firms->hasHandles);
  EXPECT_FALSE(firms->hasSubtables);
}

TEST_F(TablesTest, DamagedDefinitionsAreRefused) {
  // Static because the hook below captures nothing.
  static int16_t message = 0;
  gLanguageHost.ReportError = [](int16_t number, int16_t) { message = number; };
  const Handle definition = FetchResource("FIZv"_4, kPeople);
  // This handle is the resource that LoadTables reads, so one missing byte is enough to damage
  // People. The sound table goes too: none is left afterwards.
  SetHandleSize(definition, GetHandleSize(definition) - 1);
  EXPECT_FALSE(LoadTables());
  EXPECT_EQ(message, 3);
  EXPECT_TRUE(StopFlag());
  EXPECT_EQ(CountTables(), 0);
}

TEST_F(TablesTest, ThoseInUseStayWhenTheyCantBeLoadedAgain) {
  const TableDefinition people = GetTable(kPeople);
  gStructure.GetResource = [](ResType type, int16_t id) {
    return type == "FIZv"_4 ? nullptr : FetchResource(type, id);
  };
  ReloadTables();
  EXPECT_EQ(GetTable(kPeople), people);

  // Now the definitions can be read but the settings can't, so the reload has to fail without
  // having replaced anything.
  gStructure.GetResource = [](ResType type, int16_t id) {
    return type == "PRZv"_4 ? nullptr : FetchResource(type, id);
  };
  ReloadTables();
  EXPECT_EQ(CountTables(), 2) << "without the new settings, the old ones hold";
  EXPECT_EQ(GetTable(kPeople), people);
  StopFlag() = false;
}

TEST_F(TablesTest, MoreThanCanBeNumberedAreRefused) {
  // The count is written into the stored settings, which LoadTables meets before it looks at a
  // definition.
  HPtr<StructurePrefs>(FetchResource("PRZv"_4, 0))->tableCount = 256;
  EXPECT_FALSE(LoadTables());
  EXPECT_EQ(PendingRuntimeError(), kNoReplyError);
  EXPECT_FALSE(StopFlag()) << "no table was tried";
}

TEST_F(TablesTest, TitlesReplaceNamesAndOrder) {
  const TableDefinition firms = GetTable(kFirms), people = GetTable(kPeople);
  EXPECT_EQ(GetFieldDisplayName(firms, 2), "Name");
  // The list is returned by reference, so what is assigned below shows at once in the lookups.
  TitleList& titles = GetOrCreateTitleList(firms, TitleSet::kOrdinary);
  EXPECT_EQ(GetTableDisplayName(firms), "Firms") << "an empty title";
  titles.title = "Companies";
  titles.hasFieldTitles = true;
  // Each pair is a title and the number of its field, and their order is the order shown: Town (2)
  // comes before Number (1).
  titles.fields = {{"Town", 2}, {"Number", 1}};
  EXPECT_EQ(GetTableDisplayName(firms), "Companies");
  EXPECT_EQ(GetFieldDisplayName(firms, 1), "Number");
  EXPECT_EQ(GetFieldDisplayName(firms, 3), "") << "it isn't shown";
  EXPECT_EQ(GetFieldDisplayName(firms, 3, TitleSet::kStarred), "Since");

  std::vector<VisibleTable> tables = BuildVisibleTableList(ListOrder::kTitles);
  ASSERT_EQ(tables.size(), 2u) << "titles of fields hide no other table";
  EXPECT_EQ(tables[0].fields, (std::vector<int16_t>{2, 1}));

  GetOrCreateTitleList(people, TitleSet::kOrdinary);
  // Only the tables passed here stay shown. Firms loses its title list, while the order of the
  // structure still gives both tables.
  ShowTitledTables(TitleSet::kOrdinary, std::vector{people});
  EXPECT_EQ(BuildVisibleTableList(ListOrder::kTitles).size(), 1u);
  EXPECT_EQ(BuildVisibleTableList(ListOrder::kStructure).size(), 2u);
  EXPECT_FALSE(FindTitleList(firms, TitleSet::kOrdinary));
  EXPECT_TRUE(IsTableShown(people) && !IsTableShown(firms));
}

TEST_F(TablesTest, InvisibleFieldsAreForDesignersOnly) {
  const TableDefinition people = GetTable(kPeople);
  // This leaves field 4, the one with the subtable, which doesn't count as a plain field.
  for (int16_t field = 1; field <= 3; ++field) people.Field(field).attributes |= kFieldInvisible;
  EXPECT_TRUE(TableHasNoPlainField(kPeople));
  EXPECT_EQ(BuildVisibleFieldList(people, ListOrder::kStructure), std::vector<int16_t>{4});
  GetOrCreateTitleList(people, TitleSet::kOrdinary);
  ShowTitledTables(TitleSet::kOrdinary, std::vector{people});
  EXPECT_TRUE(BuildVisibleTableList(ListOrder::kTitles).empty());
  // Nothing but the host's answer changes here, so the lists must ask for it each time they are
  // built.
  gStructureHost.IsDesignProcess = [] { return true; };
  EXPECT_EQ(BuildVisibleTableList(ListOrder::kTitles).size(), 1u);
  EXPECT_EQ(BuildVisibleFieldList(people, ListOrder::kStructure).size(), 4u);
}

TEST(FormReferenceTest, PositionsOutsideTheListMeanTheLastForm) {
  const OwnedHandle forms(NewHandleClear(sizeof(FormListRecord) + 3 * sizeof(FormRecord)));
  HPtr<FormListRecord>(forms.get())->count = 3;
  const OwnedHandle resource(NewHandleClear(sizeof(TableRecord)));
  const TableDefinition table(resource.get());
  // The table holds the plain handle only; the OwnedHandle still owns the list and is declared
  // first, so it goes last.
  table->forms = forms.get();
  for (int16_t i = 1; i <= 3; ++i) table.Form(i).id = static_cast<int16_t>(10 * i);

  FormReference reference;
  InitFormReference(reference, table);
  for (const int16_t position : {9, -1, 3}) {
    SetFormReferenceFromList(reference, position, "Last");
    EXPECT_EQ(reference.form, 30);
    EXPECT_EQ(FormReferenceIndex(reference), 3);
  }
  // A reference keeps the id and not the position: it still says 30, which no form has now, and
  // the index becomes 0.
  table.Form(3).id = 40;
  EXPECT_EQ(FormReferenceIndex(reference), 0) << "the form is gone";
  SetFormReferenceFromList(reference, 0);
  // Each setting raises the stamp: three in the loop and this one with position 0, which empties
  // the reference. Looking up the index doesn't raise it.
  EXPECT_EQ(reference.stamp, 4);
  EXPECT_EQ(reference.form, 0);
  EXPECT_EQ(reference.name, "");
}

}  // namespace
}  // namespace zv
