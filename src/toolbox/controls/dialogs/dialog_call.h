// A call of the application about a dialog, or about one of its variables or objects.
#pragma once

#include <algorithm>
#include <string_view>

#include "toolbox/controls/bridge/host_call.h"

namespace zv {

constexpr intptr_t kNativeCode = "MACH"_4;

struct DialogCall : HostCall {
  explicit DialogCall(intptr_t context, std::string_view objectOrVariable = {}) {
    long1 = context;
    constexpr size_t kLongestName = 80;
    std::copy_n(objectOrVariable.data(), std::min(objectOrVariable.size(), kLongestName), name);
  }
};

}  // namespace zv
