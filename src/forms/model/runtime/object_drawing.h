// Controls that are drawn from their records and values, without an editor, in the current port.
// They leave its font and colours changed.
#pragma once

namespace zv {

class VFormObject_Control;

// Fields and variables that show a text, a picture or a Boolean. Without the value: their ground.
void DrawRunTimeObject(VFormObject_Control& object, bool withValue);

// All other display types, without their border.
void DrawActiveObjectRecord(VFormObject_Control& object);

}  // namespace zv
