/*
 * Pops up a field menu at the mouse and turns the reference of the chosen item back into table and
 * field.
 */
#include "data/structure/field_picker.h"

#include "data/structure/chooser_menus.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"

namespace zv {

PickedField PickFieldForText(TableDefinition table) {
  constexpr int16_t kMenu = 14597;
  constexpr uint8_t kNoTexts[] = {kPictureField, kBlobField};
  const FieldMenuOptions options{.disabledTypes = kNoTexts};
  const OwnedMenu menu =
      table ? BuildFieldMenu(kMenu, table, options) : BuildTableMenu(kMenu, options);
  if (!menu || CountMenuItems(menu.get()) == 0) return {};
  Point mouse;
  GetGlobalMouse(&mouse);
  // PopUpMenuSelect needs the menu in the menu list, so it is inserted just for the call.
  InsertMenu(menu.get(), kHierarchicalMenu);
  const int32_t choice = PopUpMenuSelect(menu.get(), mouse.v, mouse.h, 0);
  DeleteMenu(kMenu);
  // Stays 0 if nothing is chosen, which gives a result that tests false; 3077 gives table 3, field
  // 5.
  intptr_t field = 0;
  if (const MenuRef from = FindSubmenu(menu.get(), MenuOfCommand(choice)); from && choice != 0)
    GetMenuItemRefCon(from, ItemOfCommand(choice), &field);
  const auto chosen = static_cast<int32_t>(field);
  return {TableOfMenuReference(chosen), FieldOfMenuReference(chosen)};
}

}  // namespace zv
