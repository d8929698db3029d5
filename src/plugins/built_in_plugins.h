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
};
// At start-up. It is loaded with each database.
void RegisterBuiltInPlugin(const BuiltInPlugin& plugin);

void LoadBuiltInPlugins();

}  // namespace zv
