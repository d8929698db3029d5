// A picture divided into cells, of which picture buttons and picture menus show one. Cells count
// from 1, row by row.
#pragma once

#include "forms/look/named_picture.h"

namespace zv {

struct VPictureButtonInfoBlock {
  enum Option : int32_t {
    kStepsWhileHeld = 1,
    kWraps = 2,          // from the last cell to the first, and back
    kRollsOver = 16,     // one cell shows while the mouse is over the button
    kSwitchesBack = 32,  // when released
    kTransparent = 64,
    kHasDisabledCell = 128,  // the last one
  };

  // "columns;rows;picture;options;delay" of buttons, "columns;rows;picture;margin h;margin
  // v;options" of menus.
  VPictureButtonInfoBlock(PView format, bool isMenu);

  PStr<255> picture;  // see FindNamedPicture
  int32_t columns = 0, rows = 0;
  int32_t marginH = 0, marginV = 0;  // of menus
  int32_t options = 0;
  int32_t delay = 0;  // ticks between steps that it takes by itself; 0: it takes none

  bool Has(Option option) const { return options & option; }
  int32_t CellCount() const { return columns * rows; }
  // Those that a button steps through: without the cells that show its state.
  int32_t StepCount() const;
};

// Cells share what is left of a division. False: there is no such cell.
bool GetPictureCellRect(const Rect& picture, int32_t cell, int32_t columns, int32_t rows,
                        Rect& out);
// `otherwise` for points outside.
int32_t FindPictureCell(const Rect& picture, int32_t columns, int32_t rows, int32_t otherwise,
                        Point where);

// Fills the area with the cell. Without a picture: a grey frame.
void DrawPictureCell(const VPictureButtonInfoBlock& info, const NamedPicture& picture,
                     const Rect& area, int32_t cell, bool isDimmed);

}  // namespace zv
