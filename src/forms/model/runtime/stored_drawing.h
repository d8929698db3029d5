// Shapes, pictures and static texts of a form, in the current port.
#pragma once

#include <cstdint>

#include "forms/model/records/form_record.h"

namespace zv {

class VFormObject;

void DrawStoredObject(VFormObject& object);  // nothing for other kinds

// On paper a rectangle that is too low for a line of its text grows upwards.
void FitRectToOneLine(Rect& area, const TextLook& text);

}  // namespace zv
