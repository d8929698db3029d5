/*
 * Reads, fills, copies and turns pixels in the port of a painter. Places given to it are relative
 * to the painter's origin, and InPort turns them into places of the port. Filling and turning
 * first draw into worlds of their own, then copy the result to the port in one step. If there is
 * no port or no world can be made, these functions return without drawing.
 */
#include "toolbox/graphics/painter/pixel_tools.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int16_t kDepth = 32;

// Red is in the lowest byte, then green and blue. Multiplying by 257 repeats a byte in both halves
// of the 16 bits: 0x80 becomes 0x8080, and 0xFF the full 0xFFFF.
RGBColor ColorOf(int32_t packed) {
  const auto part = [packed](int shift) {
    return static_cast<uint16_t>((packed >> shift & 0xFF) * 257);
  };
  return {part(0), part(8), part(16)};
}

Point InPort(const VPainter& painter, int32_t h, int32_t v) {
  int32_t originH, originV;
  painter.GetPortOrigin(originH, originV);
  // A Point takes v before h. The sums have 64 bits, so a far origin can't make them overflow
  // before they are clamped.
  return {ClampToPort(int64_t{originV} + v), ClampToPort(int64_t{originH} + h)};
}

// The pixels of a world whose bounds begin at (0, 0).
class Pixels {
 public:
  explicit Pixels(GWorldPtr world) : fMap(*GetPortBitMapForCopyBits(world)) {}

  // Null outside the bounds, so callers can ask for places that they haven't checked. The mask
  // takes the flags out of rowBytes, which would otherwise give a wrong row.
  uint32_t* At(int h, int v) const {
    const bool isInside = h >= 0 && v >= 0 && h < fMap.bounds.right && v < fMap.bounds.bottom;
    char* const row = fMap.baseAddr + v * (fMap.rowBytes & kRowBytesMask);
    return isInside ? reinterpret_cast<uint32_t*>(row) + h : nullptr;
  }

 private:
  const BitMap& fMap;
};

}  // namespace

int32_t GetPixelColor(VPainter& painter, int32_t h, int32_t v) {
  if (!painter.GetPort()) return kNoColor;
  const StPort port(painter.GetPort());
  const Point place = InPort(painter, h, v);
  RGBColor colour;
  GetCPixel(place.h, place.v, &colour);
  // The reverse of ColorOf: the upper byte of each part is kept, so 0x8080 gives 0x80 again.
  return colour.red >> 8 | colour.green >> 8 << 8 | colour.blue >> 8 << 16;
}

void SeedFill(VPainter& painter, int32_t h, int32_t v, int32_t color, const Pattern* pattern) {
  if (!painter.GetPort()) return;
  const StPort port(painter.GetPort());
  Rect bounds;
  GetPortBounds(painter.GetPort(), &bounds);
  // Both worlds have the bounds of the port, so one rectangle serves for source, mask and target.
  const OwnedWorld mask = MakeWorld(bounds, 1), paint = MakeWorld(bounds, kDepth);
  if (!mask || !paint) return;
  const Point seed = InPort(painter, h, v);
  const BitMap* const pixels = GetPortBitMapForCopyBits(painter.GetPort());
  const BitMap* const area = GetPortBitMapForCopyBits(mask.get());
  // Sets the bits of the mask that the seed reaches. Without a match procedure only pixels of
  // exactly the seed's colour count.
  SeedCFill(pixels, area, &bounds, &bounds, seed.h, seed.v, nullptr, 0);
  {
    const StPort inPaint(paint.get());
    const StPortColors colours(ColorOf(color), ColorOf(std::max(painter.GetBackColor(), 0)));
    if (pattern) {
      FillRect(&bounds, pattern);
    } else {
      PaintRect(&bounds);
    }
  }
  // Copying tints with the colours of the port; black on white leaves the pixels as they are.
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  CopyMask(GetPortBitMapForCopyBits(paint.get()), area, pixels, &bounds, &bounds, &bounds);
}

void CopyBitsToView(VPainter& from, const VRect& area, CGrafPtr window, const FrameGeometry& view,
                    const VRect& inView, int16_t mode) {
  if (!window) return;
  const FramePlace place = view.GetPlace();
  if (place.width < 1 || place.height < 1) return;
  VPainter target(window);
  target.SaveClip();
  target.ClipToFrame(view, true);
  // An origin of 100, scrolled by 30, puts what is at 50 in the view at 100 - 30 + 50 = 120.
  const VRect to(place.originH - place.scrollH + inView.GetX(),
                 place.originV - place.scrollV + inView.GetY(), inView.GetWidth(),
                 inView.GetHeight());
  from.CopyBitsFrom(area, target, to, mode);
  target.RestoreClip();
  target.ReleasePort(true);
}

void DrawTurnedText(VPainter& painter, std::string_view text, double degrees) {
  if (!painter.GetPort() || text.empty()) return;
  double penH, penV;
  painter.GetTextPosition(penH, penV);
  const int ascent = painter.GetAscent(), height = painter.GetLineHeight();
  const int width = static_cast<int>(std::ceil(painter.GetTextWidth(text))) + 1;
  // Text of 100 by 20 has a reach of 102, so the square has sides of 204 with the pen at its
  // middle, and the text fits at every angle.
  const int reach = static_cast<int>(std::hypot(width, height)) + 1;  // of the text from its pen
  VOffscreenPainter level(width, height, kDepth);
  const Rect around{0, 0, ClampToPort(2 * reach), ClampToPort(2 * reach)};
  const OwnedWorld turned = MakeWorld(around, kDepth);
  if (!level.GetPort() || !turned) return;

  VStr<80> font;
  uint8_t red, green, blue;
  painter.GetFontName(font);
  painter.GetTextColorBytes(red, green, blue);
  level.SetFontName(font);
  level.SetTextSize(painter.GetTextSize());
  level.SetTextStyle(painter.GetTextStyle());
  level.SetTextColorBytes(red, green, blue);
  level.SetTextPosition(0, ascent);
  level.DrawText(text);

  const double angle = degrees * std::numbers::pi / 180, across = std::cos(angle),
               up = std::sin(angle);
  const Pixels source(level.GetPort()), target(turned.get());
  // Goes over the target and looks up the source of each pixel, as turning the source pixels
  // forward would leave holes. At 90 degrees a target 10 above the pen has fromPenV -10 and so
  // sourceH 10: the text runs upwards.
  for (int v = 0; v < 2 * reach; ++v) {
    for (int h = 0; h < 2 * reach; ++h) {
      const double fromPenH = h - reach, fromPenV = v - reach;
      const auto sourceH = static_cast<int>(std::lround(fromPenH * across - fromPenV * up));
      const auto sourceV = static_cast<int>(std::lround(fromPenH * up + fromPenV * across));
      if (const uint32_t* pixel = source.At(sourceH, sourceV + ascent)) *target.At(h, v) = *pixel;
    }
  }
  const Point pen = InPort(painter, static_cast<int32_t>(penH), static_cast<int32_t>(penV));
  Rect place = around;
  // Lays the middle of the square on the pen.
  OffsetRect(&place, pen.h - reach, pen.v - reach);
  const StPort port(painter.GetPort());
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  CopyBits(GetPortBitMapForCopyBits(turned.get()), GetPortBitMapForCopyBits(painter.GetPort()),
           &around, &place, kTransparent, nullptr);
}

}  // namespace zv
