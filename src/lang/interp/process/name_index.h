// Finds entries of a table by name, while the table keeps its order.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "toolbox/core/bisection.h"
#include "toolbox/core/text_compare.h"

namespace zv {

class NameIndex {
 public:
  bool IsEmpty() const { return fPlaces.empty(); }
  void Clear() { fPlaces.clear(); }

  // `nameAt(i)` for entries from 0 on. Entries without a name are left out.
  template <class NameAt>
  void Build(int32_t count, NameAt nameAt) {
    fPlaces.clear();
    for (int32_t i = 0; i < count; ++i) {
      if (!PView(nameAt(i)).empty()) fPlaces.push_back(i);
    }
    std::ranges::stable_sort(fPlaces, [&](int32_t a, int32_t b) {
      return CompareKeyStrings(nameAt(a), nameAt(b)) == kFirstTextBefore;
    });
  }

  // The entry's place in the table; -1: none has the name.
  template <class NameAt>
  int32_t Find(PView name, NameAt nameAt) const {
    const OrderedPlace place = Bisect(static_cast<int32_t>(fPlaces.size()), [&](int32_t i) {
      const TextOrder order = CompareKeyStrings(nameAt(fPlaces[i]), name);
      return order == kTextsEqual ? 0 : order == kFirstTextAfter ? 1 : -1;
    });
    return place.found ? fPlaces[place.index] : -1;
  }

 private:
  std::vector<int32_t> fPlaces;
};

}  // namespace zv
