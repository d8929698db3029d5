/*
 * Sorts several arrays in step for one plug-in call. The criteria are read in order into a
 * MultiSortRequest, which collects the arrays and the keys among them; once all are accepted, Sort
 * compares the sizes and hands the request to SortArrays. The first criterion that fails ends the
 * call before anything is sorted, though a handle for positions may have been filled by then.
 */
#include "plugins/array_sorting.h"

#include <algorithm>
#include <deque>
#include <numeric>

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_table.h"
#include "lang/values/array_type.h"
#include "lang/values/multi_sort.h"

namespace zv {
namespace {

// The request holds bare pointers to the values of variables and to fPositions, so an object of
// this class must not be kept beyond the call it was made for.
class ArraysOfCall {
 public:
  // 0 or an error.
  int16_t Add(const ZvCriterion& criterion) {
    constexpr int16_t kPositions = -1;
    TypedValue* array =
        criterion.field == kPositions ? AddPositions(criterion) : FindArray(criterion);
    if (!array || !IsArrayType(array->type)) return kNotAnArrayError;
    // An array that is named twice keeps the role it had first: if it came without an `op`, a
    // later `op` for it is ignored.
    if (std::ranges::find(fRequest.arrays, array) != fRequest.arrays.end()) return 0;
    constexpr uint8_t kDescending = 5;
    // A key refers to its array by index, which is the size before the push: with two arrays
    // already there, it is 2. An `op` of 5 sorts downwards, any other but 0 upwards.
    if (criterion.op != 0)
      fRequest.keys.push_back(
          {static_cast<int16_t>(fRequest.arrays.size()), criterion.op != kDescending});
    fRequest.arrays.push_back(array);
    return 0;
  }

  int16_t Sort() {
    // No key means nothing to sort, which is no error. A key also implies an array, which Rows
    // needs.
    if (fRequest.keys.empty()) return 0;
    const int32_t rows = Rows();
    // Longer arrays pass, shorter ones refuse the whole sort: if the first key has 10 rows, 12
    // elements will do and 9 will not.
    const auto isShort = [rows](const TypedValue* array) { return GetArraySize(*array) < rows; };
    if (std::ranges::any_of(fRequest.arrays, isShort)) return kNotAnArrayError;
    const int16_t error = SortArrays(fRequest);
    for (VariableEntry* entry : fEntries) ++entry->changeStamp;
    return error;
  }

 private:
  // The first key decides, or the first array as long as there is no key. There must be at least
  // one array.
  int32_t Rows() const {
    const size_t first = fRequest.keys.empty() ? 0 : static_cast<size_t>(fRequest.keys[0].array);
    return GetArraySize(*fRequest.arrays[first]);
  }

  TypedValue* FindArray(const ZvCriterion& criterion) {
    constexpr size_t kLongestName = 31;
    VZvVariables* variables = GetVariablesOfScope(static_cast<uint8_t>(criterion.field));
    const PView name = PView(criterion.value).substr(0, kLongestName);
    VariableEntry* entry = variables ? variables->FindVariableEntry(name) : nullptr;
    if (!entry) return nullptr;
    fEntries.push_back(entry);
    const int16_t row = criterion.table;
    if (row == kNoElement) return &entry->value;
    // Row 0 is a row too: with 3 rows, 0 to 3 are taken, and 4 gives null, which Add reports as
    // not an array.
    const bool hasRow =
        entry->value.type == kZvArray2D && row >= 0 && row <= GetArraySize(entry->value);
    return hasRow ? &RowAt(entry->value, row) : nullptr;
  }

  TypedValue* AddPositions(const ZvCriterion& criterion) {
    const Handle handle = criterion.handle ? reinterpret_cast<Handle>(criterion.handle) : nullptr;
    // Positions take their length from an array, so one must have been added before them.
    if (!IsHandleValid(handle) || fRequest.arrays.empty()) return nullptr;
    const int32_t count = Rows();
    // Element 0 needs room besides the rows: 5 rows take 6 longints, or 24 bytes.
    SetHandleSize(handle, static_cast<Size>((int64_t{count} + 1) * sizeof(int32_t)));
    if (MemError() != 0) return nullptr;
    // Every element starts as its own index, so that after moving along with the rows it tells
    // where its row came from.
    std::iota(HPtr<int32_t>(handle), HPtr<int32_t>(handle) + count + 1, 0);
    TypedValue& positions = fPositions.emplace_back();
    positions.type = kZvLongintArray;
    positions.array = {count, 0, handle};
    return &positions;
  }

  MultiSortRequest fRequest;
  std::vector<VariableEntry*> fEntries;
  // A deque, because the request keeps pointers to these elements, and adding one at the end
  // leaves the others in place.
  std::deque<TypedValue> fPositions;  // their memory is the plug-in's
};

}  // namespace

void SortArraysOfCall(HostCallBlock& call) {
  const auto& block = reinterpret_cast<const ZvCriteriaBlock&>(call);
  ArraysOfCall arrays;
  // An error that stands in the block beforehand skips both the criteria and the sort.
  for (int16_t i = 0; i < block.count && call.error == 0; ++i)
    call.error = arrays.Add(block.criteria[i]);
  if (call.error == 0) call.error = arrays.Sort();
}

}  // namespace zv
