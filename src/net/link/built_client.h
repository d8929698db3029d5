// Clients that were built for one server: their resources name it.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

bool IsBuiltClient();
PStr<255> BuiltServerName();  // under which it answers on the network
int32_t BuildNumber();

}  // namespace zv
