// What a list box shows, and what the user does there: selects rows, changes cells, sorts, and
// arranges columns and rows.
//
// Methods run in many places here, see VFormGrid::Report. They may take away columns, rows and the
// list box itself, so whoever goes on afterwards looks for all of them again.
#pragma once

#include <functional>
#include <optional>

#include "forms/grid/cell_editor.h"
#include "forms/grid/cell_kind.h"
#include "forms/grid/form_grid.h"
#include "forms/grid/row_mark.h"
#include "toolbox/views/cells/cell_view.h"

namespace zv {

class VFormGridView final : public VCellView, private TextDropOwner {
 public:
  explicit VFormGridView(VFormGrid& grid);

  // --- After a change of the settings, or of the arrays ---

  void LoadSettings();  // all but fonts and colours, which are read while it draws
  void StyleChanged();  // those of an open cell
  void FollowRows();
  void CatchUp();  // before anything is done with an open cell: methods may have moved its row
  void FollowOwnMethods();  // they have run, perhaps while a cell was open

  // --- The open cell (cell_editing.cpp) ---
  //
  // A cell with an editor, or one whose box or list the keys reach. Closing stores what was typed,
  // if it is a value; else the user is told, and the old one stays.

  const VFormGrid::Cell& GetEditCell() const { return fEditCell; }  // column 0: none is open
  VFilteredTextEdit* GetEditor() const;                             // null: it has none
  bool IsEditable(int32_t column) const;
  void BeginEdit(int32_t column, int32_t row);
  bool EndEdit(bool commit);  // true: a new value was stored
  void BeginEditWithEvent(int32_t column, int32_t row);
  // Its row may be the only one that is selected then, also for the methods that hear of the end.
  enum class ClosedRow : uint8_t { kAsItIs, kSelected };
  void EndEditWithEvent(bool commit, ClosedRow row = ClosedRow::kAsItIs);
  // The cell stays open; false: with a text that is no such value. `beforeMethods` runs for each
  // open cell, also when nothing new was stored.
  bool CommitEdit(const std::function<void()>& beforeMethods = {});
  // False: it stays open with what was refused, or the list box is gone. `next`: gets another row
  // where methods move its own, as when they sort by what was typed.
  bool LeaveCell(ClosedRow row = ClosedRow::kAsItIs, VFormGrid::Cell* next = nullptr);
  void GoToCell(int32_t column, int32_t row);

  // --- Rows ---

  void SetCursorRow(int32_t row) { fCursorRow = row; }
  // Alone, and once until the user types on: what methods select behind that stays.
  void SelectOpenRow();
  void ScrollRowIntoView(int32_t row, bool onTop = false);
  void SelectAllRows();

  // --- Input ---

  void KeyDown(const EventRecord& event);
  void Wait();  // at idle time
  void ShowHeaderTip(Point inWindow);

  void ScrollForDrag(const VPoint& mouse);       // in the cell area, near its edges
  void DrawRow(VPainter& painter, int32_t row);  // alone, with its top left corner at 0, 0

  int32_t GetScrollInfo(int32_t selector) const;
  bool FindCell(int32_t column, PView row, Rect& inWindow);  // no row: the header

  void Layout(Redraw redraw) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 protected:
  void DrawCells(VPainter& painter, int32_t column, int32_t firstRow, int32_t lastRow) override;
  void DrawOnTop(VPainter& painter) override;
  void DrawColumnHeader(VPainter& painter, int32_t column, const VRect& header) override;
  void DrawOnHeaders(VPainter& painter) override;
  void CellsClicked(int32_t column, int32_t row, VClic& click) override;
  void ColumnHeaderClicked(int32_t column, VClic& click) override;
  int32_t GetColumnHeaderCursor(const VPoint& point) const override;

 private:
  static constexpr int16_t kLostBeep = 8;  // what was typed or chosen has no row any more

  friend class VGridColumnSizer;
  friend class VGridColumnDragger;
  friend class GridRowDragger;

  GridRows& Rows() const { return fGrid.Rows(); }
  CellKind KindOf(int32_t column) const;
  int32_t LastVisibleColumn() const;

  // Editing
  void OpenEditor(int32_t column, int32_t row);
  void ShowValue(int32_t column, int32_t row, bool selectAll);
  RowMark MarkCell(const VFormGrid::Cell& cell) const {
    return {fGrid.Settings(), Rows(), cell.column, cell.row};
  }
  void NoteOpenRow();
  void MoveOpenCell(int32_t row);
  void ShowRows();
  enum class Typed : uint8_t { kNothingNew, kStored, kRefused };
  Typed StoreTypedText(int32_t column, int32_t row);
  // False: the array has no room for the text, and the user has been told.
  bool CheckRoom(int32_t column, std::string_view text);
  // Stores it if it differs; the methods hear of it. False: it is the same, or is no such value.
  bool ChangeCell(int32_t column, int32_t row, const TypedValue& value);
  bool ToggleBox(int32_t column, int32_t row);
  void OpenList(int32_t column, int32_t row);
  void ChooseNext(int32_t step);
  bool TakesDroppedText() override;
  void TextDropped(const TextDrop& drop) override;
  void TakeDroppedText();
  void MoveEdit(bool backwards);
  VFormGrid::Cell FindNextEditableCell(VFormGrid::Cell from, bool backwards) const;

  // Mouse
  bool ClickControl(int32_t column, int32_t row, const VClic& click);
  bool SelectByClick(int32_t row, const VClic& click);
  enum class RowDrag { kNone, kDragged, kMoved };
  RowDrag DragRow(int32_t row, const VClic& click);
  bool MoveRow(int32_t from, int32_t before);
  bool ResizeColumn(const VClic& click);
  void ClickHeader(int32_t column);

  // Keys
  void TypeInCell(const EventRecord& event, uint8_t key);
  void Navigate(uint8_t key, bool extends);
  void MoveCursorRow(int32_t step, bool extends);

  VFormGrid& fGrid;
  VFormGrid::Cell fEditCell;
  FrameRef fEditor;
  VText fShownValue;  // of the open cell, before anything was typed
  RowMark fOpenRow;
  bool fIsOpenRowSelected = false;    // by SelectOpenRow
  std::optional<TextDrop> fTextDrop;  // into the open cell
  int32_t fCursorRow = 0;             // that the keys move; 0: none
  int32_t fRangeStart = 0;            // of a range that the shift key extends; 0: none

  // A second click on a selected row opens its cell, unless it becomes a double click.
  struct SlowClick {
    int32_t column;
    RowMark row;
    uint32_t ticks;
  };
  std::optional<SlowClick> fSlowClick;
  void OpenClickedCell();  // where there is a slow click

  // While something is dragged.
  int32_t fDropRow = 0;  // the line above it shows where a row goes; 0: none
  struct DraggedHeader {
    int32_t column, offset;  // from its place
    int32_t dropColumn;      // 0: nowhere
  };
  std::optional<DraggedHeader> fDraggedHeader;
};

}  // namespace zv
