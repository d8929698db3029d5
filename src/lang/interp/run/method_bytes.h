// Code of methods that comes from elsewhere than the structure, such as the clipboard.
#pragma once

#include <string_view>

#include "lang/interp/run/method_code.h"

namespace zv {

// Of the bytes that a method is stored in. Nobody has looked yet whether it may run.
LoadedMethod ReadMethodCode(std::string_view stored);

}  // namespace zv
