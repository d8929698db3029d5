// Texts in the code of methods: "He said \"yes\"".
#pragma once

#include <string>
#include <string_view>

namespace zv {

// With escapes for what can't stand between quotation marks as it is.
std::string EscapedText(std::string_view text);

}  // namespace zv
