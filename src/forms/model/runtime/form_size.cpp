#include <algorithm>

#include "forms/model/runtime/form_context.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int32_t kSmallestSize = 5, kMarginWithoutSizeObject = 5;

// Where the objects end, with their own scroll bars.
VFormContext::Size ExtentOf(const FormChain& page) {
  VFormContext::Size extent{1, 1};
  for (const FormObjectRecord& record : page) {
    const Rect& bounds = record.bounds;
    int32_t right = bounds.right, bottom = bounds.bottom;
    if (record.kind == kLineObject) {
      right = std::max(bounds.left, bounds.right);
      bottom = std::max(bounds.top, bounds.bottom);
    } else if (VFormObject* object = ObjectOf(&record)) {
      right += object->GetVerticalScrollBarWidth();
      bottom += object->GetHorizontalScrollBarHeight();
    }
    extent.width = std::max(extent.width, right);
    extent.height = std::max(extent.height, bottom);
  }
  return extent;
}

const FormObjectRecord* FindSizeObject(const FormPageTable& form, const FormChain& page) {
  for (const FormObjectRecord& record : page) {
    if (CompareKeyStrings(record.name, form.size.sizeObject) == kTextsEqual) return &record;
  }
  return nullptr;
}

}  // namespace

VFormContext::Size ComputeFormWindowSize(const FormPageTable& form, const FormChain& page) {
  const FormSizeRule& rule = form.size;
  VFormContext::Size size{kSmallestSize, kSmallestSize};
  const VFormContext::Size extent = ExtentOf(page);
  if (!rule.sizeObject.IsEmpty()) {
    const FormObjectRecord* object = FindSizeObject(form, page);
    const int32_t right = object ? object->bounds.right : extent.width + kMarginWithoutSizeObject;
    const int32_t bottom =
        object ? object->bounds.bottom : extent.height + kMarginWithoutSizeObject;
    size = {std::abs(rule.horizontal) + right, std::abs(rule.vertical) + bottom};
  } else {
    size.width = rule.horizontal > 0 ? rule.horizontal : extent.width - rule.horizontal;
    size.height = rule.vertical > 0 ? rule.vertical : extent.height - rule.vertical;
  }
  if (rule.isResizable && !rule.hasFixedWidth)
    size.width = std::clamp<int32_t>(size.width, rule.minimumWidth, rule.maximumWidth);
  if (rule.isResizable && !rule.hasFixedHeight)
    size.height = std::clamp<int32_t>(size.height, rule.minimumHeight, rule.maximumHeight);
  return size;
}

}  // namespace zv
