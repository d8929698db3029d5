// The order in which users come from one object to the next, as designers set it by hand.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

// The page's objects that users reach, one after the other. Until somebody has set the order by
// hand it follows their places.
std::vector<ObjectRef> ListEntryOrder(const LayoutEditor& editor);

// From then on the form keeps the order that was set.
void EnterNext(LayoutEditor& editor, ObjectKey first, ObjectKey next);
// These follow their places again.
void OrderByPlace(LayoutEditor& editor, const std::vector<ObjectKey>& keys);

}  // namespace zv
