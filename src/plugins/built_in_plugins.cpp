/*
 * Keeps a list of the plug-ins that belong to the program and enters them, with their commands, in
 * the same tables as other plug-ins. Registering has to come before LoadBuiltInPlugins, which
 * enters only what is on the list by then.
 */
#include "plugins/built_in_plugins.h"

#include <algorithm>
#include <vector>

#include "lang/interp/process/plugin_commands.h"
#include "plugins/plugin_table.h"

namespace zv {
namespace {

std::vector<BuiltInPlugin> gBuiltIn;

}  // namespace

void RegisterBuiltInPlugin(const BuiltInPlugin& plugin) { gBuiltIn.push_back(plugin); }

void LoadBuiltInPlugins() {
  for (const BuiltInPlugin& plugin : gBuiltIn) {
    AddPluginRecord({.name = plugin.name,
                     .id = plugin.id,
                     .commandList = plugin.commandList,
                     .kind = kBuiltInPlugin,
                     .entry = plugin.entry});
    // Its constants lie among the program's resources, so that it needs no second key.
    AddPluginNames(DefineBuiltInPlugin(plugin.name, plugin.id, plugin.commandList), 0);
  }
}

// If several plug-ins serve plain areas, the one registered first is taken.
int16_t GetPlainAreaCommand() {
  const auto server = std::ranges::find_if(gBuiltIn, &BuiltInPlugin::servesPlainAreas);
  return server == gBuiltIn.end() ? int16_t{0} : FindPluginCommand(server->commandList, 1);
}

}  // namespace zv
