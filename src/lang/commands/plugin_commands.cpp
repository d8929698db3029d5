/*
 * Lets methods open a plug-in's window, list the plug-ins and read or change the user group tied
 * to one. Plug-ins are found by id in the shared table behind Plugins(), groups by name or number
 * in the current user tables. SetGroup stores a new group, sends word of it and then updates the
 * record in memory, from which TellGroup answers.
 */
#include "lang/commands/plugin_commands.h"

#include <optional>
#include <tuple>

#include "data/pseudores/pseudo_res_manager.h"
#include "lang/commands/form_windows.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "net/link/request_link.h"
#include "platform/draw/draw_port.h"
#include "plugins/external_windows.h"
#include "plugins/plugin_table.h"
#include "resources/lang/plugin_commands.h"
#include "toolbox/core/text_compare.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

void OpenWindowOfPlugin(CommandParams& params) {
  const StPort port;
  ProcessWindowOptions type;
  UseWindowType(ArgInteger(params, 5), type);
  const PStr<80> title = ArgText(params, 6), routine = ArgText(params, 7);
  // Without a routine no window is opened, and the reference returned is that of a null window.
  // The content rectangle swaps each pair of arguments: 10, 20, 300, 200 become {20, 10, 200,
  // 300}.
  const WindowRef window =
      routine.IsEmpty()
          ? nullptr
          : OpenExternalWindow({.routine = routine,
                                .content = {ArgInteger(params, 2), ArgInteger(params, 1),
                                            ArgInteger(params, 4), ArgInteger(params, 3)},
                                .title = title,
                                .type = type.type});
  SetResultLongint(params, GetExternalWindowReference(window));
}

// --- Who may use them ---

PlugInRecord* PluginOf(const CommandParams& params) {
  const int32_t id = ArgLongint(params, 1);
  for (PlugInRecord& plugin : Plugins())
    if (plugin.id == id) return &plugin;
  return nullptr;
}

// By its name; an empty one stands for everybody. None: there is no such group.
std::optional<int16_t> GroupNamed(PView name) {
  if (name.empty()) return int16_t{0};
  const auto tables = CurrentUserTables();
  // Group ids run upwards from 1 and downwards from -1. Each walk ends at the first id without a
  // group, and at once if there are no tables. Id 0 is not looked up, as it is the answer for an
  // empty name.
  for (const int step : {1, -1}) {
    for (int16_t id = int16_t(step); const UserGroup* group = tables ? tables->Group(id) : nullptr;
         id = int16_t(id + step))
      if (CompareKeyStrings(group->name, name) == kTextsEqual) return id;
  }
  return std::nullopt;
}

void SetGroup(CommandParams& params) {
  SetOK(false);
  PlugInRecord* plugin = PluginOf(params);
  const std::optional<int16_t> group = GroupNamed(ArgText(params, 2));
  if (!plugin || !group) return;
  const be32 stored(*group);
  // Stored first: if this fails, the record in memory keeps its group, nothing is sent and OK
  // stays 0.
  if (!PutPseudoResource(BytesOf(stored), "grac"_4, plugin->id)) return;
  const be16 id(plugin->id);
  std::ignore =
      sendxrequest(req_updatemodulepass, BytesOf(id));  // others hear of it when they open
  plugin->accessGroup = *group;
  SetOK(true);
}

void TellGroup(CommandParams& params) {
  const PlugInRecord* plugin = PluginOf(params);
  const auto tables = CurrentUserTables();
  const UserGroup* group = plugin && tables ? tables->Group(plugin->accessGroup) : nullptr;
  SetResultText(params, group ? group->name.View() : std::string_view());
  // OK tells whether the plug-in exists. One whose group isn't found gives an empty text with OK
  // at 1.
  SetOK(plugin != nullptr);
}

void ListPlugins(CommandParams& params) {
  RefreshPasswordTableIfStale(true);
  const auto count = static_cast<int32_t>(Plugins().size());
  TypedValue* names = BeginResultTextArray(params, 2);
  for (const PlugInRecord& plugin : Plugins())
    if (names && !AppendResultArrayElement(*names, plugin.name)) return;
  // Elements count from 1. Names follow Plugins() and ids follow PluginOfNumber, so the pairs
  // match only while both keep the same order.
  TypedValue* numbers = PrepareNumericArrayArgument(params, 1, count);
  for (int32_t i = 1; numbers && i <= count; ++i)
    SetNumericArrayElement(*numbers, i, PluginOfNumber(i)->id);
}

}  // namespace

void InstallPluginCommands() {
  RegisterCommand(kOpenExternalWindowCommand, OpenWindowOfPlugin);
  RegisterCommand(kSetPluginGroupCommand, SetGroup);
  RegisterCommand(kPluginGroupCommand, TellGroup);
  RegisterCommand(kPluginListCommand, ListPlugins);
}

}  // namespace zv
