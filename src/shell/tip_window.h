// The help tip: a text beside what it explains. It goes when the mouse leaves that, at a click or a
// key, and after a while.
#pragma once

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

inline bool gTipsAreAllowed = true;

enum class TipOf : bool { kMouse, kCaret };  // what it belongs to: the mouse may be elsewhere
void ShowTip(PView text, const Rect& beside, TipOf belongsTo = TipOf::kMouse);  // global
void ShowTipBeside(PView text, const Rect& local, TipOf belongsTo = TipOf::kMouse);
void CloseTip();

}  // namespace zv
