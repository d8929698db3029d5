/*
 * Keeps one handler for a look in a table filled at start-up, and answers questions about colours
 * and fonts from that of the current look. Until a handler is there, colours come from a fixed
 * list and fonts are refused.
 */
#include "toolbox/core/look_handler.h"

#include <array>

#include "toolbox/core/settings.h"

namespace zv {
namespace {

constexpr int32_t kLastLook = 7;
std::array<std::unique_ptr<VLookHandler>, kLastLook + 1> gHandlers;  // none is number 0

constexpr int32_t kGrey = 0x010101;
constexpr int32_t kColours[] = {255 * kGrey, 230 * kGrey, 204 * kGrey, 179 * kGrey, 153 * kGrey,
                                128 * kGrey, 104 * kGrey, 77 * kGrey,  52 * kGrey,  26 * kGrey,
                                0,           0x0000FF,    0x00FF00,    0xFF0000,    0x00FFFF,
                                0xFF0FFF,    0xFFFF00};

}  // namespace

VLookHandler* GetLookHandler(int32_t look) {
  // Look 0 or 9 gives the entry of look 6, which may itself be null.
  return gHandlers[look < 1 || look > kLastLook ? kThemeLook : look].get();
}

VLookHandler* GetCurrentLookHandler() { return GetLookHandler(gSettings.look); }

void SetLookHandler(int32_t look, std::unique_ptr<VLookHandler> handler) {
  // Unlike the lookup, this doesn't fall back to the theme: a number outside the table throws
  // std::out_of_range.
  gHandlers.at(look) = std::move(handler);
}

int32_t GetDefaultColor(int32_t role) {
  if (VLookHandler* look = GetCurrentLookHandler()) return look->GetColor(role);
  return role < 0 || role >= static_cast<int32_t>(std::size(kColours)) ? -1 : kColours[role];
}

bool GetLookFont(int32_t role, VString& name, int16_t& size, bool& bold, bool& italic) {
  VLookHandler* look = GetCurrentLookHandler();
  return look && look->GetFont(role, name, size, bold, italic);
}

}  // namespace zv
