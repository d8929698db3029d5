/*
 * Builds the lists and menus from which tables, fields and methods are chosen, and compares them
 * with short texts made by Tree and Names. BuildTableFieldList fills an HList and replaces what it
 * held, so one list can serve several calls. Moving, picking and dragging work with row numbers,
 * which is why HListRebuildRows runs before rows are used and again between changes. Menus carry a
 * reference number in each item, which has to name the right field or method even where hidden
 * ones are left out.
 */
#include "data/structure/chooser_lists.h"
#include "data/structure/chooser_menus.h"
#include "data/structure/chooser_names.h"
#include "data/structure/title_lists.h"
#include "lang/values/array_value.h"
#include "tests/data/database_test.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

using ChoosersTest = DatabaseTest;

// "a(b,c),d"
std::string Tree(const HListItem* item) {
  // Goes along the siblings in a loop and down to the children by recursion. No item gives an
  // empty text, and an item without children gets no brackets.
  std::string tree;
  for (; item; item = item->next) {
    tree += item->text;
    if (const HListItem* below = HListGetChildren(*item)) tree += "(" + Tree(below) + ")";
    if (item->next) tree += ",";
  }
  return tree;
}

// Items are counted from 1. A disabled one gets a minus behind its name, as in
// "Firm,Name-,Phones".
std::string Names(MenuRef menu) {
  std::string names;
  for (int16_t i = 1; i <= CountMenuItems(menu); ++i) {
    Str255 text;
    GetMenuItemText(menu, i, text);
    names +=
        (i > 1 ? "," : "") + std::string(PView(text)) + (IsMenuItemEnabled(menu, i) ? "" : "-");
  }
  return names;
}

// 28 tables, each of which relates to the next five: there are more ways through them than memory.
class RelatedTablesTest : public DatabaseTest {
 protected:
  static constexpr int kTables = 28, kRelations = 5;

  // Rings is static because it is called before the base class exists.
  RelatedTablesTest() : DatabaseTest(Rings()) {}
  static std::string Rings() {
    std::string text = "database \"Rings\"\n";
    for (int table = 1; table <= kTables; ++table) {
      text += "table " + std::to_string(table) + " \"T" + std::to_string(table) +
              "\"\n  field 1 \"ID\" longint unique\n";
      // Fields 2 to 6 point at the next five tables and wrap round at the end: table 1 leads to 2
      // to 6, table 28 to 1 to 5.
      for (int i = 0; i < kRelations; ++i)
        text += "  field " + std::to_string(i + 2) + " \"F" + std::to_string(i) + "\" longint -> " +
                std::to_string((table + i) % kTables + 1) + ".1\n";
    }
    return text + "user 1 \"Designer\"\nuser 2 \"Administrator\"\n";
  }
};

TEST_F(RelatedTablesTest, AreListedAsFarAsTheUserOpensThem) {
  constexpr int32_t kFields = kRelations + 1;
  HList list;
  // Sorted by text, F0 comes before ID, so the first item at each level is a relation that can be
  // followed.
  BuildTableFieldList(GetTable(1), FieldListKind::kRelatedFields, kSortedByText, list);
  EXPECT_EQ(HListCountItems(list), kFields + kFields) << "searches go to T3 by T2 alone";
  HListItem* item = list.items.first;
  // F0 leads from each table to the next one, so 27 steps go from T1 to T28. The F0 found there
  // would lead back to T1, which is already on the way, and has nothing below it.
  for (int depth = 1; depth < kTables; ++depth) {
    ASSERT_EQ(item->text, "F0") << depth;
    HListSetItemExpanded(*item, list, true);
    item = HListGetChildren(*item);
  }
  EXPECT_EQ(HListGetChildren(*item), nullptr) << "the way round is over";
}

