#include "plugins/host_answers.h"

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "lang/interp/process/task_user.h"
#include "net/link/database_steps.h"
#include "net/link/language_host.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_controls.h"
#include "plugins/host_entry.h"
#include "plugins/plugin_call.h"
#include "toolbox/core/settings.h"
#include "zvservices.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// Of former versions: plug-ins still send them, and go on when all seems well.
constexpr int16_t kWithoutEffect[] = {39, 52, 53, 54,  55,  58,  59,  62,  63,  70,  71, 72,
                                      77, 78, 79, 114, 134, 181, 182, 304, 341, 344, 345};
// These are refused, and say so in a second way.
constexpr int16_t kWithdrawn[] = {119, 186};

intptr_t gSharedRoutine = 0, gSharedWord = 0;  // that one plug-in leaves for the others

void Refuse(Call& call, int16_t) {
  constexpr intptr_t kNotAvailable = 10000;
  call.error = kNoSuchService;
  call.long2 = kNotAvailable;
}

void DescribePlugin(Call& call, int16_t) {
  call.handle = call.long2 = call.long3 = call.long4 = 0;
  call.text[0] = 0;
  const PlugInRecord* plugin = PluginOfNumber(static_cast<int32_t>(call.long1));
  if (!plugin) return;
  call.long1 = plugin->id;
  call.long2 = reinterpret_cast<intptr_t>(plugin->entry);
  call.long3 = plugin->kind != kForeignPlugin;
  call.long4 = plugin->resourceFile != 0 ? plugin->resourceFile : -1;
  call.handle = plugin->data;
  PBuffer(call.text).Assign(plugin->name);
}

void RefreshCounts(Call& call, int16_t) {
  constexpr int16_t kAllTables = -1, kNoSuchTable = 4001;
  if (call.shortArg1 == kAllTables) {
    RefreshAllTableCounts();
  } else if (call.shortArg1 >= 1 && call.shortArg1 <= CountTables()) {
    RefreshTableCounts(call.shortArg1);
  } else {
    call.error = kNoSuchTable;
  }
}

void AnswerPort(Call& call, int16_t) {
  if (call.handle) return;
  CGrafPtr port;
  GetPort(&port);
  call.handle = reinterpret_cast<intptr_t>(port);
}

void FollowControl(Call& call, int16_t) {
  const Point start{.v = static_cast<int16_t>(call.long2 >> 16),
                    .h = static_cast<int16_t>(call.long2)};
  call.shortArg3 = TrackControl(reinterpret_cast<ControlRef>(call.long1), start,
                                reinterpret_cast<ControlActionUPP>(call.long3));
}

// --- The resources of the structure. Their files have numbers, which stand in `shortArg1`. ---

Handle ResourceOf(const Call& call) { return reinterpret_cast<Handle>(call.handle); }

void AnswerResult(Call& call, bool isDone) {
  if (!isDone) call.error = PseudoResError();
}

void DetachResource(Call& call, int16_t) {
  AnswerResult(call, DetachPseudoResource(ResourceOf(call)).release() != nullptr);
}

void UseFile(Call& call, int16_t) {
  UsePseudoResFile(std::exchange(call.shortArg1, CurPseudoResFile()));
}

constexpr HostService kAnswers[] = {
    {kZvCurrentPlugin, [](Call& call, int16_t) { call.long1 = CurrentPlugin().id; }},
    {kZvPluginInfo, DescribePlugin},
    {kZvSetSharedRoutine, [](Call& call, int16_t) { gSharedRoutine = call.handle; }},
    {kZvExchangeSharedWord, [](Call& call, int16_t) { std::swap(gSharedWord, call.handle); }},
    {kZvGetSharedRoutine, [](Call& call, int16_t) { call.handle = gSharedRoutine; }},

    {kZvIsClient, [](Call& call, int16_t) { call.long1 = 1; }},
    {kZvFormerHandle, [](Call& call, int16_t) { call.handle = 0; }},
    {kZvFormerNumber, [](Call& call, int16_t) { call.long1 = 0; }},
    {kZvCountProcesses,
     [](Call& call, int16_t) {
       call.long1 = LastProcessNumber();
       call.long2 = LiveProcessCount();
     }},
    {kZvLook, [](Call& call, int16_t) { call.long1 = CurrentTaskUser() ? gSettings.look : -1; }},
    {kZvCurrentPort, AnswerPort},
    {kZvTrackControl, FollowControl},

    {kZvRefreshCounts, RefreshCounts},
    {kZvFindMethod,
     [](Call& call, int16_t) { call.long1 = gLanguageHost.FindProjectMethod(PView(call.text)); }},
    {kZvStructureFile,
     [](Call& call, int16_t) {
       call.shortArg1 = StructurePseudoResFile();
       call.shortArg2 = 0;
     }},
    {kZvUseResourceFile, UseFile},
    {kZvUpdateResourceFile,
     [](Call& call, int16_t) { AnswerResult(call, UpdatePseudoResFile(call.shortArg1)); }},
    {kZvWriteResource,
     [](Call& call, int16_t) { AnswerResult(call, WritePseudoResource(ResourceOf(call))); }},
    {kZvDetachResource, DetachResource},
};

void UnloadPlugins(bool) { gSharedRoutine = 0; }

}  // namespace

void InstallHostAnswers() {
  RegisterHostServices(kAnswers);
  for (const int16_t selector : kWithoutEffect)
    RegisterHostServices({{{selector, [](Call&, int16_t) {}}}});
  for (const int16_t selector : kWithdrawn) RegisterHostServices({{{selector, Refuse}}});
  AtDatabaseClose(kUnloadPlugins, UnloadPlugins);
}

}  // namespace zv
