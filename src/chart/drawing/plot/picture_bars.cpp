/*
 * Draws pictures in place of the plain fill of bars. Draw and DrawWhole both get the picture of a
 * series from Find, which loads it on first use and keeps it for the bars that follow. Draw then
 * works out the copies across and down the box independently and draws each pair of places under a
 * clip, while DrawWhole scales a single copy to the box.
 */
#include "chart/drawing/plot/picture_bars.h"

#include <algorithm>

#include "platform/draw/draw_picture.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

// Copies of a picture along one side of a bar.
struct CopyRow {
  int start, step, size, count;
};

CopyRow CopiesAlong(int from, int to, int natural, PictureAlign align, PictureSize sizing) {
  const int room = to - from;
  const int size = sizing == PictureSize::kStretched ? room : natural;
  // Count 0 makes the loops in Draw do nothing, and the divisions below need a size above 0.
  if (size <= 0 || room <= 0) return {};
  CopyRow row{from, size, size, 1};
  if (align == PictureAlign::kEnd) row = {to - size, -size, size, 1};
  if (align == PictureAlign::kMiddle) row.start = ((from + to) >> 1) - (size >> 1);
  if (sizing != PictureSize::kRepeated) return row;
  // Moves back by whole copies until the first one covers `from`, so the middle copy stays
  // centred. From 0 to 100 with size 30, start goes from 35 to -25, and five copies reach 125.
  if (align == PictureAlign::kMiddle)
    row.start -= (std::max(row.start - from, 0) + size - 1) / size * size;
  // Rounded up, so that a cut copy fills the rest. From the end, the steps are negative and count
  // towards `from`.
  row.count = row.step > 0 ? (to - row.start + size - 1) / size
                           : (row.start + size - from + size - 1) / size;
  return row;
}

}  // namespace

std::string PictureOfSeries(const ChartSettings& settings, size_t series) {
  constexpr int16_t kFirst = 14700, kNumbers = 50;
  if (series < settings.styles.size() && settings.styles[series].picture)
    return *settings.styles[series].picture;
  // Series 50 gets the same picture as series 0.
  PicHandle picture = GetPicture(static_cast<int16_t>(kFirst + series % kNumbers));
  if (!picture) picture = GetPicture(kFirst);
  const auto handle = reinterpret_cast<Handle>(picture);
  return handle ? std::string(*handle, static_cast<size_t>(GetHandleSize(handle))) : std::string();
}

Handle SeriesPictures::Find(size_t series) {
  if (series >= fPictures.size()) fPictures.resize(series + 1);
  OwnedHandle& picture = fPictures[series];
  if (!picture) {
    const std::string bytes = PictureOfSeries(fSettings, series);
    picture.reset(NewHandleOf(bytes.data(), bytes.size()));
  }
  // A record no longer than the fixed Picture header holds nothing to draw.
  return picture && GetHandleSize(picture.get()) > static_cast<Size>(sizeof(Picture))
             ? picture.get()
             : nullptr;
}

void SeriesPictures::DrawWhole(size_t series, const Rect& box) {
  if (const Handle picture = Find(series)) DrawPicture(reinterpret_cast<PicHandle>(picture), &box);
}

void SeriesPictures::Draw(size_t series, const Rect& box) {
  constexpr size_t kAcross = 4, kDown = 5, kWidth = 6, kHeight = 7;
  const Handle handle = Find(series);
  if (!handle || fSettings.options.size() <= kHeight) return;
  const auto picture = reinterpret_cast<PicHandle>(handle);
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  const auto option = [&](size_t place) { return fSettings.options[place]; };
  const CopyRow across = CopiesAlong(box.left, box.right, frame.right - frame.left,
                                     static_cast<PictureAlign>(option(kAcross)),
                                     static_cast<PictureSize>(option(kWidth)));
  const CopyRow down = CopiesAlong(box.top, box.bottom, frame.bottom - frame.top,
                                   static_cast<PictureAlign>(option(kDown)),
                                   static_cast<PictureSize>(option(kHeight)));
  // Repeated or natural copies can reach past the box.
  ClipSaver clip;
  clip.ClipTo(box);
  for (int row = 0; row < down.count; ++row)
    for (int column = 0; column < across.count; ++column) {
      const int left = across.start + column * across.step, top = down.start + row * down.step;
      Rect place;
      SetRect(&place, left, top, left + across.size, top + down.size);
      DrawPicture(picture, &place);
    }
}

}  // namespace zv
