// Draws the cells of one column. Array, font and format are made ready once, for all rows that
// show.
#pragma once

#include "forms/grid/cell_kind.h"
#include "forms/grid/form_grid.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/controls/text/styled_text_box.h"

namespace zv {

struct CellState {
  bool isSelected = false;
  bool isOpen = false;  // to be changed; an editor covers the value
};

class CellDrawing {
 public:
  CellDrawing(VFormGrid& grid, VPainter& painter, int32_t column, bool isLast);

  void Draw(int32_t row, const VRect& cell, CellState state);

 private:
  int32_t RowColour(GridRowArray which, int32_t row) const;  // below 0: none of its own
  void DrawGround(int32_t row, const VRect& cell, bool isSelected);
  void DrawValue(int32_t row, const VRect& cell, CellState state);
  void HideCutNumber(int32_t room);
  void DrawCheckBox(int32_t row, const TypedValue& value, const VRect& cell, CellState state);
  void DrawText(int32_t row, const VString& text, int16_t justification, const VRect& cell,
                bool isSelected);
  Rect InPort(const VRect& rect) const;
  RowState SelectedState() const {
    return fHasFocus ? RowState::kSelected : RowState::kSelectedBehind;
  }

  VFormGrid& fGrid;
  VPainter& fPainter;
  const GridColumn& fColumn;
  const TypedValue* const fArray;
  const CellKind fKind;
  const bool fIsLast, fHasFocus, fIsOnPaper;
  const Counted<VIntlMgr> fConverter;
  StyledTextBox fBox;
  int32_t fTextHeight = 0;
  int32_t fOriginH = 0, fOriginV = 0;
  VText fText;  // used again for each row
};

// Below the cell, and at its right unless its column is the last one.
void DrawCellLines(VPainter& painter, const ListBoxSettings& settings, const VRect& cell,
                   bool isLast);

TextAlignment AlignmentOf(const GridFont& font, int16_t justification, const VIntlMgr& converter);

}  // namespace zv
