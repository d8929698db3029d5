/*
 * Declares, copies, resizes, searches and sorts the arrays of the language. The commands fetch
 * their arrays as arguments, check types and ranges, and then work on the values in place.
 * Declaring goes through MakeArray, which keeps an array that already has the wanted shape. The
 * sort commands collect arrays and keys in an ArraySort, which hands them over as one request, so
 * that rows stay together across the arrays. Lack of memory is reported with LastError, while
 * wrong arguments raise an error of the language.
 */
#include "lang/commands/array_commands.h"

#include <algorithm>

#include "lang/interp/process/array_element.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/token_stream.h"
#include "lang/values/multi_sort.h"
#include "net/link/language_host.h"
#include "resources/lang/array_commands.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

enum ArrayMessage : int16_t { kNoRoomForArray = 62, kArrayNotChanged = 68 };

enum SortError : int16_t {
  kCriteriaNotNumericError = 73,
  kCountsDifferError = 74,
  kPointsAtNothingError = 75,
  kPointsAtNoArrayError = 76,
  kNoSortKeyError = 78,
};

void ReportNoRoom() { gLanguageHost.ReportError(kNoRoomForArray, LastError); }

// --- Declaring ---

struct ElementShape {
  // The slot size counts for string arrays alone. Other types leave it 0, and HasShape doesn't
  // compare it.
  uint8_t arrayType = kZvUndefined;
  int16_t slotSize = 0;  // of strings
};

bool HasShape(const TypedValue& value, const ElementShape& shape) {
  return value.type == shape.arrayType &&
         (shape.arrayType != kZvStringArray || GetStringSlotSize(value) == shape.slotSize);
}

// An array of the same type keeps its elements. False: there is no memory, which has been reported.
bool MakeArray(TypedValue& value, const ElementShape& shape, int32_t count) {
  bool isMade = true;
  if (!HasShape(value, shape)) {
    // An array of another type, or of strings with another slot size, loses its elements here. It
    // starts empty and gets its count below.
    ClearValue(value);
    isMade = MakeEmptyArray(value, shape.arrayType, shape.slotSize);
  }
  if (isMade && ResizeArrayValue(value, count)) return true;
  ReportNoRoom();
  return false;
}

// A table is an array of rows, each an array of the wanted shape. Row 0 exists beside the counted
// ones, so 2 rows take three passes, for 0, 1 and 2. If memory runs out at one of them, the whole
// table is cleared rather than left with uneven rows.
void MakeTable(TypedValue& value, const ElementShape& shape, int32_t rows, int32_t columns) {
  if (!MakeArray(value, {kZvArray2D}, rows)) return;
  for (int32_t row = 0; row <= rows; ++row) {
    if (!MakeArray(RowAt(value, row), shape, columns)) return ClearValue(value);
  }
}

// The array is argument first, its count the next one, and a further argument makes it a table
// with that many columns. A negative count does nothing and leaves the target as it is, whereas a
// negative number of columns counts as 0.
void Declare(CommandParams& params, const ElementShape& shape, int first = 1) {
  const int32_t count = ArgLongint(params, first + 1);
  TypedValue* target = count >= 0 ? ArgTarget(params, first, TargetUse::kChange) : nullptr;
  if (!target) return;
  if (HasArg(params, first + 2))
    MakeTable(*target, shape, count, std::max(ArgLongint(params, first + 2), 0));
  else
    MakeArray(*target, shape, count);
}

template <uint8_t kArrayType>
void DeclareArray(CommandParams& params) {
  Declare(params, {kArrayType});
}

void DeclareStringArray(CommandParams& params) {
  // The length is held between 1 and 255: 0 becomes 1, and 300 becomes 255. It is argument 1, so
  // the array follows as argument 2.
  const auto length = static_cast<int16_t>(std::clamp(ArgLongint(params, 1), 1, 255));
  Declare(params, {kZvStringArray, SlotSizeOfCapacity(length)}, 2);
}

// --- Elements ---

