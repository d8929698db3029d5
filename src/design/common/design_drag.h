// Objects of the structure that are carried from a list into an editor.
#pragma once

#include <memory>

#include "design/common/design_item.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {

class VFormObject;

// Any target takes the text, which is how methods write the item. Those that know more look at it:
//
//   if (const DesignItem* item = DesignDrag::ItemOf(drag)) ...
class DesignDrag final : public DataDrag {
 public:
  DesignDrag(const DesignItem& item, const VString& text) : DataDrag(text), fItem(item) {}

  const DesignItem& GetItem() const { return fItem; }
  static const DesignItem* ItemOf(const DataDrag& drag) {  // null: something else is dragged
    const auto* own = dynamic_cast<const DesignDrag*>(&drag);
    return own ? &own->fItem : nullptr;
  }

 private:
  const DesignItem fItem;
};

std::unique_ptr<DataDrag> MakeDesignDrag(const DesignItem& item);
// Of a row in a list of the structure, in any dialog. Null: it is another list, or a heading.
std::unique_ptr<DataDrag> MakeDesignDrag(VFormObject& object, int32_t row);

}  // namespace zv
