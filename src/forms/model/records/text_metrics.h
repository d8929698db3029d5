// Sizes of the text of form objects.
#pragma once

#include <cstdint>

#include "forms/model/records/form_record.h"

namespace zv {

// From one baseline to the next, at least 1.
int16_t LineHeight(const TextLook& text);

// In the current port, until it is changed again. See FontSaver.
void UseFontOf(const TextLook& text);

}  // namespace zv
