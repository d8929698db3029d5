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

// How a plug-in gets a parameter and gives a result; see the cells of zvplugin.h.
enum PluginCell : uint8_t {
  kNoCell = 0,
  kShortCell = 1,
  kLongCell = 2,
  kStringCell = 4,
  kTextCell = 5,
  kDateCell = 6,
  kPictureCell = 9,
  kVariableCell = 10,  // the variable itself; the plug-in may change it
  kPointerCell = 11,
  kExtendedCell = 13,
  kDoubleCell = 14,
  kArrayCell = 15,  // as kVariableCell
  kBlobCell = 16,
  kTimeCell = 17,
};

// What the language knows of plug-ins. Filled when they are loaded, see plugin_commands.h.
struct PluginNames {
  struct Plugin {
    int16_t id;
    int16_t secondKey;     // tells apart plug-ins with the same id
    int16_t firstCommand;  // how many commands the plug-ins before it have
  };
  struct Command {
    PStr<31> name;        // one that begins with "@" is never found by name
    int16_t owner = 0;    // a plug-in, from 1
    int16_t routine = 0;  // its selector there
    PluginCell result = kNoCell;
    std::vector<PluginCell> parameters;
    // Without parameters it can also serve an area, or stand in the menu of plug-ins.
    bool servesAreas = false, isInMenu = false;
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
