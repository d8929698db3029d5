// What the formulas that users type may call. Without it, whoever may search could run any command
// and any method.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "lang/tokens/vocabulary.h"
#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/run_state.h"

namespace zv {

class ACommandEnabler final : public VObject {
 public:
  // Settings of the database lift all limits: for everybody, or for the Designer and the
  // Administrator.
  static bool IsUnrestricted();

  // The lists alone, for formulas that came from elsewhere.
  bool IsCommandListed(int16_t command) const;
  bool IsRoutineListed(PView method) const;  // a project method

  bool IsCommandAllowed(int16_t command) const {
    return IsCommandListed(command) || IsUnrestricted();
  }
  bool IsThemeAllowed(const CommandTheme& theme) const;  // any of its commands is
  bool IsRoutineAllowed(PView method) const { return IsRoutineListed(method) || IsUnrestricted(); }

  // The methods that are allowed. Nothing: no list is set, and none is.
  using Methods = std::optional<std::vector<PStr<255>>>;
  void SetTable(Methods methods);
  const Methods& Table() const { return *fMethods; }

 private:
  friend ACommandEnabler& GetFormulaCommandEnabler();
  ACommandEnabler();

  std::vector<int16_t> fCommands;
  SharedSetting<Methods> fMethods;
};

// Those that an 'EnCm' of the program names.
std::vector<int16_t> CommandsOfList(int16_t id);

// The program has one. What methods allow lasts until their database closes.
ACommandEnabler& GetFormulaCommandEnabler();

}  // namespace zv