TEST_F(ChoosersTest, FieldsWithWhatBelongsToThem) {
  const TableDefinition people = GetTable(kPeople);
  HList list;
  BuildTableFieldList(people, FieldListKind::kOwnFields, 0, list);
  EXPECT_EQ(Tree(list.items.first), "ID,Firm,Name,[Phones](Kind,Number)");
  // The last item is the subtable Phones and its second child is Number. The place names the
  // subtable's own definition and field 2 in it, not a field of people.
  const FieldPlace place = PlaceOfItem(*HListGetChildren(*list.items.last)->next);
  EXPECT_EQ(place.definition, people.Subtable(4));
  EXPECT_EQ(place.field, 2);

  BuildTableFieldList(people, FieldListKind::kRelatedFields, kWithoutSubtables | kWithoutTexts,
                      list);
  EXPECT_EQ(Tree(list.items.first), "ID,Firm(ID,Name,Since,Turnover,Active,Size),Name");
  // A relation back must not go round for ever.
  GetTable(kFirms).Field(7).related = {be16(kPeople), be16(1)};
  BuildTableFieldList(people, FieldListKind::kRelatedFields, kWithoutSubtables | kWithoutTexts,
                      list);
  EXPECT_EQ(Tree(list.items.first), "ID,Firm(ID,Name,Since,Turnover,Active,Size),Name");

  // An invisible field vanishes from the related fields but stays among the own fields.
  people.Field(1).attributes |= kFieldInvisible;
  BuildTableFieldList(people, FieldListKind::kRelatedFields, kWithoutSubtables, list);
  EXPECT_EQ(list.items.first->text, "Firm");
  BuildTableFieldList(people, FieldListKind::kOwnFields, kWithoutSubtables, list);
  EXPECT_EQ(list.items.first->text, "ID") << "for designers";
  BuildTableFieldList({}, FieldListKind::kAllTables, kSortedByText | kByTitles | kWithoutSubtables,
                      list);
  // Two tables, seven fields of firms and two of people, whose ID is invisible and whose subtable
  // is left out.
  EXPECT_EQ(HListCountItems(list), 2 + 7 + 2);
  GetOrCreateTitleList(people, TitleSet::kOrdinary).title = "Persons";
  ShowTitledTables(TitleSet::kOrdinary, std::vector{people});
  BuildTableFieldList({}, FieldListKind::kAllTables, kByTitles | kWithoutSubtables, list);
  // People alone has a title now: one table and its two visible fields.
  EXPECT_EQ(HListCountItems(list), 1 + 2) << "only tables with titles";
}

TEST_F(ChoosersTest, ItemsArePickedInOrderAndMoved) {
  HList list;
  BuildTableFieldList(GetTable(kPeople), FieldListKind::kOwnFields, kWithoutSubtables, list);
  HListRebuildRows(list);
  for (int32_t row = 1; row <= 3; ++row) {
    HListSelectItem(list, *HListGetRowItem(&list, row));
    EXPECT_EQ(ToggleItemNumber(list), row);
  }
  HListSelectItem(list, *HListGetRowItem(&list, 2));
  // Picking a numbered item again takes its number away and closes the gap, so the third item goes
  // from 3 to 2.
  EXPECT_EQ(ToggleItemNumber(list), 2);
  EXPECT_EQ(HListGetRowItem(&list, 3)->mark, 2);

  // Row 3 goes to place 1. The rows are rebuilt after each move, since the next call names its row
  // by the new order.
  MoveListRow(list, 3, 1);
  EXPECT_EQ(Tree(list.items.first), "Name,ID,Firm");
  HListRebuildRows(list);
  MoveListRow(list, 1, kToEnd);
  EXPECT_EQ(Tree(list.items.first), "ID,Firm,Name");
  HListRebuildRows(list);
  // Taken out of the list but not destroyed, as its text can still be read.
  EXPECT_EQ(MoveListRow(list, 2, kOutOfList)->text, "Firm");
  HListRebuildRows(list);
  DeleteListRow(list, 1);
  EXPECT_EQ(Tree(list.items.first), "Name");
}

