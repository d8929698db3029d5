#include "chart/editor/page_preferences.h"

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/files/resources.h"

namespace zv {

PagePreferences GetPagePreferences() {
  constexpr int16_t kPreferences = 14500;
  constexpr uint16_t kSmallAreasAreButtons = 0x10, kFramesTakeTouched = 0x8000;
  constexpr size_t kReserved = 16;
  const Handle stored = GetResource("DPRF"_4, kPreferences);
  if (!stored) return {};
  ByteReader bytes(*stored, static_cast<size_t>(GetHandleSize(stored)));
  PagePreferences preferences;
  preferences.smallAreasAreButtons = bytes.U16() & kSmallAreasAreButtons;
  bytes.Skip(kReserved);
  preferences.framesTakeTouched = bytes.U16() & kFramesTakeTouched;
  return preferences;
}

}  // namespace zv
