/*
 * Measures, finds and draws single cells of a picture divided into columns and rows. The info
 * block reads the division from a format text. GetPictureCellRect turns a cell number into a
 * rectangle and FindPictureCell turns a point into a number; DrawPictureCell uses the former in
 * the picture's own coordinates and fills the area with that part.
 */
#include "forms/model/runtime/picture_grid.h"

#include <algorithm>

#include "forms/look/format_parts.h"
#include "forms/look/look_drawing.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// Keeps columns * rows at a million or less, so the product fits in 32 bits.
constexpr int32_t kMostCells = 1000;  // in a row or column

struct Edges {
  int32_t from, to;
};

// When one pixel is left over, neighbours share the line between them.
Edges EdgesOfCell(int32_t from, int32_t to, int32_t count, int32_t index) {
  // 0 to 10 in 3 leaves 1 over: the cells are 0 to 4, 3 to 7 and 6 to 10.
  const int32_t shared = (to - from) % count == 1;
  to -= shared;
  // Each cell takes its share of what is left, so later ones get the spare pixels: 0 to 10 in 4
  // gives widths 2, 2, 3, 3.
  for (; index > 0; --index, --count) from += (to - from) / count;
  return {from, from + (to - from) / count + shared};
}

// A point on a division belongs to the cell before it: for 0 to 10 in 3, 3 gives index 0 and 4
// gives 1. The caller has to rule out points outside.
int32_t IndexAt(int32_t from, int32_t to, int32_t count, int32_t where) {
  int32_t index = 0;
  for (; count > 1; --count, ++index) {
    from += (to - from) / count;
    if (where <= from) break;
  }
  return index;
}

// Every other pixel: a light picture that is engraved can't be seen any more.
void Fade(const Rect& area) {
  Pattern grey;
  const StPortColors colours(kBlackRGB, GetLookBackColor());
  PenPat(GetQDGlobalsGray(&grey));
  PenMode(kNotPatBic);
  PaintRect(&area);
  PenNormal();
}

}  // namespace

VPictureButtonInfoBlock::VPictureButtonInfoBlock(PView format, bool isMenu)
    : picture(GetFormatPart(format, 3)),
      columns(std::clamp(GetFormatPartNumber(format, 1), 0, kMostCells)),
      rows(std::clamp(GetFormatPartNumber(format, 2), 0, kMostCells)) {
  if (isMenu) {
    marginH = std::clamp(GetFormatPartNumber(format, 4), 0, kMostCells);
    marginV = std::clamp(GetFormatPartNumber(format, 5), 0, kMostCells);
    options = GetFormatPartNumber(format, 6);
  } else {
    options = GetFormatPartNumber(format, 4);
    delay = std::max(GetFormatPartNumber(format, 5), 0);
  }
}

// Five cells with options 144 (128 + 16) make 5 - 1 - 1 = 3 steps. With three cells, 2 are left
// after the disabled one, and the second subtraction is skipped.
int32_t VPictureButtonInfoBlock::StepCount() const {
  int32_t count = CellCount() - Has(kHasDisabledCell);
  if (Has(kRollsOver) && count > 2) --count;
  return std::max(count, 2);  // on and off may look alike
}

bool GetPictureCellRect(const Rect& picture, int32_t cell, int32_t columns, int32_t rows,
                        Rect& out) {
  if (cell < 1 || columns < 1 || rows < 1 || cell > columns * rows) return false;
  // Cell 6 in 4 columns: 5 % 4 = 1 and 5 / 4 = 1, second column, second row.
  const Edges h = EdgesOfCell(picture.left, picture.right, columns, (cell - 1) % columns);
  const Edges v = EdgesOfCell(picture.top, picture.bottom, rows, (cell - 1) / columns);
  out = {static_cast<int16_t>(v.from), static_cast<int16_t>(h.from), static_cast<int16_t>(v.to),
         static_cast<int16_t>(h.to)};
  return true;
}

int32_t FindPictureCell(const Rect& picture, int32_t columns, int32_t rows, int32_t otherwise,
                        Point where) {
  if (!PtInRect(where, &picture) || columns < 1 || rows < 1) return otherwise;
  return IndexAt(picture.top, picture.bottom, rows, where.v) * columns +
         IndexAt(picture.left, picture.right, columns, where.h) + 1;
}

void DrawPictureCell(const VPictureButtonInfoBlock& info, const NamedPicture& picture,
                     const Rect& area, int32_t cell, bool isDimmed) {
  if (!picture) {
    constexpr RGBColor kGrey{0x8000, 0x8000, 0x8000};
    const StPortColors grey(kGrey, kWhiteRGB);
    return FrameRect(&area);
  }
  const Rect whole{0, 0, static_cast<int16_t>(picture.height), static_cast<int16_t>(picture.width)};
  Rect part;
  // StepCount is 2 or more even here, so a step may have a number beyond the only cell.
  if (info.CellCount() == 1) cell = 1;
  if (!GetPictureCellRect(whole, cell, info.columns, info.rows, part)) return;
  DrawPicturePart(picture, part, area, info.Has(VPictureButtonInfoBlock::kTransparent));
  if (isDimmed && !IsDrawingOnPaper()) Fade(area);
}

}  // namespace zv
