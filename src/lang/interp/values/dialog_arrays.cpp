/*
 * Changes and fills the arrays that a program knows by name, mostly for lists in dialogs. One
 * group of functions alters an existing array in place: they go through ChangeArray, which finds
 * the variable and raises its change stamp, and those that set one element also through
 * PutElement, which chooses between storing and appending. The other group builds a new text array
 * from resources, menus, table and field names or plain text, and puts it under the name only when
 * it is complete. The last two functions keep a number for a dialog area, either as the current
 * element of an array or as a plain variable.
 */
#include "lang/interp/values/dialog_arrays.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "data/structure/visible_lists.h"
#include "lang/values/multi_sort.h"
#include "net/link/keep_alive.h"
#include "platform/base/numbers.h"
#include "platform/draw/draw_picture.h"
#include "platform/ui/ui_menus.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// Changes an array in place. `change` answers whether it did.
template <class Change>
void ChangeArray(VZvVariables& variables, PView name, Change change) {
  // A missing variable or one that is no array is passed over without a word to the caller. The
  // stamp rises only after a change that succeeded, so whoever compares stamps sees no false
  // changes.
  VariableEntry* entry = variables.FindVariableEntry(name);
  if (entry && IsArrayType(entry->value.type) && change(entry->value)) ++entry->changeStamp;
}

bool IsNumericArray(const TypedValue& array) {
  return array.type == kZvRealArray || array.type == kZvIntegerArray ||
         array.type == kZvLongintArray;
}
bool IsTextArray(const TypedValue& array) {
  return array.type == kZvTextArray || array.type == kZvStringArray;
}

template <uint8_t type>
bool IsArrayOf(const TypedValue& array) {
  return array.type == type;
}

// In an array that fits. An index outside it appends.
template <class Store, class Append>
void PutElement(VZvVariables& variables, PView name, bool (*fits)(const TypedValue&), int32_t index,
                Store store, Append append) {
  ChangeArray(variables, name, [&](TypedValue& array) {
    if (!fits(array)) return false;
    // Element 0 exists beside the counted ones. With a count of 3, indexes 0 to 3 overwrite, while
    // -1, 4 and 10 alike append one element at the end; the index is not used then.
    if (index < 0 || index > array.array.count) return append(array);
    store(array);
    return true;
  });
}

// Collects the elements apart from the variables, so that a function which returns early leaves
// the named variable as it was. Replace moves the array out, so it comes last and once.
class NewTextArray {
 public:
  NewTextArray() { InitTextArrayValue(fArray); }
  void Add(PView text) { AppendTextArrayElement(fArray, text); }
  void Replace(VZvVariables& variables, PView name) {
    variables.CreateVariable(name, std::move(fArray));
  }

 private:
  OwnedValue fArray;
};

bool AppendPicture(TypedValue& array, Handle picture) {
  TypedValue value;
  value.type = kZvPicture;
  // A null picture gets length 0 and is not asked for its size.
  value.bytes = {picture ? GetHandleSize(picture) : 0, picture};
  return AppendValueToArray(array, value);
}

// Lines end with a return; other control characters but the tab end them too.
bool EndsLine(char character) { return static_cast<uint8_t>(character) < ' ' && character != '\t'; }

// A run of line ends counts as one, so "a", return, line feed, "b" gives two lines and blank lines
// inside the text vanish. Text that begins with a line end still gives an empty first line. The
// views point into the text, which has to outlive them.
std::vector<std::string_view> LinesOf(std::string_view text) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    const auto end = std::ranges::find_if(text, EndsLine);
    lines.emplace_back(text.begin(), end);
    const auto next = std::find_if_not(end, text.end(), EndsLine);
    text = {next, text.end()};
  }
  return lines;
}

// Gives at least one cell, even for an empty line, so callers may take the first without a check.
// Empty cells are kept: "a", tab, tab, "b" gives three, and a tab at the end adds an empty last
// one.
std::vector<std::string_view> CellsOf(std::string_view line) {
  std::vector<std::string_view> cells;
  for (;;) {
    const size_t tab = line.find('\t');
    cells.push_back(line.substr(0, tab));
    if (tab == line.npos) return cells;
    line.remove_prefix(tab + 1);
  }
}

// Turns rows into columns: the lines "a, b" and "c, d", with tabs for the commas, give the
// elements "a, c" and "b, d", each cell followed by a tab. The first line sets the number of
// columns; cells beyond it in later lines are left out, and a shorter line adds just the tab,
// which keeps the rows in step.
void AddColumns(const std::vector<std::string_view>& lines, NewTextArray& list) {
  if (lines.empty()) return;
  const size_t columns = CellsOf(lines[0]).size();
  for (size_t column = 0; column < columns; ++column) {
    std::string text;
    for (const std::string_view line : lines) {
      const std::vector<std::string_view> cells = CellsOf(line);
      if (column < cells.size()) text += cells[column];
      text += '\t';
    }
    list.Add(text);
  }
}

