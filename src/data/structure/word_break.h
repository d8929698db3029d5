// Where words end in the code of methods, for double clicks.
#pragma once

#include <cstddef>
#include <string_view>

namespace zv {

// Whether the character at a position, from 0, stands between words. "<>" is a part of one.
bool IsWordBreak(std::string_view text, size_t position);

}  // namespace zv