void CopyArray(CommandParams& params) {
  const TypedValue* source = ArgArray(params, 1, TargetUse::kRead);
  if (!source) return;
  OwnedValue copy = OwnedValue::CopyOf(*source);  // the target may be the source, or hold it
  if (copy.type == kZvUndefined) gLanguageHost.ReportError(kArrayNotChanged, LastError);
  // The target may be a whole variable but not an element of an array, and it needn't be an array
  // before.
  const ArgumentPlace place = PlaceOfArgument(params, 2, TargetUse::kChange);
  TypedValue* target = place.element == kNoElement ? place.value : nullptr;
  if (!target) return RaiseError(params, kNotAnArrayError);
  // A target that keeps its type takes only an array of that very type. This is checked before
  // clearing, so a refused target still has its elements.
  if (place.keepsType && target->type != copy.type)
    return RaiseError(params, kDeclaredOtherwiseError);
  // The old content is released first, then the copy hands its own over without copying the
  // elements again.
  ClearValue(*target);
  copy.GiveTo(*target);
}

int32_t CountOfElements(const CommandParams& params) {
  return HasArg(params, 3) ? ArgLongint(params, 3) : 1;
}

void InsertElements(CommandParams& params) {
  TypedValue* array = ArgArray(params, 1, TargetUse::kChange);
  const int32_t place = ArgLongint(params, 2), count = CountOfElements(params);
  // A negative place or a count below 1 is ignored without an error. Place 0 is left to
  // InsertArrayElements.
  if (!array || place < 0 || count <= 0) return;
  if (!InsertArrayElements(*array, place, count)) ReportNoRoom();
}

void DeleteElements(CommandParams& params) {
  TypedValue* array = ArgArray(params, 1, TargetUse::kChange);
  const int32_t place = ArgLongint(params, 2), count = CountOfElements(params);
  if (!array || place < 0 || count <= 0) return;
  // Element 0 can't be deleted, nor one behind the last: with 5 elements, places 1 to 5 are valid.
  // An empty array therefore raises the error for any place that comes this far.
  if (place < 1 || place > array->array.count) return RaiseError(params, kIndexError);
  DeleteArrayElements(*array, place, count);
}

void AppendElement(CommandParams& params) {
  TypedValue* array = ArgTarget(params, 1, TargetUse::kChange);
  const TypedValue& value = ArgValue(params, 2);
  if (!array) return;
  const uint8_t type =
      value.type == kZvBlob ? uint8_t{kZvPicture} : value.type;  // which keeps both
  // A variable without a type becomes an array here, of the type that suits the first value.
  if (array->type == kZvUndefined && !DeclareArrayValue(*array, {.type = type}))
    return RaiseError(params, kElementTypeError);
  // Cleared so that it can tell the two failures apart: if it is set after the attempt, memory was
  // lacking, else the value doesn't fit the elements.
  LastError = 0;
  if (AppendValueToArray(*array, value)) return;
  LastError ? ReportNoRoom() : RaiseError(params, kElementTypeError);
}

void ArraySize(CommandParams& params) {
  // Element 0 isn't part of the count.
  if (const TypedValue* array = ArgArray(params, 1, TargetUse::kRead))
    SetResultNumber(params, array->array.count);
}

// --- Searching ---

bool CanHold(uint8_t arrayType, uint8_t type) {
  // Numeric arrays accept either kind of number and text arrays either kind of text. Dates,
  // pointers and booleans need exactly the type of the elements. Other arrays are let through, and
  // FindInArray decides.
  switch (arrayType) {
    case kZvRealArray:
    case kZvIntegerArray:
    case kZvLongintArray: return type == kZvReal || type == kZvLongint;
    case kZvTextArray:
    case kZvStringArray: return type == kZvText || type == kZvString;
    case kZvDateArray:
    case kZvPointerArray:
    case kZvBooleanArray: return type == GetArrayType(arrayType)->element;
    default: return true;
  }
}

void SearchArray(CommandParams& params, bool counts) {
  // The answer for nothing found is set before any check, so it stands at each early return below.
  AnswerNone(params);
  const TypedValue* array = ArgArray(params, 1, TargetUse::kRead);
  if (!array) return;
  const TypedValue& value = ArgValue(params, 2);
  if (!CanHold(array->type, value.type)) return RaiseError(params, kElementTypeError);
  const int32_t start = HasArg(params, 3) ? ArgLongint(params, 3) : 1;
  if (start < 0) return;
  int32_t count = 0;
  // One search serves both commands: with a pointer to count the number of matches is the result,
  // without it the place.
  const int32_t place = FindInArray(*array, value, start, counts ? &count : nullptr);
  SetResultNumber(params, counts ? count : place);
}

