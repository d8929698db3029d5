#pragma once

#include "forms/print/print_totals.h"
#include "lang/interp/run/dispatcher.h"

namespace zv {

void InstallPrintCommands();

// What the argument names to be summed while a form is printed. False: it is no number, which has
// been reported.
bool ReadTotalSource(const CommandParams& params, const CommandArgument& argument,
                     TotalSource& source);

}  // namespace zv
