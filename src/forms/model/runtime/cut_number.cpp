/*
 * Cuts what may go from a written number, and finds how far an area shows on paper.
 */
#include "forms/model/runtime/cut_number.h"

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"

namespace zv {

void KeepWhatCounts(VText& number, bool mayBeAverage) {
  std::u16string kept{UniView(number)};
  // Without a digit find_last_of gives npos, and npos + 1 is 0: the text becomes empty. An average
  // of "12.3456 km" becomes "12.3456" and then "12.34".
  kept.resize(kept.find_last_of(u"0123456789-)") + 1);
  const size_t point = kept.find_first_of(u".,");
  const auto isOfExponent = [](char16_t character) { return character > u'9'; };
  if (mayBeAverage && point != kept.npos && std::ranges::none_of(kept, isOfExponent))
    kept.resize(std::min(kept.size(), point + 3));
  number.SetUniChars(kept);
}

int16_t EndOnPaper(const Rect& area) {
  if (!IsDrawingOnPaper()) return area.right;
  const OwnedRegion clip = MakeRegion();
  GetClip(clip.get());
  Rect shown;
  GetRegionBounds(clip.get(), &shown);
  return shown.right > area.left ? std::min(area.right, shown.right) : area.right;
}

}  // namespace zv
