#include "toolbox/core/display_attributes.h"

#include <cstring>

#include "toolbox/core/last_error.h"

namespace zv {
namespace {

DisplayAttributes Defaults() {
  DisplayAttributes attributes{};
  attributes.choiceList = attributes.requiredList = attributes.excludedList = -1;
  attributes.maximumType = attributes.minimumType = DisplayAttributes::kNoLimit;
  attributes.enterable = 1;
  return attributes;
}

bool SaysNothing(const DisplayAttributes& a) {
  return a.choiceList == -1 && a.requiredList == -1 && a.excludedList == -1 && !a.hasChoiceList &&
         !a.filler6 && !a.verticalScrollBar && !a.horizontalScrollBar &&
         a.maximumType == DisplayAttributes::kNoLimit &&
         a.minimumType == DisplayAttributes::kNoLimit && a.enterable && a.defaultValue[0] == 0 &&
         a.filterLength == 0;
}

}  // namespace

OwnedHandle NewDisplayAttributes() {
  OwnedHandle handle = NewHandleErr(sizeof(DisplayAttributes));
  if (handle) *HPtr<DisplayAttributes>(handle.get()) = Defaults();
  return handle;
}

OSErr DisposeDefaultDisplayAttributes(Handle& variable) {
  if (!variable || GetHandleSize(variable) < static_cast<Size>(sizeof(DisplayAttributes)) ||
      !SaysNothing(*HPtr<DisplayAttributes>(variable))) {
    return 0;
  }
  return DisposeHandleVar(variable);
}

}  // namespace zv