void FindElement(CommandParams& params) { SearchArray(params, false); }
void CountElements(CommandParams& params) { SearchArray(params, true); }

// --- Sorting ---

bool IsDirection(const CommandParams& params, int n) {
  return HasMark(params, n, kGreaterThan) || HasMark(params, n, kLessThan);
}

// Other processes may reach interprocess variables, so these are sorted without a pause.
bool IsShared(const VariableRef& variable) { return variable.scope == kInterprocessScope; }

class ArraySort {
 public:
  // Answers the place of the array, which is sorted once however often it is named.
  int16_t Add(TypedValue& array, const VariableRef& variable) {
    // One shared array is enough: once false, this stays false for the whole request.
    fRequest.mayYield &= !IsShared(variable);
    // Arrays are compared by address. A new one is not found, so its place is the length of the
    // list before it is added: the third different array gets 2.
    const auto found = std::ranges::find(fRequest.arrays, &array);
    const auto place = static_cast<int16_t>(found - fRequest.arrays.begin());
    if (found == fRequest.arrays.end()) fRequest.arrays.push_back(&array);
    return place;
  }
  void AddKey(int16_t array, bool ascending) { fRequest.keys.push_back({array, ascending}); }

  bool HasKeys() const { return !fRequest.keys.empty(); }
  bool HasEqualCounts() const {
    // Without arrays the check is true, and the first one isn't touched.
    return std::ranges::all_of(fRequest.arrays, [&](const TypedValue* array) {
      return array->array.count == fRequest.arrays[0]->array.count;
    });
  }

  void Run() const {
    if (const OSErr error = SortArrays(fRequest))
      gLanguageHost.ReportError(kArrayNotChanged, error);
  }

 private:
  MultiSortRequest fRequest{.mayYield = true};
};

// The first array is the only key, and those after it are carried along in its order. A direction
// mark may follow at any place behind the first argument, and the last one counts. Without a mark
// the order is ascending. An argument that yields no array ends the command before anything has
// moved.
void SortByFirst(CommandParams& params) {
  ArraySort sort;
  bool ascending = true;
  for (int n = 1; n <= params.Count(); ++n) {
    if (n > 1 && IsDirection(params, n)) {
      ascending = HasMark(params, n, kGreaterThan);
      continue;
    }
    TypedValue* array = ArgArray(params, n, TargetUse::kChange);
    if (!array) return;
    sort.Add(*array, params.args[n - 1].variable);
  }
  sort.AddKey(0, ascending);
  sort.Run();
}

// An array that a pointer points at; else the error.
int16_t AddPointedArray(const ZvPointer& pointer, int32_t criterion, ArraySort& sort) {
  if (!pointer.isVariable || pointer.name[0] == 0) return kPointsAtNoArrayError;
  // A pointer holds a name and a scope, not an address, so the variable is looked up anew. Its
  // scope or the variable itself may be missing.
  VZvVariables* variables = GetVariablesOfScope(pointer.scope, pointer.call);
  const PStr<31> name = PView(pointer.name);
  VariableEntry* entry = variables ? variables->FindVariableEntry(name) : nullptr;
  if (!entry || entry->value.type == kZvUndefined) return kPointsAtNothingError;
  if (!IsArrayType(entry->value.type)) return kPointsAtNoArrayError;
  ++entry->changeStamp;
  const int16_t place = sort.Add(entry->value, {.name = name, .scope = pointer.scope});
  // 1 sorts ascending and -1 descending. An array with 0 is added without a key and only follows
  // the others.
  if (criterion != 0) sort.AddKey(place, criterion > 0);
  return 0;
}

