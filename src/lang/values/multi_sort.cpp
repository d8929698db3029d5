#include "lang/values/multi_sort.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <numeric>
#include <string>
#include <type_traits>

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

// What is sorted. The rank orders rows by a key, as far as a number can.
struct Row {
  uint64_t rank;
  int32_t element;
};

constexpr size_t kSliceOfWork = 4096;  // rows sorted between two yields

uint64_t RankIn(const Row& row) { return row.rank; }
uint64_t RankIn(uint64_t rank) { return rank; }

void MayYield(bool mayYield) {
  if (mayYield) gProcesses.YieldIfSliceElapsed();
}

// Lowest digit first. Digits that are the same in all ranks cost nothing.
template <class Ranked>
void SortByDigits(std::span<Ranked> rows, Ranked* scratch, bool mayYield) {
  constexpr int kDigitBits = 11, kDigits = 6;
  constexpr size_t kValues = 1 << kDigitBits;
  const auto digitOf = [](const Ranked& row, int digit) {
    return RankIn(row) >> digit * kDigitBits & (kValues - 1);
  };
  std::vector<std::array<size_t, kValues>> counts(kDigits);
  for (const Ranked& row : rows) {
    for (int digit = 0; digit < kDigits; ++digit) ++counts[digit][digitOf(row, digit)];
  }
  Ranked *from = rows.data(), *to = scratch;
  for (int digit = 0; digit < kDigits; ++digit) {
    std::array<size_t, kValues>& places = counts[digit];
    if (places[digitOf(*from, digit)] == rows.size()) continue;
    std::exclusive_scan(places.begin(), places.end(), places.begin(), size_t{0});
    for (const Ranked* row = from; row < from + rows.size(); ++row)
      to[places[digitOf(*row, digit)]++] = *row;
    std::swap(from, to);
    MayYield(mayYield);
  }
  if (from != rows.data()) std::copy(from, from + rows.size(), rows.data());
}

constexpr uint64_t kHighestBit = uint64_t{1} << 63;

uint64_t RankOfNumber(int64_t number) { return static_cast<uint64_t>(number) ^ kHighestBit; }

// Keeps the order of reals; what is no number comes last.
uint64_t RankOfReal(double real) {
  if (std::isnan(real)) return UINT64_MAX;
  const auto bits = std::bit_cast<uint64_t>(real + 0.0);  // there is one zero only
  return bits >> 63 ? ~bits : bits | kHighestBit;
}

template <class T>
T NumberOfRank(uint64_t rank) {
  if constexpr (std::is_same_v<T, double>)
    return std::bit_cast<double>(rank & kHighestBit ? rank ^ kHighestBit : ~rank);
  else
    return static_cast<T>(rank ^ kHighestBit);
}

// 0 for elements without an order.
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
    case kZvBooleanArray: return GetArrayBit(array, index);
    default: return 0;
  }
}

// The keys of texts, which compare byte by byte. Each ends with a zero, and has none before: so
// eight of its bytes at a time are a number that tells the order.
class TextKeys {
 public:
  explicit TextKeys(size_t rows) : fStarts(rows + 1), fEnds(rows + 1) {
    constexpr size_t kUsualKey = 32;
    fBytes.reserve(rows * kUsualKey);
  }

  void Set(int32_t element, std::string_view key) {
    fStarts[element] = fBytes.size();
    fBytes += key;
    fEnds[element] = fBytes.size();
  }
  void Close() { fBytes.append(sizeof(uint64_t), '\0'); }

  uint64_t Part(int32_t element, size_t place) const {
    const size_t at = fStarts[element] + place, end = fEnds[element];
    if (at >= end) return 0;
    uint64_t part;
    std::memcpy(&part, fBytes.data() + at, sizeof part);
    part = std::endian::native == std::endian::little ? __builtin_bswap64(part) : part;
    const size_t missing = end - at < sizeof part ? sizeof part - (end - at) : 0;
    return part >> 8 * missing << 8 * missing;
  }

