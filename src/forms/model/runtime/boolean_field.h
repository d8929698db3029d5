// Boolean fields: a check box, or two radio buttons when the format has two labels. Each call
// stores what was chosen and runs the object's event; the object may be gone afterwards.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"

namespace zv {

class VFormObject_Control;

void ClickBooleanField(VFormObject_Control& object, Point press, int32_t event);
// The arrows and the space turn it over; the first letter of a label chooses that.
void TypeInBooleanField(VFormObject_Control& object, char key);

// A field that holds what is searched for has three states. Between the choice of a criterion
// (any, true, false) and the value of a check box (off, on, neither), either way.
constexpr int32_t SwapChoiceAndCheckValue(int32_t number) { return 2 - number; }

}  // namespace zv
