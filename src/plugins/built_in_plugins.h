// Plug-ins that are a part of the program, as charts and reports are: they have commands, areas and
// windows like any other one, and are there before those that are looked for in folders.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"
#include "zvplugin.h"

namespace zv {

struct BuiltInPlugin {
  PStr<31> name;
  int16_t id;
  int16_t commandList;  // the 'STR#' of the program that declares its commands, see zvplugin.h
  ZvPluginEntry entry;
  bool servesPlainAreas = false;
};
// At start-up. It is loaded with each database.
void RegisterBuiltInPlugin(const BuiltInPlugin& plugin);

void LoadBuiltInPlugins();

// Areas that name no command: methods draw in them, and the user only looks. A built-in plug-in
// serves them with its first command, and finds this in the message of kZvAreaInitialise.
constexpr intptr_t kPlainArea = 10;
// In its modifiers: the area stands in the rows of a list, which all show by the same one.
constexpr uint16_t kAreaInRows = 16;
int16_t GetPlainAreaCommand();  // in gPluginNames; 0: nobody serves them

}  // namespace zv
