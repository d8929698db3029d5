/*
 * Lets methods replace and read the titles under which tables and fields are shown. Titles travel
 * as two parallel arrays, names and numbers, which ReadTitles checks on the way in and FillArrays
 * writes on the way out. An optional last argument picks the starred set instead of the ordinary
 * one. The setters check all their input first, then change the shared title lists between
 * LockTitleLists and UnlockTitleLists. The getters fall back on the names in the structure where
 * no titles have been set.
 */
#include "lang/commands/title_commands.h"

#include <vector>

#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/vocabulary.h"
#include "resources/lang/title_commands.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

constexpr int16_t kNoSubtableError = 6, kNotPlainNameError = 36;
constexpr size_t kLongestTitle = 31;

// A further argument means the titles that methods can be written with.
TitleSet SetOf(const CommandParams& params, int n) {
  // Only the presence of the argument counts; its value is not read.
  return HasArg(params, n) ? TitleSet::kStarred : TitleSet::kOrdinary;
}

bool IsPlainName(std::string_view name) {
  // The name of a command is refused, as it already has a meaning in a method.
  if (name.empty() || name.size() > kLongestTitle || FindCommandByName(name) != 0) return false;
  for (const char character : name) {
    const VSystem::CharClass wanted =
        character == name[0] ? VSystem::kNameStart : VSystem::kNameChar;
    // The cast keeps characters above 0x7F from becoming negative where char is signed.
    if (!VSystem::IsCharOfClass(static_cast<uint8_t>(character), wanted)) return false;
  }
  return true;
}

// Pairs of a title and a number up to `last`. Nothing: the arrays hold others, which has been
// reported.
struct NumberedTitle {
  PStr<31> title;
  int16_t number = 0;
};
std::optional<std::vector<NumberedTitle>> ReadTitles(const CommandParams& params, int first,
                                                     int16_t last, TitleSet set) {
  const OwnedValue names = GetArgumentValue(params, first),
                   numbers = GetArgumentValue(params, first + 1);
  const bool areTexts = names.type == kZvTextArray || names.type == kZvStringArray;
  const bool areNumbers = numbers.type == kZvRealArray || numbers.type == kZvIntegerArray ||
                          numbers.type == kZvLongintArray;
  if (!areTexts || !areNumbers) {
    RaiseError(params, kNotAnArrayError);
    return std::nullopt;
  }
  std::vector<NumberedTitle> titles;
  // Array elements count from 1, and the array of names decides how many pairs there are.
  for (int32_t i = 1; i <= GetArraySize(names); ++i) {
    const int32_t number = GetArrayElementAsLong(numbers, i);
    const std::string_view title = ArrayElementText(names, i);
    int16_t error = 0;
    // Tested at full width, so that the cast below can't change the number: whatever is not above
    // `last` fits in an int16_t.
    if (number < 1 || number > last) error = kIndexError;
    if (!error && set == TitleSet::kStarred && !IsPlainName(title)) error = kNotPlainNameError;
    // The first bad pair discards all of them, so the callers never apply part of the arrays.
    if (error) {
      RaiseError(params, error);
      return std::nullopt;
    }
    titles.push_back({title, static_cast<int16_t>(number)});
  }
  return titles;
}

// Starred titles are set as the ordinary ones too, while a change of the ordinary ones leaves the
// starred ones alone.
std::vector<TitleSet> SetsToChange(TitleSet set) {
  if (set == TitleSet::kOrdinary) return {set};
  return {TitleSet::kStarred, TitleSet::kOrdinary};
}

void SetTableTitles(CommandParams& params) {
  const TitleSet set = SetOf(params, 3);
  const auto titles = ReadTitles(params, 1, CountTables(), set);
  // The arrays are read before the lock is taken, so a bad argument never holds it. Past this line
  // nothing returns before UnlockTitleLists; a new early return would have to unlock first.
  if (!titles || !LockTitleLists()) return;
  for (const TitleSet changed : SetsToChange(set)) {
    std::vector<TableDefinition> order;
    for (const NumberedTitle& title : *titles) {
      TitleList& list = GetOrCreateTitleList(GetTable(title.number), changed);
      list.title = title.title;
      order.push_back(list.table);
    }
    // The tables are passed in the order of the arrays: numbers 3 and 1 put table 3 before table
    // 1.
    ShowTitledTables(changed, order);
  }
  UnlockTitleLists();
}

