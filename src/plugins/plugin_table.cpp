#include "plugins/plugin_table.h"

#include <vector>

#include "lang/interp/process/method_lookup.h"

namespace zv {
namespace {

std::vector<PlugInRecord> gPlugins;

}  // namespace

std::span<PlugInRecord> Plugins() { return gPlugins; }

PlugInRecord* PluginOfNumber(int32_t number) {
  return number > 0 && number <= std::ssize(gPlugins) ? &gPlugins[size_t(number - 1)] : nullptr;
}

PlugInRecord* PluginOfCommand(int16_t command) {
  const auto& commands = gPluginNames.commands;
  return command > 0 && command <= std::ssize(commands)
             ? PluginOfNumber(commands[size_t(command - 1)].owner)
             : nullptr;
}

int16_t AddPluginRecord(const PlugInRecord& plugin) {
  gPlugins.push_back(plugin);
  return static_cast<int16_t>(gPlugins.size());
}

void ForgetPlugins() { gPlugins.clear(); }

}  // namespace zv
