// The variables of compiled code lie in its window, and have a twin in the tables of named
// variables (lang/interp/process/variable_table.h), which all others use. Either side takes over
// what the other has changed when it looks: code before it reads a variable, the program before it
// finds one.
//
// What commands do between two looks of the code costs it nothing, and the other way round.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "lang/compiled/window_values.h"
#include "lang/interp/process/variable_table.h"

namespace zv {

// As the resource 'VART' has them, sorted by name.
struct StoredVariable {
  PStr<31> name;
  be32 offset;
  uint8_t type, isCounted;
  be16 size;
};
static_assert(sizeof(StoredVariable) == 40);

struct VariableLayout {
  uint32_t size = 0, base = 0;  // of the block, and in it
  uint32_t sizeOfOthers = 0;    // of what the code keeps beside them, at the base
  std::vector<StoredVariable> variables;
  std::string firstBytes;  // that the block begins with; most often none

  // False: some lie outside the block, or on another one, or have no type.
  bool IsSound() const;
  int32_t Find(PView name) const;  // in capitals without accents; -1: there is none
};

// Those of all processes, or of one.
class VariableBlock {
 public:
  VariableBlock(WindowValues& values, const VariableLayout& layout, uint8_t scope,
                Counted<VZvVariables> twins);
  ~VariableBlock();
  VariableBlock(const VariableBlock&) = delete;
  VariableBlock& operator=(const VariableBlock&) = delete;

  bool Exists() const { return fStart != 0; }  // false: there was no room
  WindowAddress Base() const { return fStart + fLayout.base; }
  uint8_t Scope() const { return fScope; }
  const VariableLayout& Layout() const { return fLayout; }
  bool Contains(WindowAddress address) const { return address - fStart < fLayout.size; }
  WindowAddress AddressOf(int32_t variable) const {
    return Base() + static_cast<uint32_t>(int32_t{fLayout.variables[variable].offset});
  }
  int32_t VariableAt(WindowAddress address) const;  // whose value begins there; -1: none
  // As its twin has it, which is found at once by that.
  PView NameOf(int32_t variable) {
    const VariableEntry* twin = TwinOf(variable);
    return twin ? twin->name.View() : fLayout.variables[variable].name.View();
  }

  void BeforeAccess(WindowAddress address, uint32_t size, bool changes);
  // Before anybody else runs: what the code has changed reaches the twins, arrays when they are
  // asked for.
  void HandOver();
  void HandOver(VariableEntry& twin);

 private:
  struct Bond {
    VariableEntry* twin = nullptr;
    uint32_t removals = 0;  // when the twin was found
    uint32_t stamp = 0;     // of the twin, when both were equal
    uint32_t looked = 0;    // the turn of the code in which they were compared
    bool isChanged = false, isAway = false;
  };
  void Initialise(int32_t variable);
  VariableEntry* TwinOf(int32_t variable);
  void TakeOver(int32_t variable);
  void Give(int32_t variable);
  void SetAway(Bond& bond, bool isAway);

  WindowValues& fValues;
  const VariableLayout& fLayout;
  const uint8_t fScope;
  const Counted<VZvVariables> fTwins;
  WindowAddress fStart = 0;
  std::vector<int16_t> fVariableOfPlace;  // for each two bytes of the block; -1: none
  std::vector<Bond> fBonds;
  std::vector<int32_t> fChanged;
};

// The code goes on after others have run: they may have changed anything.
void BeginTurnOfCode();

}  // namespace zv
