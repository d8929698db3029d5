/*
 * Paints frames, splitters, button grids, plain bevels and dials by laying one line or arc over
 * another, so the order of strokes decides what stays visible. Drawing a grid and finding the cell
 * under a point share one rule of division. Pressed looks come from moving pixels that are already
 * in the port, so the content must be there first. A round or oval frame with no shape here sets
 * notDrawn on the object instead.
 */
#include "forms/look/platinum/platinum_look.h"

#include <algorithm>
#include <cmath>

#include "forms/look/edges.h"
#include "forms/look/indicator.h"
#include "forms/look/look_drawing.h"
#include "forms/look/platinum/platinum_colours.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_appearance.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr RGBColor kWhite = PlatinumGrey(1), kBlack = PlatinumGrey(0);

bool HasEditedContent(LookKind kind) {
  constexpr LookKind kEdited[] = {kKindField,      kKindArray,    kKindButtonGrid,
                                  kKindScrollArea, kKindComboBox, kKindNone};
  return std::ranges::count(kEdited, kind) > 0;
}

// Positive values move the pixels right and down, negative ones left and up. What is pushed past
// the edge of the rect is lost, the strip left behind takes the background, and the update region
// is dropped.
void ScrollInside(const Rect& rect, int by) {
  ScrollRect(&rect, static_cast<int16_t>(by), static_cast<int16_t>(by), MakeRegion().get());
}

// Along the longer side.
Rect GetSplitterLine(const VIObj& splitter) {
  const int16_t thickness = splitter.variant == kPlainBorder;
  Rect line = splitter.bounds;
  if (splitter.Width() > splitter.Height()) {
    line.bottom = static_cast<int16_t>(line.top + thickness);
  } else {
    line.right = static_cast<int16_t>(line.left + thickness);
  }
  return line;
}

// Angles count from the top, clockwise; a dial begins at the left.
constexpr int kDialStart = -90, kHalfTurn = 180;

void DrawArc(const Rect& disc, int from, int extent, int pen, const RGBColor& colour) {
  RGBForeColor(&colour);
  PenSize(pen, pen);
  FrameArc(&disc, kDialStart + from, extent);
}

// Dark as far as the value reaches, and over the top at least; from there it fades into light.
void DrawDialRim(const Rect& disc, int angle, const RGBColor& lightShade) {
  constexpr int kLeastDark = 112, kFade = 8;
  // Each pen is narrower than the one before and hangs inside the same disc, so a ring of the
  // light shade and one of white stay visible within the black one.
  DrawArc(disc, 0, angle, 3, lightShade);
  DrawArc(disc, 0, angle, 2, kWhite);
  int end = std::max(angle, kLeastDark);
  DrawArc(disc, 0, end, 1, kBlack);
  for (const int grey : {9, 5, 2}) {
    // With an angle of 170 the black ends at 170, grey 9 covers 170 to 178, grey 5 only 178 to
    // 180, and nothing is left for grey 2 and the white.
    const int extent = std::min(kFade, kHalfTurn - end);
    DrawArc(disc, end, extent, 1, PlatinumGrey(grey));
    end += extent;
  }
  DrawArc(disc, end, kHalfTurn - end, 1, kWhite);
}

// Cells share what is left of a length, so that the rest of the division spreads over them.
struct CellEdges {
  int32_t start, end;
};
// `index` must be below `count`, or a division by zero follows. A cell ends on the line where the
// next begins, and the last ends at to - 1: 0 to 11 in three gives 0-3, 3-6 and 6-10.
CellEdges EdgesOfCell(int32_t from, int32_t to, int32_t count, int32_t index) {
  while (index-- > 0) from += (to - from - 1) / count--;
  return {from, from + (to - from - 1) / count};
}

// Walks the same steps as EdgesOfCell. A point on a shared line belongs to the cell before it:
// with 0 to 11 in three, 3 gives index 0, 4 gives 1 and 7 gives 2.
int32_t FindCell(int32_t from, int32_t to, int32_t count, int32_t where) {
  int32_t index = 0;
  for (; count > 1; --count, ++index) {
    from += (to - from - 1) / count;
    if (where <= from) break;
  }
  return index;
}

}  // namespace

