#include "chart/menus/field_menu.h"

#include "chart/editor/chart_area.h"
#include "chart/editor/files/page_files.h"
#include "chart/menus/field_items.h"
#include "data/structure/chooser_menus.h"
#include "data/structure/tables.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"

namespace zv {

void ChooseFieldForText(ChartArea& area, bool ofAllTables) {
  constexpr int16_t kMenu = 14597;
  constexpr uint8_t kNoTexts[] = {kPictureField, kBlobField};
  const FieldMenuOptions options{.disabledTypes = kNoTexts};
  const TableDefinition table = area.GetTable() > 0 ? GetTable(area.GetTable()) : TableDefinition();
  if (!ofAllTables && !table) return;
  const OwnedMenu menu =
      ofAllTables ? BuildTableMenu(kMenu, options) : BuildFieldMenu(kMenu, table, options);
  if (!menu || CountMenuItems(menu.get()) == 0) return;
  Point mouse;
  GetGlobalMouse(&mouse);
  const int32_t reference = area.GetReference();
  InsertMenu(menu.get(), kHierarchicalMenu);
  const int32_t choice = PopUpMenuSelect(menu.get(), mouse.v, mouse.h, 0);
  DeleteMenu(kMenu);
  intptr_t field = 0;
  if (const MenuRef from = FindSubmenu(menu.get(), MenuOfCommand(choice)); from && choice != 0)
    GetMenuItemRefCon(from, ItemOfCommand(choice), &field);
  const auto chosen = static_cast<int32_t>(field);
  ChartArea* open = ChartArea::Find(reference);
  if (chosen == 0 || !open || !open->GetTextEditing()) return;
  const int16_t error =
      InsertFieldIntoText(*open, TableOfMenuReference(chosen), FieldOfMenuReference(chosen));
  if (error != 0) ShowPageError(error);
}

}  // namespace zv
