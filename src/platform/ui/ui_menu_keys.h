// The keys that menus use.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

// Whether an item of the bar has this one, also if it can't be chosen at the moment.
bool IsMenuKey(const EventRecord& event);

}  // namespace zv
