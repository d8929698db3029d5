// A list box in a running form: a table whose columns are arrays. Its columns and headers have
// names and variables of their own, so commands on objects reach them too: whatever takes a
// reference acts on the parts that it names.
//
// Columns and rows count from 1. What is stored of the list box is changed while it runs.
#pragma once

#include <memory>
#include <vector>

#include "forms/grid/grid_header.h"
#include "forms/grid/grid_items.h"
#include "forms/grid/grid_rows.h"
#include "forms/model/runtime/form_frame.h"

namespace zv {

class VFormGridView;

class VFormGrid final : public VFormFrame {
 public:
  VFormGrid(VFormContext& context, ListBoxRecord& record, int32_t part);
  ~VFormGrid() override;

  ListBoxSettings& Settings() const { return *fBox.settings; }
  GridRows& Rows() { return fRows; }
  int32_t CountColumns() const { return static_cast<int32_t>(Settings().columns.size()); }
  GridColumn* Column(int32_t column) const;  // null: there is none
  VGridHeader* Header(int32_t column) const;
  VFormGridView& GridView() const;

  // --- Events ---

  // Runs the methods of the column and of the list box that ask for it; column 0: only the latter.
  // Answers what they returned. Afterwards columns and rows may be others, and the list box itself
  // may be gone: see ObjectGuard.
  int32_t Report(int32_t event, int32_t column = 0);

  // --- Commands (grid_commands.cpp) ---
  //
  // Those that change something do so when the reference names the list box itself, or, where that
  // is said, a column or header.

  struct NewColumn {
    PStr<31> name, headerName;
    VariableRef variable, headerVariable;
  };
  void InsertColumn(int32_t position, const NewColumn& added, const VFormObjectRef& part);
  void DeleteColumns(int32_t position, int32_t count, const VFormObjectRef& part);
  int32_t CountColumns(const VFormObjectRef& part);
  struct Arrays {
    std::vector<PStr<31>> names, headerNames;
    std::vector<VariableRef> variables, headerVariables;
    std::vector<bool> areVisible;
    std::vector<VariableRef> rowArrays;  // those that aren't set have no name
  };
  Arrays GetArrays(const VFormObjectRef& part);
  void SetColumnWidth(int32_t width, const VFormObjectRef& part);  // also of a column or header
  int32_t GetColumnWidth(const VFormObjectRef& part);              // only of these
  void SetRowHeight(int32_t height, const VFormObjectRef& part);
  int32_t GetRowHeight(const VFormObjectRef& part);
  void SelectRow(int32_t row, int32_t action, const VFormObjectRef& part);  // a SelectMode
  void InsertRow(int32_t position, const VFormObjectRef& part);
  void DeleteRow(int32_t position, const VFormObjectRef& part);
  int32_t CountRows(const VFormObjectRef& part);
  void SortRows(const std::vector<GridSortKey>& keys, const VFormObjectRef& part);
  int32_t GetScrollInfo(int32_t selector, const VFormObjectRef& part);
  void SetGridLines(bool horizontal, bool vertical, const VFormObjectRef& part);
  void SetGridLineColour(int32_t colour, bool horizontal, bool vertical,
                         const VFormObjectRef& part);
  struct Move {
    int32_t from = 0, to = 0;  // 0: none yet
  };
  Move GetMovedItems(bool rows, const VFormObjectRef& part);  // by the user, the last time
  struct Cell {
    int32_t column = 0, row = 0;  // 0: none
  };
  Cell GetCellPosition(const VFormObjectRef& part);
  void GetBestSize(int32_t& width, int32_t& height, const VFormObjectRef& part);

  // --- For the view ---

  void MoveColumn(int32_t from, int32_t to);
  void Sort(std::span<const GridSortKey> keys);
  void SetSortColumn(int32_t column);  // 0: none
  void ForgetSorting();
  bool SyncWithArrays();  // true: something has changed
  bool ShowsFocus();      // and its window is active
  // A colour number of objects as columns have it; those below 0 that the look doesn't know stay.
  int32_t PackedColour(int32_t colour) const;

  Cell currentCell;
  Move movedColumn, movedRow;

  // --- On paper ---

