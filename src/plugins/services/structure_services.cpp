/*
 * Tells plug-ins about tables, fields, relations and access, lets users pick a field from a menu,
 * and finds fields by name. Numbers in a call may count the real structure or the one that titles
 * show, and long4 usually says which. Routines therefore turn the numbers into a definition and a
 * real field first, work with those, and translate back where the answer needs it. The title lists
 * are the state they share: when there are none, the numbering falls back on the real tables.
 */
#include "plugins/services/services.h"

#include <algorithm>
#include <vector>

#include "data/lists/choice_lists.h"
#include "data/structure/chooser_menus.h"
#include "data/structure/chooser_names.h"
#include "data/structure/design_process.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "lang/tokens/line_tokenizer.h"
#include "net/link/keep_alive.h"
#include "platform/files/catalog.h"
#include "plugins/services/table_service.h"
#include "shell/base/folder_paths.h"
#include "shell/base/locations.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/menu_help.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// --- Tables, as the call wants to see them ---

bool HasSomethingToShow(int16_t table) {
  // A table passes only if it is visible and has at least one plain field.
  return !IsTableInvisible(table) && !TableHasNoPlainField(table);
}

// Both values ask for titles. They part when there are no title lists: then only
// kZvVisibleStructure drops what has nothing to show.
bool WantsTitles(const Call& call) {
  return call.long4 == kZvShownStructure || call.long4 == kZvVisibleStructure;
}

bool CountsByTitles(const Call& call) { return WantsTitles(call) && !GetTitleLists().empty(); }

// The place in this vector, counted from 1, is the number that the call uses. With 4 tables of
// which the second is invisible, kZvVisibleStructure without titles gives 1, 3, 4, so table 2 of
// the call is real table 3.
std::vector<int16_t> TablesOfCall(const Call& call) {
  std::vector<int16_t> tables;
  if (CountsByTitles(call)) {
    // Keeps the order of the title lists, which need not be that of the real numbers.
    for (const auto& titles : GetTitleLists()) tables.push_back(titles->table->number);
    return tables;
  }
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (call.long4 != kZvVisibleStructure || HasSomethingToShow(table)) tables.push_back(table);
  return tables;
}

// 0: there is none, which is the error of the call.
int16_t RealTableOfCall(Call& call) {
  const std::vector<int16_t> tables = TablesOfCall(call);
  // The call counts from 1 and the vector from 0. The lower bound also stops 0, which would read
  // ahead of the first element.
  if (call.shortArg1 >= 1 && call.shortArg1 <= std::ssize(tables))
    return tables[call.shortArg1 - 1];
  call.error = kZvNoSuchTable;
  return 0;
}

void CountFields(Call& call, int16_t) {
  PollServer();
  call.long1 = 0;
  // Table 0 means a subtable that the call names by its definition; its fields are all counted,
  // whatever long4 says.
  if (call.shortArg1 == 0) {
    const TableDefinition subtable = DefinitionOfCall(call);
    if (!subtable) call.error = kZvNoSuchTable;
    call.long1 = subtable.FieldCount();
    return;
  }
  const int16_t table = RealTableOfCall(call);
  if (table == 0) return;
  const TableDefinition definition = GetTable(table);
  const TitleList* titles =
      WantsTitles(call) ? FindTitleList(definition, TitleSet::kOrdinary) : nullptr;
  // A list with field titles of its own gives the count directly; one without them falls through
  // to the visible fields below.
  if (titles && titles->hasFieldTitles) {
    call.long1 = std::ssize(titles->fields);
    return;
  }
  // Invisible fields count only if no title list applies and the visible structure was not asked
  // for. Of 5 fields with one invisible, the real structure gives 5 and the visible one 4.
  const bool countsInvisible = !titles && call.long4 != kZvVisibleStructure;
  for (int16_t field = 1; field <= definition.FieldCount(); ++field)
    call.long1 += countsInvisible || !definition.Field(field).IsInvisible();
}

void DescribeTable(Call& call, int16_t) {
  PollServer();
  const int16_t table = RealTableOfCall(call);
  if (table == 0) return;
  // The table was found by the same rule, so name and number speak of the same numbering.
  PBuffer(call.text).Assign(CountsByTitles(call) ? GetTableDisplayName(GetTable(table))
                                                 : GetTableName(table));
  call.long1 = IsTableInvisible(table);
  call.long2 = 0;  // the server overwrites what it deletes, or not, for all tables
  call.long3 = HasSomethingToShow(table);
}

