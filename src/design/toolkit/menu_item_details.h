// The objects of the page "Menus" that show one item of a menu.
#pragma once

#include "shell/menus/menu_records.h"
#include "users/access/owner_choice.h"

namespace zv {

struct DialogContext;

constexpr char kMenuItemMethod[] = "vProc9", kMenuItemKey[] = "vKey7";

class MenuItemDetails {
 public:
  explicit MenuItemDetails(DialogContext& dialog) : fDialog(dialog) {}

  void Show(const MenuItemRecord* item);  // null: none is selected
  void Take(MenuItemRecord& item) const;  // what the user has set
  // The same of a text that is still open.
  static void TakeTyped(MenuItemRecord& item, PView variable, PView text);

 private:
  void ShowNames(PView variable, const TypedValue& names);
  void ShowActions(int16_t action);
  void ShowPictures(int32_t picture);

  DialogContext& fDialog;
  NameChoice fOwners, fPictures;
};

// "-" or nothing makes it a line; what was one can be chosen again.
void SetTextOfItem(MenuItemRecord& item, PView text);

}  // namespace zv
