// Presses of buttons: what the mouse does over them, and what their variables hold then.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

class VFormObject;
class VFormObject_Control;

// Each answers whether the press counts. Disabled objects take none. `press` is in the window.
bool TrackButton(VFormObject_Control& object, Point press);
bool TrackCheckBox(VFormObject_Control& object, Point press);
bool TrackRadioButton(VFormObject_Control& object, Point press);
bool TrackButtonGrid(VFormObject_Control& object, Point press);  // counts on another cell
// Objects that are invisible, or a picture that lights up.
enum class PressedBy : bool { kMouse, kKeyboard };
bool TrackHighlightButton(VFormObject_Control& object, PressedBy by);
bool TrackRadioPicture(VFormObject_Control& object, PressedBy by);
// In the highlight colour where the area has a plain ground. A second call takes it back.
void InvertHighlightArea(VFormObject_Control& object);

void FlashButton(VFormObject_Control& object);  // as if it was pressed

// What is on only while its methods run.
bool IsMomentaryControl(VFormObject& object);

}  // namespace zv
