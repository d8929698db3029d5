// Fibers: stacks of their own on the program's one thread. A fiber runs until it switches to
// another one.
#pragma once

#include <cstddef>
#include <cstdint>

namespace zv {

struct Fiber;

// The entry runs at the first switch and never returns: it switches away for good. Null when there
// is no room for the stack.
Fiber* FiberMake(size_t usableBytes, void (*entry)());

// Stands for the program's own stack.
Fiber* FiberMain();
Fiber* FiberCurrent();

// Returns when some fiber switches back.
void FiberSwitch(Fiber* target);

// For a fiber that isn't running. What its frames hold is never released.
void FiberDelete(Fiber* fiber);

// Bytes that the running fiber may still use of those that it was made with; 1048576 on the main
// fiber.
int32_t FiberFreeBytes();

// The number that a report of a stack overflow names.
void FiberSetProcess(Fiber* fiber, int process);

}  // namespace zv
