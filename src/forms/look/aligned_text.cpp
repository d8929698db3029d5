#include "forms/look/aligned_text.h"

#include "forms/look/look_context.h"
#include "platform/ui/theme_text.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

// Forms that are turned around as a whole have had their alignments exchanged already.
bool TextsStandRight() { return GetIntlMgr()->IsRightToLeft() && !gSettings.formsRunRightToLeft; }

int32_t BoxAlignmentOf(int16_t justification) {
  switch (justification) {
    case kJustifyCenter: return kAlignCenter;
    case kJustifyRight: return kAlignEnd;
    case kJustifyDefault: return TextsStandRight() ? kAlignEnd : kAlignStart;
    default: return kAlignStart;
  }
}

}  // namespace

int16_t AlignmentToJustification(int16_t alignment) {
  switch (alignment) {
    case kJustRight: return kJustifyRight;
    case kJustCentre: return kJustifyCenter;
    case kJustOfSystem: return TextsStandRight() ? kJustifyRight : kJustifyLeft;
    default: return kJustifyLeft;
  }
}

void DrawAlignedText(const VString& text, const Rect& area, int16_t justification,
                     bool singleLine) {
  DrawTextValueInRect(nullptr, text, VRect({area.top, area.left}, {area.bottom, area.right}),
                      {.horizontal = BoxAlignmentOf(justification), .singleLine = singleLine});
}

}  // namespace zv
