/*
 * Draws the cells of one column, from back to front: ground, value, lines. The constructor works
 * out what all rows share, and Draw is then called for one row after the other. Colours and styles
 * of a row go before those of the column, and the selection goes before both. Painter calls take
 * the coordinates of the view, while texts and pictures are drawn straight into the port and need
 * their rectangles from InPort.
 */
#include "forms/grid/cell_drawing.h"

#include <algorithm>

#include "forms/grid/cell_editor.h"
#include "forms/grid/grid_elements.h"
#include "forms/look/look_context.h"
#include "forms/model/runtime/cut_number.h"
#include "forms/model/runtime/picture_value.h"
#include "platform/draw/draw_port.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int32_t kLineGrey = 0xAAAAAA, kWhite = 0xFFFFFF, kBlack = 0;
constexpr int32_t kBoxWidth = 14, kBoxHeight = 16;

}  // namespace

// A side set for the column wins; the cast needs both enums to number the sides alike. Otherwise
// values that are justified right, and all values of a right-to-left script, stand at the right.
// The editor of an open cell asks here too, so its text stands where the drawn one stood.
TextAlignment AlignmentOf(const GridFont& font, int16_t justification, const VIntlMgr& converter) {
  if (font.justification != GridJustification::kAutomatic)
    return static_cast<TextAlignment>(font.justification);
  const bool standsRight = justification == kJustRight || converter.IsRightToLeft();
  return standsRight ? TextAlignment::kRight : TextAlignment::kLeft;
}

// The column must exist. The kind is worked out from the column and the array, so these two have
// to stay before it in the class. The origin is read once, so an object must not outlive a scroll
// or a move of the view.
CellDrawing::CellDrawing(VFormGrid& grid, VPainter& painter, int32_t column, bool isLast)
    : fGrid(grid),
      fPainter(painter),
      fColumn(*grid.Column(column)),
      fArray(grid.Rows().Column(column)),
      fKind(KindOfCells(fColumn, fArray)),
      fIsLast(isLast),
      fHasFocus(grid.ShowsFocus()),
      fIsOnPaper(IsDrawingOnPaper()),
      fConverter(grid.RetainTextConverter()),
      fBox{.style = StyleOf(fColumn.font, kBlack)} {
  int32_t width;
  // A tall letter and one that reaches below the line give one height for all rows, whatever their
  // text.
  fBox.Measure(u"Ag", {0, 0, INT16_MAX, INT16_MAX}, width, fTextHeight);
  painter.GetPortOrigin(fOriginH, fOriginV);
  painter.SetFillPattern(kPatternSolid);
  painter.SetLinePattern(kPatternSolid);
}

Rect CellDrawing::InPort(const VRect& rect) const {
  Rect area;
  VRect(rect.GetX() + fOriginH, rect.GetY() + fOriginV, rect.GetWidth(), rect.GetHeight())
      .ToQDRect(area);
  return area;
}

int32_t CellDrawing::RowColour(GridRowArray which, int32_t row) const {
  const int32_t colour = fGrid.Rows().GetRowAttribute(which, row);
  return colour == kNoRowAttribute ? -1 : fGrid.PackedColour(colour);
}

void CellDrawing::Draw(int32_t row, const VRect& cell, CellState state) {
  // Paper shows no selection.
  state.isSelected &= !fIsOnPaper;
  DrawGround(row, cell, state.isSelected);
  // An open cell with an editor gets its ground and lines but no value, which would lie under the
  // editor. An open check box has no editor and is still drawn. The lines come last, or the ground
  // would paint over them.
  if (fArray && !(state.isOpen && HasEditor(fKind))) DrawValue(row, cell, state);
  DrawCellLines(fPainter, fGrid.Settings(), cell, fIsLast);
}

void CellDrawing::DrawGround(int32_t row, const VRect& cell, bool isSelected) {
  int32_t colour = RowColour(kRowBackColours, row);
  // The colour of the row comes first, then that of the column for odd or even rows, then white.
  // The selection is mixed from whichever was found.
  if (colour < 0) colour = row % 2 ? fColumn.colours.odd : fColumn.colours.even;
  if (colour < 0) colour = kWhite;
  if (isSelected)
    colour = LongFromRGB(GetRowColours(SelectedState(), {RGBFromLong(colour)}).ground);
  fPainter.SetFillColor(colour);
  fPainter.PaintRectCoords(cell.GetX(), cell.GetY(), cell.GetWidth(), cell.GetHeight());
}

void DrawCellLines(VPainter& painter, const ListBoxSettings& settings, const VRect& cell,
                   bool isLast) {
  const auto fill = [&](int32_t colour, int32_t h, int32_t v, int32_t width, int32_t height) {
    painter.SetFillColor(colour < 0 ? kLineGrey : colour);
    painter.PaintRectCoords(h, v, width, height);
  };
  // Lines take the last pixel inside the cell: one that starts at 0 and is 100 wide has its line
  // at 99.
  if (settings.verticalLines && !isLast)
    fill(settings.verticalLineColour, cell.GetRight() - 1, cell.GetY(), 1, cell.GetHeight());
  if (settings.horizontalLines)
    fill(settings.horizontalLineColour, cell.GetX(), cell.GetBottom() - 1, cell.GetWidth(), 1);
}

