/*
 * Shows a menu of numbers and later reports the one picked, if the selection has moved since Show.
 */
#include "shell/preferences/setting_choice.h"

#include <utility>

#include "shell/dialogs.h"

namespace zv {

void SettingChoice::Show(DialogContext& dialog, NameChoice choice) {
  fNumbers = std::move(choice.numbers);
  fShown = choice.names.array.current;
  DefineDialogVariable(dialog, fVariable, std::move(choice.names), true);
}

std::optional<int16_t> SettingChoice::Changed(DialogContext& dialog) const {
  const int32_t element = GetDialogNumVariable(dialog, fVariable);
  // Elements count from 1, fNumbers from 0: element 2 yields fNumbers[1]; 0 yields none.
  const bool isOther = element != fShown && element >= 1 && element <= std::ssize(fNumbers);
  if (!isOther) return std::nullopt;
  return fNumbers[static_cast<size_t>(element) - 1];
}

}  // namespace zv
