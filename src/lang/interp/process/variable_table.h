// Named variables: those of a running method, of a process, of a dialog, or of all processes.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "lang/values/value_ops.h"
#include "toolbox/core/bisection.h"
#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Raised whenever variables cease to exist. Who keeps entries looks whether they are still good.
inline uint32_t gVariableRemovals = 0;

// Stays where it is as long as the variable exists.
struct VariableEntry {
  PStr<31> name;
  bool flag = false;         // for the owner of the variable
  bool typed = false;        // keeps its type: a value that doesn't convert is refused
  uint32_t changeStamp = 0;  // raised whenever the value or the flag changes
  OwnedValue value;
};

// Whether both name the same variable, whatever their case and accents.
bool IsSameVariable(PView a, PView b);

// What is stored beside a value.
struct VariableMarks {
  std::optional<bool> flag;
  std::optional<uint32_t> stamp;  // in place of the next one
  bool force = false;             // counts as a change even with an equal value
};

// An empty name is never found nor made.
class VZvVariables : public VObject, public IRefCountable {
 public:
  VZvVariables() = default;
  // With some that lie side by side, in this order, and stay as long as the table. Each name is
  // another variable.
  explicit VZvVariables(std::span<const PStr<31>> lasting);
  ~VZvVariables() override;

  int32_t GetCount() const { return static_cast<int32_t>(fEntries.size()); }
  VariableEntry& GetAt(int32_t index) const { return *fEntries[index]; }  // by name, from 0

  // The value of each begins in the same line of the processor's cache as its name.
  struct alignas(64) Lasting : VariableEntry {};
  Lasting* GetLasting() { return fLasting.data(); }

  VariableEntry* FindVariableEntry(PView name);
  // The value shares its memory with the variable: read it before the next change, never clear it.
  // Undefined when there is no such variable.
  bool FindVariable(PView name, TypedValue& value);

  // Whether it existed or not, the variable has the value then. Null: memory is short, which has
  // been reported.
  VariableEntry* CreateVariable(PView name, OwnedValue value = {}, VariableMarks marks = {});
  // What the variable held is released, unless the new value is the same memory.
  void SetVariableEntryValue(VariableEntry& entry, OwnedValue value, const VariableMarks& marks);
  void SetVariableEntryMarks(VariableEntry& entry, const VariableMarks& marks);
  // The value turns into the type of the variable. Where it can't, a typed variable refuses it and
  // any other takes the new type.
  bool AssignVariable(PView name, const TypedValue& value, BooleanNumbers booleans,
                      const VariableMarks& marks = {});
  void DeleteVariable(PView name);

 private:
  VariableEntry* FindExactly(PView name) const;
  void AddToExact(VariableEntry* entry);
  void RebuildExact();
  OrderedPlace FindPlace(PView name) const;
  void DeleteEntry(VariableEntry* entry);

  std::vector<Lasting> fLasting;
  std::vector<VariableEntry*> fEntries;  // owned, sorted by name
  // The same by the exact spelling, which is how most names are asked for: a table with open
  // addresses, at most half full.
  std::vector<VariableEntry*> fExact;
};

// Whether a change of the value is worth a new stamp. Values with memory of their own always are.
bool ValuesDiffer(const TypedValue& a, const TypedValue& b);

// Shared by all processes.
VZvVariables& InterprocessVariables();
void ReleaseInterprocessVariables();

// Of the process that is worked for. Null for scopes that don't exist, or when there is no process.
// `call` is one of the process's, see AStack; 0: the running one.
VZvVariables* GetVariablesOfScope(uint8_t scope, int32_t call = 0);

// By scope and name. As with FindVariable, the value shares its memory with the variable.
bool GetVariableByName(uint8_t scope, PView name, TypedValue& value, int32_t call = 0);
void SetVariableByName(uint8_t scope, PView name, OwnedValue value, int32_t call = 0);

}  // namespace zv