TEST_F(ChoosersTest, DraggedRowsFindTheirPlace) {
  HList list;
  BuildTableFieldList(GetTable(kPeople), FieldListKind::kOwnFields, 0, list);
  HListSelectItem(list, *HListGetChildren(*list.items.last));
  HListRebuildRows(list);
  // Rows 1 to 4 are ID, Firm, Name and Phones, 5 and 6 the children of Phones. Two rows are
  // scrolled away, so position 119 lies in the second visible row, which is row 4, and 120 begins
  // row 5. At 140 there would be a row 7, which doesn't exist, so the place is the end.
  list.view.rowArea = {100, 20, 300, 200};
  list.view.rowHeight = 10;
  list.view.top = 2;
  Rect outer, inner;
  EXPECT_EQ(RowAtPosition(list, 119, outer), 4);
  EXPECT_EQ(RowAtPosition(list, 120, inner), 5);
  EXPECT_EQ(inner.top, 120);
  // A child is indented by 10 against its parent.
  EXPECT_EQ(inner.left, outer.left + 10);
  EXPECT_EQ(RowAtPosition(list, 140, inner), kToEnd);
}

TEST_F(ChoosersTest, MenusOfTablesAndMethods) {
  GetTable(kPeople).Field(1).attributes |= kFieldInvisible;
  constexpr uint8_t kTypes[] = {kAlphaField};
  const OwnedMenu menu = BuildTableMenu(249, {.disabledTypes = kTypes});
  EXPECT_EQ(Names(menu.get()), "Firms,People");
  MenuRef fields;
  ASSERT_EQ(GetMenuItemHierarchicalMenu(menu.get(), 2, &fields), 0);
  EXPECT_EQ(Names(fields), "Firm,Name-,Phones");
  intptr_t reference;
  GetMenuItemRefCon(fields, 1, &reference);
  // The first item stands for field 2, since field 1 is invisible: the reference holds the field's
  // number and not its place in the menu.
  EXPECT_EQ(reference, FieldMenuReference(kPeople, 2));

  ByteWriter methods;
  // The first method is hidden and the last one sorts to the front, so neither places nor counts
  // agree by chance.
  for (int i = 0; i < 210; ++i) {
    methods.PStringSlot(i == 209 ? "Aardvark" : "Method" + std::to_string(1000 + i), 32);
    methods.U16(static_cast<uint16_t>(i));
    methods.U16(i == 0);  // hidden
    methods.Zeros(8);
  }
  gResources[{"TPZv"_4, 0}].reset(NewHandleOf(methods.Data(), methods.Size()));
  const OwnedMenu shown = BuildMethodMenu(994, false);
  // The first group holds 40 names: Aardvark and Method1001 to Method1039, as Method1000 is
  // hidden.
  EXPECT_EQ(Names(shown.get()).substr(0, 21), "Aardvark \xD0 Method1039");
  int methodsShown = 0;
  for (int16_t group = 1; group <= CountMenuItems(shown.get()); ++group) {
    MenuRef submenu = nullptr;
    ASSERT_EQ(GetMenuItemHierarchicalMenu(shown.get(), group, &submenu), 0);
    if (group == 1) GetMenuItemRefCon(submenu, 1, &reference);
    methodsShown += CountMenuItems(submenu);
  }
  // Aardvark is written last, at index 209, and references count from 1.
  EXPECT_EQ(reference, 210);
  EXPECT_EQ(methodsShown, 209);
}

TEST_F(ChoosersTest, TablesThatRelateToOne) {
  NameChoice firms, people;
  FillRelatedTablesArray(firms, GetTable(kFirms));
  // A table that relates to this one is given by its negative number. A table's own subtable,
  // further down, has the positive number of its field, 4 for Phones.
  EXPECT_EQ(firms.numbers, std::vector<int16_t>{-kPeople});
  FillRelatedTablesArray(people, GetTable(kPeople));
  EXPECT_EQ(people.numbers, std::vector<int16_t>{4});
  EXPECT_EQ(ArrayElementText(people.names, 1), "Phones");
  EXPECT_EQ(people.names.array.current, 1);
}

}  // namespace
}  // namespace zv
