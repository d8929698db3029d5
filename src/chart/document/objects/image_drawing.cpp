/*
 * Draws pictures, bitmaps and texts into a box of the current port, upright or turned. DrawUpright
 * chooses the way to draw by the kind of object, and both public functions end there. For a turn
 * on paper it draws under a StTurnNote; elsewhere it draws into an upright offscreen image, from
 * which a second, turned image is computed pixel by pixel and then copied to the port.
 */
#include "chart/document/objects/image_drawing.h"

#include <algorithm>
#include <cmath>

#include "chart/document/objects/object_outline.h"
#include "chart/document/objects/picture_notes.h"
#include "chart/document/text/page_text.h"
#include "data/structure/tables.h"
#include "lang/tokens/token_text.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/core/pstring.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// Pixels reads and writes each pixel as one uint32_t, so the images must have this depth.
constexpr int16_t kDepth = 32;

// --- Upright ---

void DrawName(std::string_view name, const Rect& box) {
  constexpr int16_t kSmallFont = 1, kSmallSize = 9, kInset = 5;
  EraseRect(&box);
  ClipSaver clip;
  clip.ClipTo(box);
  const FontSaver font;
  TextFont(kSmallFont);
  TextSize(kSmallSize);
  TextFace(kFacePlain);
  FontInfo info;
  GetFontInfo(&info);
  MoveTo(box.left + kInset, box.top + info.ascent);
  DrawString(PStr<255>(name));
}

// Null: it shows its picture.
std::string NameOf(const ChartObject& object) {
  const auto& picture = *object.As<ChartObject::Picture>();
  if (object.link && !object.link->name.empty()) return object.link->name;
  if (picture.table <= 0 || picture.field <= 0) return {};
  const TableDefinition table = GetTable(picture.table);
  return table ? GetFieldNameText(table, picture.field) : "??";
}

void DrawNaturalSize(PicHandle picture, const Rect& box, bool isCentred) {
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  OffsetRect(&frame, box.left - frame.left, box.top - frame.top);
  // The shift rounds down, also when the picture is larger than the box: 131 pixels in a box of
  // 100 give -31 >> 1 = -16, so 16 are cut off on the left and 15 on the right.
  if (isCentred)
    OffsetRect(&frame, (box.right - frame.right) >> 1, (box.bottom - frame.bottom) >> 1);
  ClipSaver clip;
  clip.ClipTo(box);
  DrawPicture(picture, &frame);
}

void DrawPictureObject(const ChartObject& object, const Rect& box, bool showsValues) {
  const auto& content = *object.As<ChartObject::Picture>();
  if (const std::string name = showsValues ? "" : NameOf(object); !name.empty())
    return DrawName(name, box);
  const Handle data = content.picture ? content.picture->get() : nullptr;
  // Data no longer than the Picture header holds nothing to draw, so the box is only cleared.
  const bool isEmpty = !data || GetHandleSize(data) <= static_cast<Size>(sizeof(Picture));
  if (isEmpty) return EraseRect(&box);
  const auto picture = reinterpret_cast<PicHandle>(data);
  enum Display : int8_t { kScaled, kCentred, kAtCorner };
  // A display value other than these three draws nothing.
  if (content.display == kScaled)
    DrawPicture(picture, &box);
  else if (content.display == kCentred || content.display == kAtCorner)
    DrawNaturalSize(picture, box, content.display == kCentred);
}

void DrawBitmap(const ChartObject::Bitmap& bitmap, const Rect& box) {
  const int64_t height = bitmap.bounds.bottom - bitmap.bounds.top;
  // CopyBits trusts the sizes it is given, so the data must hold all rows, and a row must be as
  // wide as the bounds. With 4 bytes a row and 10 rows that means at least 40 bytes and at most 32
  // pixels across.
  const bool isWhole = bitmap.rowBytes > 0 && height > 0 &&
                       static_cast<int64_t>(bitmap.bits->size()) >= bitmap.rowBytes * height &&
                       bitmap.rowBytes * 8 >= bitmap.bounds.right - bitmap.bounds.left;
  if (!isWhole) return;
  const BitMap bits{const_cast<char*>(bitmap.bits->data()), bitmap.rowBytes, bitmap.bounds};
  const RGBColor colour = ColourOfPacked(bitmap.colour);
  const StPortColors colours(colour, kWhiteRGB);
  CGrafPtr port;
  GetPort(&port);
  // With kSrcOr the set bits take the colour of the bitmap; with kSrcBic they take the background,
  // white here. Clear bits leave what is there in both modes.
  CopyBits(&bits, GetPortBitMapForCopyBits(port), &bitmap.source, &box,
           bitmap.solid == 0 ? kSrcBic : kSrcOr, nullptr);
}

