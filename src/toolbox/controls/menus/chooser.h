// A scrolled grid of equal cells, from which one is chosen: frames, pictures, objects of a library.
// As many columns as fit stand side by side.
//
// Items count from 1, 0 is none. Choosing one and opening it (a double click, Return) are messages
// to the views around, with the item as parameter.
#pragma once

#include <cstdint>

#include "toolbox/views/frames/view_scroller.h"

namespace zv {

class VChooser : public VViewScroller {
 public:
  // Message 0: nobody wants to hear of it.
  VChooser(VView* parent, int32_t cellWidth, int32_t cellHeight, int32_t selectMessage,
           int32_t openMessage);

  // Other items: nothing is selected, and the first ones show.
  void SetItemCount(int32_t count);
  int32_t GetItemCount() const { return fCount; }
  void SetCellSize(int32_t width, int32_t height);  // at least 1
  // On: a click beside the items selects none, and not just nothing new.
  void SetMayBeEmpty(bool on) { fMayBeEmpty = on; }

  int32_t GetColumnCount() const;
  int32_t GetSelectedIndex() const { return fSelected; }
  void SelectItem(int32_t item, bool scrollIntoView);  // without a message

  void Layout(Redraw redraw) override;
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;

 protected:
  // The painter's origin is the cell's corner; the ground is drawn.
  virtual void DrawCell(VPainter& painter, int32_t item, bool isSelected) = 0;
  // Of the item under the mouse, which is selected by then: a press that may become a drag, and one
  // with the other button. The chooser may go meanwhile.
  virtual void PressItem(VClic& /*click*/) {}
  virtual void ShowContextMenu(VClic& /*click*/) {}

 private:
  class Cells;

  void UpdateScrollRange();
  VRect CellRect(int32_t item) const;  // in the view of the cells
  int32_t ItemAt(const VPoint& place) const;
  void Choose(int32_t item);
  KeyResult TakeKey(const VKeySwitch& key);

  Cells* const fCells;
  int32_t fCellWidth, fCellHeight;
  const int32_t fSelectMessage, fOpenMessage;
  int32_t fCount = 0, fSelected = 0;
  bool fMayBeEmpty = true;
};

}  // namespace zv
