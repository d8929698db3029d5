// What a plug-in says in its resources about what it adds to the language: commands and constants.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "lang/interp/process/method_lookup.h"
#include "lang/values/value_ops.h"

namespace zv {

constexpr int16_t kMostPluginParameters = 25;
// From here on several plug-ins may share an id. Their names tell them apart.
constexpr int16_t kFirstSharedPluginId = 15000;

// What is wrong with the declaration of a command. The numbers are those of messages.
struct PluginCommandFault {
  enum Kind : int16_t { kTooManyParameters = 1, kUnknownParameter = 2, kUnknownResult = 3 };
  Kind kind;
  PStr<31> command;
};

struct PluginDefinition {
  int16_t id = 0;
  PStr<31> name;
  int16_t commandList = 0;  // the id of the list that declares the commands
  std::vector<PluginNames::Command> commands;
  std::vector<PluginCommandFault> faults;
};

// From the current resource file alone. None: it is not that of a plug-in.
std::optional<PluginDefinition> ReadPluginDefinition();
// Of one that is a part of the program: the list is among the program's resources.
PluginDefinition DefineBuiltInPlugin(PView name, int16_t id, int16_t commandList);

// "Name(&L;&T):R": a letter for each parameter and for the result.
PluginNames::Command ParsePluginCommand(PView declaration, std::vector<PluginCommandFault>& faults);

// From here on code can name the commands. `secondKey` tells apart plug-ins that share an id.
// Answers the number of the plug-in.
int16_t AddPluginNames(const PluginDefinition& plugin, int16_t secondKey);

// Constants. Each is an item of a list, "name:value" or "name:value:type".

struct PluginConstant {
  PStr<31> name;
  OwnedValue value;
  int16_t list = 0, item = 0;
};

// Of all lists in open resource files, from the given one on.
void LoadPluginConstants(int16_t newestFile);
void ReleasePluginConstants();
std::span<const PluginConstant> PluginConstants();     // all of them
const PluginConstant* FindPluginConstant(PView name);  // null: there is none
const PluginConstant* FindPluginConstant(int16_t list, int16_t item);

}  // namespace zv
