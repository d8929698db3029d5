// Finding methods, plug-ins, their commands and forms, by name or by number. Numbers count from 1;
// 0 means none.
#pragma once

#include <cstdint>
#include <vector>

#include "data/structure/table_definition.h"
#include "lang/interp/process/name_index.h"
#include "toolbox/core/pstring.h"

namespace zv {

enum class MethodsFound : bool { kVisible, kAll };  // modules can hide theirs
int16_t FindProjectMethodByName(PView name, MethodsFound which);
int16_t FindProjectMethodIndexById(int16_t codeId);

// Methods of the program's own dialogs, from its resources. Answers the id of the code; 0: none.
int16_t FindApplicationMethod(PView name);

// The last form in the list that has this number.
int16_t GetFormEntryByKey(TableDefinition definition, int16_t form);

// What the language knows of plug-ins. Filled when they are loaded.
struct PluginNames {
  struct Plugin {
    int16_t id;
    int16_t secondKey;     // tells apart plug-ins with the same id
    int16_t firstCommand;  // how many commands the plug-ins before it have
  };
  struct Command {
    PStr<31> name;  // one that begins with "@" is never found by name
    int16_t owner;  // a plug-in, from 1
  };
  std::vector<Plugin> plugins;
  std::vector<Command> commands;
  std::vector<int16_t> elementKeys;  // the second keys that code of the database refers to

  NameIndex commandIndex;  // emptied when the commands change
};
inline PluginNames gPluginNames;

int16_t FindPluginById(int16_t id);  // the last one
constexpr int16_t kAnySecondKey = -2;
int16_t FindPluginByKeys(int16_t id, int16_t secondKey);
int16_t GetPluginElementKey(int16_t index);  // from 0; -1: not known

// As tokens name a command: `command` counts from 1 in the plug-in. Element -1: older code, which
// knows only the plug-in's id.
int16_t FindPluginCommand(int16_t pluginId, int16_t command, int16_t element = -1);
int16_t FindPluginCommand(PView name);  // in any case

}  // namespace zv