// The name under which SetDialogAreaNumber and GetDialogAreaNumber keep the number of an area;
// both have to build it here to meet in the same variable.
PStr<255> AreaVariable(PView area) {
  PStr<255> name;
  AppendPascalString(name, area, "#");
  return name;
}

}  // namespace

void NewNamedArray(VZvVariables& variables, PView name, uint8_t arrayType, int16_t slotSize) {
  OwnedValue array;
  NewArrayOfType(array, arrayType, slotSize);
  variables.CreateVariable(name, std::move(array));
}

void AppendToNamedTextArray(VZvVariables& variables, PView name, int32_t index, PView text) {
  PutElement(
      variables, name, IsTextArray, index,
      [&](TypedValue& array) { SetTextArrayElement(array, index, text); },
      [&](TypedValue& array) { return AppendTextArrayElement(array, text); });
}

void SetNamedTextArrayElementHandle(VZvVariables& variables, PView name, int32_t index,
                                    Handle text) {
  PutElement(
      variables, name, IsTextArray, index,
      [&](TypedValue& array) { SetTextArrayElementHandle(array, index, text); },
      [&](TypedValue& array) { return AppendTextArrayElementHandle(array, text); });
}

void AppendToNamedArrayByIndex(VZvVariables& variables, PView name, int32_t index, int32_t number) {
  PutElement(
      variables, name, IsNumericArray, index,
      [&](TypedValue& array) { SetNumericArrayElement(array, index, number); },
      [&](TypedValue& array) { return AppendArrayElement(array, number); });
}

void SetNamedNumericElementReal(VZvVariables& variables, PView name, int32_t index, double number) {
  PutElement(
      variables, name, IsNumericArray, index,
      [&](TypedValue& array) {
        // Only a real array can hold the fraction, so the number is written into its slot
        // directly; the integer kinds take it by way of TruncToLong.
        if (array.type == kZvRealArray) {
          ElementAt<double>(array, index) = number;
        } else {
          SetNumericArrayElement(array, index, TruncToLong(number));
        }
      },
      [&](TypedValue& array) { return AppendRealArrayElement(array, number); });
}

void SetNamedDateElement(VZvVariables& variables, PView name, int32_t index,
                         const DateRecord& date) {
  PutElement(
      variables, name, IsArrayOf<kZvDateArray>, index,
      [&](TypedValue& array) { ElementAt<DateRecord>(array, index) = date; },
      [&](TypedValue& array) { return AppendDateArrayElement(array, date); });
}

void SetNamedBooleanElement(VZvVariables& variables, PView name, int32_t index, bool boolean) {
  PutElement(
      variables, name, IsArrayOf<kZvBooleanArray>, index,
      [&](TypedValue& array) { SetArrayBit(array, index, boolean); },
      [&](TypedValue& array) { return AppendBooleanArrayElement(array, boolean); });
}

void SetNamedPictureElement(VZvVariables& variables, PView name, int32_t index, Handle picture) {
  PutElement(
      variables, name, IsArrayOf<kZvPictureArray>, index,
      [&](TypedValue& array) {
        // The copy is made before the old element is released, since the caller may pass the very
        // picture that the element holds. The array then owns the copy.
        OwnedHandle copy = CopyHandleErr(picture);
        ReleaseElements(array, index, index);
        ElementAt<ZvHandle>(array, index) = copy.release();
      },
      [&](TypedValue& array) { return AppendPicture(array, picture); });
}

void AppendPicturesFromResources(VZvVariables& variables, PView name,
                                 std::span<const int16_t> ids) {
  ChangeArray(variables, name, [&](TypedValue& array) {
    if (array.type != kZvPictureArray) return false;
    // GetPicture answers null when there is no such resource; the null is still appended, as a
    // picture of length 0, so that elements and ids stay in step.
    for (const int16_t id : ids) AppendPicture(array, reinterpret_cast<Handle>(GetPicture(id)));
    return true;
  });
}

// A result other than 0 leaves the change stamp alone and does not reach the caller;
// SortNamedArray works the same way.
void DeleteNamedArrayElements(VZvVariables& variables, PView name, int32_t first, int32_t count) {
  ChangeArray(variables, name,
              [&](TypedValue& array) { return DeleteArrayElements(array, first, count) == 0; });
}

void SortNamedArray(VZvVariables& variables, PView name, bool ascending) {
  ChangeArray(variables, name,
              [&](TypedValue& array) { return SortArrayValue(array, ascending) == 0; });
}

void FillTextArrayFromStringList(VZvVariables& variables, PView name, int16_t id) {
  NewTextArray list;
  for (int16_t item = 1;; ++item) {
    const PStr<255> text = GetIndexedString(id, item);
    // The first empty string ends the list: from "a", "", "b" only "a" is taken.
    if (text.IsEmpty()) break;
    list.Add(text);
  }
  list.Replace(variables, name);
}

