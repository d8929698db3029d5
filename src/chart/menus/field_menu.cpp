/*
 * Lets the user pick a field from a menu and inserts it into the text being written, showing the
 * error number that InsertFieldIntoText returns.
 */
#include "chart/menus/field_menu.h"

#include "chart/editor/chart_area.h"
#include "chart/editor/files/page_files.h"
#include "chart/menus/field_items.h"
#include "data/structure/field_picker.h"
#include "data/structure/tables.h"

namespace zv {

void ChooseFieldForText(ChartArea& area, bool ofAllTables) {
  const TableDefinition table = area.GetTable() > 0 ? GetTable(area.GetTable()) : TableDefinition();
  if (!ofAllTables && !table) return;
  const int32_t reference = area.GetReference();
  const PickedField chosen = PickFieldForText(ofAllTables ? TableDefinition() : table);
  // The area is found again by its reference, and the choice is dropped when its text is no longer
  // being edited.
  ChartArea* open = ChartArea::Find(reference);
  if (!chosen || !open || !open->GetTextEditing()) return;
  const int16_t error = InsertFieldIntoText(*open, chosen.table, chosen.field);
  if (error != 0) ShowPageError(error);
}

}  // namespace zv