// --- Fields ---

struct FieldOfCall {
  TableDefinition definition;
  // Fields count from 1, which leaves 0 free to mean none; a definition without a field is
  // therefore false.
  int16_t field = 0;
  explicit operator bool() const { return field != 0; }
};

// None: there is no such field, which is the error of the call.
FieldOfCall FindField(Call& call) {
  PollServer();
  // A table of 0 is a subtable named by its definition, so its field number is taken as real even
  // when titles are wanted.
  const bool isShown = call.shortArg1 != 0 && WantsShownStructure(call);
  const TableDefinition definition =
      isShown ? GetTable(TableOfShown(call.shortArg1)) : DefinitionOfCall(call);
  if (!definition) {
    call.error = kZvNoSuchTable;
    return {};
  }
  // FieldOfShown gives 0 for a shown number without a field.
  const int16_t field = isShown ? FieldOfShown(definition, call.shortArg2) : call.shortArg2;
  if (definition.HasField(field)) return {definition, field};
  call.error = kZvNoSuchField;
  return {};
}

// A subtable has its number in place of attributes, but for the one that hides it.
int32_t AttributesOf(const FieldRecord& field) {
  // An ordinary field has its attributes above the low byte and its relation flags in it: 0x12 and
  // 0x03 give 0x1203.
  return field.IsSubtable() ? (field.IsInvisible() ? kFieldInvisible << 8 : 0)
                            : field.attributes << 8 | field.relationFlags;
}

void DescribeField(Call& call, int16_t) {
  const FieldOfCall found = FindField(call);
  if (!found) return;
  const FieldRecord& field = found.definition.Field(found.field);
  // The same test as in FindField, so a field found by its real number is also answered by its
  // real name.
  const bool byTitle = call.shortArg1 != 0 && WantsShownStructure(call);
  PBuffer(call.text).Assign(byTitle ? GetFieldDisplayName(found.definition, found.field)
                                    : field.name);
  call.long1 = field.type;
  call.handle = GetDefinitionResource(found.definition.Subtable(found.field));
  call.long2 = field.length;
  call.long3 = field.IsIndexed();
  call.long4 = AttributesOf(field);
}

void DescribeRelation(Call& call, int16_t) {
  // Emptied before the lookup, so a failed call leaves no old text behind.
  call.text[0] = 0;
  // Must precede FindField, which reads long4 to choose the numbering. The same field carries the
  // attributes out later.
  call.long4 = 0;  // always the structure as it is
  const FieldOfCall found = FindField(call);
  if (!found) return;
  const FieldRecord& field = found.definition.Field(found.field);
  call.long1 = call.long2 = 0;
  // A subtable has no relation: it answers with zeros and an empty text.
  if (field.IsSubtable()) return;
  call.long1 = field.related.table;
  call.long2 = field.related.field;
  call.long4 = AttributesOf(field);
  // Both tests are needed: an id that is still stored does not count once the attribute is off.
  if (field.choiceList != -1 && field.attributes & kFieldHasChoiceList)
    PBuffer(call.text).Assign(GetChoiceListName(FindChoiceListById(field.choiceList)));
}

void TellRelatedField(Call& call, int16_t) {
  call.text[0] = 0;
  call.long4 = 0;
  const FieldOfCall found = FindField(call);
  if (!found) return;
  const FieldRecord& field = found.definition.Field(found.field);
  // A subtable answers 0 for both, without a look at the stored relation.
  call.long1 = field.IsSubtable() ? 0 : int16_t{field.related.table};
  call.long2 = field.IsSubtable() ? 0 : int16_t{field.related.field};
  call.long3 = 0;
}

void TellAccess(Call& call, int16_t) {
  PollServer();
  enum : intptr_t { kReading = 1, kChanging = 2 };
  // long1 is question and answer in one; an unknown question returns with it unchanged.
  if (call.long1 != kReading && call.long1 != kChanging) return;
  const RecordAccess access = call.long1 == kReading ? RecordAccess::kLoad : RecordAccess::kModify;
  // The table is looked up first, so access is not asked for one that does not exist. The number
  // is taken as real, without regard to titles.
  call.long1 = GetTable(call.shortArg1) && MayAccessRecords(call.shortArg1, access);
}

