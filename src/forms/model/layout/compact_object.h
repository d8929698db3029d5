#pragma once

#include <memory>

#include "data/assets/compact_element.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

// The object that an older form describes by this element, with what older versions meant by it.
std::unique_ptr<LayoutObject> MakeCompactObject(const CompactElement& element);

}  // namespace zv
