// Columns and rows that follow the mouse: a column made wider, or carried with its header to
// another place; a row on its way.
#pragma once

#include "forms/grid/form_grid_view.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {

class VGridColumnSizer final : public VDragger {
 public:
  // The click is in the strip of headers.
  VGridColumnSizer(VFormGridView& view, int32_t column, const VClic& click);

 protected:
  void TrackMove(int32_t dh, int32_t dv) override;
  void EndTracking() override;

 private:
  void SetWidth(int32_t width);

  VFormGridView& fView;
  const int32_t fColumn;
  const int32_t fWidth, fOwnWidth;  // at the start; the last column is wider than its own
};

class VGridColumnDragger final : public VDragger {
 public:
  VGridColumnDragger(VFormGridView& view, int32_t column, const VClic& click);

  bool HasMoved() const { return fHasMoved; }
  int32_t GetDestination() const { return fDestination; }  // 0: where it can't go, or where it is
  bool IsInsideHeader() const;                             // the mouse is over the column's own

 protected:
  void BeginTracking() override;
  void TrackMove(int32_t dh, int32_t dv) override;
  void EndTracking() override;

 private:
  int32_t FindDropColumn() const;  // the one that it would stand before; 0: none

  VFormGridView& fView;
  const int32_t fColumn;
  bool fHasMoved = false;
  int32_t fDestination = 0;
};

class GridRowDragger final : public VDragger {
 public:
  // The click is in the area of cells. `mayLeave`: outside the list box it is no row that moves any
  // more, but something for other objects.
  GridRowDragger(VFormGridView& view, const VClic& click, bool mayLeave);

  int32_t GetDropRow() const { return fDropRow; }  // that it would stand before; 0: none
  bool HasMoved() const { return fHasMoved; }
  bool IsHandedOver() const override;

 protected:
  void TrackMove(int32_t dh, int32_t dv) override;
  void EndTracking() override;

 private:
  VFormGridView& fView;
  const bool fMayLeave;
  bool fHasMoved = false;
  int32_t fDropRow = 0;
};

}  // namespace zv
