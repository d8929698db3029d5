// Plug-ins that show a variable, a selection or a field ask to be told when it changes. Each area
// has one routine for that, and any number of things that it watches.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "lang/interp/process/variable_table.h"
#include "toolbox/core/processes.h"
#include "zvplugin.h"

namespace zv {

class PlugInNotifier {
 public:
  // `process`: whose value it is; 0: all have the same.
  PlugInNotifier(int32_t tag, ProcessNumber process);
  virtual ~PlugInNotifier() = default;

  int32_t Tag() const { return fTag; }  // by which the plug-in knows it
  bool Check();                         // whether the value changed since the last look
  void Rebase();

 protected:
  using Stamp = std::array<int64_t, 3>;  // another one: another value
  virtual Stamp GetStamp() const = 0;

 private:
  bool CanLook() const;

  const int32_t fTag;
  const uint32_t fProcess;  // its serial; 0: any
  std::optional<Stamp> fSeen;
};

// Of the form that runs, when it has variables of its own.
class PlugInVarChangeNotifier final : public PlugInNotifier {
 public:
  PlugInVarChangeNotifier(int32_t tag, ProcessNumber process, uint8_t scope, PView name);

 protected:
  Stamp GetStamp() const override;

 private:
  const Counted<VZvVariables> fVariables;  // none: the interprocess ones
  const PStr<31> fName;
};

class PlugInSelChangeNotifier final : public PlugInNotifier {
 public:
  PlugInSelChangeNotifier(int32_t tag, ProcessNumber process, int16_t table)
      : PlugInNotifier(tag, process), fTable(table) {}

 protected:
  Stamp GetStamp() const override;

 private:
  const int16_t fTable;
};

// In the current record.
class PlugInFieldChangeNotifier final : public PlugInNotifier {
 public:
  PlugInFieldChangeNotifier(int32_t tag, ProcessNumber process, int16_t table, int16_t field)
      : PlugInNotifier(tag, process), fTable(table), fField(field) {}

 protected:
  Stamp GetStamp() const override;

 private:
  const int16_t fTable, fField;
};

// Those of one area.
struct VPlugInNotifierList {
  ZvNotifier routine = nullptr;
  int16_t plugin = 0;
  std::vector<std::unique_ptr<PlugInNotifier>> notifiers;
};

// For the area of the running process that has this reference; its routine becomes the one of all
// that the area watches. False: there is no such area.
bool AddPluginNotifier(std::unique_ptr<PlugInNotifier> notifier, int32_t areaReference,
                       ZvNotifier routine);
// Those with this tag, which may be several. False: there is no such area.
bool RemovePluginNotifiers(int32_t areaReference, int32_t tag);
bool RebasePluginNotifiers(int32_t areaReference, int32_t tag);

// Tells plug-ins what has changed in the running process. Not while rows are drawn, which makes
// each record the current one in turn.
void CallPluginNotifiers();

}  // namespace zv
