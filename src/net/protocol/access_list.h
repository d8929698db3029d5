// Which addresses may connect to a database. The list lies in its structure.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace zv {

constexpr ResType kAccessListType = "ALDN"_4;
constexpr int16_t kAccessListID = -1;

// Without a list, or with a damaged one, everybody may come.
std::vector<std::string> ReadAccessList(std::string_view stored);
std::string WriteAccessList(std::span<const std::string> patterns);

// Whether there are addresses that such a text, as "10.0.*", stands for.
bool IsAddressPattern(std::string_view text);

// Patterns are "+" or "-" and an address such as "10.0.*", where "*" stands for any characters and
// "?" for one; others are ignored. The first that fits decides, and without any everybody may come.
bool MayConnect(std::span<const std::string> patterns, std::string_view address);
bool MayConnect(std::span<const std::string> patterns, uint32_t address);  // IPv4

}  // namespace zv
