// Rows that are dragged out of a list box, and what is dragged onto them.
#include <algorithm>

#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"
#include "platform/draw/cg_image.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// From window coordinates to those of the cell area, whose top left corner is 0, 0. Points above
// the cells get a negative v.
VPoint InCells(const VFormGridView& view, Point inWindow) {
  int32_t h, v;
  view.GetCellArea().GetOrigin(h, v);
  return {inWindow.h - h, inWindow.v - v};
}

}  // namespace

// The mouse may have left the list box since the press.
bool VFormGrid::DragOut(const VClic& click) {
  EntryHost* host = GetEntryHost();
  VClic press = click;
  // Moved back to where the button went down, so that the drag starts from the pressed row.
  press.Set(click.GetTakenAt().GetX(), click.GetTakenAt().GetY());
  return host && IsDraggable() && host->DragObject(*this, press);
}

int32_t VFormGrid::GetElementAt(Point point) {
  const VPoint inside = InCells(GridView(), point);
  // A negative height is above the cells, where the headers are, and there is no element there.
  return inside.GetY() < 0 ? kNoElement : GridView().GetRowAt(inside.GetY());
}

int32_t VFormGrid::GetColumnAt(Point point) {
  return GridView().GetColumnAt(InCells(GridView(), point).GetX());
}

Rect VFormGrid::GetElementRect(int32_t element) {
  // An element without a row, such as kNoElement or one past the end, is answered with the whole
  // list box.
  if (element < 1 || element > GridView().GetRowCount()) return GetWindowRect();
  const VFrame& cells = GridView().GetCellArea();
  // Only the height at which the row stands comes from a cell; the width is that of the visible
  // area.
  VRect shown(0, GridView().GetCellRect(1, element).GetY(), cells.GetWidth(),
              GridView().GetRowHeight());
  int32_t h, v;
  cells.GetOrigin(h, v);
  // Clipped while still in cell coordinates, then moved into the window. A row half scrolled away
  // gives only its visible half.
  shown.Intersect({0, 0, cells.GetWidth(), cells.GetHeight()});
  shown.SetPosition(shown.GetX() + h, shown.GetY() + v);
  Rect inWindow;
  shown.ToQDRect(inWindow);
  return inWindow;
}

CGImage* VFormGrid::MakeDragImage(int32_t element, Point& corner) {
  if (element < 1 || element > GridView().GetRowCount()) return nullptr;
  Rect row = GetElementRect(element);
  // The place in the window has to be noted before the rectangle is moved to 0, 0 for drawing.
  corner = {row.top, row.left};
  OffsetRect(&row, -row.left, -row.top);
  const OwnedWorld world = MakeWorld(row, 32);
  if (!world) return nullptr;
  const StPort port(world.get());
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  EraseRect(&row);
  VPainter painter(world.get());
  GridView().DrawRow(painter, element);
  const PixMapHandle pixels = GetGWorldPixMap(world.get());
  CGImageRef image = nullptr;
  CreateCGImageFromPixMaps(pixels, pixels, &image);
  // The image was created here and passes to the caller, who has to release it.
  return image;
}

void VFormGrid::ScrollForDrag(Point mouse) { GridView().ScrollForDrag(InCells(GridView(), mouse)); }

void VFormGridView::ScrollForDrag(const VPoint& mouse) {
  constexpr int32_t kBand = 12, kStepH = 30;
  const auto wayFor = [](int32_t at, int32_t size, int32_t step) {
    // Scrolls only from within the area: at a size of 200, places 0 to 11 go back, 188 to 199 go
    // forward, and the rest, like all outside, give 0.
    if (at < 0 || at >= size) return 0;
    return at < kBand ? -step : at >= size - kBand ? step : 0;
  };
  const int32_t dh = wayFor(mouse.GetX(), GetCellArea().GetWidth(), kStepH);
  // Up and down it goes by one whole row at a time.
  const int32_t dv = wayFor(mouse.GetY(), GetCellArea().GetHeight(), GetRowHeight());
  if (dh != 0 || dv != 0) ScrollPanes(dh, dv);
}

}  // namespace zv
