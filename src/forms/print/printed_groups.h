// Printed records belong to one group as long as they have the same in the fields by which they are
// sorted.
#pragma once

#include "toolbox/core/typed_value.h"

namespace zv {

bool IsSameGroup(const TypedValue& a, const TypedValue& b);

}  // namespace zv
