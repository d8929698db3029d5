// All break points, and all that is caught.
#pragma once

#include "design/debugger/aview/tree_list_view.h"

namespace zv {

// Lists the stored break points, not those that pass with one loaded code. Only the condition can
// be edited in place; a click on the icon disables a point or enables it again.
class ABreakListView final : public ATreeListView {
 public:
  explicit ABreakListView(VView* parent);

  void ToggleSelected();
  void DeleteSelected();

  void Idle(bool busy) override;

 protected:
  bool MayEdit(int32_t row, Column column) override;
  std::string GetEditedText(int32_t row, Column column) override;
  bool TakeEdit(int32_t row, Column column, const std::string& text) override;
  void OpenRow(int32_t row) override;  // shows the line in its method
  bool MayDelete(int32_t) override { return true; }
  void DeleteRow(int32_t row) override;
  bool IconClicked(int32_t row) override;
  void PopUpMenu(Point global) override;

 private:
  void Rebuild();
  // The manager's change count at the last Rebuild. Idle refills the list when the two differ.
  uint32_t fSeen = 0;
};

// Lists the catches, with both columns editable. It is its own command target for the pop-up menu;
// the base is private, so only the class itself can hand it out as one.
class ACatchListView final : public ATreeListView, private CommandTarget {
 public:
  explicit ACatchListView(VView* parent);

  void NewEntry();  // counts once the user has typed what it catches
  void ToggleSelected();
  void DeleteSelected();

  void Idle(bool busy) override;

 protected:
  bool MayEdit(int32_t, Column) override { return true; }
  std::string GetEditedText(int32_t row, Column column) override;
  bool TakeEdit(int32_t row, Column column, const std::string& text) override;
  void EditEnded(int32_t row) override;
  void OpenRow(int32_t row) override;
  bool MayDelete(int32_t) override { return true; }
  void DeleteRow(int32_t row) override;
  bool IconClicked(int32_t row) override;
  void PopUpMenu(Point global) override;

 private:
  std::optional<CommandState> GetCommandState(int32_t command) override;
  bool DoCommand(int32_t command) override;
  void Rebuild();
  // As in ABreakListView, the change count that the rows were made from.
  uint32_t fSeen = 0;
};

}  // namespace zv
