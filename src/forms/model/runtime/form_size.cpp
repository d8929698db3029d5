/*
 * Works out the window size for one page of a form. The base is a named size object or the extent
 * of all objects; the rule's values are added or replace it, and the limits of a resizable form
 * come last.
 */
#include <algorithm>

#include "forms/model/runtime/form_context.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int32_t kSmallestSize = 5, kMarginWithoutSizeObject = 5;

// Where the objects end, with their own scroll bars.
int32_t GetObjectsMaxRight(const FormChain& page) {
  // Starting at 1 gives even an empty page an extent.
  int32_t right = 1;
  for (const FormObjectRecord& record : page) {
    VFormObject* object = ObjectOf(&record);
    right =
        std::max(right, record.bounds.right + (object ? object->GetVerticalScrollBarWidth() : 0));
  }
  return right;
}

int32_t GetObjectsMaxBottom(const FormChain& page) {
  int32_t bottom = 1;
  for (const FormObjectRecord& record : page) {
    VFormObject* object = ObjectOf(&record);
    bottom = std::max(bottom,
                      record.bounds.bottom + (object ? object->GetHorizontalScrollBarHeight() : 0));
  }
  return bottom;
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
  const VFormContext::Size extent{GetObjectsMaxRight(page), GetObjectsMaxBottom(page)};
  if (!rule.sizeObject.IsEmpty()) {
    const FormObjectRecord* object = FindSizeObject(form, page);
    // A size object that is not on this page is replaced by the extent and 5 more. The rule's sign
    // does not count here: a right edge of 400 with 20 or -20 gives 420.
    const int32_t right = object ? object->bounds.right : extent.width + kMarginWithoutSizeObject;
    const int32_t bottom =
        object ? object->bounds.bottom : extent.height + kMarginWithoutSizeObject;
    size = {std::abs(rule.horizontal) + right, std::abs(rule.vertical) + bottom};
  } else {
    // Without a size object, a positive value is the width itself. Zero or less is a margin: -20
    // with an extent of 400 gives 420.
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
