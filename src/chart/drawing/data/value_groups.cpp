/*
 * Merges equal values, sums what belongs to them, and builds and sorts grids of categories by
 * series. Grouping shrinks a list to its distinct values and returns the new place of each old
 * one; sums are gathered by these places and then given a wider type if they need it. Sorting
 * works out an order of places first and applies it to the names and values alike, so they stay in
 * step.
 */
#include "chart/drawing/data/value_groups.h"

#include <algorithm>
#include <bit>
#include <numeric>
#include <string>
#include <unordered_map>

#include "toolbox/core/number_format.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/text_keys.h"

namespace zv {
namespace {

// Applies to categories times series: 2000 by 2000 is just allowed.
constexpr size_t kMostCells = 4'000'000;
constexpr size_t kMostNames = 32767;

// Calls `take` with a key for each value that only equal ones share.
template <class Take>
void ForKeys(const ChartValueList& values, Take take) {
  for (size_t i = 0; i < values.Count(); ++i) {
    if (values.HasTexts()) {
      take(i, TextGroupKey(values.Text(i)));
    } else if (values.HasDates()) {
      const DateRecord date = values.Date(i);
      // Month and day take two digits each, so 5 March 2024 gives 20240305 and different dates
      // differ.
      take(i, std::to_string((int64_t{date.year} * 100 + date.month) * 100 + date.day));
    } else {
      // The key is the bits of the number, so two numbers are equal here only if all their bits
      // are.
      const uint64_t bits =
          std::bit_cast<uint64_t>(MeantNumber(values.Number(i)) + 0.0);  // -0 is 0
      take(i, std::string(reinterpret_cast<const char*>(&bits), sizeof bits));
    }
  }
}

// Both lists have to be of the same sort, as the type of `from` decides how `to` is set.
void CopyValueTo(const ChartValueList& from, size_t index, ChartValueList& to, size_t place) {
  if (from.HasTexts()) {
    to.Set(place, std::string(from.Text(index)));
  } else if (from.HasDates()) {
    to.Set(place, from.Date(index));
  } else {
    to.Set(place, from.Number(index));
  }
}

bool Fits(const ChartValueList& values, double least, double most) {
  for (size_t i = 0; i < values.Count(); ++i)
    if (values.Number(i) < least || values.Number(i) > most) return false;
  return true;
}

// The narrowest type, from this one on, that holds all sums.
ChartValueList WithRoom(const ChartValueList& sums) {
  // Integers that sum to 40000 pass 32767 and become longints, which are checked again; a sum of
  // 3,000,000,000 then becomes a real. Lists of other types come back unchanged.
  const int16_t type = sums.Type();
  std::vector<double> numbers;
  for (size_t i = 0; i < sums.Count(); ++i) numbers.push_back(sums.Number(i));
  if (type == kIntegerValues && !Fits(sums, INT16_MIN, INT16_MAX))
    return WithRoom(ChartValueList::Of(std::move(numbers), kLongintValues));
  if (type == kLongintValues && !Fits(sums, INT32_MIN, INT32_MAX))
    return ChartValueList::Of(std::move(numbers), kRealValues);
  return sums;
}

// Tells for each new place which old one belongs there: 30, 10, 20 gives 1, 2, 0. Equal values
// keep their order.
std::vector<size_t> AscendingPlaces(const ChartValueList& values) {
  std::vector<size_t> places(values.Count());
  std::iota(places.begin(), places.end(), size_t{0});
  std::ranges::stable_sort(places, [&](size_t a, size_t b) {
    return values.HasTexts()
               ? CompareTextBytes(values.Text(a), values.Text(b), false) == kFirstTextBefore
               : values.Number(a) < values.Number(b);
  });
  return places;
}

// Fills a new list, so the result may replace the list it was read from.
ChartValueList ValuesAt(const std::vector<size_t>& places, const ChartValueList& values) {
  ChartValueList found(values.Type(), places.size());
  for (size_t i = 0; i < places.size(); ++i) CopyValueTo(values, places[i], found, i);
  return found;
}

// Each series needs a value for every category, as the same places are read from all of them.
void ArrangeCategories(ChartData& data, const std::vector<size_t>& places) {
  data.categories = ValuesAt(places, data.categories);
  for (ChartSeries& series : data.series) series.values = ValuesAt(places, series.values);
}

void ArrangeSeries(ChartData& data, const std::vector<size_t>& places) {
  std::vector<ChartSeries> series;
  // Series are moved out, so each place may occur only once in `places`.
  for (const size_t place : places) series.push_back(std::move(data.series[place]));
  data.series = std::move(series);
  data.names = ValuesAt(places, data.names);
}

}  // namespace

// The texts A, B, A, C shrink to A, B, C and give the groups 0, 1, 0, 2. Groups are numbered by
// first appearance, and the first of several equal values is the one that stays.
std::vector<uint32_t> GroupEqualValues(ChartValueList& values) {
  std::vector<uint32_t> groups(values.Count());
  std::unordered_map<std::string, uint32_t> known;
  std::vector<size_t> first;
  ForKeys(values, [&](size_t i, std::string key) {
    const auto [entry, isNew] =
        known.try_emplace(std::move(key), static_cast<uint32_t>(first.size()));
    if (isNew) first.push_back(i);
    groups[i] = entry->second;
  });
  // Each moves forward, so nothing is overwritten that is still wanted.
  for (size_t group = 0; group < first.size(); ++group)
    if (first[group] != group) CopyValueTo(values, first[group], values, group);
  values.Resize(first.size());
  return groups;
}

// Each group has to be below `count`. Texts have no sum, so their list comes back with nothing
// set.
ChartValueList SumByGroup(const ChartValueList& values, const std::vector<uint32_t>& groups,
                          size_t count) {
  ChartValueList sums(values.Type(), count);
  if (values.HasTexts()) return sums;
  for (size_t i = 0; i < std::min(values.Count(), groups.size()); ++i) {
    if (values.HasDates()) {
      // Dates aren't added: the last one of a group stays.
      sums.Set(groups[i], values.Date(i));
    } else {
      sums.Set(groups[i], sums.Number(groups[i]) + values.Number(i));
    }
  }
  return WithRoom(sums);
}

void GroupCategories(ChartData& data) {
  const std::vector<uint32_t> groups = GroupEqualValues(data.categories);
  const size_t count = data.categories.Count();
  // As many groups as values means that none were equal and each is at its own place already.
  if (count == groups.size()) return;
  for (ChartSeries& series : data.series) series.values = SumByGroup(series.values, groups, count);
}

// Each index gives one x, one y and the z for their cell. With x A, B, A, y always Q and z 1, 2,
// 3, grouping both gives one series with 4 for A and 2 for B. A list that isn't grouped keeps a
// place for each value, even for equal ones.
ChartError BuildValueGrid(ChartValueList x, ChartValueList y, const ChartValueList& z, bool groupX,
                          bool groupY, ChartData& grid) {
  const auto places = [](ChartValueList& values, bool groups) {
    if (groups) return GroupEqualValues(values);
    std::vector<uint32_t> each(values.Count());
    std::iota(each.begin(), each.end(), 0);
    return each;
  };
  // Grouping shrinks `x` and `y` themselves, so the limits below apply to distinct values.
  const std::vector<uint32_t> categories = places(x, groupX), names = places(y, groupY);
  if (x.Count() > kMostNames) return kTooManyCategories;
  if (y.Count() > kMostNames) return kTooManySeries;
  // Both counts are at most 32767 by now, so the product can't overflow.
  if (x.Count() * y.Count() > kMostCells) return kNoMemoryForChart;
  std::vector<ChartSeries> series(y.Count());
  for (ChartSeries& one : series) one.values = ChartValueList(z.Type(), x.Count());
  for (size_t i = 0; i < std::min({categories.size(), names.size(), z.Count()}); ++i) {
    ChartValueList& values = series[names[i]].values;
    if (z.HasDates()) {
      values.Set(categories[i], z.Date(i));
    } else {
      values.Set(categories[i], values.Number(categories[i]) + z.Number(i));
    }
  }
  for (ChartSeries& one : series) one.values = WithRoom(one.values);
  // The grid is replaced only here, so an error leaves it as it was.
  grid = {.categories = std::move(x), .series = std::move(series), .names = std::move(y)};
  return kChartOk;
}

// Needs one name for each series, as BuildValueGrid leaves it, because the order of the names
// moves the series.
void SortGrid(ChartData& grid) {
  ArrangeCategories(grid, AscendingPlaces(grid.categories));
  ArrangeSeries(grid, AscendingPlaces(grid.names));
}

}  // namespace zv
