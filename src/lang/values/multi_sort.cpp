#include "lang/values/multi_sort.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numeric>

#include "lang/values/array_type.h"
#include "lang/values/array_value.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/memory.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

template <class T>
using Block = std::vector<T, ManagedAllocator<T>>;

// What is sorted. The rank orders rows by the first key, as far as a number can.
struct Row {
  uint64_t rank;
  int32_t element;
};

constexpr int32_t kSliceOfWork = 4096;  // rows sorted or merged between two yields

uint64_t RankOfNumber(int64_t number) {
  return static_cast<uint64_t>(number) ^ uint64_t { 1 } << 63;
}

// Keeps the order of reals; what is no number comes last.
uint64_t RankOfReal(double real) {
  if (std::isnan(real)) return UINT64_MAX;
  const auto bits = std::bit_cast<uint64_t>(real + 0.0);  // there is one zero only
  return bits >> 63 ? ~bits : bits | uint64_t{1} << 63;
}

// Ranks of the same array compare like its elements. Texts only tell whether there are any.
uint64_t RankOf(const TypedValue& array, int32_t index) {
  switch (array.type) {
    case kZvRealArray: return RankOfReal(ElementAt<double>(array, index));
    case kZvIntegerArray: return RankOfNumber(ElementAt<int16_t>(array, index));
    case kZvLongintArray:
    case kZvTimeArray: return RankOfNumber(ElementAt<int32_t>(array, index));
    case kZvInteger64Array: return RankOfNumber(ElementAt<int64_t>(array, index));
    case kZvDateArray: {
      const auto& date = ElementAt<DateRecord>(array, index);
      return RankOfNumber(date.year * int64_t{10000} + date.month * 100 + date.day);
    }
    case kZvTextArray: return ElementAt<ZvText>(array, index).characters != nullptr;
    case kZvStringArray: return !ArrayElementText(array, index).empty();
    case kZvBooleanArray: return GetArrayBit(array, index);
    default: return 0;
  }
}

// Below 0, 0 or above 0, as with the order of ranks.
int32_t CompareElementTexts(const TypedValue& array, int32_t a, int32_t b) {
  if (array.type != kZvTextArray && array.type != kZvStringArray) return 0;
  switch (CompareTextBytes(ArrayElementText(array, a), ArrayElementText(array, b), false)) {
    case kTextsEqual: return 0;
    case kFirstTextBefore: return -1;
    default: return 1;
  }
}

class RowOrder {
 public:
  explicit RowOrder(const MultiSortRequest& request) : fRequest(request) {}

  uint64_t FirstRank(int32_t element) const {
    const uint64_t rank = RankOf(ArrayOf(fRequest.keys[0]), element);
    return fRequest.keys[0].ascending ? rank : ~rank;
  }

  bool operator()(const Row& a, const Row& b) const {
    if (a.rank != b.rank) return a.rank < b.rank;
    return fTiesMatter && BreakTie(a.element, b.element);
  }

 private:
  const TypedValue& ArrayOf(const SortKey& key) const { return *fRequest.arrays[key.array]; }

  bool BreakTie(int32_t a, int32_t b) const {
    for (const SortKey& key : fRequest.keys) {
      const TypedValue& array = ArrayOf(key);
      int32_t order = 0;
      if (&key != &fRequest.keys[0]) order = OrderOf(RankOf(array, a), RankOf(array, b));
      if (order == 0) order = CompareElementTexts(array, a, b);
      if (order != 0) return key.ascending ? order < 0 : order > 0;
    }
    return false;
  }

  const MultiSortRequest& fRequest;
  const bool fTiesMatter = fRequest.keys.size() > 1 ||
                           ArrayOf(fRequest.keys[0]).type == kZvTextArray ||
                           ArrayOf(fRequest.keys[0]).type == kZvStringArray;
};

// A stable merge sort that gives other processes their turns.
class RowSorter {
 public:
  RowSorter(const MultiSortRequest& request, Block<Row>& rows)
      : fOrder(request), fMayYield(request.mayYield), fRows(rows), fMerged(rows.size()) {}

  void Sort(size_t first, size_t end) {
    if (end - first <= kSliceOfWork) {
      std::stable_sort(fRows.begin() + first, fRows.begin() + end, fOrder);
    } else {
      const size_t middle = first + (end - first) / 2;
      Sort(first, middle);
      Sort(middle, end);
      const auto begin = fRows.begin();
      std::merge(begin + first, begin + middle, begin + middle, begin + end,
                 fMerged.begin() + first, fOrder);
      std::copy(fMerged.begin() + first, fMerged.begin() + end, begin + first);
    }
    if (fMayYield) gProcesses.YieldIfSliceElapsed();
  }

