// What the program asks for and doesn't have: a resource, a command, a service. It goes on without,
// so that only this list tells. Tests of the whole program read it.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// A line in the file that ZV_UNMET_LOG names, once for each; without that, nothing.
void NoteUnmetNeed(std::string_view kind, std::string_view name);
void NoteUnmetNeed(std::string_view kind, int32_t number);

}  // namespace zv
