// How often methods name an object, for the questions before it gets another name or goes.
#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"
#include "toolbox/core/pstring.h"

namespace zv {

int32_t CountCalls(PView method);  // lines that call it
// The same with lines that have its name as a text, as when a process is to run it.
int32_t CountUsesOfMethod(PView method);
int32_t CountUsesOfForm(TableDefinition table, PView form);

}  // namespace zv
