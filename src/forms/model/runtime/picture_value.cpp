/*
 * Draws picture values in the current port, reads and writes their placement, and takes them to
 * and from the clipboard. A value is the picture's data and a trailer of three words: offset down,
 * offset across, transfer mode. PlacementIn reduces the object's format to the number that picks
 * the way of drawing; just the background format draws by the trailer. Copying cuts the trailer
 * off, and PictureValueOf appends a new one.
 */
#include "forms/model/runtime/picture_value.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "forms/look/look_drawing.h"
#include "forms/model/runtime/value_text.h"
#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/last_error.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

enum PictureFormat : int32_t {
  kPictureCentred = 1,
  kPictureOnBackground = 3,  // as its trailer says
  kPictureAtTopLeft = 4,
  kPictureInProportion = 5,
  kPictureInProportionCentred = 6,
  kPictureTiled = 7,
};

int32_t PlacementIn(PView format) {
  constexpr int32_t kFormats = 16;
  // Multiples of 16 drop out: 3 and 19 both give kPictureOnBackground.
  return BuiltInFormatOf(format) % kFormats;
}

// A picture starts with a size of 2 bytes and a frame of 8; with less than that there are no
// bounds to read.
constexpr int32_t kPictureHeadSize = 10, kTrailerSize = 6;

PicturePlacement PlacementOf(Handle picture) {
  const int32_t size = GetHandleSize(picture);
  if (size < kPictureHeadSize + kTrailerSize) return {};
  const std::string_view bytes(*picture + size - kTrailerSize, kTrailerSize);
  // Byte 4 is the first of the mode's two: mode 1 is 00 01 in big endian, but 01 00 when swapped.
  const bool isSwapped = bytes[4] != 0;  // modes are small numbers
  ByteReader trailer(bytes, isSwapped ? std::endian::little : std::endian::big);
  // Braces evaluate from left to right, so the words are read in their order: v, h, mode. In a
  // call's parentheses that order would not be certain.
  return {{trailer.S16(), trailer.S16()}, static_cast<int16_t>(trailer.S16() & 7)};
}

// A picture that has something to draw.
struct Shown {
  PicHandle picture;
  int32_t width, height;

  Rect At(int32_t left, int32_t top) const {
    Rect place;
    SetRect(&place, left, top, left + width, top + height);
    return place;
  }
};
std::optional<Shown> ShownOf(const TypedValue& value) {
  if (!value.bytes.data || GetHandleSize(value.bytes.data) < kPictureHeadSize) return std::nullopt;
  const auto picture = reinterpret_cast<PicHandle>(value.bytes.data);
  Rect frame;
  if (EmptyRect(QDGetPictureBounds(picture, &frame))) return std::nullopt;
  return Shown{picture, frame.right - frame.left, frame.bottom - frame.top};
}

Rect PlaceOfPicture(Shown shown, const Rect& area, int32_t format) {
  const int32_t roomH = area.right - area.left, roomV = area.bottom - area.top;
  if (format == kPictureInProportion || format == kPictureInProportionCentred) {
    // The 1.0 keeps small pictures from growing. For 400 by 300 in 200 by 200, the least of 1, 0.5
    // and 0.67 gives 200 by 150; centred, it starts 25 below the top.
    const double scale = std::min({1.0, double(roomH) / shown.width, double(roomV) / shown.height});
    shown.width = std::max(1, static_cast<int32_t>(shown.width * scale));
    shown.height = std::max(1, static_cast<int32_t>(shown.height * scale));
  }
  switch (format) {
    case kPictureCentred:
    case kPictureInProportionCentred:
      // A picture larger than the area starts outside it: 300 wide in 100 begins 100 to the left,
      // and the caller's clip cuts both sides.
      return shown.At(area.left + (roomH - shown.width) / 2, area.top + (roomV - shown.height) / 2);
    case kPictureAtTopLeft:
    case kPictureInProportion: return shown.At(area.left, area.top);
    default: return area;
  }
}

void DrawOnBackground(const Shown& shown, const Rect& area) {
  constexpr int16_t kHighlighted = 4, kDepth = 32;
  const PicturePlacement trailer = PlacementOf(reinterpret_cast<Handle>(shown.picture));
  const Rect place = shown.At(area.left + trailer.offset.h, area.top + trailer.offset.v);
  if (trailer.mode == kSrcCopy || trailer.mode == kHighlighted) {
    EraseRect(&place);
    DrawPictureWithBitsProc(shown.picture, place, false);
    if (trailer.mode == kHighlighted) InvertRectHilite(area);
    return;
  }
  // For the other modes the picture is first finished in a world of its own, with the same
  // coordinates, so that the mode works once on the whole image and not on each drawing step in
  // it. Without memory for the world nothing is drawn.
  const OwnedWorld copy = MakeWorld(area, kDepth);
  if (!copy) return;
  {
    const StPort inCopy(copy.get());
    EraseRect(&area);
    DrawPictureWithBitsProc(shown.picture, place, false);
  }
  CGrafPtr port;
  // Only after the block above, when the port to draw in is current again.
  GetPort(&port);
  CopyBits(GetPortBitMapForCopyBits(copy.get()), GetPortBitMapForCopyBits(port), &area, &area,
           trailer.mode, nullptr);
}

}  // namespace

