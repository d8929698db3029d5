// Watches as rows: the groups that there always are, or the user's own list.
#pragma once

#include <functional>

#include "design/debugger/aview/tree_list_view.h"
#include "design/debugger/watches/watch.h"

namespace zv {

class AWatchView final : public ATreeListView {
 public:
  enum class Kind : uint8_t {
    kGroups,
    kExpressions,  // the user adds, changes and removes them
  };
  // What the rows ask of their window.
  struct Host {
    std::function<WatchPlace()> place;
    // Around each look at the values: another process may have to be worked for. False: not now.
    std::function<bool(const std::function<void()>& look)> inProcess;
    std::function<void(const std::shared_ptr<AWatch>&)> watch;  // a row of a group was chosen
    std::function<void()> changed;                              // a value was, or the list
  };
  AWatchView(VView* parent, Kind kind, std::string title, Host host);

  // Those that there are for all, behind the given ones.
  void BuildCategories(std::initializer_list<int32_t> first);
  bool OpenCategory(int32_t category);  // false: it isn't there, or holds nothing yet
  // Values are worked out now, never while a row is drawn. `runsAll`: also what may change
  // something, as the user has asked for it.
  void RefreshValues(bool runsAll = false);

  // Answers its row, which is that of an equal one if there is one.
  int32_t AddWatch(const std::shared_ptr<AWatch>& watch);
  void AddExpressionText(const std::string& text, bool isOwn);
  void EditNew(const std::string& begun = {});  // the user types one, or its rest

  std::vector<ListedWatch> GetWatches();  // the outermost ones
  void SetWatches(const std::vector<ListedWatch>& watches);

  uint32_t GetOptions() const { return fOptions; }
  void SetOptions(uint32_t options);

  DropTarget* GetDropTarget(const DataDrag& drag) override;
  void Idle(bool busy) override;

 protected:
  std::vector<TreeItem> GetChildren(int32_t row) override;
  bool MayEdit(int32_t row, Column column) override;
  std::string GetEditedText(int32_t row, Column column) override;
  bool TakeEdit(int32_t row, Column column, const std::string& text) override;
  void EditEnded(int32_t row) override;
  void OpenRow(int32_t row) override;
  bool MayDelete(int32_t row) override;
  void DeleteRow(int32_t row) override;
  void PopUpMenu(Point global) override;
  std::string GetRowText(int32_t row) override;
  void CopyRow(int32_t row) override;
  std::unique_ptr<DataDrag> MakeDrag(int32_t row) override;
  bool CanPaste() override { return fKind == Kind::kExpressions; }
  void Paste() override;

 private:
  class Drag;
  class Drops;
  AWatch* WatchAt(int32_t row);
  void AddListed(const ListedWatch& listed);
  void WriteFormula();
  TreeItem ItemOf(const std::shared_ptr<AWatch>& watch, const WatchPlace& place);
  void AddBranch(std::vector<TreeItem>& rows, const std::shared_ptr<AWatch>& watch, int32_t depth,
                 int32_t before, const WatchPlace& place);
  static uint32_t OptionOf(int32_t command);  // 0: it stands for none
  std::optional<CommandState> StateOf(int32_t command);
  bool Do(int32_t command);
  bool IsTopRow(int32_t row) { return Items().Has(row) && Items().At(row).depth == 0; }

  const Kind fKind;
  const Host fHost;
  uint32_t fOptions = kShowIcons;
  std::unique_ptr<DropTarget> fDrops;
  // Taken when this process has its turn.
  std::string fDroppedText;
  std::shared_ptr<AWatch> fDropped;
};

}  // namespace zv
