// The running header of a column: the variable that tells methods how the list box is sorted, and
// its drawing.
#pragma once

#include "forms/grid/bound_array.h"
#include "forms/grid/grid_elements.h"
#include "forms/look/named_picture.h"
#include "forms/model/records/list_box_settings.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

enum GridSortValue : int32_t { kNotSorted = 0, kSortedUp = 1, kSortedDown = 2 };

class VGridHeader {
 public:
  VGridHeader(VFormContext& form, const GridHeader& settings);

  void CreateVariableIfUndefined();
  int32_t GetSortValue() const { return fSortValue; }
  void SetSortValue(int32_t value);  // and that of its variable
  bool RefreshFromVariable();        // true: the variable has changed, or that of its picture

  bool isSortColumn = false;  // its arrow shows; of all headers one has this
  bool isPressed = false;

 private:
  BoundVariable fVariable, fPicture;
  int32_t fSortValue = kNotSorted;
};

NamedPicture LoadHeaderPicture(const GridHeader& header);
PStr<255> HeaderTitle(const GridHeader& header);  // references to string lists are resolved

struct HeaderDrawing {
  const GridHeader* header;  // null: beside the last column
  HeaderButton button;
  int32_t textColour = 0;  // unless the header has its own
};
void DrawGridHeader(VPainter& painter, const VRect& cell, const HeaderDrawing& drawing);

TextStyle StyleOf(const GridFont& font, int32_t usualColour);

}  // namespace zv
