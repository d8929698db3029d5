/*
 * Decides which commands and project methods a typed formula may call. Commands come from a
 * resource read once, methods from a list set while the database runs, and the settings of
 * IsUnrestricted can override both.
 */
#include "lang/tokens/command_enabler.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/core/text_compare.h"
#include "users/access/access_tests.h"

namespace zv {

bool ACommandEnabler::IsUnrestricted() {
  return kFreeFormulasSetting.IsOn() ||
         (kFreeDesignerFormulasSetting.IsOn() && IsCurrentUserDesignerOrAdmin());
}

// Commands 8 to 25 stand in when the resource is missing or empty, so the list is never empty.
ACommandEnabler::ACommandEnabler() {
  constexpr int16_t kAllowedCommands = 129, kFirst = 8, kLast = 25;
  fCommands = CommandsOfList(kAllowedCommands);
  if (!fCommands.empty()) return;
  for (int16_t command = kFirst; command <= kLast; ++command) fCommands.push_back(command);
}

bool ACommandEnabler::IsCommandListed(int16_t command) const {
  return std::ranges::find(fCommands, command) != fCommands.end();
}

// A theme without commands isn't allowed, even when all limits are lifted.
bool ACommandEnabler::IsThemeAllowed(const CommandTheme& theme) const {
  return std::ranges::any_of(theme.commands,
                             [this](int16_t command) { return IsCommandAllowed(command); });
}

// While no list is set, no method counts as listed.
bool ACommandEnabler::IsRoutineListed(PView method) const {
  const auto isIt = [method](const PStr<255>& name) { return AreTextsEqual(PView(name), method); };
  const Methods& allowed = *fMethods;
  return allowed && std::ranges::any_of(*allowed, isIt);
}

void ACommandEnabler::SetTable(Methods methods) {
  ForThisRun(fMethods.Change()) = std::move(methods);
}

std::vector<int16_t> CommandsOfList(int16_t id) {
  std::vector<int16_t> commands;
  if (const Handle list = GetResource("EnCm"_4, id)) {
    ByteReader reader(*list, static_cast<size_t>(GetHandleSize(list)));
    while (reader.Left() >= sizeof(int16_t)) commands.push_back(reader.S16());
  }
  return commands;
}

// Made at the first call, which is also when the command list is read.
ACommandEnabler& GetFormulaCommandEnabler() {
  static ACommandEnabler enabler;
  return enabler;
}

}  // namespace zv
