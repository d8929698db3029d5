// Pictures in place of filled columns.
#pragma once

#include <vector>

#include "chart/drawing/chart_settings.h"
#include "platform/base/memory.h"

namespace zv {

enum class PictureAlign : int32_t { kStart = 0, kMiddle = 1, kEnd = 2 };
enum class PictureSize : int32_t { kNatural = 0, kStretched = 1, kRepeated = 2 };

// The picture of a series, from 0: its own, or the one that the program has for it. Empty: none.
std::string PictureOfSeries(const ChartSettings& settings, size_t series);

// Lends the pictures of a chart while it is drawn.
class SeriesPictures {
 public:
  explicit SeriesPictures(const ChartSettings& settings) : fSettings(settings) {}

  // Into a box, through the clip. How is told by the options of the kind.
  void Draw(size_t series, const Rect& box);
  void DrawWhole(size_t series, const Rect& box);  // stretched

 private:
  Handle Find(size_t series);

  const ChartSettings& fSettings;
  std::vector<OwnedHandle> fPictures;
};

}  // namespace zv
