// A table: an area of cells with headers and scroll bars around it. Derived classes draw the cells
// and hear of clicks.
//
// Columns and rows count from 1; 0 is none. All rows have one height, and nothing is kept for a
// row, so their number costs nothing. The view may be divided into panes. Points and rectangles of
// cells are in the coordinates of one cell area (GetCellArea), those of headers in the coordinates
// of the strip beside it, which begins at the same edge: those of the pane that is drawn or was
// pressed last.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "toolbox/views/cells/cell_columns.h"
#include "toolbox/views/cells/cell_selection.h"
#include "toolbox/views/split/pane_splitter.h"

namespace zv {

class VCellView : public VPaneSplitter {
 public:
  explicit VCellView(VView* parent, const VRect* bounds = nullptr);

  // --- Columns ---

  int32_t GetColumnCount() const { return fColumns.Count(); }
  void InsertColumns(int32_t at, int32_t count);
  void DeleteColumns(int32_t at, int32_t count);  // with the frames in their cells
  void MoveColumn(int32_t from, int32_t to);
  void SetColumnWidth(int32_t column, int32_t width);  // column 0: every one
  int32_t GetColumnWidth(int32_t column) const { return fColumns.Width(column); }  // 0: hidden
  void SetColumnVisible(int32_t column, bool visible);
  bool IsColumnVisible(int32_t column) const { return fColumns.IsVisible(column); }

  // --- Rows ---

  void SetRowCount(int32_t count);
  int32_t GetRowCount() const { return fRowCount; }
  void SetRowHeight(int32_t height);  // 1 to 32000
  int32_t GetRowHeight() const { return std::max(Zoomed(fRowHeight), 1); }

  // Sizes are set as they are without zoom, and told as they show. What is drawn in them grows
  // only if who draws looks at the zoom.
  void SetZoom(double zoom);  // 0.1 to 10
  double GetZoom() const { return fZoom; }

  // --- Places, in pixels of the content ---

  int32_t GetColumnAtPosition(int64_t h) const { return fColumns.AtPosition(h); }
  int32_t GetRowAtPosition(int64_t v) const;
  int64_t GetColumnPosition(int32_t column) const { return fColumns.Position(column); }
  int64_t GetRowPosition(int32_t row) const { return int64_t{GetRowHeight()} * (row - 1); }

  // --- Places as they show ---

  VFrame& GetCellArea() const;
  VFrame& GetHeaderStrip() const;
  VRect GetCellRect(int32_t column, int32_t row) const;
  int32_t GetColumnAt(int32_t h) const;  // also for headers
  int32_t GetRowAt(int32_t v) const;
  int32_t GetFirstVisibleRow() const;  // the first whole one
  int32_t GetVisibleRowCount() const;  // of whole ones

  // --- Frames in cells ---

  // The frame keeps its place when columns move or the content scrolls, and belongs to the view
  // from now on. It shows in one pane, and hides while the cell isn't all in view there; of one
  // that is wider than the pane it takes what is in view. The cell's old one is destroyed; null: no
  // new one.
  void SetCell(int32_t column, int32_t row, VFrame* frame);

  // --- Scrolling ---

  // As far as there is content, by whole rows. At once, unless redrawing is suspended.
  void ScrollPanes(int64_t dh, int64_t dv);
  void ScrollCellIntoView(int32_t column, int32_t row);  // column 0: only the row

  // --- What stands around the cells ---

  void ShowHeaders(bool show, int32_t height);
  bool AreHeadersVisible() const { return fHeaderHeight > 0; }
  int32_t GetHeaderHeight() const { return Zoomed(fHeaderHeight); }  // 0: there are none
  void ShowRowHeaders(int32_t width);                                // left of the cells; 0: none
  void ShowFooters(int32_t height);                                  // below the cells; 0: none
  // Above the vertical bar, a child of this view. Without one the headers go on there.
  void SetCornerView(VFrame* corner);

  // Between them changes are only noted. Pairs may be nested.
  void SuspendRedraw() { ++fSuspended; }
  void ResumeRedraw();

  // Derived classes that let cells be selected keep them here. Follows columns and rows.
  CellSelection& GetSelection() { return fSelection; }

  void Layout(Redraw redraw) override;
  KeyResult HandleKey(VKeySwitch& key) override;  // scrolls

 protected:
  // Drawing goes through these in this order, clipped to what has to be drawn. The rectangle is all
  // of the area or strip.
  virtual void BeginDrawCells(VPainter& painter, const VRect& area);  // paper
  // Some rows of a column, one below the other, clipped to them.
  virtual void DrawCells(VPainter&, int32_t /*column*/, int32_t /*firstRow*/, int32_t /*lastRow*/) {
  }
  virtual void DrawOnTop(VPainter&) {}

  // Column 0 is what the columns leave free at the right.
  virtual void DrawColumnHeader(VPainter& painter, int32_t column, const VRect& header);
  virtual void DrawOnHeaders(VPainter&) {}
  virtual void DrawRowHeader(VPainter& painter, int32_t row, const VRect& header);
  virtual void DrawFooter(VPainter& painter, int32_t column, const VRect& footer);

  // Frames in cells take their clicks first. 0: beside the cells.
  virtual void CellsClicked(int32_t /*column*/, int32_t /*row*/, VClic&) {}
  virtual void ColumnHeaderClicked(int32_t /*column*/, VClic&) {}
  virtual void RowHeaderClicked(int32_t /*row*/, VClic&) {}
  virtual void FooterClicked(int32_t /*column*/, VClic&) {}
  // kColumnWidthCursor near the right edge of a column.
  virtual int32_t GetColumnHeaderCursor(const VPoint& point) const;
  // The column whose right edge is near; 0: none.
  int32_t GetColumnEdgeAt(int32_t h) const;

  VSplittedPane* NewPane() override;
  int32_t GetLeastSize(Split split, int32_t number) const override;

 private:
  class Pane;
  class Area;
  class Strip;
  class InPane;
  struct CellFrame {
    FrameRef frame;
    int32_t column, row;
  };

  Pane& ActivePane() const;
  int32_t Zoomed(int32_t size) const { return static_cast<int32_t>(size * fZoom); }
  void Changed();
  void PlaceFrames();
  template <class Renumber>
  void RenumberFrames(const Renumber& columnOf);  // 0: the column is gone

  CellColumns fColumns;
  CellSelection fSelection;
  std::vector<CellFrame> fFrames;
  double fZoom = 1;
  int32_t fRowCount = 0, fRowHeight = 20;
  int32_t fHeaderHeight = 0, fFooterHeight = 0, fRowHeaderWidth = 0;  // 0: there are none
  int32_t fSuspended = 0;
  bool fIsChanged = false;
  FrameRef fCorner;
};

constexpr int32_t kColumnWidthCursor = 9008;

}  // namespace zv
