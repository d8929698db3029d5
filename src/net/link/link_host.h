// Who uses the link, and who takes what the server sends unasked. Each call works by itself until a
// higher room fills it in its Install...().
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "net/link/link_state.h"
#include "net/protocol/notices.h"
#include "platform/ui/ui_events.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// The processes that use the link, and those who take what the server sends unasked. Default: one
// process, and nobody takes anything.
struct LinkHost {
  static LinkState& TheOnlyState();

  LinkState& (*Current)() = TheOnlyState;      // of the running process
  LinkState& (*Application)() = TheOnlyState;  // whose connection is shared
  // All processes that have not ended.
  void (*ForEach)(const std::function<void(LinkState&)>& visit) = [](const auto& visit) {
    visit(TheOnlyState());
  };

  void (*TakeResourceNotice)(const ResourceNotice&) = [](const ResourceNotice&) {};
  void (*QueueStructureChange)(const StructureChangeRecord&) = [](const StructureChangeRecord&) {};
  // After a sign of life: loads again what others changed in the definitions of tables.
  void (*ReloadStructure)() = [] {};

  // A query left this selection behind. A sort leaves the counts to be asked for.
  void (*TakeSelection)(int16_t table, int32_t count, int32_t position,
                        int32_t stamp) = [](int16_t, int32_t, int32_t, int32_t) {};
  void (*RefreshTableCounts)(int16_t table) = [](int16_t) {};

  // While raised, the windows of a process aren't redrawn by its own code, which might send
  // requests of its own. 0: those of all processes. What a process raised ends with it.
  void (*AdjustProcessNesting)(ProcessNumber, bool leave) = [](ProcessNumber, bool) {};
  // The next event for the running process. False: there is none.
  bool (*NextEvent)(EventRecord& event) = [](EventRecord&) { return false; };

  bool (*IsShuttingDown)() = [] { return false; };
  // Closes the database and opens one again, on the server that the user chose.
  void (*ReopenDatabase)() = [] {};

  // A window of the running process, for what its methods show; out of sight until it is shown.
  void (*OpenProcessWindow)() = [] {};
  void (*ShowProcessWindow)(bool) = [](bool) {};
  void (*WriteDebugLog)(PView line) = [](PView) {};

  // The user wants another database, and this one's server is there. False: he goes on with it.
  bool (*LeaveDatabase)() = [] { return true; };
  // The user gave up on the server. Doesn't come back in the application.
  void (*QuitWithoutServer)() = [] {};
};
inline constinit LinkHost gLinkHost;

}  // namespace zv
