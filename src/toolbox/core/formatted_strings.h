// Texts of the program with arguments in their places.
#pragma once

#include <cstdint>
#include <initializer_list>

#include "toolbox/core/formatter.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/text_id.h"

namespace zv {

// See VString::SubstituteArgs.
PStr<255> FormatIndexedString(TextId text, std::initializer_list<FormatArgument> arguments);

}  // namespace zv
