// The code of one compiled method, as it is stored.
#pragma once

#include <optional>
#include <string>

#include "lang/compiled/compiled_code.h"

namespace zv {

struct MethodResource {
  std::string code;             // without what stands behind it
  std::vector<uint32_t> pairs;  // of instructions that hold an address
  ParameterDescriptor parameters;
};

// None: the bytes contradict each other.
std::optional<MethodResource> ReadMethodResource(std::string_view stored);

// For the place where the code lies.
void Relocate(std::span<char> code, std::span<const uint32_t> pairs, WindowAddress address);

}  // namespace zv
