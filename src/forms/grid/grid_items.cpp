/*
 * Finds the parts of a list box that a reference fits, walking the column settings once for
 * columns and once for their headers. Fits decides for both, by name pattern or by variable.
 */
#include "forms/grid/grid_items.h"

#include "forms/grid/form_grid.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// A reference with a name pattern is held against the object's name alone, another one against its
// variable alone; an empty name or variable fits nothing.
bool Fits(const VFormObjectRef& reference, PView name, const VariableRef& variable) {
  if (reference.HasNamePattern())
    return !name.empty() && CompareKeyStrings(name, reference.GetName()) == kTextsEqual;
  if (!reference.DesignatesVariable() || variable.name.IsEmpty()) return false;
  DataDesignation own;
  own.kind = DataDesignation::kVariable;
  own.variable = variable;
  return reference.GetData() == own;
}

}  // namespace

std::vector<GridItem> FindGridItems(VFormGrid& grid, const VFormObjectRef* reference,
                                    int32_t kinds) {
  std::vector<GridItem> found;
  if (kinds & GridItem::kGrid && (!reference || grid.IsItself(*reference)))
    found.push_back({GridItem::kGrid, 0});
  if (!reference) return found;
  const std::vector<GridColumn>& columns = grid.Settings().columns;
  const auto find = [&](GridItem::Kind kind, auto fits) {
    // The kinds are bits: 6 asks for columns and headers without the list box.
    if (!(kinds & kind)) return;
    for (size_t i = 0; i < columns.size(); ++i)
      if (fits(columns[i])) found.push_back({kind, static_cast<int32_t>(i) + 1});
  };
  find(GridItem::kColumn,
       [&](const GridColumn& column) { return Fits(*reference, column.name, column.variable); });
  find(GridItem::kHeader, [&](const GridColumn& column) {
    return Fits(*reference, column.header.name, column.header.variable);
  });
  return found;
}

}  // namespace zv
