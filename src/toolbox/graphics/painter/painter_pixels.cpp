// Pictures, icons and pixels.
#include <algorithm>
#include <optional>

#include "platform/base/numbers.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "toolbox/core/last_error.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/painter/picture_shape.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/icons.h"

namespace zv {
namespace {

// Only then is all of it known to be white that the picture leaves alone.
void DrawWhiteTransparent(PicHandle picture, const Rect& place) {
  // The bounds are moved to the origin so that one rectangle serves as the world's bounds, the
  // place to draw in and the source of the copy.
  constexpr int16_t kDepth = 32;
  Rect own;
  QDGetPictureBounds(picture, &own);
  OffsetRect(&own, -own.left, -own.top);
  const OwnedWorld copy = MakeWorld(own, kDepth);
  // Without memory for the copy the picture is drawn directly, white parts included, rather than
  // not at all.
  if (!copy) return DrawPictureKeepReserve(picture, place);
  {
    const StPort inCopy(copy.get());
    DrawPictureKeepReserve(picture, own);
  }
  CGrafPtr port;
  GetPort(&port);
  CopyBits(GetPortBitMapForCopyBits(copy.get()), GetPortBitMapForCopyBits(port), &own, &place,
           kTransparent, nullptr);
}

}  // namespace

// Finds the places of the picture and of the frame around it, both in port coordinates. Sizes and
// centring gaps are multiplied by factor, the shape's own x and y are not. For a shape 100 wide, a
// picture 40 wide and factor 2, the gap is 60 and the picture 80 in a frame of 200. Formats not
// tested here keep the picture's own size at the corner.
VPainter::PicturePlace VPainter::LayoutPicture(const VPicture& shape, double factor) const {
  const int32_t width = shape.GetWidth(), height = shape.GetHeight();
  int32_t x = shape.GetX(), y = shape.GetY(), ownWidth = 0, ownHeight = 0;
  if (shape.GetData()) shape.GetData()->GetSize(ownWidth, ownHeight);
  // A picture larger than the room gives a negative gap and so sticks out on both sides.
  const auto middleOf = [factor](int32_t room, int32_t size) {
    return TruncToLong(factor * ((room - size) >> 1));
  };
  // Without a usable size the place comes out empty, and DrawPicture stops there.
  if (ownWidth < 1 || ownHeight < 1) {
    ownWidth = ownHeight = 0;
  } else if (shape.format == kPictureInCentre) {
    x += middleOf(width, ownWidth);
    y += middleOf(height, ownHeight);
  } else if (shape.format == kPictureStretched) {
    ownWidth = width;
    ownHeight = height;
  } else if (shape.format == kPictureFittedToCorner || shape.format == kPictureFittedToCentre) {
    const double across = double(width) / ownWidth, down = double(height) / ownHeight;
    // The smaller ratio fits both ways. A 400 by 100 picture in a 200 by 100 shape has ratios 0.5
    // and 1, becomes 200 by 50 and, if centred, moves down by 25.
    const double scale = std::min(across, down);
    ownWidth = TruncToLong(ownWidth * scale);
    ownHeight = TruncToLong(ownHeight * scale);
    if (shape.format == kPictureFittedToCentre)
      across < down ? y += middleOf(height, ownHeight) : x += middleOf(width, ownWidth);
  }
  const auto inPort = [&](int32_t left, int32_t top, int32_t wide, int32_t high) {
    return VRect(fOriginH + left, fOriginV + top, TruncToLong(factor * wide),
                 TruncToLong(factor * high));
  };
  return {inPort(x, y, ownWidth, ownHeight), inPort(shape.GetX(), shape.GetY(), width, height)};
}

void VPainter::DrawPicture(const VPicture& shape, double factor) {
  const auto* data = dynamic_cast<const VPictData*>(shape.GetData());
  if (!fPort || !data || !data->HasData()) return;
  const PicturePlace layout = LayoutPicture(shape, factor);
  Rect place, frame;
  layout.picture.ToQDRect(place);
  layout.frame.ToQDRect(frame);
  if (EmptyRect(&place)) return;

  zv::SetPort(fPort);
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  // Tiles fill the whole frame; the picture's own place only served the test for emptiness.
  if (shape.format == kPictureAsTiles)
    return DrawPictureTransparent(data->GetPicture(), frame, shape.isTransparent);
  std::optional<ClipSaver> clip;
  const bool isCut = layout.picture.GetWidth() > layout.frame.GetWidth() ||
                     layout.picture.GetHeight() > layout.frame.GetHeight();
  if (isCut) clip.emplace().ClipTo(frame);
  shape.isTransparent ? DrawWhiteTransparent(data->GetPicture(), place)
                      : DrawPictureKeepReserve(data->GetPicture(), place);
}

void VPainter::DrawPixels(const VIcon& icon, IconLook look) {
  if (!fPort || !icon.GetIcon()) return;
  zv::SetPort(fPort);
  DrawColorIconIn(MapToPort(icon), icon.GetIcon(), look);
}

// Returns the former share so that the caller can put it back. CopyBitsFrom reads the share of the
// source painter, not of the target.
uint8_t VPainter::SetDrawOption(uint8_t share) { return std::exchange(fBlendShare, share); }

void VPainter::CopyBitsFrom(const VRect& from, VPainter& target, const VRect& to, int16_t mode) {
  if (!fPort || !target.fPort) return;
  // OpColor works on the current port, so the target must stay current until its old operand is
  // back.
  const StPort inTarget(target.fPort);
  // CopyBits tints what it copies with the port's colours; black on white leaves the pixels as
  // they are.
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  RGBColor operand;
  GetPortOpColor(target.fPort, &operand);
  // Spreads 0 to 255 over 16 bits: 255 becomes 65535, 128 becomes 32896.
  const auto share = static_cast<uint16_t>(fBlendShare * 257);
  const RGBColor shares{share, share, share};
  OpColor(&shares);
  const int16_t transfer = mode == kPaintTransparent ? int16_t{kTransparent}
                           : mode == kPaintBlend     ? int16_t{kBlend}
                                                     : mode;
  // Each rectangle uses its own painter's origin; CopyBits scales if their sizes differ.
  const Rect source = MapToPort(from), place = target.MapToPort(to);
  CopyBits(GetPortBitMapForCopyBits(fPort), GetPortBitMapForCopyBits(target.fPort), &source, &place,
           transfer, nullptr);
  OpColor(&operand);
}

}  // namespace zv