void FillTextArrayFromTextList(VZvVariables& variables, PView name, int16_t id) {
  const Handle resource = GetResourceErr("TXT#"_4, id);
  // Too short for its count, or not there: the variable keeps what it had.
  if (!resource || GetHandleSize(resource) < 2) return;
  NewTextArray list;
  // The resource begins with a count of two bytes, high byte first; the texts follow, each closed
  // by a zero byte.
  std::string_view rest(*resource + 2, GetHandleSize(resource) - 2);
  // Both limits are needed, as the count may promise more texts than the bytes hold.
  for (int16_t n = *HPtr<be16>(resource); n > 0 && !rest.empty(); --n) {
    const std::string_view text = rest.substr(0, rest.find('\0'));
    // For the bytes "ab", return, zero, the text has 3 characters and 2 are added. The maximum
    // keeps an empty text from wrapping below 0.
    list.Add(text.substr(0, std::max<size_t>(text.size(), 1) - 1));  // without its line end
    // Steps over the text and its zero byte. The last text may lack that byte, and then the
    // minimum keeps the step within what is left.
    rest.remove_prefix(std::min(text.size() + 1, rest.size()));
  }
  list.Replace(variables, name);
}

void FillTextArrayFromMenu(VZvVariables& variables, PView name, int16_t id) {
  const MenuRef installed = GetMenuHandle(id);
  // An installed menu is preferred because its items show their present state; otherwise the menu
  // is loaded from its resource for the time of the call.
  const MenuRef menu = installed ? installed : GetMenu(id);
  if (!menu) return;
  NewTextArray list;
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    Str255 text;
    GetMenuItemText(menu, item, text);
    list.Add(text);
  }
  // Only the menu loaded here is disposed of; an installed one is still in use.
  if (!installed) DisposeMenu(menu);
  list.Replace(variables, name);
}

void FillTextArrayWithTableNames(VZvVariables& variables, PView name, ListedNames names) {
  PollServer();
  const bool byTitles = names == ListedNames::kTitles;
  NewTextArray list;
  for (const VisibleTable& visible :
       BuildVisibleTableList(byTitles ? ListOrder::kTitles : ListOrder::kStructure)) {
    // The choice of titles or names governs the order above as well as the text, so the array is
    // in the order that belongs to what it shows.
    list.Add(byTitles ? GetTableDisplayName(GetTable(visible.table)) : GetTableName(visible.table));
  }
  list.Replace(variables, name);
}

void FillTextArrayWithFieldNames(VZvVariables& variables, PView name, int16_t table,
                                 ListedNames names, std::span<const uint8_t> types) {
  PollServer();
  const bool byTitles = names == ListedNames::kTitles;
  // Held in a local for the whole loop, because the field records are used by reference.
  const TableDefinition definition = GetTable(table);
  NewTextArray list;
  for (const int16_t field :
       BuildVisibleFieldList(definition, byTitles ? ListOrder::kTitles : ListOrder::kStructure)) {
    const FieldRecord& record = definition.Field(field);
    // An empty list of types lets fields of every type through.
    if (!types.empty() && std::ranges::find(types, record.type) == types.end()) continue;
    list.Add(byTitles ? GetFieldDisplayName(definition, field) : record.name);
  }
  list.Replace(variables, name);
}

void FillTextArrayFromText(VZvVariables& variables, PView name, std::string_view text,
                           TextPieces pieces) {
  // For the lines "a, b" and "c, d", with tabs for the commas, kLines gives both lines with their
  // tabs, kFirstCells "a" and "c", and kFirstLine "a" and "b". Empty text gives no lines, and the
  // variable still becomes an empty array.
  const std::vector<std::string_view> lines = LinesOf(text);
  NewTextArray list;
  switch (pieces) {
    case TextPieces::kLines:
      for (const std::string_view line : lines) list.Add(line);
      break;
    case TextPieces::kFirstCells:
      for (const std::string_view line : lines) list.Add(CellsOf(line)[0]);
      break;
    case TextPieces::kColumns: AddColumns(lines, list); break;
    case TextPieces::kFirstLine:
      if (lines.empty()) break;
      for (const std::string_view cell : CellsOf(lines[0])) list.Add(cell);
      break;
  }
  list.Replace(variables, name);
}

void SetDialogAreaNumber(VZvVariables& variables, PView area, int32_t number) {
  const PStr<255> name = AreaVariable(area);
  VariableEntry* entry = variables.FindVariableEntry(name);
  if (entry && IsArrayType(entry->value.type)) {
    // The number is stored as it comes, without a check against the count of the array.
    entry->value.array.current = number;
    // Raised by hand, since ChangeArray does not tell whether it found an array, and without one a
    // plain variable has to be made below.
    ++entry->changeStamp;
    return;
  }
  OwnedValue value;
  value.type = kZvLongint;
  value.longint = number;
  variables.CreateVariable(name, std::move(value));
}

// An area whose number was never set answers 0. A variable that is no array is converted, whatever
// its type.
int32_t GetDialogAreaNumber(VZvVariables& variables, PView area) {
  const VariableEntry* entry = variables.FindVariableEntry(AreaVariable(area));
  if (!entry) return 0;
  return IsArrayType(entry->value.type) ? entry->value.array.current : ValueToLongint(entry->value);
}

}  // namespace zv