// Only kSystemBorder is resolved by kind; another variant comes back as it is. A combo box counts
// as edited content but still gets -1.
int16_t VI_Handler_Platinum::GetBorderStyle(const VIObj& object) {
  if (object.variant != kSystemBorder) return object.variant;
  const bool hasBorder = object.kind == kKindText || object.kind == kKindBevelButton ||
                         (HasEditedContent(object.kind) && object.kind != kKindComboBox);
  return hasBorder ? int16_t{kSunkenBorder} : int16_t{-1};
}

bool VI_Handler_Platinum::GetLookColour(int32_t colour, RGBColor& out) const {
  constexpr int kGreys[] = {0, 3, 8, 1, 3, 2};  // of -1 to -6
  if (colour >= 0 || colour < -6) return false;
  out = PlatinumGrey(kGreys[-1 - colour]);
  return true;
}

void VI_Handler_Platinum::DrawPlatinumFrame(const Rect& rect, int16_t borderStyle) {
  const StPen pen;
  Pattern grey;
  switch (borderStyle) {
    case kDottedBorder: PenPat(GetQDGlobalsGray(&grey)); [[fallthrough]];
    case kPlainBorder:
    case 7: FrameRect(&rect); break;
    case kRaisedBorder: DrawEdges(rect, kWhite, PlatinumGrey(6)); break;
    case kSunkenBorder: DrawEdges(rect, PlatinumGrey(6), kWhite); break;
    case kDoubleBorder:
      // Negative insets grow the rect: grey 7 lies on it, grey 2 two pixels out and white three
      // out. The ring one pixel out is left as it was.
      for (const auto& [grey, outset] : {std::pair{7, 0}, {2, 2}, {1, 3}}) {
        const RGBColor colour = PlatinumGrey(grey);
        const Rect frame = InsetBy(rect, -outset);
        RGBForeColor(&colour);
        FrameRect(&frame);
      }
      break;
  }
}

void VI_Handler_Platinum::DrawPlatinumBorder(const VIObj& object) {
  if (HasEditedContent(object.kind)) {
    const Rect frame = InsetBy(object.bounds, -1);
    FrameRect(&frame);
    if (!object.focused) DrawPlatinumFrame(InsetBy(object.bounds, -2), object.variant);
    return;
  }
  // With the two steps below, the frame lies three pixels out at the top and left but two at the
  // bottom and right.
  Rect frame = InsetBy(object.bounds, -2);
  --frame.top;
  --frame.left;
  DrawPlatinumFrame(frame, object.variant);
}

void VI_Handler_Platinum::DrawPenLine(const VIObj& object) {
  PenState pen;
  GetPenState(&pen);
  Pattern grey;
  if (object.variant == kDottedBorder) PenPat(GetQDGlobalsGray(&grey));
  Rect line = object.bounds;
  if (object.Height() == 0) {
    line.bottom += pen.pnSize.v;
  } else if (object.Width() == 0) {
    line.right += pen.pnSize.h;
  }
  DrawLineInRect(line, pen.pnSize.h, pen.pnSize.v, object.linePattern ? kLineRises : 0);
  SetPenState(&pen);
}

void VI_Handler_Platinum::DrawRoundRectFrame(VIObj& object) {
  if (object.variant != kDoubleBorder) {
    object.notDrawn = true;
    return;
  }
  constexpr int kCorner = 10;
  constexpr struct {
    int inset, pen;
    uint16_t grey;
  } kFrames[] = {{0, 1, 0xFFFF}, {1, 2, 0xC000}, {3, 1, 0x4000}};
  const StPen pen;
  for (const auto& frame : kFrames) {
    const RGBColor colour{frame.grey, frame.grey, frame.grey};
    const Rect box = InsetBy(object.bounds, frame.inset);
    RGBForeColor(&colour);
    PenSize(frame.pen, frame.pen);
    FrameRoundRect(&box, kCorner, kCorner);
  }
}

