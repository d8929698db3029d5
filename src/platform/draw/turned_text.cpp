// Lines of text that read upward or downward.
#include <cairo.h>

#include <cmath>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_smooth.h"
#include "platform/draw/draw_vectors.h"
#include "platform/draw/fine_pixels.h"
#include "platform/draw/quickdraw_text.h"

namespace zv {
namespace {

// One line to be turned about its middle. The text is only viewed, so the characters must live
// until drawing is done.
struct TurnedLine {
  std::string_view text;
  TextTurn turn;
  ExactPoint middle;
  int width, ascent, height;  // of the line before it is turned

  bool IsClockwise() const { return turn == TextTurn::kClockwise; }
};

// Coverage of the turned text, as wide as the line is high; on the finer pixels of a screen or not.
PlacedMask TurnedMask(CGrafPtr port, const TurnedLine& line, int scale = 1) {
  const Rect area{0, 0, static_cast<int16_t>(line.height), static_cast<int16_t>(line.width)};
  const OwnedWorld flat = MakeWorld(area, 32);
  if (!flat) return {};
  // The line is first drawn level into a world of its own, with the port's font but in kSrcOr
  // whatever the port's mode, because the result is read as coverage.
  flat->text = port->text;
  flat->text.mode = kSrcOr;
  flat->pen = {static_cast<int16_t>(line.ascent), 1};
  DrawTextAtPen(flat.get(), reinterpret_cast<const uint8_t*>(line.text.data()),
                static_cast<int>(line.text.size()), {1, 1}, {1, 1}, true);
  const PixMap& map = scale > 1 ? DrawShownPixels(flat.get(), area) : **flat->map;
  const int width = map.bounds.right, height = map.bounds.bottom;
  if (width != line.width * scale) return {};
  const DeepPixels pixels(map, map.bounds, DeepPixels::kRead);
  PlacedMask mask;
  SetRect(&mask.box, 0, 0, height, width);
  mask.bits.resize(static_cast<size_t>(width) * height);
  // Clockwise, the top row becomes the rightmost column; otherwise the leftmost one, read upward.
  // With a height of 10 and a width of 40, the level pixel 0, 0 goes to column 9, row 0 or to
  // column 0, row 39. White, 0xFF, inverts to a coverage of 0.
  for (int v = 0; v < height; ++v)
    for (int h = 0; h < width; ++h)
      *mask.At(line.IsClockwise() ? height - 1 - v : v, line.IsClockwise() ? h : width - 1 - h) =
          static_cast<uint8_t>(255 - (*pixels.At(h, v) & 0xFF));
  return mask;
}

// Width and height change places because the line is turned. One 0.5 takes the centre of the
// middle pixel, the other rounds: a height of 15 about 100 covers 93 to 107.
Point MaskCorner(const TurnedLine& line) {
  return {static_cast<int16_t>(std::floor(line.middle.v + 0.5 - line.width / 2.0 + 0.5)),
          static_cast<int16_t>(std::floor(line.middle.h + 0.5 - line.height / 2.0 + 0.5))};
}

void DrawOnPixels(CGrafPtr port, const TurnedLine& line) {
  const PlacedMask mask = TurnedMask(port, line);
  if (mask.bits.empty()) return;
  const Point corner = MaskCorner(line);
  DrawMask(port, mask.Glyphs(), corner, kSrcOr, [&](const PointGrid& grid) {
    // Rendered again at the grid's scale instead of enlarged, then moved from 0, 0 to the same
    // corner in the grid.
    PlacedMask fine = TurnedMask(port, line, grid.scale);
    const Point place = grid.At(corner);
    OffsetRect(&fine.box, place.h, place.v);
    return fine;
  });
}

// A page within the page, which is turned.
void DrawTurnedOnPage(CGrafPtr port, const TurnedLine& line) {
  DrawMarkDirty(port, port->bounds);
  DrawOnPage(port, nullptr, [&](cairo_t* page) {
    const auto margin = static_cast<int16_t>(line.height);
    cairo_translate(page, line.middle.h + 0.5, line.middle.v + 0.5);
    cairo_rotate(page, line.IsClockwise() ? M_PI / 2 : -M_PI / 2);
    // Acts on coordinates before the turn, so the line turns about its own middle. A width of 40
    // and a height of 10 shift by -30 and -15: half the size plus the margin by which `bounds`
    // begins before 0.
    cairo_translate(page, -line.width / 2.0 - margin, -line.height / 2.0 - margin);
    const Rect bounds{static_cast<int16_t>(-margin), static_cast<int16_t>(-margin),
                      static_cast<int16_t>(line.height + margin),
                      static_cast<int16_t>(line.width + margin)};
    CGrafPtr turned = DrawMakePagePort(page, bounds);
    if (!turned) return;
    turned->text = port->text;
    turned->fore = port->fore;
    turned->pen = {static_cast<int16_t>(line.ascent), 1};
    DrawTextAtPen(turned, reinterpret_cast<const uint8_t*>(line.text.data()),
                  static_cast<int>(line.text.size()), {1, 1}, {1, 1}, true);
    DisposePort(turned);
  });
}

void SendComment(CGrafPtr port, int kind, const ByteWriter& bytes) {
  const OwnedHandle data(bytes.Size() ? NewHandleOf(bytes.Data(), bytes.Size()) : nullptr);
  DrawCallComment(port, kind, static_cast<int>(bytes.Size()), data.get());
}

// For players that can turn text, the text; for others its image. The text's clip is empty.
void RecordTurned(CGrafPtr port, const TurnedLine& line) {
  constexpr uint8_t kLeftJustified = 1, kOneLine = 1;
  const int16_t angle = line.IsClockwise() ? 90 : 270;
  ByteWriter begin;
  begin.U8(kLeftJustified);
  begin.U8(0);
  begin.U16(static_cast<uint16_t>(angle));
  begin.U8(kOneLine);
  begin.U8(0);
  // The same angle once more, as 16.16: 90 gives 0x005A0000.
  begin.U32(static_cast<uint32_t>(angle) << 16);
  begin.Zeros(2);
  SendComment(port, kTextBeginComment, begin);

  const std::vector<uint8_t> mask = TurnedMask(port, line).bits;
  // Rows take whole 16-bit words: a height of 20 needs 4 bytes. The mask is as wide as the line is
  // high, so its entry 45 is row 2, column 5, and sets 0x04 in byte 8.
  const int rowBytes = (line.height + 15) / 16 * 2;
  std::vector<char> bits(static_cast<size_t>(rowBytes) * line.width);
  for (size_t i = 0; i < mask.size(); ++i) {
    const size_t row = i / line.height, column = i % line.height;
    if (mask[i] >= 128) bits[row * rowBytes + column / 8] |= static_cast<char>(0x80 >> column % 8);
  }
  const BitMap image{bits.data(),
                     static_cast<int16_t>(rowBytes),
                     {0, 0, static_cast<int16_t>(line.width), static_cast<int16_t>(line.height)}};
  Rect place = image.bounds;
  const Point corner = MaskCorner(line);
  OffsetRect(&place, corner.h, corner.v);
  DrawCallBits(port, &image, &image.bounds, &place, kSrcOr, nullptr);

  const double halfWidth = line.width / 2.0, halfHeight = line.height / 2.0;
  const Point start{static_cast<int16_t>(line.middle.v - halfHeight + line.ascent),
                    static_cast<int16_t>(line.middle.h - halfWidth)};
  ByteWriter centre;
  // Measured from the truncated start, so no fraction is lost: a width of 41 about 100 starts at
  // 79, and the distance of 21 is written as 0x00150000. Vertical comes first.
  for (const double distance : {line.middle.v - start.v, line.middle.h - start.h})
    centre.U32(static_cast<uint32_t>(std::lround(distance * 65536)));
  SendComment(port, kTextCenterComment, centre);
  const OwnedRegion clip = MakeRegion();
  // The port's region itself is emptied below, so its shape is kept aside and put back once the
  // text is recorded.
  CopyRgn(port->clip, clip.get());
  SetEmptyRgn(port->clip);
  port->pen = start;
  DrawCallText(port, line.text.data(), static_cast<int>(line.text.size()));
  CopyRgn(clip.get(), port->clip);
  SendComment(port, kTextEndComment, ByteWriter());
}

}  // namespace

void DrawTurnedText(std::string_view text, TextTurn turn, ExactPoint middle) {
  constexpr size_t kLongest = 1000;
  text = text.substr(0, kLongest);
  CGrafPtr port = DrawCurrentPort();
  if (text.empty() || port->outline) return;
  FontInfo font;
  GetFontInfo(&font);
  // One free column on each side of the text, which is why the pens above start at 1.
  const int width = TextWidth(text.data(), 0, static_cast<int>(text.size())) + 2;
  const TurnedLine line{text, turn, middle, width, font.ascent, font.ascent + font.descent};
  if (line.height <= 0 || width > 8000) return;
  // Recording is asked for first, whatever the kind of port, so a picture gets text and comments
  // besides the image.
  if (port->recorder) {
    RecordTurned(port, line);
  } else if (port->kind == PortKind::page) {
    DrawTurnedOnPage(port, line);
  } else if (port->DrawsOnDevice()) {
    DrawOnPixels(port, line);
  }
}

}  // namespace zv
