/*
 * Answers and changes numbered settings by looking up a routine for the selector and, where there
 * is none, asking the server. The routines here serve the network and the toolbox; other rooms can
 * enter theirs in the same table. A routine gets no value when the setting is only read.
 */
#include "net/link/database_parameters.h"

#include <map>

#include "net/components/network_call.h"
#include "net/components/network_options.h"
#include "net/link/connection_hold.h"
#include "net/link/request_link.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/stored_settings.h"

namespace zv {
namespace {

std::map<int32_t, ParameterRoutine>& Routines() {
  // Made at the first call, so a room may register at any time, even during static initialisation.
  static std::map<int32_t, ParameterRoutine> routines;
  return routines;
}

int32_t NetworkTimeout(std::optional<int32_t> minutes) {
  constexpr int32_t kSecondsPerMinute = 60;
  const int32_t before = kNetworkTimeoutSetting.Read();
  // A negative number changes nothing but still gets the answer. With 5, the setting stores 5
  // minutes and the network gets 300 seconds.
  if (minutes && *minutes >= 0) {
    kNetworkTimeoutSetting.Write(*minutes);
    SetNetworkTimeout(*minutes * kSecondsPerMinute);
  }
  return before;
}

int32_t NoDelay(std::optional<int32_t> isOn) {
  const LinkState& owner = ConnectionOwner();
  const intptr_t session = owner.connection ? owner.connection->Session() : 0;
  if (isOn) SetNoDelay(session, *isOn != 0);
  bool answer = false;
  // Read back after the change, so the answer is the state now in force, not the one before; an
  // error counts as off.
  return GetNoDelay(session, answer) == 0 && answer;
}

int32_t NetworkPoll(std::optional<int32_t> microseconds) {
  if (microseconds) SetNetworkIdleInterval(*microseconds);
  return GetNetworkIdleInterval();
}

int32_t RealDigits(std::optional<int32_t> digits) {
  if (!digits) return gSettings.realNoiseDigits;
  gSettings.realNoiseDigits = static_cast<int16_t>(*digits);
  return 0;
}

int32_t InterfaceStyle(std::optional<int32_t> style) {
  constexpr int16_t kStructureSetting = -1;
  if (!style) return ReadPrefLong("RTOL"_4, kStructureSetting, 0);
  ChoosePrefLong("RTOL"_4, kStructureSetting, *style);
  return 0;
}

}  // namespace

int32_t DatabaseParameter(int16_t table, int32_t selector, std::optional<int32_t> value) {
  if (const auto found = Routines().find(selector); found != Routines().end()) {
    const int32_t answer = found->second(value);
    // The scheduler's value is kept in both places: its routine runs first, then the server gets
    // the same request and gives the answer.
    if (selector != kSchedulerParameter) return answer;
  }
  return value ? SetServerParameter(table, selector, *value) : ServerParameter(table, selector);
}

void RegisterDatabaseParameter(DatabaseParameterSelector selector, ParameterRoutine routine) {
  // A second routine for the same selector replaces the first.
  Routines()[selector] = routine;
}

void InstallDatabaseParameters() {
  RegisterDatabaseParameter(kNetworkTimeoutParameter, NetworkTimeout);
  RegisterDatabaseParameter(kNoDelayParameter, NoDelay);
  RegisterDatabaseParameter(kNetworkPollParameter, NetworkPoll);
  RegisterDatabaseParameter(kRealDigitsParameter, RealDigits);
  RegisterDatabaseParameter(kInterfaceStyleParameter, InterfaceStyle);
}

}  // namespace zv
