// Value arrays side by side as columns: a row for each element, and all with one current element.
// The arrays belong to somebody else. Choosing a row and opening it (a double click, Return) are
// commands, sent to the views around; 0: nobody wants to hear of it.
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/core/array_kinds.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {

class VArrayView : public VScrolledView {
 public:
  VArrayView(VViewScroller* scroller, int32_t selectCommand, int32_t openCommand);

  // Columns that are flexible share the room that the others leave. Booleans are check boxes.
  struct Column {
    VArrayValue* values;
    int32_t width;
    bool isFlexible;
  };
  void SetColumns(std::vector<Column> columns);
  const std::vector<Column>& GetColumns() const { return fColumns; }
  int32_t GetRowCount() const;
  int32_t GetSelectedRow() const;  // 0: none
  void SelectRow(int32_t row);     // and scrolls there
  VRect GetRowRect(int32_t row) const;

  int32_t GetLineStepV() const override { return fRowHeight; }
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;

 protected:
  // In a column, from 0. Answers whether it changed a value.
  virtual bool ClickCell(size_t /*column*/, int32_t /*row*/) { return false; }
  void SendSelection();

 private:
  void ShareWidth();
  void DrawCell(VPainter& painter, const Column& column, int32_t row, const VRect& place);
  size_t ColumnAt(int32_t h) const;

  std::vector<Column> fColumns;
  const int32_t fSelectCommand, fOpenCommand;
  int32_t fRowHeight;
};

// Texts with a check box before each. A click on the box or the space bar turns it.
class VCheckList final : public VArrayView {
 public:
  using VArrayView::VArrayView;

  void SetArrays(VArrayBoolean& checks, VArrayString& texts);
  KeyResult HandleKey(VKeySwitch& key) override;

 private:
  bool ClickCell(size_t column, int32_t row) override;
};

class VCheckListScroller final : public VViewScroller {
 public:
  VCheckListScroller(VView* parent, int32_t selectCommand, int32_t openCommand);
  VCheckList& GetList() const { return *static_cast<VCheckList*>(GetScrolledView()); }
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
};

}  // namespace zv
