/*
 * Turns names, ids and keys into places that count from 1, with 0 for no match; only the program's
 * own methods are answered by code id, and elements by their key. Searches by name go through a
 * NameIndex, which holds places but no names, so each search needs the same table that the index
 * was built from. The index of project methods is rebuilt when the list has changed, and the one
 * for plug-in commands when it is found empty.
 */
#include "lang/interp/process/method_lookup.h"

#include <span>

#include "data/structure/method_list.h"
#include "data/structure/module_objects.h"
#include "net/protocol/resource_types.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

struct MethodIndex {
  NameIndex names;
  int32_t stamp = 0;  // of the list that it was built for
  size_t count = 0;
};
MethodIndex gProjectIndex;

auto NamesOf(std::span<const MethodRecord> methods) {
  return [methods](int32_t i) -> const PStr<31>& { return methods[i].name; };
}

void BuildMethodNameIndex(std::span<const MethodRecord> methods) {
  gProjectIndex.names.Build(static_cast<int32_t>(methods.size()), NamesOf(methods));
  gProjectIndex.stamp = MethodListStamp();
  gProjectIndex.count = methods.size();
}

const NameIndex& ProjectIndex(std::span<const MethodRecord> methods) {
  // The places would point at wrong or absent records after a change of the list, so both its
  // stamp and its length must match.
  if (gProjectIndex.stamp != MethodListStamp() || gProjectIndex.count != methods.size())
    BuildMethodNameIndex(methods);
  return gProjectIndex.names;
}

// The span looks straight into the resource's memory and holds only while that block stays in
// place. A partial record at the end is cut off by the division.
std::span<const MethodRecord> LoadApplicationMethodList() {
  const Handle list = GetResource(kMethodsType, 0);
  if (!list) return {};
  return {HPtr<MethodRecord>(list), GetHandleSize(list) / sizeof(MethodRecord)};
}

// Runs from the end, so the last of several matches wins: for ids 7, 4, 7 a search for 7 answers
// 3. No match, or an empty list, gives 0.
template <class Entries, class Matches>
int16_t LastPlace(const Entries& entries, Matches matches) {
  for (size_t i = entries.size(); i > 0; --i) {
    if (matches(entries[i - 1])) return static_cast<int16_t>(i);
  }
  return 0;
}

}  // namespace

int16_t FindProjectMethodByName(PView name, MethodsFound which) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  const int32_t found = ProjectIndex(methods).Find(name, NamesOf(methods));
  if (found < 0) return 0;
  const bool isVisible = IsModuleObjectVisible(kCodeType, methods[found].codeId);
  // The index counts from 0 and callers from 1. A hidden method is answered as 0 unless the caller
  // asked for all.
  return isVisible || which == MethodsFound::kAll ? static_cast<int16_t>(found + 1) : int16_t{0};
}

int16_t FindProjectMethodIndexById(int16_t codeId) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  const auto found = std::ranges::find(methods, codeId, &MethodRecord::codeId);
  return found == methods.end() ? int16_t{0} : static_cast<int16_t>(found - methods.begin() + 1);
}

int16_t FindApplicationMethod(PView name) {
  static NameIndex index;  // the program's resources don't change
  const std::span<const MethodRecord> methods = LoadApplicationMethodList();
  if (index.IsEmpty()) index.Build(static_cast<int32_t>(methods.size()), NamesOf(methods));
  const int32_t found = index.Find(name, NamesOf(methods));
  return found < 0 ? int16_t{0} : int16_t{methods[found].codeId};
}

// Counts down from the last form and ends at 0 when none matches. Form 0 is answered with 0
// without a search.
int16_t GetFormEntryByKey(TableDefinition definition, int16_t form) {
  int16_t position = form == 0 ? int16_t{0} : definition.FormCount();
  while (position > 0 && definition.Form(position).id != form) --position;
  return position;
}

int16_t FindPluginById(int16_t id) { return FindPluginByKeys(id, kAnySecondKey); }

int16_t FindPluginByKeys(int16_t id, int16_t secondKey) {
  return LastPlace(gPluginNames.plugins, [&](const PluginNames::Plugin& plugin) {
    return plugin.id == id && (secondKey == kAnySecondKey || plugin.secondKey == secondKey);
  });
}

int16_t GetPluginElementKey(int16_t index) {
  const auto& keys = gPluginNames.elementKeys;
  return index >= 0 && static_cast<size_t>(index) < keys.size() ? keys[index] : int16_t{-1};
}

// With a firstCommand of 5, command 2 becomes number 7, which is commands[6]. The test of the
// owner rejects a number that runs on into the commands of another plug-in. An element that isn't
// known yields key -1, which is compared like other keys, as only -2 matches every plug-in.
int16_t FindPluginCommand(int16_t pluginId, int16_t command, int16_t element) {
  const int16_t plugin = element < 0 ? FindPluginById(pluginId)
                                     : FindPluginByKeys(pluginId, GetPluginElementKey(element));
  if (plugin == 0) return 0;
  const int32_t number = gPluginNames.plugins[plugin - 1].firstCommand + command;
  const bool exists = number > 0 && number <= std::ssize(gPluginNames.commands);
  return exists && gPluginNames.commands[number - 1].owner == plugin ? static_cast<int16_t>(number)
                                                                     : int16_t{0};
}

// Names with "@" in front are given to the index as empty, and Build leaves empty names out. A
// failed search yields -1, which the addition turns into 0.
int16_t FindPluginCommand(PView name) {
  const auto nameAt = [](int32_t i) {
    const PStr<31>& command = gPluginNames.commands[i].name;
    return command.CharAt(1) == '@' ? PStr<31>() : command;
  };
  NameIndex& index = gPluginNames.commandIndex;
  if (index.IsEmpty()) index.Build(static_cast<int32_t>(gPluginNames.commands.size()), nameAt);
  return static_cast<int16_t>(index.Find(name, nameAt) + 1);
}

}  // namespace zv