void DrawUpright(const ChartObject& object, const Rect& box, bool showsValues) {
  if (object.Kind() == ChartObjectKind::kPicture)
    DrawPictureObject(object, box, showsValues);
  else if (const auto* bitmap = object.As<ChartObject::Bitmap>())
    DrawBitmap(*bitmap, box);
  else
    DrawTextOf(object, box);
}

// --- Turned ---

class Pixels {
 public:
  // Refers to the pixel map of the world itself, so the world must outlive this object.
  explicit Pixels(GWorldPtr world) : fMap(**GetGWorldPixMap(world)) {}

  int Width() const { return fMap.bounds.right - fMap.bounds.left; }
  int Height() const { return fMap.bounds.bottom - fMap.bounds.top; }
  // The upper bits of rowBytes are flags and have to be masked off. The row is stepped in bytes,
  // before the cast to pixels. The place is not checked: callers keep within Width and Height.
  uint32_t& At(int h, int v) const {
    return reinterpret_cast<uint32_t*>(fMap.baseAddr + v * (fMap.rowBytes & kRowBytesMask))[h];
  }
  // Mixed from the four around the place; white outside.
  uint32_t Between(double h, double v) const {
    // Rounds down rather than towards zero, so the shares stay between 0 and 1 left of and above
    // the image too. At h 2.25 pixel 2 counts for 0.75 and pixel 3 for 0.25.
    const int left = static_cast<int>(std::floor(h)), top = static_cast<int>(std::floor(v));
    const double right = h - left, down = v - top;
    uint32_t mixed = 0;
    for (const int shift : {0, 8, 16}) {
      const auto part = [=, this](int x, int y) {
        const bool isInside = x >= 0 && y >= 0 && x < Width() && y < Height();
        return isInside ? double(At(x, y) >> shift & 0xFF) : 255.0;
      };
      const double above = part(left, top) * (1 - right) + part(left + 1, top) * right;
      const double below = part(left, top + 1) * (1 - right) + part(left + 1, top + 1) * right;
      mixed |= static_cast<uint32_t>(std::lround(above * (1 - down) + below * down)) << shift;
    }
    return mixed;
  }

 private:
  const PixMap& fMap;
};

// White lets through what is there.
void DrawTurnedImage(const ChartObject& object, const Rect& box, const Rect& around,
                     bool showsValues) {
  const Rect level{0, 0, static_cast<int16_t>(box.bottom - box.top),
                   static_cast<int16_t>(box.right - box.left)};
  const OwnedWorld upright = MakeWorld(level, kDepth), turned = MakeWorld(around, kDepth);
  if (!upright || !turned) return;
  {
    // The block ends the drawing into the upright image before GetPort below asks for the port to
    // copy to.
    const StPort port(upright.get());
    DrawUpright(object, level, showsValues);
  }
  const double angle = object.rotation * M_PI / 180, across = std::cos(angle), up = std::sin(angle);
  const Pixels source(upright.get()), target(turned.get());
  const double middleH = (box.left + box.right) / 2.0 - around.left,
               middleV = (box.top + box.bottom) / 2.0 - around.top;
  for (int v = 0; v < target.Height(); ++v) {
    for (int h = 0; h < target.Width(); ++h) {
      // Goes backwards, from each target pixel to its place in the upright image, so that no
      // target pixel is left out. The halves lead from a pixel's index to its middle and back. At
      // 90 degrees a pixel 10 above the middle takes its colour from 10 to the right of it: the
      // turn is counterclockwise.
      const double fromH = h + 0.5 - middleH, fromV = v + 0.5 - middleV;
      target.At(h, v) = source.Between(fromH * across - fromV * up + source.Width() / 2.0 - 0.5,
                                       fromH * up + fromV * across + source.Height() / 2.0 - 0.5);
    }
  }
  CGrafPtr port;
  GetPort(&port);
  // CopyBits tints what it copies unless the colours are black on white.
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  // The turned image was made with the bounds of around, so the same rectangle serves as source
  // and destination.
  CopyBits(GetPortBitMapForCopyBits(turned.get()), GetPortBitMapForCopyBits(port), &around, &around,
           kAddMin, nullptr);
}

}  // namespace

void DrawImage(const ChartObject& object, const ObjectDrawing& drawing) {
  DrawUpright(object, drawing.place.ToPort(object.bounds), drawing.showsValues);
}

void DrawTurnedObject(const ChartObject& object, const ObjectDrawing& drawing) {
  const Rect box = drawing.place.ToPort(object.bounds);
  if (EmptyRect(&box)) return;
  if (IsDrawingOnPaper()) {
    const StTurnNote turn(box, object.rotation);
    return DrawUpright(object, box, drawing.showsValues);
  }
  Rect around = drawing.place.ToPort(BoundsOf(CornersOf(object)));
  // One pixel more on each side leaves room for the edges that Between blends into white.
  InsetRect(&around, -1, -1);
  DrawTurnedImage(object, box, around, drawing.showsValues);
}

}  // namespace zv
