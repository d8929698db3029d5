// A list of names and values whose rows may open into further ones. Derived classes say what is in
// it, and what becomes of what the user does.
#pragma once

#include <optional>

#include "design/debugger/aview/tree_items.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/type_ahead.h"
#include "toolbox/views/cells/cell_view.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {

class ATreeListView : public VCellView {
 public:
  enum Column : int32_t { kNameColumn = 1, kValueColumn = 2 };

  // Without a title for the values the names take all of the width.
  ATreeListView(VView* parent, std::string nameTitle, std::string valueTitle);

  ATreeView& Items() { return fItems; }
  void ItemsChanged();  // after changes there
  // All anew. Nothing is drawn when they look as before.
  void SetItems(std::vector<TreeItem> items);

  int32_t GetSelectedRow() const { return fSelected; }  // -1: none
  void SelectRow(int32_t row);
  void SetOpen(int32_t row, bool open);
  void SetAllOpen(bool open);  // the outermost ones

  bool IsEditing() const { return static_cast<bool>(fEditor); }
  // `begun`: what is typed already, with the rest to follow; empty: the text of the cell, selected.
  void EditCell(int32_t row, Column column, const std::string& begun = {});
  bool EndEdit(bool takes);  // false: what was typed is no such value

  int32_t GetNameShare() const { return fNameShare; }  // of the width, in percent
  void SetNameShare(int32_t percent);

  // For scripts: the row with this name, in the window; an empty name: the list.
  bool FindRow(PView name, Rect& inWindow);

  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  int32_t GetEditState() override;
  bool IsEditTarget() const override { return true; }
  bool GetTip(VString& text) override;
  void TakeFocus() override;
  void LoseFocus(VFrame* next) override;

 protected:
  // --- What derived classes do ---
  virtual std::vector<TreeItem> GetChildren(int32_t /*row*/) { return {}; }
  virtual bool MayEdit(int32_t /*row*/, Column) { return false; }
  virtual std::string GetEditedText(int32_t row, Column column);  // to begin with
  // False: it is no such value, and the old one stays.
  virtual bool TakeEdit(int32_t /*row*/, Column, const std::string& /*text*/) { return false; }
  virtual void RowSelected(int32_t /*row*/) {}  // by the user
  virtual void EditEnded(int32_t /*row*/) {}    // whatever came of it
  virtual void OpenRow(int32_t /*row*/) {}      // a double click or Return; -1: beside all rows
  virtual void DeleteRow(int32_t /*row*/) {}
  virtual bool MayDelete(int32_t /*row*/) { return false; }
  virtual bool IconClicked(int32_t /*row*/) { return false; }
  virtual void PopUpMenu(Point /*global*/) {}
  // To the clipboard, and elsewhere with the mouse: as a text, or as more.
  virtual std::string GetRowText(int32_t row) { return fItems.At(row).name; }
  virtual void CopyRow(int32_t row);
  virtual std::unique_ptr<DataDrag> MakeDrag(int32_t row);
  virtual void Paste() {}
  void ShowAsTarget(bool isTarget);  // of what is dragged
  virtual bool CanPaste() { return false; }

  void BeginDrawCells(VPainter& painter, const VRect& area) override;
  void DrawCells(VPainter& painter, int32_t column, int32_t firstRow, int32_t lastRow) override;
  void DrawColumnHeader(VPainter& painter, int32_t column, const VRect& header) override;
  void CellsClicked(int32_t column, int32_t row, VClic& click) override;
  void ColumnHeaderClicked(int32_t column, VClic& click) override;

 private:
  class ColumnDragger;

  void DrawItem(VPainter& painter, const TreeItem& item, int32_t column, const VRect& cell,
                bool isSelected);
  int32_t TextLeft(const TreeItem& item) const;
  bool DragText(int32_t row, const VClic& click);
  bool MoveByKey(int16_t key);
  bool SelectByTyping(const VKeySwitch& key);
  void LayOutColumns();

  const std::string fTitles[2];
  ATreeView fItems;
  int32_t fSelected = -1, fNameShare = 50;
  bool fIsTarget = false;
  FrameRef fEditor;
  int32_t fEditRow = -1;
  Column fEditColumn = kValueColumn;
  std::string fTextBefore;
  TypeAhead fTyped;
};

}  // namespace zv
