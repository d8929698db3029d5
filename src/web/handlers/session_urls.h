// Requests of visitors who have a session, and how they get one.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// "/ZvMETHOD/method/text" begins a session, in which the method runs.
int32_t WebBeginSession();

// The key stands in a part of the address that begins with "##".
bool HasSessionKey(std::string_view path);
int32_t WebDispatchContextURL();

}  // namespace zv
