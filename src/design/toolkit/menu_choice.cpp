/*
 * Lets the user pick a designed menu from a list in a modal dialog, leaving out those whose ids
 * the caller passes. The constructor collects the items, InitObjects builds the rows and selects
 * the first, and HandleHit answers with the selected row's id, or 0 without a selection.
 */
#include "design/toolkit/menu_choice.h"

#include <algorithm>
#include <string>

#include "design/toolkit/menu_edits.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/values/string_list_reference.h"
#include "shell/dialog_class.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

// Several bars can have a menu of this title, each its own.
std::string NameOfMenu(const DesignedMenu& menu, const std::vector<DesignedMenu>& menus) {
  // The menu counts itself, so 1 means that no other shares its title. Two menus "File" in the
  // bars "A" and "B" become "File (A)" and "File (B)".
  const bool isOnly = std::ranges::count_if(menus, [&](const DesignedMenu& other) {
                        return AreTextsEqual(other.title.View(), menu.title.View());
                      }) == 1;
  const std::string title(ResolveStringListReference(menu.title).View());
  return isOnly ? title : title + " (" + std::string(menu.bar.View()) + ")";
}

class ConnectDialog final : public ADialZv {
 public:
  explicit ConnectDialog(const std::vector<int16_t>& own) : ADialZv("GetConnectMenu") {
    // NameOfMenu gets this whole list, so a title shared with a menu that is left out below still
    // shows its bar.
    const std::vector<DesignedMenu> menus = ListDesignedMenus();
    for (const DesignedMenu& menu : menus) {
      if (std::ranges::find(own, menu.id) != own.end()) continue;
      if (HListItem* row = HListAppendNewItem(fMenus, {.text = NameOfMenu(menu, menus)}))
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
