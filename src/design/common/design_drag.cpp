/*
 * Turns rows of dialog lists into drags that carry a DesignItem, and lets registered DesignRows
 * objects take such drags. A drag starts in MakeDialogDrag, which asks the registered makers
 * first, then the shared design lists, then the DesignRows. While it moves and when it is dropped,
 * RowTarget puts the same question to the DesignRows, with isDropped telling the two apart.
 * InstallDesignDrags puts both paths into gDialogDrags.
 */
#include "design/common/design_drag.h"

#include <algorithm>
#include <vector>

#include "design/common/design_lists.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_object.h"
#include "forms/model/runtime/form_window.h"
#include "forms/runtime/entry/object_drag.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/string.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {

std::unique_ptr<DataDrag> MakeDesignDrag(const DesignItem& item) {
  if (item.kind == DesignKind::kDatabaseMethod) return nullptr;
  return std::make_unique<DesignDrag>(item, VText(PView(TextInMethods(item))));
}

namespace {

std::vector<DesignRows*> gRows;
std::vector<DragMaker> gMakers;

struct ShownRow {
  const HList* list = nullptr;
  HListItem* row = nullptr;  // null: it is no list, or there is no such row
};
ShownRow FindRow(VFormObject& object, int32_t row) {
  TypedValue value;
  if (!object.GetValue(value)) return {};
  // The object's value is taken for a list reference but may be any number, so HListIsValid comes
  // before the list is searched. Without a row the list must not be used.
  const auto* list = reinterpret_cast<const HList*>(RefToAddr(ValueToLongint(value)));
  return {list, HListIsValid(list) ? HListGetRowItem(list, row) : nullptr};
}

class RowTarget final : public DropTarget {
 public:
  bool Offer(const DataDrag& drag, Point local, bool isDropped) const {
    const DesignItem* item = DesignDrag::ItemOf(drag);
    VFormObject* shown = object.get();
    if (!item || !shown) return false;
    const auto [list, row] = FindRow(*shown, shown->GetElementAt(local));
    const DialogContext* dialog = shown->GetContext().GetDialogContext();
    // Walks a copy, so that a handler which creates or destroys a DesignRows doesn't invalidate
    // the iterators. The first one that accepts ends the search.
    return std::ranges::any_of(std::vector(gRows), [&, &list = list, &row = row](auto* rows) {
      return row ? rows->TakeItem(*list, *row, *item, isDropped)
                 : dialog && rows->TakeItemAt(*dialog, shown->GetRecord().name, *item, isDropped);
    });
  }
  void Drop(DataDrag& drag, Point mouse) override {
    if (!object) return;
    // GlobalToLocal converts by the current port, so the form's window has to be set first.
    const StPort port(GetWindowPort(FindFormWindowRef(object.get()->GetContext())));
    GlobalToLocal(&mouse);
    Offer(drag, mouse, true);
  }

  ObjectGuard object;
};

DropTarget* FindDesignRowTarget(VFormObject& object, const DataDrag& drag, Point local) {
  // One target serves all drags and is aimed anew at each call, so a pointer returned earlier then
  // refers to the new object.
  static RowTarget target;
  target.object = ObjectGuard(&object);
  return target.Offer(drag, local, false) ? &target : nullptr;
}

std::unique_ptr<DataDrag> MakeDialogDrag(VFormObject& object, int32_t row) {
  for (const DragMaker make : gMakers)
    if (auto drag = make(object, row)) return drag;
  const auto [list, shown] = FindRow(object, row);
  if (!shown) return nullptr;
  if (const DesignItem* item = FindDesignItem(*shown)) return MakeDesignDrag(*item);
  for (DesignRows* rows : gRows)
    if (const DesignItem item = rows->ItemOfRow(*list, *shown)) return MakeDesignDrag(item);
  return nullptr;
}

}  // namespace

void RegisterDesignDrags(DragMaker make) { gMakers.push_back(make); }

DesignRows::DesignRows() { gRows.push_back(this); }
DesignRows::~DesignRows() { std::erase(gRows, this); }

void InstallDesignDrags() { gDialogDrags = {MakeDialogDrag, FindDesignRowTarget}; }

}  // namespace zv
