#include "design/toolkit/menu_choice.h"

#include <algorithm>

#include "design/toolkit/menu_edits.h"
#include "forms/model/runtime/form_events.h"
#include "shell/dialog_class.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

class ConnectDialog final : public ADialZv {
 public:
  explicit ConnectDialog(const std::vector<int16_t>& own) : ADialZv("GetConnectMenu") {
    for (const DesignedMenu& menu : ListDesignedMenus()) {
      if (std::ranges::find(own, menu.id) != own.end()) continue;
      if (HListItem* row = HListAppendNewItem(fMenus, {.text = menu.title.View()}))
        row->id = menu.id;
    }
  }

 private:
  void InitObjects() override {
    HListRebuildRows(fMenus);
    if (HListItem* first = HListGetRowItem(&fMenus, 1)) HListSelectItem(fMenus, *first);
    SetDialogNumVariable(Context(), "ListMenu", AddrToRef(&fMenus));
  }
  int32_t HandleHit(DialogHit&) override {
    const HListItem* row = HListGetSelectedItem(fMenus);
    return row ? row->id : 0;
  }
  void HandleDialogEvent(PView object, int32_t event) override {
    if (event == kEventDoubleClick && DialogNameEquals(object, "ListMenu"))
      Context().form->SetEnded(true, false);
  }

  HList fMenus;
};

}  // namespace

int16_t ChooseOtherMenu(const std::vector<int16_t>& own) {
  return static_cast<int16_t>(ConnectDialog(own).DoModal());
}

}  // namespace zv
