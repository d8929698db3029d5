// What a method has set for the next program that its process starts.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "toolbox/core/run_state.h"

namespace zv {

struct ProgramEnvironment {
  std::vector<std::pair<std::string, std::string>> variables;  // names and values, in their order

  // An option goes to the launcher instead of the program. Empty: it isn't set.
  std::string TakeOption(std::string_view name) {
    for (size_t i = 0; i < variables.size(); ++i) {
      if (variables[i].first != name) continue;
      std::string value = std::move(variables[i].second);
      variables.erase(variables.begin() + static_cast<ptrdiff_t>(i));
      return value;
    }
    return {};
  }
};
inline PerRun<ProgramEnvironment> gProgramEnvironment;

}  // namespace zv