void DrawPictureValue(const TypedValue& value, const Rect& area, PView format, bool isSelected) {
  if (EmptyRect(&area)) return;
  const StPortColors onWhite(kBlackRGB, kWhiteRGB);
  // On the background, what lies there has to stay, since the picture is mixed with it.
  if (!StandsOnBackground(format)) EraseRect(&area);
  DrawPictureOnGround(value, area, format);
  if (isSelected) InvertRectHilite(area);
}

void DrawPictureOnGround(const TypedValue& value, const Rect& area, PView format) {
  const std::optional<Shown> shown = ShownOf(value);
  if (!shown || EmptyRect(&area)) return;
  const StPortColors onWhite(kBlackRGB, kWhiteRGB);
  ClipSaver clip;
  // A dragged or centred picture can reach beyond the object.
  clip.ClipTo(area);
  switch (const int32_t placement = PlacementIn(format)) {
    case kPictureOnBackground: DrawOnBackground(*shown, area); break;
    case kPictureTiled: DrawPictureTransparent(shown->picture, area, false); break;
    default:
      DrawPictureWithBitsProc(shown->picture, PlaceOfPicture(*shown, area, placement), false);
  }
}

void DrawPictureAtTopLeft(const TypedValue& value, const Rect& area, bool isTransparent) {
  const std::optional<Shown> shown = ShownOf(value);
  if (!shown) return;
  ClipSaver clip;
  clip.ClipTo(area);
  DrawPictureWithBitsProc(shown->picture, shown->At(area.left, area.top), isTransparent);
}

PicturePlacement GetPicturePlacement(const TypedValue& picture) {
  return PlacementOf(picture.bytes.data);
}

void SetPicturePlacement(TypedValue& picture, const PicturePlacement& placement) {
  const int32_t size = GetHandleSize(picture.bytes.data);
  // A value too short for head and trailer stays as it is. Otherwise the bytes change in the
  // handle itself, so whoever shares it sees the new placement.
  if (size < kPictureHeadSize + kTrailerSize) return;
  ByteWriter trailer;
  for (const int16_t word : {placement.offset.v, placement.offset.h, placement.mode})
    trailer.U16(static_cast<uint16_t>(word));
  std::memcpy(*picture.bytes.data + size - kTrailerSize, trailer.Data(), kTrailerSize);
}

bool StandsOnBackground(PView format) { return PlacementIn(format) == kPictureOnBackground; }

void CopyPictureToClipboard(const TypedValue& value) {
  // A value of 1006 bytes puts 1000 on the clipboard.
  const int32_t size = value.bytes.data ? GetHandleSize(value.bytes.data) - kTrailerSize : 0;
  if (size > 0 && ClearClipboard() == 0) PutClipboardData(size, "PICT"_4, *value.bytes.data);
}

OwnedValue PictureValueOf(OwnedHandle data) {
  OwnedValue picture;
  picture.type = kZvPicture;
  picture.bytes = {};
  const int32_t size = data ? GetHandleSize(data.get()) + kTrailerSize : 0;
  // The added zeros make the offset 0, 0. On this return `data` still owns the handle and frees
  // it; further down the value takes it over.
  if (size <= kTrailerSize || SetHandleSizeZeroFill(data.get(), size) != 0) return picture;
  (*data.get())[size - 1] = kSrcOr;  // not dragged, and over what lies under it
  picture.bytes = {size, data.release()};
  return picture;
}

OwnedValue PastePictureFromClipboard(const std::optional<ImageCompression>& compression) {
  OwnedHandle data(NewHandle(0));
  const int32_t size = data ? GetClipboardData(data.get(), "PICT"_4) : 0;
  if (size <= 0) return PictureValueOf(nullptr);
  if (compression) {
    OwnedHandle smaller = CompressPictureData(reinterpret_cast<PicHandle>(data.get()),
                                              compression->compressor, compression->quality);
    // When compressing gives nothing, the picture is pasted as it came.
    if (smaller) data = std::move(smaller);
  }
  return PictureValueOf(std::move(data));
}

}  // namespace zv
