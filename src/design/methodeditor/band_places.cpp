#include "design/methodeditor/band_places.h"

#include <algorithm>

namespace zv {
namespace {

Rect RectOf(int32_t top, int32_t left, int32_t bottom, int32_t right) {
  const auto word = [](int32_t edge) {
    return static_cast<int16_t>(std::clamp(edge, int32_t{INT16_MIN}, int32_t{INT16_MAX}));
  };
  return {word(top), word(left), word(bottom), word(right)};
}

}  // namespace

BandPlaces PlaceBand(int32_t width, int32_t height, int32_t editorTop, int32_t band,
                     std::span<const float> shares) {
  constexpr int32_t kLeastEditor = 50, kLeastBand = 66, kBelowEditor = 46, kSplitter = 4;
  constexpr int32_t kTitleHeight = 18, kEdge = 3;
  const int32_t editorEnd = std::max(height - band - kBelowEditor, editorTop + kLeastEditor);
  const int32_t splitterEnd = editorEnd + 1 + kSplitter;
  BandPlaces places{.editor = RectOf(editorTop, 0, editorEnd, width),
                    .splitter = RectOf(editorEnd + 1, 0, splitterEnd, width),
                    .lists = {},
                    .height = std::max(height, splitterEnd + kLeastBand)};
  const int32_t listEnd = places.height - kMessageHeight, top = splitterEnd + 1;
  int32_t x = 0;
  for (size_t i = 0; i < shares.size(); ++i) {
    const bool isLast = i + 1 == shares.size();
    const int32_t end =
        isLast ? width : x + static_cast<int32_t>(static_cast<float>(width) * shares[i] / 100);
    places.lists.push_back({.title = RectOf(top, x + kEdge, top + kTitleHeight, end - kEdge),
                            .list = RectOf(top + kTitleHeight + 2, x + kEdge, listEnd, end - kEdge),
                            .splitter = isLast ? Rect{} : RectOf(top, end - 2, listEnd, end + 2)});
    x = end;
  }
  return places;
}

}  // namespace zv
