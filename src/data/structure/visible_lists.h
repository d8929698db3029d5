// The tables and fields that a process may see. The design environment sees all of them.
#pragma once

#include <cstdint>
#include <vector>

#include "data/structure/table_definition.h"

namespace zv {

// By the structure, or by the titles where there are some.
enum class ListOrder { kStructure, kTitles };

std::vector<int16_t> FieldsInOrder(TableDefinition definition, ListOrder order);
std::vector<int16_t> BuildVisibleFieldList(TableDefinition definition, ListOrder order);

struct VisibleTable {
  int16_t table = 0;
  std::vector<int16_t> fields;
};
// Without tables that have nothing to show.
std::vector<VisibleTable> BuildVisibleTableList(ListOrder order);

}  // namespace zv
