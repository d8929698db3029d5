// Who may connect to a server that we publish.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace zv {

// Patterns are "+" or "-" and an address such as "10.0.*", where "*" stands for any characters and
// "?" for one; others are ignored. The first that fits decides, and without any everybody may come.
bool MayConnect(std::span<const std::string> patterns, std::string_view address);

}  // namespace zv
