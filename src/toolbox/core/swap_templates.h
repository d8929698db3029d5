// Blocks of the server in the other byte order: "ByteSwap.txt" says where their numbers lie, and
// each block is reversed in place by the number of its template.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace zv {

// From the extensions folder; 0, or the error of the file. Faults in it go to the error output.
OSErr LoadByteSwapTemplates();
// Keyword k of the list stands for kind k of a line; number 0 is none.
void ParseByteSwapTemplates(std::string_view text, const std::vector<std::string>& keywords);

constexpr int16_t kSwapPastEnd = -193;

// For data that came, and for data that goes: numbers that say how often something repeats are read
// in our order. Answers kSwapPastEnd when the template describes more than there is, else 0; number
// 0 and unknown ones do nothing. `covered`: the bytes that the template described.
int16_t SwapDataByTemplate(int32_t number, std::span<char> data, int32_t* covered = nullptr);
int16_t SwapDataByTemplateOut(int32_t number, std::span<char> data, int32_t* covered = nullptr);

}  // namespace zv
