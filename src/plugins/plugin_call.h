// Calls of plug-ins. They nest: a plug-in calls the program, which may call another one.
#pragma once

#include <string>

#include "platform/draw/draw_port.h"
#include "plugins/plugin_table.h"
#include "toolbox/core/scopes.h"

namespace zv {

// The plug-in whose code the running process is in. 0: none.
struct RunningPlugin {
  int16_t number = 0;
  int16_t id = 0;  // what the plug-in is told when it asks for its own
};
RunningPlugin CurrentPlugin();

// What plug-ins get without owning it. They may still answer with it, or put it into a variable,
// which then gets a copy.
void LendToPlugin(Handle handle);
bool IsLentToPlugin(Handle handle);

// How the debug log begins lines of a plug-in.
constexpr char kLogOfPlugins[] = "plugInName";
std::string LogLineOf(const PlugInRecord& plugin, PView what, PView value);

// While code of a plug-in runs, whatever it is called for: its resources are found first, and the
// port is afterwards the one from before.
class PluginCallScope {
 public:
  explicit PluginCallScope(RunningPlugin plugin);
  ~PluginCallScope();
  PluginCallScope(const PluginCallScope&) = delete;
  PluginCallScope& operator=(const PluginCallScope&) = delete;

 private:
  const StPort fPort;
  RunningPlugin& fRunning;
  const RunningPlugin fBefore;
  const int16_t fResourceFile;
  const bool fReserveWasHeld;
};

// Whether the user is told of a plug-in that is switched off or not for him.
enum class PluginRefusal : bool { kReported, kQuiet };

// By its number in gPluginNames. `parameters` is what the command takes: the addresses of cells, or
// a ZvAreaBlock.
void CallPluginCommandEntry(int16_t command, void* parameters, void* result, PluginRefusal refusal);

// A ZvMessage to all plug-ins that take it. Answers the last one's answer, -1 when nobody gave one.
int32_t BroadcastPluginMessage(int32_t message);

void InstallPluginCalls();

}  // namespace zv
