#include "plugins/notifiers.h"

#include "data/records/record_buffer.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_table.h"
#include "plugins/plugin_area.h"
#include "plugins/plugin_call.h"

namespace zv {
namespace {

Counted<VZvVariables> VariablesToWatch(ProcessNumber process, uint8_t scope) {
  const TaskUser* user = GetTaskUser(process);
  return user && scope != kInterprocessScope ? user->processVariables : Counted<VZvVariables>();
}

template <class Work>
bool WithTag(int32_t areaReference, const Work& work) {
  const Counted<PluginArea> area = FindPluginArea(areaReference);
  if (area) work(area->watched.notifiers);
  return static_cast<bool>(area);
}

// What has changed is gathered first: the routine may remove notifiers, or close the area.
void PluginNotifierCall(PluginArea& area) {
  std::vector<int32_t> tags;
  for (const auto& notifier : area.watched.notifiers)
    if (notifier->Check()) tags.push_back(notifier->Tag());
  const PlugInRecord* plugin = PluginOfNumber(area.watched.plugin);
  if (tags.empty() || !plugin) return;
  const PluginCallScope scope({area.watched.plugin, plugin->id});
  const PluginAreaPort port(area);
  area.watched.routine(area.reference, tags.data(), static_cast<int32_t>(tags.size()));
}

}  // namespace

PlugInNotifier::PlugInNotifier(int32_t tag, ProcessNumber process)
    : fTag(tag), fProcess(process ? GetTaskUserUniqueId(process) : 0) {}

bool PlugInNotifier::CanLook() const {
  return fProcess == 0 || fProcess == GetTaskUserUniqueId(gProcesses.Current());
}

void PlugInNotifier::Rebase() {
  fSeen.reset();
  if (CanLook()) fSeen = GetStamp();
}

bool PlugInNotifier::Check() {
  if (!CanLook()) return false;
  const std::optional<Stamp> before = std::exchange(fSeen, GetStamp());
  return before && before != fSeen;
}

PlugInVarChangeNotifier::PlugInVarChangeNotifier(int32_t tag, ProcessNumber process, uint8_t scope,
                                                 PView name)
    : PlugInNotifier(tag, scope == kInterprocessScope ? ProcessNumber{0} : process),
      fVariables(VariablesToWatch(process, scope)),
      fName(name) {}

PlugInNotifier::Stamp PlugInVarChangeNotifier::GetStamp() const {
  VZvVariables& variables = fVariables ? *fVariables : InterprocessVariables();
  const VariableEntry* entry = variables.FindVariableEntry(fName);
  return {entry != nullptr, entry ? entry->changeStamp : 0};
}

PlugInNotifier::Stamp PlugInSelChangeNotifier::GetStamp() const {
  const TableState* state = StateOfTable(fTable);
  return state ? Stamp{state->selectionStamp, state->selectionCount, state->changeCount} : Stamp{};
}

PlugInNotifier::Stamp PlugInFieldChangeNotifier::GetStamp() const {
  const TableState* state = StateOfTable(fTable);
  return {state ? GetFieldChangeStamp(state->buffer.get(), fField) : 0};
}

bool AddPluginNotifier(std::unique_ptr<PlugInNotifier> notifier, int32_t areaReference,
                       ZvNotifier routine) {
  const Counted<PluginArea> area = FindPluginArea(areaReference);
  if (!area || !routine) return false;
  if (area->watched.notifiers.empty()) area->watched.plugin = CurrentPlugin().number;
  area->watched.routine = routine;
  notifier->Rebase();
  area->watched.notifiers.push_back(std::move(notifier));
  return true;
}

bool RemovePluginNotifiers(int32_t areaReference, int32_t tag) {
  return WithTag(areaReference, [tag](auto& notifiers) {
    std::erase_if(notifiers, [tag](const auto& notifier) { return notifier->Tag() == tag; });
  });
}

bool RebasePluginNotifiers(int32_t areaReference, int32_t tag) {
  return WithTag(areaReference, [tag](auto& notifiers) {
    for (const auto& notifier : notifiers)
      if (notifier->Tag() == tag) notifier->Rebase();
  });
}

void CallPluginNotifiers() {
  for (const Counted<PluginArea>& area : WatchingPluginAreas()) PluginNotifierCall(*area);
}

}  // namespace zv
