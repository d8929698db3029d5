// What follows the head of a request. Bodies grow with what arrives.
#pragma once

#include <cstdint>

namespace zv {

// Into the request in hand. 0; above 0 the status that refuses it; below 0 the connection is gone
// and nothing may run.
int32_t ReadRequestBody();
void ReleaseRequestBody();

}  // namespace zv
