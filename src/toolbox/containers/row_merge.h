// Two people change the same rows: whoever stores his ones later keeps what the other has done.
#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <utility>
#include <vector>

namespace zv {

constexpr size_t kNewRow = static_cast<size_t>(-1);

// For each row of `now` its place in `before`, or kNewRow. Equal rows, such as dividing lines, are
// told apart by what is the same before and behind the change.
template <class Row, class IsSame>
std::vector<size_t> FindOldRows(const std::vector<Row>& before, const std::vector<Row>& now,
                                const IsSame& isSame) {
  std::vector<size_t> places(now.size(), kNewRow);
  size_t first = 0, end = before.size(), nowEnd = now.size();
  for (; first < std::min(end, nowEnd) && isSame(before[first], now[first]); ++first)
    places[first] = first;
  for (; std::min(end, nowEnd) > first && isSame(before[end - 1], now[nowEnd - 1]); --end, --nowEnd)
    places[nowEnd - 1] = end - 1;
  for (size_t old = first; old < end; ++old) {
    size_t at = first;
    while (at < nowEnd && (places[at] != kNewRow || !isSame(now[at], before[old]))) ++at;
    if (at < nowEnd) places[at] = old;
  }
  return places;
}

// `mine` with what has become of `before` in `theirs`: without the rows that have gone there, and
// with new ones behind the same neighbour. A row that both have changed is there twice, unless both
// have made the same of it.
template <class Row, class IsSame = std::equal_to<>>
std::vector<Row> MergeRows(const std::vector<Row>& before, std::vector<Row> mine,
                           const std::vector<Row>& theirs, const IsSame& isSame = {}) {
  std::vector<size_t> places = FindOldRows(before, mine, isSame);
  const std::vector<size_t> theirPlaces = FindOldRows(before, theirs, isSame);
  std::vector<bool> isKept(before.size());
  for (const size_t old : theirPlaces)
    if (old != kNewRow) isKept[old] = true;
  for (size_t at = mine.size(); at-- > 0;) {
    if (places[at] == kNewRow || isKept[places[at]]) continue;
    mine.erase(mine.begin() + static_cast<ptrdiff_t>(at));
    places.erase(places.begin() + static_cast<ptrdiff_t>(at));
  }
  size_t next = 0;  // behind the neighbour
  for (size_t at = 0; at < theirs.size(); ++at) {
    if (theirPlaces[at] != kNewRow) {
      const auto old = std::ranges::find(places, theirPlaces[at]);
      if (old != places.end()) next = static_cast<size_t>(old - places.begin()) + 1;
      continue;
    }
    size_t same = next;
    while (same < mine.size() && places[same] == kNewRow && !isSame(mine[same], theirs[at])) ++same;
    if (same < mine.size() && places[same] == kNewRow) {
      next = same + 1;
      continue;
    }
    mine.insert(mine.begin() + static_cast<ptrdiff_t>(next), theirs[at]);
    places.insert(places.begin() + static_cast<ptrdiff_t>(next++), kNewRow);
  }
  return mine;
}

// Rows with rows of their own, their `sublist`: who changes those changes nothing above them.
// `isSameHead` compares without the sublists, `isSame` with them.
template <class Row, class IsSameHead, class IsSame>
std::vector<Row> MergeTrees(std::vector<Row> before, std::vector<Row> mine, std::vector<Row> theirs,
                            const IsSameHead& isSameHead, const IsSame& isSame) {
  const auto findOnly = [&](std::vector<Row>& rows, const Row& like) -> Row* {
    const auto isLike = [&](const Row& row) { return isSameHead(row, like); };
    return std::ranges::count_if(rows, isLike) == 1 ? &*std::ranges::find_if(rows, isLike)
                                                    : nullptr;
  };
  const auto hasRows = [](const Row& row) { return !row.sublist.empty(); };
  const bool isFlat = std::ranges::none_of(mine, hasRows) && std::ranges::none_of(theirs, hasRows);
  for (Row& own : mine) {
    if (isFlat) break;
    Row *const old = findOnly(before, own), *const other = findOnly(theirs, own);
    if (!old || !other || findOnly(mine, own) != &own) continue;
    own.sublist = MergeTrees(old->sublist, own.sublist, other->sublist, isSameHead, isSame);
    old->sublist = other->sublist = own.sublist;
  }
  return MergeRows(before, std::move(mine), theirs, isSame);
}

}  // namespace zv
