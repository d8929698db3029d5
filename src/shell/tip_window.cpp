/*
 * Shows one help tag beside a rectangle, given in global or in the current port's coordinates,
 * unless tips are off.
 */
#include "shell/tip_window.h"

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_dialogs.h"

namespace zv {

void ShowTip(PView text, const Rect& beside, TipOf belongsTo) {
  if (!gTipsAreAllowed) return;
  HMHelpContentRec content;
  content.absHotRect = beside;
  content.staysWithoutMouse = belongsTo == TipOf::kCaret;
  content.minimum.contentType = "pstr"_4;
  PBuffer(content.minimum.text).Assign(text);
  HMDisplayTag(&content);
}

void ShowTipBeside(PView text, const Rect& local, TipOf belongsTo) {
  Rect beside = local;
  Point corner{};
  // The port's zero point gives the distance: if it lies at 100 across, a local left of 10 becomes
  // 110.
  LocalToGlobal(&corner);
  OffsetRect(&beside, corner.h, corner.v);
  ShowTip(text, beside, belongsTo);
}

void CloseTip() { HMHideTag(); }

}  // namespace zv
