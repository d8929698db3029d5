/*
 * Reads how pages are set up from resources. Each getter fetches its resource afresh through
 * Stored and walks it once with a ByteReader, so the order of the reads is the layout of the
 * resource. Where the preferences or the menu strip style are missing, the defaults of the structs
 * stay.
 */
#include "chart/editor/page_preferences.h"

#include <string>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

// Of a resource that belongs to pages. Empty: it is missing.
std::string_view Stored(ResType type, int16_t id = 14500) {
  const Handle stored = GetResource(type, id);
  return stored ? std::string_view(*stored, static_cast<size_t>(GetHandleSize(stored)))
                : std::string_view();
}

}  // namespace

PagePreferences GetPagePreferences() {
  constexpr uint16_t kSmallAreasAreButtons = 0x10, kFramesTakeTouched = 0x8000;
  constexpr size_t kSuffixWidth = 16;
  PagePreferences preferences;
  if (const std::string_view stored = Stored("DPRF"_4); !stored.empty()) {
    ByteReader bytes(stored);
    preferences.smallAreasAreButtons = bytes.U16() & kSmallAreasAreButtons;
    preferences.windowSuffix = bytes.PStringSlot(kSuffixWidth);
    preferences.framesTakeTouched = bytes.U16() & kFramesTakeTouched;
  }
  if (const std::string_view stored = Stored("Tmpl"_4); !stored.empty()) {
    ByteReader bytes(stored);
    for (bool& option : preferences.usesServerFiles) option = bytes.U8() != 0;
  }
  return preferences;
}

MenuStripStyle GetMenuStripStyle() {
  const std::string_view stored = Stored("MSTL"_4);
  if (stored.empty()) return {};
  ByteReader bytes(stored);
  MenuStripStyle style;
  style.height = bytes.S16();
  // The stored flag is inverted: 0 asks for the large font.
  style.usesLargeFont = bytes.S16() == 0;
  style.size = bytes.S16();
  style.spacing = bytes.S16();
  style.baseline = bytes.S16();
  bytes.Skip(2);
  style.face = bytes.U8();
  return style;
}

uint8_t GetPageSign(PageSign sign) {
  ByteReader bytes(Stored("CHR#"_4, 14510));
  const size_t count = bytes.U16(), place = static_cast<size_t>(sign);
  if (place > count) return 0;
  // Signs are counted from 1 and take a byte each: for kBeforeTable, 4, three bytes behind the
  // count are skipped and the fourth is the sign.
  bytes.Skip(place - 1);
  return bytes.U8();
}

}  // namespace zv