// A table, or the subtable that a field is. None: the field is another one, which has been
// reported.
TableDefinition ArgDefinition(const CommandParams& params) {
  const ZvFieldReference& reference = params.args[0].field;
  // Field 0 means that the reference is to a table, and table 0 then means the table whose method
  // runs.
  if (reference.field == 0)
    return reference.table ? GetTable(reference.table) : StatementTable(params);
  const FieldPlace place = ResolveFieldToken(reference, StatementTable(params));
  const TableDefinition subtable =
      place ? place.definition.Subtable(place.field) : TableDefinition();
  // A field that can't be resolved and one that is no subtable both end as an empty definition, so
  // one test reports both.
  if (!subtable) RaiseError(params, kNoSubtableError);
  return subtable;
}

void SetFieldTitles(CommandParams& params) {
  const TableDefinition definition = ArgDefinition(params);
  if (!definition) return;
  const TitleSet set = SetOf(params, 4);
  const auto titles = ReadTitles(params, 2, definition.FieldCount(), set);
  if (!titles || !LockTitleLists()) return;
  for (const TitleSet changed : SetsToChange(set)) {
    TitleList& list = GetOrCreateTitleList(definition, changed);
    // Set even if the arrays are empty. GetFieldTitles then lists no fields at all, where it would
    // otherwise fall back on the names in the structure.
    list.hasFieldTitles = true;
    list.fields.clear();
    for (const NumberedTitle& title : *titles) list.fields.push_back({title.title, title.number});
  }
  UnlockTitleLists();
}

void FillArrays(CommandParams& params, int first, const std::vector<NumberedTitle>& titles) {
  // OK stays 0 until both arrays are filled. The numbers are still tried when the names can't be
  // had, but OK needs both.
  SetOK(false);
  const auto count = static_cast<int32_t>(titles.size());
  TypedValue* names = BeginResultTextArray(params, first, count);
  for (int32_t i = 1; names && i <= count; ++i)
    SetTextArrayElement(*names, i, titles[static_cast<size_t>(i) - 1].title);
  TypedValue* numbers = PrepareNumericArrayArgument(params, first + 1, count);
  for (int32_t i = 1; numbers && i <= count; ++i)
    SetNumericArrayElement(*numbers, i, titles[static_cast<size_t>(i) - 1].number);
  SetOK(names && numbers);
}

void GetTableTitles(CommandParams& params) {
  std::vector<NumberedTitle> titles;
  const auto& lists = GetTitleLists(SetOf(params, 3));
  for (const auto& list : lists) {
    const int16_t table = list->table->number;
    // Lists without a table number and invisible tables are left out.
    if (table != 0 && !IsTableInvisible(table)) titles.push_back({list->title, table});
  }
  // Runs only if the set has no lists at all. If there are some but all their tables are left out,
  // the arrays come back empty.
  for (int16_t table = 1; lists.empty() && table <= CountTables(); ++table)
    if (!IsTableInvisible(table)) titles.push_back({GetTableName(table), table});
  FillArrays(params, 1, titles);
}

void GetFieldTitles(CommandParams& params) {
  // Cleared before the argument is looked at, so that the early return below leaves it at 0.
  SetOK(false);
  const TableDefinition definition = ArgDefinition(params);
  if (!definition) return;
  std::vector<NumberedTitle> titles;
  const TitleList* list = FindTitleList(definition, SetOf(params, 4));
  const bool hasTitles = list && list->hasFieldTitles;
  if (hasTitles)
    for (const FieldTitle& title : list->fields) titles.push_back({title.title, title.field});
  for (int16_t field = 1; !hasTitles && field <= definition.FieldCount(); ++field)
    titles.push_back({definition.Field(field).name, field});
  // Works on titles from either source, so numbers without a field and invisible fields drop out
  // in both cases.
  std::erase_if(titles, [&](const NumberedTitle& title) {
    return !definition.HasField(title.number) || definition.Field(title.number).IsInvisible();
  });
  FillArrays(params, 2, titles);
}

}  // namespace

void InstallTitleCommands() {
  RegisterCommand(kSetTableTitlesCommand, SetTableTitles);
  RegisterCommand(kSetFieldTitlesCommand, SetFieldTitles);
  RegisterCommand(kGetTableTitlesCommand, GetTableTitles);
  RegisterCommand(kGetFieldTitlesCommand, GetFieldTitles);
}

}  // namespace zv
