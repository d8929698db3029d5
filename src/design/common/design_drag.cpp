#include "design/common/design_drag.h"

#include "design/common/design_lists.h"
#include "forms/model/runtime/form_object.h"
#include "toolbox/core/string.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {

std::unique_ptr<DataDrag> MakeDesignDrag(const DesignItem& item) {
  return std::make_unique<DesignDrag>(item, VText(PView(TextInMethods(item))));
}

std::unique_ptr<DataDrag> MakeDesignDrag(VFormObject& object, int32_t row) {
  TypedValue value;
  if (!object.GetValue(value)) return nullptr;
  const auto* list = reinterpret_cast<const HList*>(RefToAddr(ValueToLongint(value)));
  const HListItem* shown = HListIsValid(list) ? HListGetRowItem(list, row) : nullptr;
  const DesignItem* item = shown ? FindDesignItem(*shown) : nullptr;
  return item ? MakeDesignDrag(*item) : nullptr;
}

}  // namespace zv