 private:
  std::string fBytes;
  std::vector<size_t> fStarts, fEnds;  // by element
};

// Sorts all rows by one key after the other, the last one first, and keeps the order of equal rows.
class RowSorter {
 public:
  RowSorter(int32_t count, bool mayYield) : fRows(count), fScratch(count), fMayYield(mayYield) {
    for (int32_t i = 0; i < count; ++i) fRows[i].element = i + 1;
  }

  const Block<Row>& Rows() const { return fRows; }

  void SortBy(const TypedValue& array, bool ascending) {
    if (array.type == kZvTextArray || array.type == kZvStringArray)
      return SortByTexts(array, ascending);
    for (Row& row : fRows) {
      const uint64_t rank = RankOf(array, row.element);
      row.rank = ascending ? rank : ~rank;
    }
    SortByRanks(0, fRows.size());
  }

 private:
  void SortByRanks(size_t first, size_t end) {
    if (end - first <= kSliceOfWork) {
      std::ranges::stable_sort(fRows.begin() + first, fRows.begin() + end, {}, &Row::rank);
    } else {
      SortByDigits<Row>({fRows.begin() + first, fRows.begin() + end}, &fScratch[first], fMayYield);
    }
  }

  // A text without characters comes before an empty one.
  static bool HasText(const TypedValue& array, int32_t index) {
    return array.type == kZvTextArray ? ElementAt<ZvText>(array, index).characters != nullptr
                                      : !ArrayElementText(array, index).empty();
  }

  void SortByTexts(const TypedValue& array, bool ascending) {
    TextKeys keys(fRows.size());
    std::string key;
    for (const Row& row : fRows) {
      if (!HasText(array, row.element)) continue;  // its key is empty
      if (!GetTextSortKey(ArrayElementText(array, row.element), key))
        return SortByComparing(array, ascending);
      keys.Set(row.element, key);
    }
    keys.Close();
    SortByKeys(keys, ascending);
  }

  // Rows whose keys begin alike are sorted by what follows.
  void SortByKeys(const TextKeys& keys, bool ascending) {
    struct Alike {
      size_t first, end, place;
    };
    std::vector<Alike> due = {{0, fRows.size(), 0}};
    while (!due.empty()) {
      const auto [first, end, place] = due.back();
      due.pop_back();
      for (size_t i = first; i < end; ++i) {
        const uint64_t part = keys.Part(fRows[i].element, place);
        fRows[i].rank = ascending ? part : ~part;
      }
      SortByRanks(first, end);
      for (size_t i = first, next; i < end; i = next) {
        next = i + 1;
        while (next < end && fRows[next].rank == fRows[i].rank) ++next;
        const uint64_t part = ascending ? fRows[i].rank : ~fRows[i].rank;
        const bool goesOn = part & 0xFF;
        if (next - i > 1 && goesOn) due.push_back({i, next, place + sizeof part});
      }
      MayYield(fMayYield);
    }
  }

  void SortByComparing(const TypedValue& array, bool ascending) {
    for (Row& row : fRows) row.rank = HasText(array, row.element);
    const auto isBefore = [&](const Row& a, const Row& b) {
      if (a.rank != b.rank || a.rank == 0) return a.rank < b.rank;
      return CompareTextBytes(ArrayElementText(array, a.element),
                              ArrayElementText(array, b.element), false) == kFirstTextBefore;
    };
    if (ascending) return Merge(0, fRows.size(), isBefore);
    Merge(0, fRows.size(), [&](const Row& a, const Row& b) { return isBefore(b, a); });
  }

  template <class IsBefore>
  void Merge(size_t first, size_t end, const IsBefore& isBefore) {
    const auto begin = fRows.begin();
    if (end - first <= kSliceOfWork) {
      std::stable_sort(begin + first, begin + end, isBefore);
    } else {
      const size_t middle = first + (end - first) / 2;
      Merge(first, middle, isBefore);
      Merge(middle, end, isBefore);
      std::merge(begin + first, begin + middle, begin + middle, begin + end,
                 fScratch.begin() + first, isBefore);
      std::copy(fScratch.begin() + first, fScratch.begin() + end, begin + first);
    }
    MayYield(fMayYield);
  }

