// Start and end of the toolbox.
#pragma once

#include <cstdint>

#include "zvplugin.h"

namespace zv {

// Once, before anything else of the toolbox. `host` is the application's entry for calls by
// selector. Dialect: that which the keyboard file forces, 0 for none. The program ends with a
// message when something can't be made.
void ToolboxInit(ZvHostCall host, int32_t dialect = 0);
// At the very end. Does nothing when the toolbox isn't running.
void ToolboxShutdown();
[[noreturn]] void QuitApplication();  // shuts it down and ends the program

// Calls the application; without one the block's error is -1.
void CallHost(int16_t selector, HostCallBlock& block);
int32_t ForcedDialect();

}  // namespace zv
