// The menu of all processes, for those who design the database.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

// Opens under a click with Command, Option and Control. False: it is an ordinary click.
bool ShowProcessPopupMenu(const EventRecord& event, WindowRef clicked);

}  // namespace zv