  struct PaperRows {
    int32_t count, height, headerHeight;
  };
  PaperRows GetPaperRows();
  // While it lives, the list box is as high as some of its rows and their headers, and shows these.
  class StPaperPart {
   public:
    StPaperPart(VFormGrid& grid, int32_t firstRow, int32_t count);
    ~StPaperPart();
    StPaperPart(const StPaperPart&) = delete;
    StPaperPart& operator=(const StPaperPart&) = delete;

   private:
    VFormGrid& fGrid;
    const Rect fBounds;
  };

  // --- A form object ---

  bool IsItself(const VFormObjectRef& reference) {
    return VFormFrame::MatchesReference(&reference);
  }
  bool MatchesReference(const VFormObjectRef* reference) override;
  DataDesignation GetDesignation() override;

  Rect GetDrawRect(bool focusRing = false) override;
  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;
  void AttachToWindow(int32_t reason) override;
  void DetachFromWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void PrepareForRecord(bool isNew) override;
  bool FindRow(PView row, Rect& bounds) override;  // by its number, or a text in any column
  bool FindPart(PView name, PView row, Rect& bounds) override;

  // Drags (grid_drops.cpp)
  bool IsDraggable() const { return fBox.drag.draggable; }
  bool DragOut(const VClic& click);  // false: it isn't dragged; the list box may be gone afterwards
  int32_t GetElementAt(Point point) override;
  int32_t GetColumnAt(Point point) override;
  Rect GetElementRect(int32_t element) override;
  void ScrollForDrag(Point mouse) override;
  CGImage* MakeDragImage(int32_t element, Point& corner) override;

  void Idle() override;
  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;
  bool LoseFocus(bool validated) override;
  bool Validate(bool commit) override;
  std::bitset<256> GetKeySet() override;
  bool TakesKeyFirst(uint8_t key) override;
  void ShowHelpTip(Point point) override;
  void Activate(bool active, bool takeFocus) override;

  // Settings (grid_settings.cpp)
  void SetHidden(bool hidden, bool silent, const VFormObjectRef* part) override;
  void SetJustification(int16_t justification, const VFormObjectRef* part) override;
  int16_t GetJustification(const VFormObjectRef* part) override;
  PStr<255> GetFormatText(const VFormObjectRef* part) override;
  void SetFormatText(PView format, const VFormObjectRef* part) override;
  PStr<255> GetFormatTextOfPart(const VFormObjectRef* part) override;
  void SetFormatTextOfPart(PView title, const VFormObjectRef* part) override;
  void SetFontNumber(int16_t font, const VFormObjectRef* part) override;
  void SetFontSize(int16_t size, const VFormObjectRef* part) override;
  void SetFontStyle(uint8_t face, const VFormObjectRef* part) override;
  void SetColours(int32_t fore, int32_t alternateFore, int32_t back, int32_t alternateBack,
                  const VFormObjectRef* part) override;
  bool IsEnterable(const VFormObjectRef* part) override;
  void SetEnterable(bool enterable, const VFormObjectRef* part) override;
  void SetEntryFilter(PView filter, const VFormObjectRef* part) override;
  void SetChoiceList(int16_t id, const VFormObjectRef* part) override;
  void SetScrollBars(bool horizontal, bool vertical, const VFormObjectRef* part) override;
  void GoToElement(int32_t row, const VFormObjectRef* part) override;
  void ScrollToElement(int32_t row, bool onTop, const VFormObjectRef* part) override;

  // In the open cell
  VFrameTextEdit* GetEditFrame() override;
  bool HasTextEditor() override { return GetEditFrame() != nullptr; }
  EditStatus GetEditStatus() override;
  void SelectAll() override;

 private:
  class ColumnScript;
  struct Scroll {
    int32_t row;
    bool onTop;
  };

  void BindColumns();
  bool CloseCell(bool commit);
  void FollowCurrentRow(int32_t before);
  template <class Change>
  void ChangeFonts(const VFormObjectRef* part, Change change);
  void TextWasEdited(VFrameTextEdit& editor) override;
  ListBoxRecord& fBox;
  GridRows fRows;
  std::vector<std::unique_ptr<VGridHeader>> fHeaders;  // by column
  // A method may delete the column to which it belongs, so they stay to the end.
  std::vector<std::unique_ptr<VSubObjectScriptRef>> fScripts;
  std::vector<Scroll> fPendingScrolls;
  int32_t fFirstPaperRow = 1;
};

}  // namespace zv
