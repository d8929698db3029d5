// Finding plug-ins and getting them ready, and letting them go with the database.
//
// They lie in three folders: one beside the resources of the structure, where a user puts his own,
// and two with what the server offers, for all databases and for this one.
#pragma once

#include <cstdint>

#include "toolbox/system/files/path.h"

namespace zv {

enum PluginFolder : int16_t {
  kLocalPlugins = 0,
  kPluginsOfDatabase = 3,
  kPluginsOfServer = 5,
};

// False: two plug-ins can't be told apart. The user has been told, and the database can't be used.
bool LoadPlugins();

// How a plug-in and a program of different ages get on. Both say in their resources what they are,
// and how old the other one may be.
enum PluginCompatibility : int16_t {
  kCompatible = 0,
  kNotForThisProgram = -1,
  kPluginIsTooOld = -2,
  kProgramIsTooOld = -3,
  kProgramHasNoVersion = -4,
  kPluginHasNoVersion = -5,
};
PluginCompatibility CheckPluginCompatibility(int16_t programFile, int16_t pluginFile);

void InstallPlugins();  // they come and go with databases

}  // namespace zv
