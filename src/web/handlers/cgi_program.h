// Programs of the web folder that answer requests: those below "cgi-bin", and what a method names.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

bool IsCgiAddress(std::string_view path);
// Runs the program and sends its reply, or one that says why there is none. 0.
int32_t WebRunCGI(std::string_view method);

}  // namespace zv
