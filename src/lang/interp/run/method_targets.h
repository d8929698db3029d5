// Project methods that code calls by name. Each name has a number, under which the method and its
// code are kept as long as the database's methods don't change.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

int32_t TargetOfMethod(PView name);
void ForgetLoadedMethods();  // when a database closes

}  // namespace zv
