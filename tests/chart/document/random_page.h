// Pages at random, for tests that compare what must be the same.
#pragma once

#include <random>

#include "chart/document/chart_document.h"

namespace zv {

class RandomPage {
 public:
  explicit RandomPage(uint32_t seed, size_t mostObjects = 60)
      : fMostObjects(mostObjects), fRandom(seed) {}

  int Number(int least, int most) { return std::uniform_int_distribution(least, most)(fRandom); }
  bool Chance(int percent) { return Number(1, 100) <= percent; }
  template <class List>
  const auto& OneOf(const List& list) {
    return list[static_cast<size_t>(Number(0, static_cast<int>(std::size(list)) - 1))];
  }

  // Of any kind that can stand on a page, groups included.
  ChartObject Object(const ChartDocument& document, int depth = 0);
  // Something that users do; it may find nothing to do. False: it went through the steps of undo.
  bool Act(ChartDocument& document);

 private:
  DocPoint Place(const ChartDocument& document);
  void SelectSome(ChartDocument& document);

  const size_t fMostObjects;
  std::mt19937 fRandom;
};

}  // namespace zv