// --- Menus of fields ---

constexpr int16_t kChooserMenu = 992;

FieldMenuOptions MenuOptionsOfCall(const Call& call) {
  // On entry shortArg2 may hold this mark; on return it holds the chosen field.
  constexpr int16_t kWithoutPictures = 0x4378;  // 'Cx'
  // Static, because the options may keep a span of it after the return. Pictures must stay last:
  // taking the first 2 leaves them out of the disabled types.
  static constexpr uint8_t kNotChosen[] = {kSubtableField, kBlobField, kPictureField};
  const std::span<const uint8_t> types(kNotChosen);
  return {.order = WantsShownStructure(call) ? ListOrder::kTitles : ListOrder::kStructure,
          .showsInvisible = gStructureHost.IsDesignProcess(),
          .disabledTypes = call.shortArg2 == kWithoutPictures ? types : types.first(2)};
}

// In a submenu of the menu, or in the menu itself. 0: the user chose nothing.
int32_t ReferenceOfChoice(MenuRef menu, int32_t choice) {
  // The upper 16 bits are the menu's id and the lower 16 the item: 0x03E00002 is item 2 of menu
  // 992.
  const auto id = static_cast<int16_t>(choice >> 16), item = static_cast<int16_t>(choice);
  MenuRef chosen = item > 0 && id == GetMenuID(menu) ? menu : nullptr;
  // Looks one level down only. An item of 0 or below means no choice and skips the search, so the
  // reference stays 0.
  for (int16_t i = 1; item > 0 && !chosen && i <= CountMenuItems(menu); ++i) {
    MenuRef submenu = nullptr;
    GetMenuItemHierarchicalMenu(menu, i, &submenu);
    if (submenu && GetMenuID(submenu) == id) chosen = submenu;
  }
  intptr_t reference = 0;
  if (chosen) GetMenuItemRefCon(chosen, item, &reference);
  return static_cast<int32_t>(reference);
}

FieldPlace ChooseFromMenu(const Call& call, const OwnedMenu& menu) {
  // An empty menu is not opened and counts as no choice.
  if (!menu || CountMenuItems(menu.get()) == 0) return {};
  // Installed for the time of the choice only, so the removal below must use the id the menu was
  // built with.
  InsertMenu(menu.get(), kHierarchicalMenu);
  const int32_t choice = PopUpMenuSelectAt(menu.get(), static_cast<int16_t>(call.long2),
                                           static_cast<int16_t>(call.long1), 0,
                                           gSettings.interfaceFontSize, gSettings.interfaceFont);
  const int32_t reference = ReferenceOfChoice(menu.get(), choice);
  DeleteMenu(kChooserMenu);
  const TableDefinition definition = GetTable(TableOfMenuReference(reference));
  const int16_t field = FieldOfMenuReference(reference);
  // A reference that leads to no field ends as an empty place, which the callers take as no
  // choice.
  return definition.HasField(field) ? FieldPlace{definition, field} : FieldPlace();
}

PStr<31> NameOfField(const Call& call, const FieldPlace& place) {
  return WantsShownStructure(call) ? GetFieldDisplayName(place.definition, place.field)
                                   : place.definition.Field(place.field).name;
}

// In the numbers that the call uses.
void AnswerChoice(Call& call, const FieldPlace& chosen) {
  const bool isShown = chosen && WantsShownStructure(call);
  // Without a choice there is no definition to translate, so the field of the empty place is used
  // as it is.
  call.shortArg2 = isShown ? ShownNumbersOf(chosen.definition, chosen.field).field : chosen.field;
}

// 81 bytes hold the length byte and 80 characters, as much as the longest name built here.
void AnswerName(Call& call, PView name) { PBuffer(call.name, 81).Assign(name); }

