// Colour icons, and the check boxes and radio buttons that the grey looks make of them.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// In the icon's own size, at the top left of the frame. A null icon draws nothing. The last two
// answer an error when memory is short.
void DrawColorIcon(const Rect& frame, CIconHandle icon);
OSErr DrawColorIconEtched(const Rect& frame, CIconHandle icon);  // as disabled, on light grey
OSErr DrawColorIconShaded(const Rect& frame, CIconHandle icon, bool lighter);
// Scaled to the box.
enum class IconLook : int16_t { kNormal = 0, kSelected = 1, kDisabled = 2, kBitmapOnly = 3 };
void DrawColorIconIn(const Rect& box, CIconHandle icon, IconLook look = IconLook::kNormal);
// Its black is the colour of the interface's texts, its light and dark greys are the pure ones.
void PlotIconThemeGreys(const Rect& frame, CIconHandle icon);

struct CheckMark {
  int16_t value = 0;  // 0 off, 1 on; 2 neither, for check boxes with three states
  bool isGreyed = false;
  bool isRadioButton = false;
  bool hasThreeStates = false;
};
// At the left of the frame, vertically centred.
void DrawStateIcon(const Rect& frame, const CheckMark& mark);
// With its label, wrapped when it is too long.
void DrawFramedTextWithIcon(const Rect& frame, PView label, const CheckMark& mark, bool isFocused);
// A pair of radio buttons side by side.
void DrawFramedText(const Rect& frame, PView first, PView second, bool firstIsOn, bool isGreyed,
                    bool isFocused);

// What becomes free is painted in the port's background, or in that of the look's windows.
void ScrollRectInPort(const Rect& box, int16_t dh, int16_t dv, bool inLookColours);

}  // namespace zv