void CellDrawing::DrawValue(int32_t row, const VRect& cell, CellState state) {
  const TypedValue value = CellValue(fColumn, *fArray, row);
  const bool hasFocus = state.isOpen && fHasFocus;
  if (fKind == CellKind::kCheckBox) return DrawCheckBox(row, value, cell, state);
  if (fKind == CellKind::kPicture) {
    const StPort port(fPainter.GetPort());
    return DrawPictureOnGround(value, InPort(cell), FormatOfCells(fColumn, kZvPicture));
  }
  if (fKind == CellKind::kNothing) return;

  VRect room = cell;
  if (HasList(fKind) && !fIsOnPaper) {
    DrawCellArrow(fPainter, cell, fColumn.isEnterable);
    room.SetSize(std::max(cell.GetWidth() - kCellArrowWidth, 0), cell.GetHeight());
  }
  int16_t justification;
  WriteCellText(fColumn, value, *fConverter, fText, &justification);
  // A number cut at the edge reads as another one: 12345 would look like 123. Such a text is shown
  // whole or replaced by marks.
  if (MisleadsWhenCut(value, fText)) {
    const Rect place = InPort(PlaceOfCellText(room, fTextHeight));
    room.SetSize(room.GetWidth() - (place.right - EndOnPaper(place)), room.GetHeight());
    HideCutNumber(PlaceOfCellText(room, fTextHeight).GetWidth());
  }
  if (!fText.IsEmpty()) DrawText(row, fText, justification, room, state.isSelected);
  if (!hasFocus) return;
  // Starts one pixel inside and ends two before the far edge, so the cell lines in the last pixel
  // stay visible.
  fPainter.SetLineColor(kBlack);
  fPainter.FrameRectCoords(cell.GetX() + 1, cell.GetY() + 1, cell.GetWidth() - 3,
                           cell.GetHeight() - 3);
}

void CellDrawing::HideCutNumber(int32_t room) {
  int32_t width = 0, height = 0;
  fBox.Measure(UniView(fText), {0, 0, INT16_MAX, INT16_MAX}, width, height);
  // A number that just fits stays. Otherwise the width of one mark decides how many fill the room.
  if (width <= room) return;
  fBox.Measure(u"<", {0, 0, INT16_MAX, INT16_MAX}, width, height);
  fText.FromPString(MarksOfCutNumber(room, width));
}

void CellDrawing::DrawCheckBox(int32_t row, const TypedValue& value, const VRect& cell,
                               CellState state) {
  // Numbers have three states, so 7 counts as 2 and -1 as 0.
  const int32_t on =
      value.type == kZvBoolean ? value.boolean != 0 : std::clamp(ValueToLongint(value), 0, 2);
  // In the middle of the cell: a height of 20 leaves 2 above the box. In a cell lower than the box
  // it starts at the top.
  const VRect box(cell.GetX() + kCellSideMargin,
                  cell.GetY() + std::max((cell.GetHeight() - kBoxHeight) / 2, 0), kBoxWidth,
                  kBoxHeight);
  DrawCellBox(fPainter, box, {on, fColumn.isEnterable});
  if (state.isOpen && fHasFocus) {
    fPainter.SetLineColor(kBlack);
    fPainter.FrameRectCoords(box.GetX() - 1, box.GetY(), box.GetWidth() + 2, box.GetHeight());
  }
  if (fColumn.format.checkBoxTitle.IsEmpty()) return;
  const int32_t left = box.GetRight() + kCellMargin;
  fText.SetChars(fColumn.format.checkBoxTitle.View(), kMacCharSet, fConverter.get());
  const int32_t height = fTextHeight + 2 * kCellMargin;  // beside the middle of the box
  // A title taller than the box starts above it: 24 against 16 gives 4 pixels more at the top.
  const int32_t top = box.GetY() + (kBoxHeight - height) / 2;
  DrawText(row, fText, kJustLeft,
           {left, top, cell.GetRight() - left, std::min(height, cell.GetBottom() - top)},
           state.isSelected);
}

void CellDrawing::DrawText(int32_t row, const VString& text, int16_t justification,
                           const VRect& cell, bool isSelected) {
  const int32_t style = fGrid.Rows().GetRowAttribute(kRowStyles, row);
  const int32_t colour = RowColour(kRowTextColours, row);
  // A copy, so that the style of this row does not pass to the next one.
  StyledTextBox box = fBox;
  if (style != kNoRowAttribute) {
    constexpr int32_t kStyles = kFaceBold | kFaceItalic | kFaceUnderline;
    // Replaces the face of the column instead of adding to it: an italic row in a bold column is
    // italic and not bold.
    box.style.face = static_cast<uint8_t>(style & kStyles);
  }
  GridFont font = fColumn.font;
  if (colour >= 0) font.colour = colour;
  // Comes after the colour of the row, so it wins. Without the focus a selected row keeps its own
  // text colour.
  if (isSelected && fHasFocus) font.colour = LongFromRGB(GetRowColours(SelectedState()).text);
  box.style.color = StyleOf(font, kBlack).color;
  box.alignment = AlignmentOf(fColumn.font, justification, *fConverter);
  const VRect place = PlaceOfCellText(cell, fTextHeight);
  // A narrow column may have nothing left once the arrow has taken its part.
  if (place.GetWidth() <= 0) return;
  const StPort port(fPainter.GetPort());
  box.Draw(UniView(text), InPort(place));
}

}  // namespace zv