void VI_Handler_Platinum::DrawOvalFrame(VIObj& object) {
  const Rect& bounds = object.bounds;
  const auto drawHalves = [&](const RGBColor& upperLeft, const RGBColor& lowerRight) {
    RGBForeColor(&upperLeft);
    FrameArc(&bounds, -135, kHalfTurn);
    RGBForeColor(&lowerRight);
    FrameArc(&bounds, 45, kHalfTurn);
  };
  const StPen pen;
  RGBColor own;
  GetForeColor(&own);
  if (object.foreColour == kLookForeColour) own = PlatinumGrey(10);
  switch (object.variant) {
    case kPlainBorder:
    case kDottedBorder: FrameOval(&bounds); break;
    case kRaisedBorder: drawHalves(kWhite, own); break;
    case kSunkenBorder: drawHalves(own, kWhite); break;
    case kDoubleBorder: {
      constexpr struct { int inset, pen, grey; } kOvals[] = {{1, 2, 3}, {0, 2, 1}, {3, 1, 0}};
      // The pens overlap, so the order counts: white covers the outer of the two rings of grey 3.
      // From outside in that leaves two white rings, one grey and one black.
      for (const auto& oval : kOvals) {
        const RGBColor colour = PlatinumGrey(oval.grey);
        const Rect box = InsetBy(bounds, oval.inset);
        RGBForeColor(&colour);
        PenSize(oval.pen, oval.pen);
        FrameOval(&box);
      }
      break;
    }
    default: object.notDrawn = true;
  }
}

void VI_Handler_Platinum::DrawSplitter(VIObj& object) {
  if (object.variant == kNoBorder) return;
  // The object keeps the narrowed bounds afterwards, so whoever passed it no longer finds the
  // whole splitter in them.
  object.bounds = GetSplitterLine(object);
  object.linePattern = 0;
  DrawLine(object);
}

bool VI_Handler_Platinum::GetGridCellRect(const Rect& bounds, int32_t cell, int32_t columns,
                                          int32_t rows, Rect& out) const {
  // Cells count from 1, row by row: in three columns, cell 5 has column index 1 and row index 1. A
  // grid without columns is rejected here too, before the division by them.
  if (cell < 1 || cell > columns * rows) return false;
  const CellEdges across = EdgesOfCell(bounds.left, bounds.right, columns, (cell - 1) % columns);
  const CellEdges down = EdgesOfCell(bounds.top, bounds.bottom, rows, (cell - 1) / columns);
  SetRect(&out, across.start, down.start, across.end, down.end);
  return true;
}

int32_t VI_Handler_Platinum::FindGridCell(const Rect& bounds, int32_t columns, int32_t rows,
                                          int32_t otherwise, Point where) const {
  if (columns < 1 || rows < 1 || !PtInRect(where, &bounds)) return otherwise;
  const int32_t row = FindCell(bounds.top, bounds.bottom, rows, where.v);
  return 1 + row * columns + FindCell(bounds.left, bounds.right, columns, where.h);
}

void VI_Handler_Platinum::DrawGridCell(const Rect& bounds, int32_t cell, int32_t columns,
                                       int32_t rows, bool pressed) const {
  Rect box;
  if (!GetGridCellRect(bounds, cell, columns, rows, box)) return;
  const StNormalizeDrawingState normal;
  Rect content = InsetBy(box, 1);
  // The cell's end is the grid line itself, so the content reaches right up to it. Otherwise the
  // last column and row of pixels would stay behind when the cell moves.
  ++content.right;
  ++content.bottom;
  // Moves the pixels from where they are now, so pressing twice without a release between shifts
  // the picture twice.
  ScrollInside(content, pressed ? 1 : -1);

  const int left = box.left + 1, top = box.top + 1, right = box.right - 1, bottom = box.bottom - 1;
  if (pressed) {
    StrokeLines(PlatinumGrey(7), {{left, bottom}, {left, top}, {right, top}});
    StrokeLines(PlatinumGrey(3), {{left + 1, bottom}, {left + 1, top + 1}, {right, top + 1}});
  } else {
    StrokeLines(kWhite, {{left, bottom}, {left, top}, {right, top}});
    StrokeLines(PlatinumGrey(7), {{left + 1, bottom}, {right, bottom}, {right, top + 1}});
  }
}

void VI_Handler_Platinum::ShiftGridContent(const VIObj& object) const {
  Rect content = InsetBy(object.bounds, 1);
  ++content.top;
  ++content.left;
  ScrollInside(content, -1);
}

