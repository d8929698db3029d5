// Two people change the same rows: whoever stores his ones later keeps what the other has done.
#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <utility>
#include <vector>

namespace zv {

// `mine` with what has become of `before` in `theirs`: without the rows that have gone there, and
// with new ones behind the same neighbour. A row that both have changed is there twice.
template <class Row, class IsSame = std::equal_to<>>
std::vector<Row> MergeRows(const std::vector<Row>& before, std::vector<Row> mine,
                           const std::vector<Row>& theirs, const IsSame& isSame = {}) {
  const auto findMine = [&](const Row& row) {
    return std::ranges::find_if(mine, [&](const Row& own) { return isSame(own, row); });
  };
  std::vector<bool> isOld(theirs.size());
  for (const Row& row : before) {
    size_t at = 0;
    while (at < theirs.size() && (isOld[at] || !isSame(theirs[at], row))) ++at;
    if (at < theirs.size()) {
      isOld[at] = true;
    } else if (const auto gone = findMine(row); gone != mine.end()) {
      mine.erase(gone);
    }
  }
  for (size_t at = 0; at < theirs.size(); ++at) {
    if (isOld[at]) continue;
    const auto neighbour = at == 0 ? mine.end() : findMine(theirs[at - 1]);
    const auto place = mine.begin() + static_cast<ptrdiff_t>(std::min(at, mine.size()));
    mine.insert(neighbour == mine.end() ? place : neighbour + 1, theirs[at]);
  }
  return mine;
}

}  // namespace zv
