// The methods of the open database that it offers as web services. They are read from the structure
// whenever somebody asks, so nobody has to be told of changes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lang/tokens/published_arguments.h"

namespace zv {

struct ProcInfoCell {
  int16_t method = 0;  // its number in the list of methods, from 1
  std::string name;
  PublishedArguments arguments;

  const PublishedArgument* FindArgument(int16_t number) const;
  const PublishedArgument* FindInputArgument(std::string_view name) const;  // in any case
  int16_t HighestInputNumber() const;                                       // 0: there is none
};

// None: no method of this name is offered. Names are names, not patterns.
std::optional<ProcInfoCell> FindPublishedMethod(std::string_view name);

// Those that the description of the service tells of. `errors`: lines about those that it can't.
std::vector<ProcInfoCell> MethodsInWsdl(std::string& errors);

}  // namespace zv
