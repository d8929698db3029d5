/*
 * Translates the loop's sleep settings between three forms: the record kept as a resource, the
 * single number of a database parameter, and the 256ths of a tick in which the scheduler counts.
 * When a database opens, the stored record is decoded and handed to the scheduler. Presets are
 * recognised by comparing all values, so equal numbers count as the preset wherever they came
 * from.
 */
#include "lang/interp/scheduler/scheduler_settings.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_manager.h"
#include "net/link/database_parameters.h"
#include "net/link/request_link.h"

namespace zv {
namespace {

constexpr int16_t kClientId = 3;
constexpr int16_t kDefaultPreset = 1;
constexpr int16_t kSleepUnit = 256;  // of a tick
constexpr SchedulerSettings kPresets[] = {{0, 256, 4096}, {0, 0, 256}, {5, 0, 256}};
// Records without a preset number may hold these values, 0, 8 and 0 ticks; they count as preset 1
// and so get its present sleep of 256 instead of 2048.
constexpr SchedulerSettings kOldPreset1 = {0, 0, 2048};

struct StoredSettings {
  be16 eventInterval;  // ticks
  be16 maximumSleep;   // ticks
  be16 busySleep;      // ticks
  be16 preset;         // and 1; 0: not recorded
  uint8_t filler[18];
};
static_assert(sizeof(StoredSettings) == 26);

int16_t IdOrClients(int16_t id) { return id < 0 ? kClientId : id; }

int16_t SleepUnits(int16_t ticks) { return static_cast<int16_t>(ticks * kSleepUnit); }

int16_t MatchOldSchedulerPreset(const SchedulerSettings& settings) {
  return settings == kOldPreset1 ? kDefaultPreset : MatchSchedulerPreset(settings);
}

SchedulerSettings Decode(const StoredSettings& stored) {
  const SchedulerSettings own{.eventInterval = std::clamp<int16_t>(stored.eventInterval, 0, 60),
                              .busySleep = SleepUnits(stored.busySleep),
                              .maximumSleep = SleepUnits(stored.maximumSleep)};
  // Stored numbers are one higher than presets, so 1 to 3 mean presets 0 to 2, and 4 means that
  // the record's own ticks count.
  int16_t preset = static_cast<int16_t>(stored.preset - 1);
  if (stored.preset <= 0) preset = MatchOldSchedulerPreset(own);
  return preset == kOwnSchedulerPreset ? own : SchedulerPresetTicks(preset);
}

}  // namespace

SchedulerSettings SchedulerPresetTicks(int16_t preset) {
  if (preset < 0 || preset >= std::ssize(kPresets)) return {0, 0, 0};
  return kPresets[preset];
}

SchedulerSettings DecodeSchedulerSetting(int32_t code) {
  constexpr int kLongestInterval = 20, kLongestSleep = 100;
  // From -3 to -1, adding the 3 presets gives 0 to 2.
  if (code >= -std::ssize(kPresets) && code < 0)
    return SchedulerPresetTicks(static_cast<int16_t>(code + std::ssize(kPresets)));
  const auto part = [code](int shift, int most) {
    return static_cast<int16_t>(std::min(code >> shift & 0x7F, most));
  };
  // For 0x00020A05 the interval is 5 ticks, the longest sleep 10 ticks or 2560, and the busy sleep
  // 2 ticks or 512. The limit of 100 ticks gives 25600, which still fits 16 bits.
  const int16_t maximumSleep = SleepUnits(part(8, kLongestSleep));
  return {.eventInterval = part(0, kLongestInterval),
          .busySleep = std::min(SleepUnits(part(16, kLongestSleep)), maximumSleep),
          .maximumSleep = maximumSleep};
}

int16_t MatchSchedulerPreset(const SchedulerSettings& settings) {
  const auto* found = std::ranges::find(kPresets, settings);
  // Without a match the search stops at the end of the array, and the difference is 3, which is
  // kOwnSchedulerPreset.
  return static_cast<int16_t>(found - kPresets);
}

int16_t LoadSchedulerSetting(int16_t id, SchedulerSettings& settings) {
  const Handle stored = GetPseudoResource("schd"_4, IdOrClients(id));
  const bool isThere = stored && GetHandleSize(stored) >= Size{sizeof(StoredSettings)};
  // A record that is too short is treated like a missing one, so the settings are filled in either
  // way.
  settings = isThere ? Decode(*HPtr<StoredSettings>(stored)) : kPresets[kDefaultPreset];
  return isThere ? int16_t{0} : PseudoResError();
}

int16_t WriteSchedulerPrefs(int16_t id, const SchedulerSettings& settings) {
  StoredSettings stored{};
  stored.eventInterval = settings.eventInterval;
  // The record holds whole ticks; the division drops fractions.
  stored.maximumSleep = static_cast<int16_t>(settings.maximumSleep / kSleepUnit);
  stored.busySleep = static_cast<int16_t>(settings.busySleep / kSleepUnit);
  stored.preset = static_cast<int16_t>(MatchSchedulerPreset(settings) + 1);
  return PutPseudoResource(BytesOf(stored), "schd"_4, IdOrClients(id)) ? int16_t{0}
                                                                       : PseudoResError();
}

void InstallSchedulerParameter() {
  RegisterDatabaseParameter(kSchedulerParameter, [](std::optional<int32_t> code) {
    if (code) SetSchedulerSettings(DecodeSchedulerSetting(*code));
    return 0;  // what the server says is the answer
  });
}

void UseStoredSchedulerSettings() {
  SchedulerSettings settings;
  // After another error nothing is written; the default is just used.
  if (LoadSchedulerSetting(kClientId, settings) == kPseudoResNotFound)
    WriteSchedulerPrefs(kClientId, settings);
  SetSchedulerSettings(settings);
}

}  // namespace zv
