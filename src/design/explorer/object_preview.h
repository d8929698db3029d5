// What the Explorer tells of an object without opening it.
#pragma once

#include <string>

#include "design/common/design_item.h"

namespace zv {

// Mac characters, with a return behind each line.
std::string DescribeItem(const DesignItem& item);
std::string TextOfMethod(int16_t code, TableDefinition table = {});

}  // namespace zv
