// Texts of the program with arguments in their places.
#pragma once

#include <cstdint>
#include <initializer_list>

#include "toolbox/core/formatter.h"
#include "toolbox/core/pstring.h"

namespace zv {

// An item of a 'STR#' list, see VString::SubstituteArgs.
PStr<255> FormatIndexedString(int16_t list, int16_t item,
                              std::initializer_list<FormatArgument> arguments);

}  // namespace zv
