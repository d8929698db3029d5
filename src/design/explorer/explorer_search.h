// What the search field of the Explorer finds, whatever page it is on.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "design/common/design_item.h"
#include "design/common/design_lists.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

struct FoundObject {
  DesignItem item;
  int16_t code = 0;  // of a line of a method; 0: the object's name has the text
  int32_t line = 0;
};
// What a row with its name stands for.
inline FoundObject WholeObject(const DesignItem& item) {
  return {item, item.kind == DesignKind::kDatabaseMethod ? item.id : int16_t{0}};
}

class ExplorerSearch {
 public:
  // All objects whose names have the text, then all lines of methods, then commands and constants.
  // `pages`: where names are looked for, in the order in which they are shown.
  void Find(std::string_view text, const std::vector<Counted<DesignList>>& pages);

  HList& Rows() { return fRows; }
  const FoundObject* ObjectOf(const HListItem& row) const;  // null: a heading
  HListItem* RowOf(const FoundObject& object) const;        // null: it isn't there any more

 private:
  void AddNames(std::string_view text, DesignList& page);
  void AddLines(std::string_view text);
  HListItem* Add(FoundObject found, std::string_view text, HListItem* parent);

  HList fRows;
  std::vector<FoundObject> fFound;  // by the reference of a row, from 1
};

}  // namespace zv
