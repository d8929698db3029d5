// Objects of the structure that are carried from a list into an editor.
#pragma once

#include <memory>

#include "design/common/design_item.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {

class VFormObject;
struct DialogContext;
struct HList;
struct HListItem;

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

// Null: nothing names such an item.
std::unique_ptr<DataDrag> MakeDesignDrag(const DesignItem& item);

// What a tool lets the user drag out of objects of its dialogs. Null: this one isn't the tool's.
// Rows of lists that name parts of the structure can be dragged anyway.
using DragMaker = std::unique_ptr<DataDrag> (*)(VFormObject& object, int32_t row);
void RegisterDesignDrags(DragMaker make);

// Whoever shows such objects in lists of his own, or takes them there.
class DesignRows {
 public:
  DesignRows();
  virtual ~DesignRows();
  DesignRows(const DesignRows&) = delete;
  DesignRows& operator=(const DesignRows&) = delete;

  virtual DesignItem ItemOfRow(const HList& /*list*/, const HListItem& /*row*/) { return {}; }
  // False: it isn't for this row. Nothing changes until it is dropped.
  virtual bool TakeItem(const HList& /*list*/, HListItem& /*row*/, const DesignItem& /*item*/,
                        bool /*isDropped*/) {
    return false;
  }
  // The same for an object of a dialog that is no list.
  virtual bool TakeItemAt(const DialogContext& /*dialog*/, PView /*object*/,
                          const DesignItem& /*item*/, bool /*isDropped*/) {
    return false;
  }
};

void InstallDesignDrags();

}  // namespace zv
