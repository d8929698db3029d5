// Calls of plug-ins' commands from code.
#pragma once

#include <vector>

#include "lang/interp/run/code_tree.h"
#include "lang/interp/run/expression_parser.h"

namespace zv {

// Whether somebody uses the result. A command must have one only then.
enum class PluginCallUse : bool { kStatement, kValue };

PluginCallUse UseOfPluginCommand(PView stored);  // whether it has a result

// `stored` is what the token holds. Arguments that are single variables get back what the plug-in
// has changed in them.
Expression CallPluginCommand(CodeTree& tree, PView stored, std::vector<Term> arguments,
                             PluginCallUse use, int32_t position);

}  // namespace zv
