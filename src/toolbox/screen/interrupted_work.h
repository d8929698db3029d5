#pragma once

#include <initializer_list>

#include "toolbox/core/formatter.h"
#include "toolbox/core/text_id.h"

namespace zv {

// Asked when the user has interrupted some work: "Go On", or "Stop", which Return and Escape mean,
// too. False also when nobody can answer.
bool AskToGoOn(TextId question, std::initializer_list<FormatArgument> arguments = {});

}  // namespace zv