  Block<Row> fRows, fScratch;
  const bool fMayYield;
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

// An array of numbers that is sorted alone needs no rows: equal numbers can't be told apart.
template <class T>
void SortNumbers(TypedValue& array, int32_t count, bool ascending, bool mayYield) {
  const uint8_t type = array.type;
  Block<uint64_t> ranks(count);
  for (int32_t i = 0; i < count; ++i) {
    const uint64_t rank = RankOf(array, i + 1);
    ranks[i] = ascending ? rank : ~rank;
  }
  if (ranks.size() <= kSliceOfWork) {
    std::ranges::sort(ranks);
  } else {
    Block<uint64_t> scratch(count);
    SortByDigits<uint64_t>(ranks, scratch.data(), mayYield);
  }
  if (array.type != type || GetArraySize(array) < count) return;  // others have set it meanwhile
  std::ranges::transform(ranks, HPtr<T>(array.array.elements) + 1, [ascending](uint64_t rank) {
    return NumberOfRank<T>(ascending ? rank : ~rank);
  });
}

// Those that share their rank with others can.
bool HasUnusualReals(const TypedValue& array, int32_t count) {
  const double* const reals = HPtr<double>(array.array.elements) + 1;
  return std::any_of(reals, reals + count, [](double real) {
    return std::isnan(real) || (real == 0 && std::signbit(real));
  });
}

// False: it isn't one of numbers.
bool SortAlone(TypedValue& array, int32_t count, bool ascending, bool mayYield) {
  switch (array.type) {
    case kZvIntegerArray: SortNumbers<int16_t>(array, count, ascending, mayYield); break;
    case kZvLongintArray:
    case kZvTimeArray: SortNumbers<int32_t>(array, count, ascending, mayYield); break;
    case kZvInteger64Array: SortNumbers<int64_t>(array, count, ascending, mayYield); break;
    case kZvRealArray:
      if (HasUnusualReals(array, count)) return false;
      SortNumbers<double>(array, count, ascending, mayYield);
      break;
    default: return false;
  }
  LastError = 0;
  return true;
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
  const int32_t elements = GetArraySize(*request.arrays[request.keys[0].array]);
  const int32_t count = request.rows < 0 ? elements : std::min(request.rows, elements);
  if (count < 1) return LastError = 0;
  const bool isAlone = request.arrays.size() == 1 && request.keys.size() == 1;
  if (isAlone && SortAlone(*request.arrays[0], count, request.keys[0].ascending, request.mayYield))
    return 0;

  Block<int32_t> order(count);
  {
    RowSorter sorter(count, request.mayYield);
    for (size_t i = request.keys.size(); i > 0; --i) {
      const SortKey& key = request.keys[i - 1];
      const TypedValue& array = *request.arrays[key.array];
      if (GetArraySize(array) >= count) sorter.SortBy(array, key.ascending);
    }
    std::ranges::transform(sorter.Rows(), order.begin(), &Row::element);
  }
  return ReorderAll(request.arrays, order);
} catch (const std::bad_alloc&) {
  return LastError = kMemoryFull;
}

OSErr SortArrayValue(TypedValue& array, bool ascending, bool mayYield) {
  if (!IsArrayType(array.type)) return LastError = 0;
  return SortArrays({{&array}, {{0, ascending}}, mayYield});
}

OSErr ApplyPermutationToArray(TypedValue& array, std::span<const int32_t> order) {
  TypedValue* const arrays[] = {&array};
  return ReorderAll(arrays, order);
}

OSErr ApplyPermutationToArrays(std::span<TypedValue* const> arrays,
                               std::span<const int32_t> order) {
  return ReorderAll(arrays, order);
}

}  // namespace zv
