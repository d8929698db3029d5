#include "toolbox/screen/help_tip.h"

#include "toolbox/core/startup.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr int16_t kShowTip = -305;  // negative: called by the toolbox

bool gWaits = true;

}  // namespace

void SetTipFlag(bool waits) { gWaits = waits; }
bool GetTipFlag() { return gWaits; }

void ShowHelpTip(const VString& text, const Rect& frame, const Point* place) {
  HostCallBlock block{};
  block.long1 = reinterpret_cast<intptr_t>(&frame);
  block.long5 = "TIPS"_4;  // the text is in `text`, which has more room than `name`
  text.ToPString(block.text);
  if (place) {
    block.long2 = "WHER"_4;
    block.long3 = place->h;
    block.long4 = place->v;
  }
  CallHost(kShowTip, block);
}

}  // namespace zv
