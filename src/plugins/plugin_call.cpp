#include "plugins/plugin_call.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/interp/process/resource_files.h"
#include "net/link/database_open.h"
#include "plugins/host_entry.h"
#include "shell/base/debug_log.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/memory_pressure.h"
#include "toolbox/core/settings.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr int32_t kNoAnswer = -1;

PerProcess<RunningPlugin> gRunning;

// Memory is used again, so a handle alone doesn't tell.
struct LentHandle {
  Handle handle;
  const char* data;
  bool operator==(const LentHandle&) const = default;
};
PerProcess<std::vector<LentHandle>> gLent;  // the latest ones, since the process entered a plug-in

// --- Commands and areas ---

void ReportRefusal(const PlugInRecord& plugin) {
  constexpr int16_t kPluginMessage = 100, kNotAllowed = -9949;
  ReportPluginError(kPluginMessage, kNotAllowed, plugin.name);
}

// Areas are called all the time, so only the full log has them, with what has happened there.
std::string LogLineOfCommand(const PlugInRecord& plugin, const PluginNames::Command& command,
                             const void* parameters) {
  const std::string line = LogLineOf(plugin, "cmd: ", command.name);
  if (!command.servesAreas) return line;
  const auto* area = static_cast<const ZvAreaBlock*>(parameters);
  const int event = gDebugLogIsFull && area && area->event ? area->event->what : 0;
  return event == 0 ? std::string() : line + "; eventCode: " + std::to_string(event);
}

// --- Messages ---

bool TakesMessage(const PlugInRecord& plugin, int32_t message) {
  if (!plugin.entry) return false;
  if (message == kZvInitialise) return true;
  if (!plugin.isEnabled || !plugin.wasCalled) return false;
  switch (message) {
    case kZvProcessStarts:
    case kZvProcessEnds: return plugin.HearsOfProcesses();
    case kZvMemoryShort: return plugin.wantsMemoryMessage;
    default: return true;
  }
}

void* ProcessAsParameter() { return reinterpret_cast<void*>(intptr_t{gProcesses.Current()}); }

std::string NameOfMessage(int32_t message) {
  constexpr const char* kNames[] = {"ClientInit", "ClientDeInit", "ProcessInit", "ProcessDeInit"};
  const int32_t place = kZvInitialise - message;
  return place < 0 || place >= std::ssize(kNames) ? "Unknown"
                                                  : std::string("PackMsg") + kNames[place];
}

int32_t SendMessage(int16_t number, int32_t message) {
  PlugInRecord& plugin = *PluginOfNumber(number);
  const PluginCallScope scope({number, plugin.id});
  const LoggedCall logged(
      gDebugLogIsFull, kLogOfPlugins,
      gDebugLogIsFull ? LogLineOf(plugin, "packMsg: ", NameOfMessage(message)) : std::string(),
      LoggedCall::kMessage);
  plugin.wasCalled = true;
  int32_t answer = kNoAnswer;
  if (message != kZvInitialise) {
    const bool tellsProcess = message == kZvProcessStarts || message == kZvProcessEnds;
    plugin.entry(message, tellsProcess ? ProcessAsParameter() : nullptr, &plugin.data, &answer);
    return answer;
  }
  ZvInitBlock block{.hostVersion = gSettings.applicationVersion,
                    .size = sizeof(ZvInitBlock),
                    .blockVersion = 2,
                    .host = PluginCallback,
                    .interfaceVersion = 0};
  plugin.entry(message, &block, &plugin.data, &answer);
  plugin.wantsMemoryMessage = answer == kZvWantsMemoryShort;
  plugin.interfaceVersion = static_cast<uint16_t>(block.interfaceVersion);
  return answer;
}

}  // namespace

RunningPlugin CurrentPlugin() { return *gRunning; }

std::string LogLineOf(const PlugInRecord& plugin, PView what, PView value) {
  return std::string(plugin.name.View()) + "; " + std::string(what) + std::string(value);
}

void LendToPlugin(Handle handle) {
  constexpr size_t kMost = 32;
  if (!handle) return;
  if (gLent->size() == kMost) gLent->erase(gLent->begin());
  gLent->push_back({handle, *handle});
}

bool IsLentToPlugin(Handle handle) {
  return IsHandleValid(handle) && std::ranges::count(*gLent, LentHandle{handle, *handle}) > 0;
}

PluginCallScope::PluginCallScope(RunningPlugin plugin)
    : fRunning(*gRunning),
      fBefore(std::exchange(fRunning, plugin)),
      fResourceFile(CurResFile()),
      fReserveWasHeld(std::exchange(gReserveIsHeld, true)) {
  if (fBefore.number == 0) gLent->clear();
  const PlugInRecord* record = PluginOfNumber(plugin.number);
  if (record && record->resourceFile != 0)
    UseResFile(record->resourceFile);
  else
    UseStructureResFile();
}

PluginCallScope::~PluginCallScope() {
  gReserveIsHeld = fReserveWasHeld;
  UseResFile(fResourceFile);
  fRunning = fBefore;
}

void CallPluginCommandEntry(int16_t command, void* parameters, void* result,
                            PluginRefusal refusal) {
  PlugInRecord* plugin = PluginOfCommand(command);
  if (!plugin) return;
  const PluginNames::Command& called = gPluginNames.commands[size_t(command - 1)];
  const int16_t group = plugin->accessGroup;
  if (!plugin->entry || !plugin->isEnabled || (group != 0 && !UserBelongsToGroup(group))) {
    if (refusal == PluginRefusal::kReported) ReportRefusal(*plugin);
    return;
  }
  const PluginCallScope scope({called.owner, plugin->commandList});
  const std::string line =
      gDebugLogIsOn ? LogLineOfCommand(*plugin, called, parameters) : std::string();
  const LoggedCall logged(!line.empty(), kLogOfPlugins, line, LoggedCall::kCommand);
  plugin->entry(called.routine, parameters, &plugin->data, result);
}

int32_t BroadcastPluginMessage(int32_t message) {
  if (!gDatabaseIsOpen) return 0;
  const auto count = static_cast<int16_t>(Plugins().size());
  int32_t answer = kNoAnswer;
  for (int16_t i = 1; i <= count; ++i) {
    const auto number = static_cast<int16_t>(message == kZvEnd ? count + 1 - i : i);
    if (!TakesMessage(*PluginOfNumber(number), message)) continue;
    const int32_t given = SendMessage(number, message);
    if (given != kNoAnswer || message == kZvMemoryShort) answer = given;
  }
  return answer;
}

void InstallPluginCalls() {
  gPluginHost.Broadcast = [](PluginMessage message) { BroadcastPluginMessage(message); };
  gPluginHost.CallCommand = [](int16_t command, void** cells, void* result) {
    CallPluginCommandEntry(command, cells, result, PluginRefusal::kReported);
  };
  gPluginHost.IsLent = IsLentToPlugin;
  AtMemoryPressure(kFreePlugins, [](int32_t) { return BroadcastPluginMessage(kZvMemoryShort); });
}

}  // namespace zv
