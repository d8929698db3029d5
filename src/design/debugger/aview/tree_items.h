// Rows of a list, some of which open into further ones. No drawing: see tree_list_view.h.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace zv {

struct TreeItem {
  std::string name, value;  // as they show
  int16_t icon = 0;         // 'cicn'; 0: none
  bool isTitle = false;     // of a group, across both columns
  bool isDimmed = false;    // the value is an old one, or tells of an error
  bool canOpen = false;
  bool isOpen = false;
  int32_t depth = 0;
  int32_t id = 0;              // the owner's
  std::shared_ptr<void> data;  // the owner's, too

  bool LooksLike(const TreeItem& other) const;
};

// Rows count from 0, as they show: what is closed holds none.
class ATreeView {
 public:
  int32_t GetCount() const { return static_cast<int32_t>(fItems.size()); }
  TreeItem& At(int32_t row) { return fItems[static_cast<size_t>(row)]; }
  const TreeItem& At(int32_t row) const { return fItems[static_cast<size_t>(row)]; }
  bool Has(int32_t row) const { return row >= 0 && row < GetCount(); }

  int32_t GetParent(int32_t row) const;  // -1: it is an outermost one
  int32_t GetEnd(int32_t row) const;     // the first row behind it and all inside
  int32_t FindById(int32_t id) const;    // -1: there is none
  bool HasOpeners() const;

  // Behind the last one at its depth. Answers its row.
  int32_t InsertItem(int32_t parent, TreeItem item);  // parent -1: an outermost one
  void SetChildren(int32_t row, std::vector<TreeItem> children);
  void DeleteChildren(int32_t row) { SetChildren(row, {}); }
  void DeleteItem(int32_t row);
  void Clear() { fItems.clear(); }
  bool SetAll(std::vector<TreeItem> items);  // whether they look different

 private:
  std::vector<TreeItem> fItems;
};

}  // namespace zv
