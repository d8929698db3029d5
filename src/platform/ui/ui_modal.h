// The loop of the platform's own dialogs.
#pragma once

#include <functional>

#include "platform/ui/ui_types.h"

namespace zv {

// Serves the window until `isDone`; the user can also move it and change its size. Presses outside
// beep, requests to quit or to open documents wait until the end. `others` gets what no handler
// took, and null events while nothing happens.
void UiRunModal(WindowRef window, const std::function<bool()>& isDone,
                const std::function<void(EventRecord& record)>& others = {});

}  // namespace zv
