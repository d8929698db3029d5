// The plug-ins that are loaded. Their numbers count from 1, in the order in which they were found.
// The commands of all of them stand in gPluginNames.
#pragma once

#include <span>

#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"
#include "zvplugin.h"

namespace zv {

enum PluginKind : int16_t {
  kForeignPlugin = 0,  // made for another system: its commands are known and can't be called
  kBuiltInPlugin = 1,
  kFragmentPlugin = 2,
  kBundlePlugin = 3,
};

struct PlugInRecord {
  PStr<31> name;
  int16_t id = 0;
  int16_t commandList = 0;  // the id of the list that declares the commands
  PluginKind kind = kForeignPlugin;
  int16_t folderKind = 0;    // where it was found, see plugin_scan.h
  int16_t resourceFile = 0;  // its own; 0: it has none
  ZvPluginEntry entry = nullptr;
  intptr_t data = 0;        // the plug-in's own word
  int16_t accessGroup = 0;  // the users who may call it; 0: everybody
  bool isEnabled = true;
  bool wasCalled = false;           // with a message
  bool wantsMemoryMessage = false;  // it may have memory to give
  uint16_t interfaceVersion = 0;    // that it was written for

  bool TakesAreaDescriptions() const { return interfaceVersion > 1535; }
  bool HearsOfProcesses() const { return interfaceVersion > 1615; }
};

std::span<PlugInRecord> Plugins();
// Null: there is no such plug-in.
PlugInRecord* PluginOfNumber(int32_t number);
PlugInRecord* PluginOfCommand(int16_t command);

// Only while plug-ins are loaded; none may be running. Answers the number.
int16_t AddPluginRecord(const PlugInRecord& plugin);
void ForgetPlugins();

}  // namespace zv
