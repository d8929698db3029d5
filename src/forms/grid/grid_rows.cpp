/*
 * Treats the arrays behind a list box as one table, so that columns, selection and row attributes
 * stay in step. Bind comes first: it enters the variables in fArrays, and columns and row arrays
 * then refer to them by place. Update looks for changes made elsewhere and takes the number of
 * rows from the shortest column; Insert, Delete, Move and Sort call it before they change the
 * arrays that move with rows. Follow hands the changes gathered since its last call to HasChanged
 * and IsFilledAnew.
 */
#include "forms/grid/grid_rows.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "lang/interp/process/array_element.h"
#include "lang/values/array_value.h"
#include "lang/values/multi_sort.h"

namespace zv {
namespace {

constexpr int16_t kStringSlots = 80;

// Times are kept in a longint array; a kind not listed gets texts.
uint8_t ArrayTypeOf(GridArrayKind kind) {
  switch (kind) {
    case GridArrayKind::kString: return kZvStringArray;
    case GridArrayKind::kReal: return kZvRealArray;
    case GridArrayKind::kDate: return kZvDateArray;
    case GridArrayKind::kTime: return kZvLongintArray;
    case GridArrayKind::kPicture: return kZvPictureArray;
    case GridArrayKind::kBoolean: return kZvBooleanArray;
    default: return kZvTextArray;
  }
}

// The old value becomes element 0. False: the value doesn't convert.
bool StoreElement(TypedValue& array, int32_t row, const TypedValue& value) {
  const uint8_t type = GetArrayType(array.type)->element;
  if (type == kZvUndefined) return false;
  OwnedValue element, before;
  // A string element is converted as a text.
  element.type = type == kZvString ? uint8_t{kZvText} : type;
  element.array = {};  // it owns nothing
  // Conversion comes before any writing, so a value that doesn't convert leaves the array and its
  // element 0 alone.
  if (!ConvertValue(value, element, BooleanNumbers::kKeptApart)) return false;
  GetArrayElementValue(array, row, kNoElement, before);
  return SetArrayElementValue(array, 0, kNoElement, before) &&
         SetArrayElementValue(array, row, kNoElement, element);
}

// Concerns keys alone: Sort still carries arrays of these types along with the rows.
bool IsSortable(const TypedValue& array) {
  switch (array.type) {
    case kZvArray2D:
    case kZvPictureArray:
    case kZvPointerArray:
    case kZvBlobArray: return false;
    default: return true;
  }
}

// Does nothing if last lies before first, which lets ResizeRowArrays call it after shrinking too.
void Fill(TypedValue& rowArray, int32_t first, int32_t last) {
  for (int32_t row = first; row <= last; ++row)
    SetNumericArrayElement(rowArray, row, kNoRowAttribute);
}

// The current row stays the one that it was when others come or go above it. The row that takes its
// own place becomes the current one, by which methods go on.
void MoveCurrentBehind(std::span<BoundArray* const> arrays, int32_t row, int32_t by) {
  for (BoundArray* array : arrays) {
    auto& current = array->Array()->array.current;
    if (current > row) current += by;
  }
}

}  // namespace

GridRows::GridRows(VFormContext& form, const ListBoxSettings& settings,
                   const VariableRef& selection)
    : fForm(form), fSettings(settings), fSelectionVariable(selection) {}

// --- The arrays ---

int32_t GridRows::Place(const VariableRef& variable) {
  if (variable.name.IsEmpty()) return -1;
  const auto found = std::ranges::find_if(
      fArrays, [&](const BoundArray& array) { return array.IsSameAs(variable); });
  if (found != fArrays.end()) return static_cast<int32_t>(found - fArrays.begin());
  fArrays.emplace_back(fForm, variable);
  return static_cast<int32_t>(fArrays.size()) - 1;
}

void GridRows::Bind() {
  fArrays.clear();
  fColumns.clear();
  for (const GridColumn& column : fSettings.columns) {
    // A column without a variable is entered as -1, so that fColumns keeps the order and length of
    // the settings.
    const int32_t place = fColumns.emplace_back(Place(column.variable));
    if (place >= 0) fArrays[place].MakeArray(ArrayTypeOf(column.kind), kStringSlots);
  }
  fSelection = Place(fSelectionVariable);
  for (int32_t which = 0; which < kGridRowArrays; ++which)
    fRowArrays[which] = Place(fSettings.rowArrays[which]);
  // The first Follow after this reports all arrays as changed. Because fMovesRows is set as well,
  // IsFilledAnew doesn't take that for new contents.
  fNews.assign(fArrays.size(), true);
  fHaveChanged = fNews;
  fMovesRows = true;

  // A single value makes room for the selection, or for what rows look like; another array doesn't.
  const auto makeArray = [&](int32_t place, uint8_t type) {
    if (place < 0) return;
    BoundArray& array = fArrays[place];
    if (OwnedValue empty; !array.Array() && MakeEmptyArray(empty, type))
      array.Replace(std::move(empty));
  };
  makeArray(fSelection, kZvBooleanArray);
  for (const int32_t place : fRowArrays) makeArray(place, kZvLongintArray);
}

// True if an array or the number of rows has changed since the last call. HasChanged and
// IsFilledAnew describe that span until the next call.
bool GridRows::Follow() {
  Update();
  fHaveChanged = fNews;
  fNews.assign(fNews.size(), false);
  fHasMovedRows = std::exchange(fMovesRows, false);
  const bool hasNewCount = std::exchange(fSeenCount, fCount) != fCount;
  return hasNewCount || std::ranges::find(fHaveChanged, true) != fHaveChanged.end();
}

void GridRows::Update() {
  for (size_t place = 0; place < fArrays.size(); ++place)
    if (fArrays[place].HasChanged()) fNews[place] = true;
  int32_t count = INT32_MAX;
  for (const int32_t place : fColumns) {
    // Columns of 5 and 3 elements give 3 rows; what the longer array has beyond that isn't shown.
    const BoundArray* array = ArrayOf(place);
    const VariableEntry* entry = array ? array->Find() : nullptr;
    // A column whose variable has become a single value is empty, and doesn't count.
    if (array && (array->Array() || !entry || entry->value.type == kZvUndefined))
      count = std::min(count, array->Count());
  }
  fCount = count == INT32_MAX ? 0 : count;
  ResizeRowArrays();
}

void GridRows::ResizeRowArrays() {
  const auto resize = [&](int32_t place, uint8_t type, auto fillNew) {
    // An array that is also a column keeps its length, since it helps to decide the number of
    // rows.
    if (place < 0 || std::ranges::find(fColumns, place) != fColumns.end()) return;
    TypedValue* array = fArrays[place].Array(type);
    if (!array || array->array.count == fCount) return;
    const int32_t before = array->array.count;
    if (!ResizeArrayValue(*array, fCount)) return;
    // Growing from 3 to 5 fills elements 4 and 5, so that new rows start without attributes. The
    // selection needs no filling of its own.
    fillNew(*array, before + 1, fCount);
    fArrays[place].Changed();
  };
  resize(fSelection, kZvBooleanArray, [](TypedValue&, int32_t, int32_t) {});
  for (const int32_t place : fRowArrays) resize(place, kZvLongintArray, Fill);
}

const BoundArray* GridRows::ArrayOf(int32_t place) const {
  return place < 0 ? nullptr : &fArrays[place];
}

// Columns count from 1. Null stands for a number out of range, a column without a variable, or a
// variable that holds no array.
const TypedValue* GridRows::Column(int32_t column) const {
  if (column < 1 || column > static_cast<int32_t>(fColumns.size())) return nullptr;
  const BoundArray* array = ArrayOf(fColumns[column - 1]);
  return array ? array->Array() : nullptr;
}

uint32_t GridRows::GetStamp(int32_t column) const {
  if (column < 1 || column > static_cast<int32_t>(fColumns.size())) return 0;
  const BoundArray* array = ArrayOf(fColumns[column - 1]);
  const VariableEntry* entry = array ? array->Find() : nullptr;
  return entry ? entry->changeStamp : 0;
}

bool GridRows::HasChanged(int32_t column) const {
  if (column < 1 || column > static_cast<int32_t>(fColumns.size())) return false;
  const int32_t place = fColumns[column - 1];
  return place >= 0 && fHaveChanged[place];
}

// Several columns changed together suggest new contents; one among several may be just an edited
// cell. Of three columns, one changed gives false and two give true, while a single column needs
// no second. Rows moved by this class don't count.
bool GridRows::IsFilledAnew(int32_t column) const {
  if (fHasMovedRows || !HasChanged(column)) return false;
  const auto hasChanged = [&](int32_t place) { return place >= 0 && fHaveChanged[place]; };
  return fColumns.size() == 1 || std::ranges::count_if(fColumns, hasChanged) > 1;
}

// --- Rows ---

// An array of another type in the place of the selection, or of what rows look like, is somebody
// else's.
bool GridRows::MovesWithRows(int32_t place) const {
  const BoundArray& array = fArrays[place];
  // An array shorter than the table can't follow its rows. A longer one can, and its further
  // elements shift along.
  if (!array.Array() || array.Count() < fCount) return false;
  if (std::ranges::find(fColumns, place) != fColumns.end()) return true;
  return array.Array(place == fSelection ? kZvBooleanArray : kZvLongintArray);
}

// The pointers lead into fArrays, so they hold until Bind or Place changes that vector. The arrays
// behind them exist, which the callers rely on when they use Array() without a check.
std::vector<BoundArray*> GridRows::RowArrays() {
  std::vector<BoundArray*> arrays;
  for (size_t place = 0; place < fArrays.size(); ++place)
    if (MovesWithRows(static_cast<int32_t>(place))) arrays.push_back(&fArrays[place]);
  return arrays;
}

void GridRows::Changed(std::span<BoundArray* const> arrays) {
  for (BoundArray* array : arrays) array->Changed();
  fMovesRows = true;
}

void GridRows::Insert(int32_t row) {
  if (row < 0) return;
  Update();
  // With 5 rows, 0 inserts before the first and 9 after the last, as row 6.
  row = std::clamp(row, 1, fCount + 1);
  const std::vector<BoundArray*> arrays = RowArrays();
  for (size_t i = 0; i < arrays.size(); ++i) {
    if (InsertArrayElements(*arrays[i]->Array(), row, 1)) continue;
    while (i-- > 0) DeleteArrayElements(*arrays[i]->Array(), row, 1);
    return;
  }
  for (const int32_t place : fRowArrays) {
    TypedValue* array = place < 0 ? nullptr : fArrays[place].Array(kZvLongintArray);
    if (array) Fill(*array, row, row);
  }
  MoveCurrentBehind(arrays, row, 1);
  Changed(arrays);
  // Kept up by hand, so that the count is right even before the next Update.
  ++fCount;
}

void GridRows::Delete(int32_t row) {
  Update();
  if (row < 1 || row > fCount) return;
  const std::vector<BoundArray*> arrays = RowArrays();
  for (BoundArray* array : arrays) DeleteArrayElements(*array->Array(), row, 1);
  MoveCurrentBehind(arrays, row, -1);
  Changed(arrays);
  --fCount;
}

void GridRows::Move(int32_t from, int32_t to) {
  Update();
  if (from == to || std::min(from, to) < 1 || std::max(from, to) > fCount) return;
  std::vector<int32_t> order(fCount);
  std::iota(order.begin(), order.end(), 1);
  // The order lists old rows by their new places. Of 5 rows, moving 2 to 4 gives 1 3 4 2 5, and
  // moving 4 to 2 gives 1 4 2 3 5.
  const auto first = order.begin() + std::min(from, to) - 1,
             end = order.begin() + std::max(from, to);
  std::rotate(first, from < to ? first + 1 : end - 1, end);
  const std::vector<BoundArray*> arrays = RowArrays();
  std::vector<TypedValue*> values;
  for (BoundArray* array : arrays) values.push_back(array->Array());
  if (ApplyPermutationToArrays(values, order) == 0) Changed(arrays);
}

// The current row stays the one that it was, wherever that goes.
bool GridRows::Sort(std::span<const GridSortKey> keys) {
  Update();
  const std::vector<BoundArray*> arrays = RowArrays();
  MultiSortRequest request{.mayYield = true, .rows = fCount};
  for (BoundArray* array : arrays) {
    request.arrays.push_back(array->Array());
    // One interprocess array keeps the whole sort from yielding, since other processes share it.
    if (array->GetRef().scope == kInterprocessScope) request.mayYield = false;
  }
  for (const GridSortKey& key : keys) {
    const TypedValue* array = Column(key.column);
    // A key names its array by the position in the request. Columns that hold no array, can't be
    // sorted or don't move with the rows are passed over; if no key is left, nothing is sorted.
    const auto place = std::ranges::find(request.arrays, array);
    if (array && IsSortable(*array) && place != request.arrays.end())
      request.keys.push_back({static_cast<int16_t>(place - request.arrays.begin()), key.ascending});
  }
  OwnedValue places;  // of the rows before
  InitLongintArrayValue(places);
  if (request.keys.empty() || fCount == 0 || !ResizeArrayValue(places, fCount)) return false;
  for (int32_t row = 1; row <= fCount; ++row) ElementAt<int32_t>(places, row) = row;
  // The row numbers 1, 2, 3 and so on are sorted along with the rest, and afterwards tell where
  // each row came from. They are added after the keys and are no key themselves.
  request.arrays.push_back(&places);
  if (SortArrays(request)) return false;
  const int32_t* const first = &ElementAt<int32_t>(places, 1);
  for (BoundArray* array : arrays) {
    auto& current = array->Array()->array.current;
    // If the places read 3 1 2 after the sort and row 2 was current, it is now row 3. A current
    // row of 0 isn't found and stays.
    const int32_t* const place = std::find(first, first + fCount, current);
    if (place != first + fCount) current = static_cast<int32_t>(place - first) + 1;
  }
  Changed(arrays);
  return true;
}

// --- Elements ---

bool GridRows::Store(int32_t column, int32_t row, const TypedValue& value) {
  auto* array = const_cast<TypedValue*>(Column(column));
  // The limit is the array's own length, which may be greater than the number of rows. Element 0
  // is refused because StoreElement keeps the old value there.
  if (!array || row < 1 || row > array->array.count) return false;
  BoundArray& bound = fArrays[fColumns[column - 1]];
  if (!StoreElement(*array, row, value)) return false;
  bound.Changed();
  return true;
}

// A slot of 80 holds 79 characters; -1 means that the column has no string array.
int32_t GridRows::GetCapacity(int32_t column) const {
  const TypedValue* array = Column(column);
  return array && array->type == kZvStringArray ? GetStringSlotSize(*array) - 1 : -1;
}

// --- Selection ---

TypedValue* GridRows::SelectionArray() const {
  const BoundArray* array = ArrayOf(fSelection);
  return array ? array->Array(kZvBooleanArray) : nullptr;
}

int32_t GridRows::GetSelectionSize() const {
  const TypedValue* selection = SelectionArray();
  return selection ? selection->array.count : 0;
}

bool GridRows::IsSelected(int32_t row) const {
  const TypedValue* selection = SelectionArray();
  return selection && row >= 1 && GetBooleanArrayElement(*selection, row);
}

int32_t GridRows::FirstSelected() const {
  const TypedValue* selection = SelectionArray();
  const int32_t size = GetSelectionSize();
  for (int32_t row = 1; row <= size; ++row) {
    if (GetArrayBit(*selection, row)) return row;
  }
  return 0;
}

// Lengthens but never shortens, so selected rows beyond the given number stay.
void GridRows::GrowSelection(int32_t rows) {
  TypedValue* selection = SelectionArray();
  if (selection && selection->array.count < rows && ResizeArrayValue(*selection, rows))
    fArrays[fSelection].Changed();
}

// A first row of 0 or less means all rows. If just one row may be selected, kAdd replaces the
// selection instead, and with a first row of 0 it selects row 1. The answer tells whether any row
// really changed, by which callers decide on an event.
bool GridRows::Select(int32_t first, int32_t count, SelectMode mode) {
  TypedValue* selection = SelectionArray();
  if (!selection || selection->array.count == 0) return false;
  const int32_t size = selection->array.count;
  const bool addsOne = mode == SelectMode::kAdd && !fSettings.selectsSeveralRows;
  int32_t last = size;
  if (first > 0) {
    // The sum is made in 64 bits so that a huge count can't overflow. Rows from 4 with a count of
    // 5 end at 6 if there are 6.
    last = static_cast<int32_t>(std::min<int64_t>(int64_t{first} + count - 1, size));
  } else if (addsOne) {
    last = 1;
  }
  first = std::max(first, 1);

  bool hasChanged = false;
  const auto set = [&](int32_t row, bool isSelected) {
    if (GetArrayBit(*selection, row) == isSelected) return;
    SetArrayBit(*selection, row, isSelected);
    hasChanged = true;
  };
  if (mode == SelectMode::kOnly || addsOne) {
    // A range that is empty or lies past the end clears the selection here, as no row is within
    // it.
    for (int32_t row = 1; row <= size; ++row) set(row, row >= first && row <= last);
  } else {
    for (int32_t row = first; row <= last; ++row) set(row, mode == SelectMode::kAdd);
  }
  if (hasChanged) fArrays[fSelection].Changed();
  return hasChanged;
}

// --- The current row ---

void GridRows::SetCurrentRow(int32_t row) {
  for (const BoundArray& array : fArrays) {
    TypedValue* value = array.Array();
    if (value && row >= 0 && row <= value->array.count) value->array.current = row;
  }
}

// Read from the selection alone; -1 if there is none.
int32_t GridRows::GetCurrentRow() const {
  const TypedValue* selection = SelectionArray();
  return selection ? selection->array.current : -1;
}

int32_t GridRows::GetRowAttribute(GridRowArray which, int32_t row) const {
  const BoundArray* bound = ArrayOf(fRowArrays[which]);
  const TypedValue* array = bound ? bound->Array(kZvLongintArray) : nullptr;
  // A missing array, one of another type and a row out of range all look like a row without the
  // attribute.
  return array && row >= 1 && row <= array->array.count ? ElementAt<int32_t>(*array, row)
                                                        : kNoRowAttribute;
}

}  // namespace zv