// Sorts arrays that are named by pointers, with one criterion for each pointer. Criteria of 1, 0
// and -1 make the first array an ascending key, let the second follow, and make the third a
// descending key. Everything is checked before the sort runs, so an error leaves the elements
// where they were.
void SortByCriteria(CommandParams& params, const TypedValue& pointers) {
  const TypedValue* criteria = GetNumericArrayArgument(params, 2);
  if (!criteria) return RaiseError(params, kCriteriaNotNumericError);
  if (criteria->array.count != pointers.array.count) return RaiseError(params, kCountsDifferError);
  // Nothing to sort is no error, though there is no key either.
  if (pointers.array.count == 0) return;

  ArraySort sort;
  for (int32_t i = 1; i <= pointers.array.count; ++i) {
    const double criterion = GetArrayElementAsReal(*criteria, i);
    // The criterion is compared as a real, before the cast below. So 0.5 is refused instead of
    // being cut to 0.
    if (criterion != 0 && criterion != 1 && criterion != -1)
      return RaiseError(params, kNoSortKeyError);
    const int16_t error =
        AddPointedArray(ElementAt<ZvPointer>(pointers, i), static_cast<int32_t>(criterion), sort);
    if (error) return RaiseError(params, error);
  }
  if (!sort.HasKeys()) return RaiseError(params, kNoSortKeyError);
  if (!sort.HasEqualCounts()) return RaiseError(params, kCountsDifferError);
  sort.Run();
}

void SortByKeys(CommandParams& params) {
  if (!HasArg(params, 1)) return RaiseError(params, kNotAnArrayError);
  // Read only to see its type: an array of pointers in first place selects the form with criteria,
  // so it can't itself be the first array to sort.
  const TypedValue* first = ArgTarget(params, 1, TargetUse::kRead);
  if (first && first->type == kZvPointerArray) return SortByCriteria(params, *first);

  ArraySort sort;
  int16_t last = 0;
  for (int n = 1; n <= params.Count(); ++n) {
    if (n > 1 && IsDirection(params, n)) {
      // A mark belongs to the array named just before it. With A, >, B, C, < the keys are A
      // ascending and C descending, while B has no mark and follows along.
      sort.AddKey(last, HasMark(params, n, kGreaterThan));
      continue;
    }
    TypedValue* array = ArgTarget(params, n, TargetUse::kChange);
    if (!array || !IsArrayType(array->type)) return RaiseError(params, kPointsAtNoArrayError);
    last = sort.Add(*array, params.args[n - 1].variable);
  }
  if (!sort.HasKeys()) return RaiseError(params, kNoSortKeyError);
  // Rows are moved across the arrays together, so each array needs the same number of elements.
  if (!sort.HasEqualCounts()) return RaiseError(params, kCountsDifferError);
  sort.Run();
}

}  // namespace

void InstallArrayCommands() {
  RegisterCommand(kDeclareStringArrayCommand, DeclareStringArray);
  RegisterCommand(kDeclareRealArrayCommand, DeclareArray<kZvRealArray>);
  RegisterCommand(kDeclareIntegerArrayCommand, DeclareArray<kZvIntegerArray>);
  RegisterCommand(kDeclareLongintArrayCommand, DeclareArray<kZvLongintArray>);
  RegisterCommand(kDeclareTextArrayCommand, DeclareArray<kZvTextArray>);
  RegisterCommand(kDeclareBooleanArrayCommand, DeclareArray<kZvBooleanArray>);
  RegisterCommand(kDeclareDateArrayCommand, DeclareArray<kZvDateArray>);
  RegisterCommand(kDeclarePictureArrayCommand, DeclareArray<kZvPictureArray>);
  RegisterCommand(kDeclarePointerArrayCommand, DeclareArray<kZvPointerArray>);
  RegisterCommand(kCopyArrayCommand, CopyArray);
  RegisterCommand(kInsertArrayElementsCommand, InsertElements);
  RegisterCommand(kDeleteArrayElementsCommand, DeleteElements);
  RegisterCommand(kSortArraysCommand, SortByFirst);
  RegisterFunction(kFindInArrayCommand, FindElement);
  RegisterFunction(kArraySizeCommand, ArraySize);
  RegisterCommand(kSortArraysByKeysCommand, SortByKeys);
  RegisterFunction(kCountInArrayCommand, CountElements);
  RegisterCommand(kAppendToArrayCommand, AppendElement);
  RegisterRefusal(kFindInArrayCommand, AnswerNone);
  RegisterRefusal(kCountInArrayCommand, AnswerNone);
}

}  // namespace zv
