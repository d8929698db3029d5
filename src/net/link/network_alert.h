#pragma once

#include <cstdint>

namespace zv {

// Tells the user that a session failed, and asks how to go on: without the server, which ends the
// running process, or not at all.
void ReportRequestError(int32_t error);

// Lets the calls to network components report their failures here and ask for what they need.
void InstallRequestLink();

}  // namespace zv
