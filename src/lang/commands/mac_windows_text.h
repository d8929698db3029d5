// Texts for documents of other platforms.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace zv {

// Every character above 127 has one of its own in the other set, which stands for nothing there if
// the set lacks it; so texts come back as they were.
uint8_t MacToWindowsCharacter(uint8_t character);
uint8_t WindowsToMacCharacter(uint8_t character);

// Line ends and "…" are those of the platform. Both cut what is longer than texts can be.
std::string MacToWindowsText(std::string_view text);
std::string WindowsToMacText(std::string_view text);

}  // namespace zv
