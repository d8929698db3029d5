// What a formula needs of the database, so that it can be given no more than that.
#pragma once

#include <cstdint>

#include "net/link/language_host.h"
#include "platform/base/memory.h"

namespace zv {

FormulaNeeds NeedsOfFormula(int16_t table, Handle formula);

}  // namespace zv
