#include "forms/model/runtime/picture_value.h"

#include <algorithm>

#include "forms/look/look_drawing.h"
#include "forms/model/runtime/value_text.h"
#include "platform/bytes.h"
#include "platform/draw_geometry.h"
#include "platform/draw_picture.h"
#include "platform/draw_shapes.h"
#include "platform/memory.h"
#include "toolbox/core/colours.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

enum PictureFormat : int32_t {
  kPictureCentred = 1,
  kPictureOnBackground = 3,  // at the place that is stored with it
  kPictureAtTopLeft = 4,
  kPictureInProportion = 5,
  kPictureInProportionCentred = 6,
  kPictureTiled = 7,
};

constexpr int32_t kTrailerSize = 6;  // where it was dragged to, and the transfer mode
constexpr int32_t kSmallestWithTrailer = 16;

int16_t Word(int32_t value) { return static_cast<int16_t>(value); }

Rect PlacedAt(int32_t left, int32_t top, int32_t width, int32_t height) {
  return {Word(top), Word(left), Word(top + height), Word(left + width)};
}

Point StoredOffset(Handle picture) {
  const int32_t size = GetHandleSize(picture);
  if (size < kSmallestWithTrailer) return {};
  ByteReader trailer(*picture + size - kTrailerSize, kTrailerSize);
  const int16_t v = trailer.S16(), h = trailer.S16();
  return {v, h};
}

Rect PlaceOfPicture(Handle picture, const Rect& frame, const Rect& area, int32_t format) {
  int32_t width = frame.right - frame.left, height = frame.bottom - frame.top;
  const int32_t roomH = area.right - area.left, roomV = area.bottom - area.top;
  if (format == kPictureInProportion || format == kPictureInProportionCentred) {
    const double scale = std::min({1.0, double(roomH) / width, double(roomV) / height});
    width = std::max(1, static_cast<int32_t>(width * scale));
    height = std::max(1, static_cast<int32_t>(height * scale));
  }
  switch (format) {
    case kPictureCentred:
    case kPictureInProportionCentred:
      return PlacedAt(area.left + (roomH - width) / 2, area.top + (roomV - height) / 2, width,
                      height);
    case kPictureOnBackground: {
      const Point offset = StoredOffset(picture);
      return PlacedAt(area.left + offset.h, area.top + offset.v, width, height);
    }
    case kPictureAtTopLeft:
    case kPictureInProportion:
    case kPictureTiled: return PlacedAt(area.left, area.top, width, height);
    default: return area;
  }
}

}  // namespace

void DrawPictureValue(const TypedValue& value, const Rect& area, PView format, bool isSelected) {
  constexpr int32_t kEmptyPicture = 9, kFormats = 16;
  const int32_t placement = BuiltInFormatOf(format) % kFormats;
  ClipSaver clip;
  clip.ClipTo(area);
  if (placement != kPictureOnBackground) {
    const StPortColors white(kBlackRGB, kWhiteRGB);
    EraseRect(&area);
  }
  if (value.bytes.data && GetHandleSize(value.bytes.data) > kEmptyPicture) {
    const auto picture = reinterpret_cast<PicHandle>(value.bytes.data);
    Rect frame;
    QDGetPictureBounds(picture, &frame);
    if (!EmptyRect(&frame)) {
      const Rect first = PlaceOfPicture(value.bytes.data, frame, area, placement);
      const int32_t width = first.right - first.left, height = first.bottom - first.top;
      const bool isTiled = placement == kPictureTiled;
      for (int32_t top = first.top; top < (isTiled ? area.bottom : first.top + 1); top += height) {
        for (int32_t left = first.left; left < (isTiled ? area.right : first.left + 1);
             left += width)
          DrawPictureWithBitsProc(picture, PlacedAt(left, top, width, height), false);
      }
    }
  }
  if (isSelected) InvertRectHilite(area);
}

}  // namespace zv
