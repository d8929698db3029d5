/*
 * Lets the web server's settings be read and changed as parameters of the database. A handler gets
 * a value to set, or none when it is only asked. Depending on the parameter, a change goes into
 * the running gWebSettings, into the stored preferences or into both, and the answer to a change
 * may be the old value. InstallWebParameters ties the parameter numbers to their handlers.
 */
#include "web/server/web_parameters.h"

#include <algorithm>
#include <limits>

#include "net/link/database_parameters.h"
#include "toolbox/core/preferences.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

constexpr int16_t kSettingId = -101, kMostIdleId = -102, kMostProcessesId = -103;
constexpr int32_t kAny = std::numeric_limits<int32_t>::max();

// A setting that is held within limits and takes effect at once.
template <auto kSetting, OSType kType, int16_t kId, int32_t kLeast, int32_t kMost>
int32_t Number(std::optional<int32_t> value) {
  int32_t& setting = gWebSettings.*kSetting;
  // Asking also takes the stored preference over into the running setting.
  if (!value) return setting = ReadPrefLong(kType, kId, setting);
  const int32_t before = setting;
  // Values out of range move to the nearest limit: 5000 for the largest request becomes 100000.
  setting = std::clamp(*value, kLeast, kMost);
  ChoosePrefLong(kType, kId, setting);
  return before;
}

// Only when the settings are read again.
int32_t MostProcesses(std::optional<int32_t> value) {
  if (!value) return ReadPrefLong("wprs"_4, kMostProcessesId, gWebSettings.maximumProcesses);
  // The running server keeps its number; 5 is stored as 10. Asking gives the stored number,
  // setting answers with the running one.
  ChoosePrefLong("wprs"_4, kMostProcessesId, std::clamp(*value, 10, 32000));
  return gWebSettings.maximumProcesses;
}

int32_t Port(std::optional<int32_t> value) {
  constexpr uint16_t kUsualPort = 80;
  const uint16_t before = gWebSettings.port;
  if (value) {
    // Only the lower 16 bits count: 70000 becomes 4464, and 0 chooses the usual port.
    const auto port = static_cast<uint16_t>(*value);
    gWebSettings.port = port == 0 ? kUsualPort : port;
    ChoosePrefLong("wcpt"_4, kSettingId, gWebSettings.port);
  }
  return before;
}

int32_t Address(std::optional<int32_t> value) {
  uint8_t bytes[4]{};  // the lowest comes first
  if (value) {
    const auto address = gWebSettings.address = static_cast<uint32_t>(*value);
    // 0x7F000001 is stored as the bytes 01 00 00 7F.
    for (int i = 0; i < 4; ++i) bytes[i] = static_cast<uint8_t>(address >> 8 * i);
    ChoosePrefResource("webl"_4, kSettingId, bytes, sizeof bytes);
  }
  // After a change this is the new address, not the one before.
  return static_cast<int32_t>(gWebSettings.address);
}

int32_t DatabaseLog(std::optional<int32_t> value) {
  constexpr int16_t kDatabaseId = -1;
  if (!value) return ReadPrefLong("wlog"_4, kDatabaseId, 0);
  // 1 is stored as on and other values as off. The running settings are not touched.
  ChoosePrefLong("wlog"_4, kDatabaseId, *value == 1);
  return 0;
}

int32_t ClientLog(std::optional<int32_t> value) {
  const bool before = gWebSettings.writesLog;
  // Asking can switch the running setting, too, as it takes over what is stored.
  gWebSettings.writesLog = value ? *value == 1 : ReadPrefLong("wlog"_4, kSettingId, 0) != 0;
  if (!value) return gWebSettings.writesLog;
  ChoosePrefLong("wlog"_4, kSettingId, gWebSettings.writesLog);
  return before;
}

}  // namespace

void InstallWebParameters() {
  RegisterDatabaseParameter(kFewestWebProcessesParameter,
                            Number<&WebSettings::minimumIdle, "wprs"_4, kSettingId, 0, 32767>);
  RegisterDatabaseParameter(kMostIdleWebProcessesParameter,
                            Number<&WebSettings::maximumIdle, "wprs"_4, kMostIdleId, 0, 32767>);
  RegisterDatabaseParameter(
      kLargestWebRequestParameter,
      Number<&WebSettings::maximumRequest, "rmax"_4, kSettingId, 100000, kAny>);
  RegisterDatabaseParameter(kWebCharactersParameter,
                            Number<&WebSettings::characterSet, "cset"_4, kSettingId, -kAny, kAny>);
  RegisterDatabaseParameter(kMostWebProcessesParameter, MostProcesses);
  RegisterDatabaseParameter(kWebPortParameter, Port);
  RegisterDatabaseParameter(kWebAddressParameter, Address);
  RegisterDatabaseParameter(kDatabaseWebLogParameter, DatabaseLog);
  RegisterDatabaseParameter(kClientWebLogParameter, ClientLog);
}

}  // namespace zv
