// Presses of buttons: what the mouse does over them, and what their variables hold then.
#pragma once

#include "platform/draw_types.h"

namespace zv {

class VFormObject;
class VFormObject_Control;

// Each answers whether the press counts. Disabled objects take none. `press` is in the window.
bool TrackButton(VFormObject_Control& object, Point press);
bool TrackCheckBox(VFormObject_Control& object, Point press);
bool TrackRadioButton(VFormObject_Control& object, Point press);
bool TrackButtonGrid(VFormObject_Control& object, Point press);
// Objects that are invisible, or a picture that lights up.
enum class PressedBy : bool { kMouse, kKeyboard };
bool TrackHighlightButton(VFormObject_Control& object, PressedBy by);
bool TrackRadioPicture(VFormObject_Control& object, PressedBy by);
bool ClickBooleanField(VFormObject_Control& object, Point press);

void FlashButton(VFormObject_Control& object);    // as if it was pressed
void SelectInGroup(VFormObject_Control& object);  // of radio buttons; the others go off
VFormObject* FindRadioByKey(VFormObject_Control& object, bool backwards);  // null: it is alone

// What is on only while its methods run.
bool IsMomentaryControl(VFormObject& object);

}  // namespace zv
