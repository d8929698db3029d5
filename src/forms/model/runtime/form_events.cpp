/*
 * Decides whether a method that asked for certain events runs for a given one, and keeps two flags
 * for each process that steer the passing on of events.
 */
#include "forms/model/runtime/form_events.h"

#include "forms/model/records/form_record.h"
#include "resources/lang/debug_log.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"

namespace zv {

EnabledEvent EventInMask(uint64_t mask, int32_t event) {
  if (event == kEventAlways || event == kEventAlways2) return {true, event};
  // Keeps the shift below within the 64 bits of the mask.
  if (event < 0 || event >= 64) return {false, event};
  if (mask >> event & 1) return {true, event};
  // With mask 0x10, which has only bit 4, event 13 comes back enabled as 4.
  if (event == kEventDoubleClick) return {(mask >> kEventClick & 1) != 0, kEventClick};
  return {false, event};
}

bool FormHasEventEnabled(const FormPageTable* form, int32_t event) {
  return event == kEventAlways || event == kEventAlways2 ||
         (form && FormEventEnabled(*form, event));
}

EnabledEvent FormEventEnabled(const FormPageTable& form, int32_t event) {
  return EventInMask(form.eventMask, event);
}

bool& FormEventStopped() {
  static PerProcess<bool> stopped;
  return *stopped;
}

bool& FormEventPassesOn() {
  static PerProcess<bool> passesOn;
  return *passesOn;
}

std::string NameOfFormEvent(int32_t event) { return TextOf(kEventNameTexts[event + 1]); }

}  // namespace zv
