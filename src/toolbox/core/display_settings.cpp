#include "toolbox/core/display_settings.h"

#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/stored_settings.h"

namespace zv {
namespace {

// The words of the first that exists: a preference, the program's own resource. Others stay.
template <size_t N>
void ReadWords(ResType type, int16_t preference, PreferencePlace place, int16_t (&words)[N]) {
  const OwnedHandle saved = ReadPrefResourceHandle(type, preference, place);
  for (const Handle source : {saved.get(), GetResource(type, 1)}) {
    if (!source) continue;
    ByteReader reader(*source, GetHandleSize(source));
    int16_t read[N];
    for (int16_t& word : read) word = reader.S16();
    if (!reader.Ok()) continue;
    std::copy(read, read + N, words);
    return;
  }
}

}  // namespace

void InitDisplaySettings() {
  int16_t zeros[2] = {'0', 0};
  ReadWords("ZRNT"_4, 1, kPreferencesFile, zeros);
  gSettings.zeroDigits[0] = static_cast<uint16_t>(zeros[0]);
  gSettings.zeroDigits[1] = static_cast<uint16_t>(zeros[1]);

  int16_t shortCalendar[1] = {0};
  ReadWords("SHDT"_4, 1, kPreferencesFile, shortCalendar);
  gDisplaySettings[kUsesShortCalendar] = shortCalendar[0];
}

void LoadDisplaySettings() {
  gSettings.sortMode = static_cast<SortMode>(ReadPrefShort("DICS"_4, -1, kSortByTables));
  gDisplaySettings[kHidesPrintProgress] = kHidesPrintProgressSetting.IsOn();
  gDisplaySettings[kShowsCustomDisplay] = kShowsCustomDisplaySetting.IsOn();

  constexpr int16_t kKeyModifiers = 0x1B00;
  int16_t keys[6] = {0x2C2F, 0x0300, 0x4C03, 0, 0x351B, 0};
  ReadWords("KEYS"_4, -1, kStructurePreferences, keys);
  for (int i : {1, 3, 5}) keys[i] &= kKeyModifiers;
  std::copy(std::begin(keys), std::end(keys), gDisplaySettings.begin() + kAddSubrecordKey);
}

}  // namespace zv