void VI_Handler_Platinum::DrawButtonGrid(VIObj& object) {
  int32_t columns, rows;
  object.GetGridSize(columns, rows);
  if (columns == 0 || rows == 0) return;
  const StPen pen;
  const Rect& bounds = object.bounds;
  const int right = bounds.right - 1, bottom = bounds.bottom - 1;
  const auto drawLine = [&](bool isColumn, int at, const RGBColor& colour) {
    if (isColumn) StrokeLines(colour, {{at, bounds.top}, {at, bottom}});
    if (!isColumn) StrokeLines(colour, {{bounds.left, at}, {right, at}});
  };
  const auto drawLines = [&](bool isColumn, bool bevels) {
    const int from = isColumn ? bounds.left : bounds.top,
              to = isColumn ? bounds.right : bounds.bottom;
    const int32_t count = isColumn ? columns : rows;
    for (int32_t i = 0; i <= count; ++i) {
      // The closing line sits on the last pixel; EdgesOfCell would divide by zero for an index
      // equal to the count.
      const int at = i == count ? to - 1 : EdgesOfCell(from, to, count, i).start;
      if (!bevels) drawLine(isColumn, at, kBlack);
      if (bevels && i < count) drawLine(isColumn, at + 1, kWhite);
      if (bevels && i > 0) drawLine(isColumn, at - 1, PlatinumGrey(7));
    }
  };
  // Bevels first, then black, so that the black lines cut through the bevels that cross them.
  for (const bool bevels : {true, false}) {
    drawLines(true, bevels);
    drawLines(false, bevels);
  }
  // Comes last, since it shifts the finished pixels. A value of 0 presses nothing.
  DrawGridCell(bounds, object.value, columns, rows, true);
}

void VI_Handler_Platinum::DrawBevelPlain(VIObj& object) {
  const StPen pen;
  const Rect inner = InsetBy(object.bounds, 1);
  // Has to happen before the edges are drawn, or they would move along with the content.
  if (object.value != 0) ScrollInside(inner, 1);
  DrawEdges(object.bounds, PlatinumGrey(10), kBlack);
  // A value of 2 moves the content yet keeps the raised edges; values other than 0 and 2 look
  // sunken.
  if (object.value == 0 || object.value == 2) {
    DrawEdges(inner, kWhite, PlatinumGrey(7));
    return;
  }
  const int left = inner.left, top = inner.top, right = inner.right - 1, bottom = inner.bottom - 1;
  StrokeLines(PlatinumGrey(11), {{left, bottom}, {left, top}, {right, top}});
  StrokeLines(PlatinumGrey(3), {{left + 1, bottom}, {left + 1, top + 1}, {right, top + 1}});
}

// The upper half of a disc whose centre lies on the bottom edge.
void VI_Handler_Platinum::DrawDial(VIObj& object) {
  const VI_ThermoRulerInfo info(object);
  const int angle = static_cast<int>(info.Fraction() * kHalfTurn);
  const auto shade = [&](int grey, int accent) { return ShadeOf(object.backColour, grey, accent); };
  const Rect& bounds = object.bounds;
  Rect disc = bounds;
  // The disc is twice as high as the object; its lower half falls below the bounds and is clipped
  // away.
  disc.bottom = static_cast<int16_t>(bounds.bottom + object.Height());
  const StPen pen;
  ClipSaver clip;
  clip.ClipTo(bounds);

  const RGBColor filled = shade(6, 6), rest = PlatinumGrey(4);
  RGBForeColor(&filled);
  PaintArc(&disc, kDialStart, angle);
  RGBForeColor(&rest);
  PaintArc(&disc, kDialStart + angle, kHalfTurn - angle);

  const int centre = (bounds.left + bounds.right) / 2;
  if (angle != 0) {
    // The added half turn puts angle 0 at the left and 90 at the top, where the sine is -1 and y
    // grows downwards.
    const double radians = (angle + kHalfTurn) * std::acos(-1.0) / kHalfTurn;
    StrokeLines(shade(11, 11),
                {{centre, bounds.bottom - 2},
                 {centre + static_cast<int>(object.Width() / 2 * std::cos(radians)),
                  bounds.bottom + static_cast<int>(object.Height() * std::sin(radians))}});
  }

  DrawDialRim(disc, angle, shade(3, 3));

  const int right = bounds.right - 1, bottom = bounds.bottom - 1;
  StrokeLines(kWhite, {{bounds.left, bottom}, {right, bottom}});
  if (angle != 0) {
    // The filled sector meets the base only from the left end to the centre, until a full dial
    // reaches the right end as well.
    const int end = angle == kHalfTurn ? right : centre;
    StrokeLines(shade(11, 11), {{bounds.left, bottom - 1}, {end, bottom - 1}});
    StrokeLines(shade(8, 7), {{bounds.left, bottom - 2}, {end, bottom - 2}});
  }
  clip.ReapplyClip();
  if (!object.enabled) EraseWithFormBackground(bounds);
}

}  // namespace zv
