// What the body of a loop in a page is repeated for.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace zv {

enum LoopError : int16_t {
  kNothingToLoopError = 1,  // neither a table nor an array nor a method
  kNoSuchTableError = 2,
  kNotAnArrayToLoopError = 3,
  kNoLoopMethodError = 4,
  kLoopRefusedError = 5,
  kLoopMethodFailedError = 6,
  kLoopNotReadError = 7,  // the server has refused records
};
std::string LoopErrorText(int16_t error);

// For each record of a table's selection, each element of an array, or as long as a method answers
// True; it is called with 0 first. `body` answers false when the loop is to end. `shown`: all that
// the body does is to show these expressions; none: it may do more. 0 or a LoopError.
using ShownExpressions = std::optional<std::vector<std::string_view>>;
int16_t RepeatForLoop(std::string_view expression, const ShownExpressions& shown,
                      const std::function<bool()>& body);

}  // namespace zv