 private:
  const RowOrder fOrder;
  const bool fMayYield;
  Block<Row>& fRows;
  Block<Row> fMerged;
};

template <class T>
void MoveElements(TypedValue& array, std::span<const int32_t> order, char* scratch) {
  T* const elements = HPtr<T>(array.array.elements);
  T* const before = reinterpret_cast<T*>(scratch);
  std::memcpy(before, elements, (order.size() + 1) * sizeof(T));
  for (size_t i = 0; i < order.size(); ++i) elements[i + 1] = before[order[i]];
}

void MoveStrings(TypedValue& array, std::span<const int32_t> order, char* scratch) {
  const int32_t slotSize = GetStringSlotSize(array);
  char* const slots = static_cast<char*>(ElementAddress(array, 0));
  std::memcpy(scratch, slots, (order.size() + 1) * slotSize);
  for (size_t i = 0; i < order.size(); ++i) {
    std::memcpy(slots + (i + 1) * slotSize, scratch + int64_t{order[i]} * slotSize, slotSize);
  }
}

void MoveBits(TypedValue& array, std::span<const int32_t> order, char* scratch) {
  for (size_t i = 0; i < order.size(); ++i) scratch[i] = GetArrayBit(array, order[i]);
  for (size_t i = 0; i < order.size(); ++i) {
    SetArrayBit(array, static_cast<int32_t>(i) + 1, scratch[i]);
  }
}

int64_t ScratchSize(const TypedValue& array, size_t rows) {
  const ArrayTypeInfo* type = GetArrayType(array.type);
  if (!type || array.array.count < static_cast<int64_t>(rows)) return 0;
  return array.type == kZvBooleanArray
             ? static_cast<int64_t>(rows)
             : ArrayBlockSize(*type, static_cast<int32_t>(rows), GetStringSlotSize(array));
}

void Reorder(TypedValue& array, std::span<const int32_t> order, char* scratch) {
  if (ScratchSize(array, order.size()) == 0) return;
  switch (GetArrayType(array.type)->elementSize) {
    case 2: return MoveElements<int16_t>(array, order, scratch);
    case 4: return MoveElements<int32_t>(array, order, scratch);
    case 8: return MoveElements<int64_t>(array, order, scratch);
    case sizeof(DateRecord): return MoveElements<DateRecord>(array, order, scratch);
    case sizeof(ZvText): return MoveElements<ZvText>(array, order, scratch);
    case sizeof(ZvRow): return MoveElements<ZvRow>(array, order, scratch);
    case sizeof(ZvPointer): return MoveElements<ZvPointer>(array, order, scratch);
    default:
      return array.type == kZvStringArray ? MoveStrings(array, order, scratch)
                                          : MoveBits(array, order, scratch);
  }
}

// All memory is taken before the first element moves, so that rows stay whole.
OSErr ReorderAll(std::span<TypedValue* const> arrays, std::span<const int32_t> order) {
  int64_t size = 0;
  for (const TypedValue* array : arrays) size = std::max(size, ScratchSize(*array, order.size()));
  const OwnedPtr scratch = gMemoryMgr.NewPtr(static_cast<Size>(size));
  if (!scratch) return LastError = kMemoryFull;
  for (TypedValue* array : arrays) Reorder(*array, order, scratch.get());
  return LastError = 0;
}

}  // namespace

OSErr SortArrays(const MultiSortRequest& request) try {
  const int32_t count = GetArraySize(*request.arrays[request.keys[0].array]);
  if (count < 1) return LastError = 0;

  Block<int32_t> order(count);
  {
    const RowOrder compare(request);
    Block<Row> rows(count);
    for (int32_t i = 0; i < count; ++i) rows[i] = {compare.FirstRank(i + 1), i + 1};
    RowSorter(request, rows).Sort(0, rows.size());
    std::ranges::transform(rows, order.begin(), &Row::element);
  }
  return ReorderAll(request.arrays, order);
} catch (const std::bad_alloc&) {
  return LastError = kMemoryFull;
}

OSErr SortArrayValue(TypedValue& array, bool ascending, bool mayYield) {
  if (array.type < kZvArray2D || array.type > kZvBooleanArray) return LastError = 0;
  return SortArrays({{&array}, {{0, ascending}}, mayYield});
}

OSErr ApplyPermutationToArray(TypedValue& array, std::span<const int32_t> order) {
  TypedValue* const arrays[] = {&array};
  return ReorderAll(arrays, order);
}

}  // namespace zv
