// What the user chooses in the list of tables: a table, and perhaps one of its forms.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/base/types.h"

namespace zv {

enum class FormUse : bool { kInput, kOutput };
struct FormChoice {
  FormUse use;
  int16_t form;  // its id: others may delete forms while the menu is open
};

// In a menu at a global point. None: the user chose nothing.
std::optional<FormChoice> AskForForm(int16_t table, FormUse use, Point place);

// The user environment turns to the table, unless what is being entered can't be left. The form
// becomes the table's usual one.
void ShowChosenTable(int16_t table, const std::optional<FormChoice>& form);

}  // namespace zv