void ChooseField(Call& call, int16_t) {
  const int16_t table = WantsShownStructure(call) ? TableOfShown(call.shortArg1) : call.shortArg1;
  const TableDefinition definition = GetTable(table);
  // A missing table is not an error here; it is answered like a menu closed without a choice.
  const FieldPlace chosen =
      definition
          ? ChooseFromMenu(call, BuildFieldMenu(kChooserMenu, definition, MenuOptionsOfCall(call)))
          : FieldPlace();
  // shortArg2 may be overwritten only now, as MenuOptionsOfCall still had to read the mark in it.
  AnswerChoice(call, chosen);
  AnswerName(call, chosen ? NameOfField(call, chosen) : PStr<31>());
}

void ChooseTableField(Call& call, int16_t) {
  PollServer();
  const FieldPlace chosen =
      ChooseFromMenu(call, BuildTableMenu(kChooserMenu, MenuOptionsOfCall(call)));
  AnswerChoice(call, chosen);
  // Cleared before the test, so a menu closed without a choice answers with table 0 and an empty
  // name.
  call.shortArg1 = 0;
  call.name[0] = 0;
  if (!chosen) return;
  // Field 0 asks for the table's number alone.
  call.shortArg1 = WantsShownStructure(call) ? ShownNumbersOf(chosen.definition, 0).table
                                             : int16_t{chosen.definition->number};
  const PStr<31> table = WantsShownStructure(call) ? GetTableDisplayName(chosen.definition)
                                                   : GetTableName(chosen.definition->number);
  // The answer is the marked table name with the field name right behind it. Two names of 31
  // characters leave 18 of the 80 for the marks.
  const PStr<80> marked = InTableMarks(table);
  AnswerName(call,
             PStr<80>(std::string(marked.View()) + std::string(NameOfField(call, chosen).View())));
}

// --- Fields by their names ---

// The mark that ends a table's name may also stand in it.
void FindTitledField(Call& call) {
  // The marks are learnt by marking an x and splitting around it: if the result were <x>, the
  // opening would be < and the closing >.
  const PStr<80> marks = InTableMarks("x");
  const std::string_view text = PView(call.text);
  const std::string_view opening = marks.View().substr(0, marks.View().find('x'));
  const std::string_view closing = marks.View().substr(opening.size() + 1);
  call.shortArg1 = call.shortArg2 = 0;
  // Searching from the end copes with that: with < and > as marks, <a>b>c gives table a>b and
  // field c.
  const size_t end = text.rfind(closing);
  // A closing mark inside the opening one would make the length of the table name wrap around
  // below 0.
  if (end == std::string_view::npos || end < opening.size()) return;
  // Both names are copies, because text points into call.text, which is overwritten below.
  const PStr<80> field = text.substr(end + closing.size());
  const PStr<255> table = text.substr(opening.size(), end - opening.size());
  AnswerName(call, field);
  PBuffer(call.text).Assign(table);

  const auto& lists = GetTitleLists();
  const auto found = std::ranges::find_if(lists, [&](const auto& titles) {
    return CompareKeyStrings(GetTableDisplayName(titles->table), table) == kTextsEqual;
  });
  // The two names are already in the call by now; only the numbers stay 0.
  if (found == lists.end()) return;
  // The place in the list, counted from 1, is the shown number of the table.
  call.shortArg1 = static_cast<int16_t>(found - lists.begin() + 1);
  const TableDefinition definition = (*found)->table;
  // Counts shown numbers until FieldOfShown gives 0 after the last. If no title matches, the table
  // is still answered, with field 0.
  for (int16_t n = 1; const int16_t real = FieldOfShown(definition, n); ++n) {
    if (CompareKeyStrings(GetFieldDisplayName(definition, real), field) != kTextsEqual) continue;
    call.shortArg2 = n;
    return;
  }
}

void FindNamedField(Call& call, int16_t) {
  PollServer();
  if (WantsShownStructure(call)) return FindTitledField(call);
  // The tokenizer of the language reads the name, so only a text whose first token is a field is
  // found.
  const TokenRecord token = TokenizeAndReadFirst(PView(call.text));
  call.shortArg1 = call.shortArg2 = 0;
  if (token.kind != kFieldToken) return;
  // Covers calls for the shown structure that did not go by titles: what is invisible is then
  // answered like an unknown name, with 0 and 0. The field is looked at only if the token names
  // one.
  const bool isHidden =
      call.long4 == kZvShownStructure &&
      (IsTableInvisible(token.field.table) ||
       (token.field.field > 0 && GetTable(token.field.table).HasField(token.field.field) &&
        GetTable(token.field.table).Field(token.field.field).IsInvisible()));
  if (isHidden) return;
  call.shortArg1 = token.field.table;
  call.shortArg2 = token.field.field;
}

