#include "net/link/keep_alive.h"

#include <cstdlib>
#include <tuple>
#include <utility>

#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "platform/base/clock.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

constexpr int32_t kQuietTicks = 600;

uint32_t gLastExchange = 0;
bool gTablesAreOld = false;

// The clock may have been set back.
bool IsDue() { return std::abs(static_cast<int32_t>(TickCount() - gLastExchange)) > kQuietTicks; }

}  // namespace

void NoteServerExchange() { gLastExchange = TickCount(); }

uint32_t TicksSinceServerExchange() { return TickCount() - gLastExchange; }

void TablesHaveChanged() { gTablesAreOld = true; }

bool AreTablesOld() { return gTablesAreOld; }

void PollServer() {
  // Compiled databases don't change while they run.
  if (!gStructure.IsOpen() || gCompiledVariables.AreUsed()) return;
  if (gLinkHost.Current().alertShowing || (!IsDue() && !gTablesAreOld)) return;
  // Who can't let others run would wait for nothing.
  if (!gStructureLock.Take(gProcesses.MaySwitch() ? kStructureLockTicks : 0)) return;
  if (IsDue()) std::ignore = sendxrequest(req_hello);  // its notices come ahead of the reply
  if (std::exchange(gTablesAreOld, false)) gLinkHost.ReloadStructure();
  gStructureLock.Give();
}

void PollServerNow() {
  gLastExchange = TickCount() - kQuietTicks - 1;
  PollServer();
}

}  // namespace zv
