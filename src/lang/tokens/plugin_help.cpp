/*
 * Reads the themes of a plug-in from its resources and finds the help numbers of its commands.
 * Plug-ins and commands are counted from 1 for callers but from 0 in the lists of gPluginNames, so
 * the functions check the range first and then subtract 1.
 */
#include "lang/tokens/plugin_help.h"

#include "lang/interp/process/method_lookup.h"
#include "lang/tokens/command_syntax.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "toolbox/core/scopes.h"

namespace zv {
namespace {

// The second key of a plug-in is its resource file; those of the program have none.
Handle ResourceOfPlugin(const PluginNames::Plugin& plugin, ResType type) {
  // GetResource searches the open resource files, Get1Resource just the current one, so another
  // file with the same id can't answer for this plug-in.
  if (plugin.secondKey == 0) return GetResource(type, plugin.id);
  const StResFile file(plugin.secondKey);
  return Get1Resource(type, plugin.id);
}

// The view points into the resource and copies nothing; a missing resource reads as empty.
std::string_view BytesOf(Handle resource) {
  if (!resource) return {};
  return {*resource, static_cast<size_t>(GetHandleSize(resource))};
}

}  // namespace

std::vector<PluginTheme> ThemesOfPlugin(int16_t number) {
  if (number < 1 || number > std::ssize(gPluginNames.plugins)) return {};
  const PluginNames::Plugin& plugin = gPluginNames.plugins[static_cast<size_t>(number - 1)];
  const Handle names = ResourceOfPlugin(plugin, "THM#"_4),
               places = ResourceOfPlugin(plugin, "FON#"_4);
  std::vector<PluginTheme> themes;
  ByteReader bytes(BytesOf(names));
  for (int16_t left = bytes.S16(); left > 0 && bytes.Ok(); --left)
    themes.push_back({std::string(bytes.PString()), {}});
  // One byte for each command in turn, from firstCommand on, gives its theme, counted from 1. With
  // firstCommand 10 and a first byte of 2, commands[10] is read, `command` becomes 11, its number
  // for callers, and the second theme receives 11.
  auto command = static_cast<size_t>(plugin.firstCommand);
  for (const char place : BytesOf(places)) {
    if (command >= gPluginNames.commands.size()) break;
    const PluginNames::Command& named = gPluginNames.commands[command++];
    const auto theme = static_cast<uint8_t>(place);
    // A byte that fits no theme is skipped after `command` has moved on, so later bytes still meet
    // their own commands.
    if (theme < 1 || theme > themes.size() || named.owner != number) continue;
    themes[theme - 1].commands.push_back(static_cast<int16_t>(command));
  }
  return themes;
}

int16_t GetHelpNumber(int16_t number) {
  if (number < 1 || number > std::ssize(gPluginNames.commands)) return 0;
  const PluginNames::Command& command = gPluginNames.commands[static_cast<size_t>(number - 1)];
  const auto plugin = static_cast<size_t>(command.owner);
  if (plugin < 1 || plugin > gPluginNames.plugins.size()) return 0;
  const PluginNames::Plugin& owner = gPluginNames.plugins[plugin - 1];
  // A plug-in with id 15000 and a command with routine 3 give 15003.
  return owner.secondKey == 0 ? static_cast<int16_t>(owner.id + command.routine) : int16_t{0};
}

std::string GetPluginCommandTipText(int16_t command) {
  const int16_t number = GetHelpNumber(command);
  return number == 0 ? std::string() : GetCommandTipText(number);
}

}  // namespace zv
