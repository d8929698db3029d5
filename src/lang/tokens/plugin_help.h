// What plug-ins say about their commands to those who write methods. Commands have the numbers of
// gPluginNames, see lang/interp/process/method_lookup.h.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace zv {

// Commands by the subject that they belong to, as their plug-in has them.
struct PluginTheme {
  std::string name;
  std::vector<int16_t> commands;
};
std::vector<PluginTheme> ThemesOfPlugin(int16_t plugin);  // empty: it has none

// As commands have numbers, for GetCommandTipText and the page of commands. 0: it belongs to a
// plug-in that is no part of the program, and there is no help.
int16_t GetHelpNumber(int16_t command);
// "Set chart depth (page; chart; across; down)".
std::string GetPluginCommandTipText(int16_t command);

}  // namespace zv
