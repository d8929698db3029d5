// Services that the application gives by selector: processes of its language and their events.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// A process of the language with a name, which ends when `main` returns. It may begin later. 0:
// there is no application, or no room.
ProcessNumber StartLanguageProcess(void (*main)(), PView name, int32_t stackBytes);

// The next event of the running process, after so many ticks at most. False, and a null event:
// none came.
bool GetProcessEvent(uint16_t mask, int32_t ticks, EventRecord& event);
// Whether a dialog of the process took it.
bool OfferEventToDialogs(EventRecord& event);

void SetProcessOfWindow(WindowRef window, ProcessNumber process);

}  // namespace zv
