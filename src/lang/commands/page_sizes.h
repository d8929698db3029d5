// The paper sizes that the current printer's description offers.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace zv {

class PrintRecord;

struct PageSize {
  std::string name;               // in the program's 8-bit set
  int16_t width = 0, height = 0;  // points
};
// None: the printer has no description.
std::optional<std::vector<PageSize>> ReadPageSizes(const PrintRecord& record);

std::vector<PageSize> ParsePageSizes(std::string_view description);

}  // namespace zv
