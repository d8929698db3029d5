/*
 * Looks at the next key press and takes it from the queue only if it is Escape.
 */
#include "lang/interp/run/escape_key.h"

#include "platform/ui/ui_events.h"

namespace zv {

bool TakeEscapeKey() {
  constexpr uint8_t kEscape = 27;
  EventRecord key;
  return EventAvail(EventMaskOf(kKeyDown), &key) && (key.message & 0xFF) == kEscape &&
         WaitNextEvent(EventMaskOf(kKeyDown), &key, 0, nullptr);
}

}  // namespace zv
