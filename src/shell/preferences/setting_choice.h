// A pop-up menu of the preferences whose elements stand for numbers.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "data/structure/chooser_names.h"

namespace zv {

struct DialogContext;

class SettingChoice {
 public:
  explicit SettingChoice(const char* variable) : fVariable(variable) {}

  void Show(DialogContext& dialog, NameChoice choice);
  // None: the user has left it alone. So a stored number that the menu lacks stays.
  std::optional<int16_t> Changed(DialogContext& dialog) const;

 private:
  const char* const fVariable;
  std::vector<int16_t> fNumbers;
  int32_t fShown = 0;  // the element that was selected first
};

}  // namespace zv
