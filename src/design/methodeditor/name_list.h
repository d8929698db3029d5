// The names that may be meant, below the word that is being written. The editor keeps all keys and
// hands over those that are for the list, which is drawn over the text.
#pragma once

#include <cstdint>

#include "lang/tokens/name_completion.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

class NameList {
 public:
  bool IsOpen() const { return !fTips.empty(); }
  void Open(CTipInfoArray tips);  // none: it closes
  bool HasOne() const { return fTips.size() == 1; }
  void Close() { fTips.clear(); }

  const CTipInfo& Selected() const { return fTips[fSelected]; }
  void Move(int32_t rows);  // past the lines between groups

  // Beside a caret, inside an area of this size.
  void Draw(VPainter& painter, const VRect& caret, int32_t width, int32_t height);
  // Selects the row under a point. False: it lies beside the list.
  bool Click(const VPoint& point);

 private:
  static constexpr int32_t kMostRows = 10;

  CTipInfoArray fTips;
  size_t fSelected = 0, fFirst = 0;
  VRect fPlace;
  int32_t fRowHeight = 16;
};

}  // namespace zv
