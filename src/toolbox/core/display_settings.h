// Settings of forms, keys and printing. Plug-ins read and change them by number, so that all are
// 16-bit numbers; flags are 0 or 1.
#pragma once

#include <array>
#include <cstdint>

namespace zv {

enum DisplaySetting : int32_t {
  kShowsCustomDisplay = 0,
  // Each a key, its virtual code in the high byte and its character in the low one, and the
  // modifiers to it.
  kAddSubrecordKey = 3,
  kAcceptKey = 5,
  kCancelKey = 7,
  kMainWindowTop = 14,  // then left, bottom, right
  kKeepsPictureBackground = 34,
  kHidesPrintProgress = 35,
  kPrintOffsetH = 36,
  kPrintOffsetV = 37,
  kUsesShortCalendar = 38,  // of the platform, from 1904 to 2040
  kDisplaySettingCount = 46,
};
inline constinit std::array<int16_t, kDisplaySettingCount> gDisplaySettings{};

// Those of the machine, at start-up; also the digits that two-byte scripts count as numbers.
void InitDisplaySettings();
// Those of a database, when it is opened; also its sort mode.
void LoadDisplaySettings();

}  // namespace zv
