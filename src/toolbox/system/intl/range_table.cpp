#include "toolbox/system/intl/range_table.h"

#include <algorithm>

namespace zv {

RangeTable::RangeTable(ByteReader& stored, bool withNumbers) {
  for (int16_t left = stored.S16(); left > 0; --left) {
    const UniChar first = stored.U16(), last = stored.U16();
    const size_t count = withNumbers && last >= first ? size_t{last} - first + 1 : 0;
    if (last < first || !stored.Expect(static_cast<int64_t>(count), 2)) return;
    if (!fRanges.empty() && first <= fRanges.back().last) return;
    fRanges.push_back({first, last, static_cast<uint32_t>(fNumbers.size())});
    for (size_t i = 0; i < count; ++i) fNumbers.push_back(stored.U16());
  }
}

const RangeTable::Range* RangeTable::Find(UniChar character) const {
  const auto range = std::ranges::lower_bound(fRanges, character, {}, &Range::last);
  return range != fRanges.end() && range->first <= character ? &*range : nullptr;
}

}  // namespace zv
