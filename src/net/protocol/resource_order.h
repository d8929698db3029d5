// The resources of the structure in the other byte order. Their type says where the numbers lie.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

enum class SwapResult : uint8_t {
  kSwapped,
  kUnknownType,  // nothing was changed
  kDamaged,      // the data isn't what its type says; what came first is swapped
};

// For data that came in the other order.
SwapResult SwapResourceData(ResType type, std::span<char> data);
// For data that goes in it.
SwapResult SwapResourceDataOut(ResType type, std::span<char> data);

// A definition in our order: it has all the fields that it counts.
bool IsWholeTable(std::string_view definition);

}  // namespace zv
