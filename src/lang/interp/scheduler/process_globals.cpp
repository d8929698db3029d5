#include "lang/interp/scheduler/process_globals.h"

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/last_error.h"

namespace zv {

ProcessGlobals SaveProcessGlobals() {
  ProcessGlobals globals{.lastError = LastError,
                         .resourceFile = CurResFile(),
                         .mayReleaseReserve = gMayReleaseReserve,
                         .reserveIsHeld = gReserveIsHeld};
  GetGWorld(&globals.port, &globals.device);
  return globals;
}

void RestoreProcessGlobals(const ProcessGlobals& globals) {
  // Another process may have closed the window meanwhile.
  const bool hasPort = globals.port && IsValidPort(globals.port);
  SetGWorld(hasPort ? globals.port : nullptr, hasPort ? globals.device : nullptr);
  if (CurResFile() != globals.resourceFile) UseResFile(globals.resourceFile);
  gMayReleaseReserve = globals.mayReleaseReserve;
  gReserveIsHeld = globals.reserveIsHeld;
  LastError = globals.lastError;
}

}  // namespace zv
