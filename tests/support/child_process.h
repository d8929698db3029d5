#pragma once

#include <sys/types.h>

namespace zv {

// As fork(), but the child is killed when the test ends, however that happens: one that stayed
// would hold the test's output open.
pid_t ForkChild();

}  // namespace zv
