// The grid in which a report is designed, below its ruler. It draws the report as it will be
// printed, with the names of lines and sources around it, and turns clicks and keys into commands.
#pragma once

#include <functional>
#include <string>

#include "report/builder/column_grid.h"
#include "toolbox/controls/text/edit_frame.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {

class CQR_BuilderView final : public VScrolledView {
 public:
  CQR_BuilderView(VView* parent, QRArea& area);

  // The report is another one. Reads what the grid shows of the records.
  void Rebuild();
  void SelectionChanged();
  void StoreEditedCell();
  // The column behind which something dropped at the place goes; of cross tables the source's own.
  int32_t ShowDropPlace(const VPoint& place);  // from 1, -1: nowhere
  // For methods: a place between columns from 1, or below 0 the column that lies there. Of cross
  // tables -1 the columns, -2 the rows, -3 the data. 0: nothing.
  int32_t DropTargetAt(const VPoint& place) const;
  void HideDropPlace();

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  int32_t GetCursorID(const VPoint& point) const override;
  void MouseMoved(VClic& click, bool entered) override;
  int32_t GetEditState() override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 protected:
  void ContentScrolled(int64_t dh, int64_t dv, Redraw redraw) override;

 private:
  class WidthDragger;

  VPoint GridOrigin() const;  // of the grid, in the view
  VRect CellInView(int32_t column, int32_t row) const;
  QRGrid::Hit CellAtPoint(const VPoint& place) const;
  int32_t SourceAt(const VPoint& place) const;
  bool IsSelected(int32_t column, int32_t row) const;
  bool IsOnlySelected(int32_t column, int32_t row) const;

  void DrawCell(VPainter& painter, int32_t column, int32_t row, const VRect& box) const;
  void DrawStatistics(VPainter& painter, const QRGridCell& cell, VRect box) const;
  void DrawRuler(VPainter& painter) const;

  void Select(int32_t column, int32_t row, bool extends);
  void MoveSelection(int32_t columns, int32_t rows, bool extends);
  void EditCell(int32_t column, int32_t row, const std::u16string* typed = nullptr);
  void PlaceEditor();
  void EndEditing(bool stores);
  void EditNextCell(int32_t step);
  void ClearSelection();
  void ScrollToCell(int32_t column, int32_t row);

  QRArea& fArea;
  QRSamples fSamples;
  QRGrid fGrid;
  int32_t fPageWidth = 0;
  FrameRef fEditor;
  int32_t fEditedColumn = 0, fEditedRow = 0;
  int32_t fDropColumn = -1;
};

// A scroller that shows both bars as they are needed.
class QRGridScroller final : public VViewScroller {
 public:
  QRGridScroller(VView* parent, QRArea& area);

  CQR_BuilderView& Grid() { return *fGrid; }
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;

 private:
  CQR_BuilderView* const fGrid;
};

}  // namespace zv
