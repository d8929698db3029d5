#pragma once

#include <cstdint>

namespace zv {

// A port at which nobody listens. No other test gets it while this one runs, and the system gives
// it to no connection, so a server that ends can be started there again.
uint16_t FreePort();

}  // namespace zv