// --- Shown and real numbers ---

void ShownToReal(Call& call, int16_t selector) {
  const bool wantsField = selector == kZvShownFieldToReal;
  // Without title lists a table's shown number is its real one and can stay. A field goes on to
  // the test below, which needs field titles.
  if (GetTitleLists().empty() && !wantsField) return;
  PollServer();
  const int16_t table = TableOfShown(call.shortArg1);
  if (table == 0) {
    call.error = kZvNoSuchTable;
    return;
  }
  // Set before the field is looked up, so the table is already translated if the field then fails.
  call.shortArg1 = table;
  if (!wantsField) return;
  const TitleList* titles = FindTitleList(GetTable(table), TitleSet::kOrdinary);
  const int16_t field =
      titles && titles->hasFieldTitles ? FieldOfShown(GetTable(table), call.shortArg2) : int16_t{0};
  if (field == 0)
    call.error = kZvNoSuchField;
  else
    call.shortArg2 = field;
}

void RealToShown(Call& call, int16_t selector) {
  if (GetTitleLists().empty()) return;
  PollServer();
  // Both numbers are read here, before either is overwritten below.
  const ShownNumbers shown = ShownNumbersOf(GetTable(call.shortArg1), call.shortArg2);
  if (shown.table == 0) {
    call.error = kZvNoSuchTable;
    return;
  }
  call.shortArg1 = shown.table;
  if (selector == kZvRealToShown) return;
  // A field of 0 asks for the table alone, so a 0 in return is an error only if a field was asked
  // for.
  if (shown.field == 0 && call.shortArg2 != 0)
    call.error = kZvNoSuchField;
  else
    call.shortArg2 = shown.field;
}

// --- The preferences file ---

void TellPreferencesFile(Call& call, int16_t) {
  // Without a preferences file these fields keep what the caller put in them, and the path can
  // still be answered.
  if (const FSSpec* file = PreferencesFile()) {
    call.long1 = call.shortArg2 = file->vRefNum;
    call.longArg0 = file->parID;
    PBuffer(call.text).Assign(PView(file->name));
  }
  // The path is written only on request, with the address of the buffer in handle and its size in
  // long4.
  if (call.long2 != "PATH"_4 || !call.handle || call.long4 <= 0) return;
  const PStr<255> path = GetLocationPath(kPreferencesFolder, true);
  // One byte is kept for the closing zero: a buffer of 10 takes 9 characters. A longer path is not
  // cut but answered as an empty text.
  const auto room = static_cast<size_t>(call.long4 - 1);
  const std::string_view text = path.View().size() <= room ? path.View() : std::string_view();
  char* end = std::ranges::copy(text, AtAddress<char>(call.handle)).out;
  *end = 0;
  // The size goes out as the length of the text, without its closing zero.
  call.long4 = std::ssize(text);
}

// Only the two choosers, which open a menu, set the third member. The pairs for translating
// numbers share a routine, which tells them apart by the selector.
constexpr HostService kServices[] = {
    {kZvCountTables,
     [](Call& call, int16_t) {
       PollServer();
       call.long1 = std::ssize(TablesOfCall(call));
     }},
    {kZvCountFields, CountFields},
    {kZvTableInfo, DescribeTable},
    {kZvFieldInfo, DescribeField},
    {kZvFieldRelation, DescribeRelation},
    {kZvRelatedField, TellRelatedField},
    {kZvMayUseTable, TellAccess},
    {kZvChooseField, ChooseField, true},
    {kZvChooseTableField, ChooseTableField, true},
    {kZvFindField, FindNamedField},
    {kZvHasTitles, [](Call& call, int16_t) { call.long1 = !GetTitleLists().empty(); }},
    {kZvShownToReal, ShownToReal},
    {kZvShownFieldToReal, ShownToReal},
    {kZvRealToShown, RealToShown},
    {kZvRealFieldToShown, RealToShown},
    {kZvPreferencesFile, TellPreferencesFile},
};

}  // namespace

void InstallStructureServices() { RegisterHostServices(kServices); }

}  // namespace zv
