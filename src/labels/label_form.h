// The form that a label prints in place of its elements.
#pragma once

#include <cstdint>

#include "labels/label.h"

namespace zv {

// Its number in the table now. 0: the label prints none, or the form is gone.
int16_t FindFormOfLabel(const Label& label, int16_t table);
// The user hears of a form that is gone, unless a method takes care of errors.
void TellMissingForm(const Label& label);

}  // namespace zv
