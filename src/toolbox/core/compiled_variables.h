// The variables of compiled code, which a room above keeps.
#pragma once

#include <cstdint>

namespace zv {

struct VariableRef;

// Where the variables of compiled code lie: those of the running process, and those of all of them.
// References to one hold a tag and an offset in place of a name, see typed_value.h.
struct CompiledVariables {
  bool (*AreUsed)() = [] { return false; };  // whether the database runs compiled
  int32_t (*BaseOfTag)(uint8_t tag) = [](uint8_t) { return 0; };  // to be added to the offset
  bool (*HaveOffset)(uint8_t tag, int32_t offset) = [](uint8_t, int32_t) { return false; };
  // A reference that holds an address receives the offset and its tag.
  void (*MakeRelative)(VariableRef&) = [](VariableRef&) {};
};
inline constinit CompiledVariables gCompiledVariables;

}  // namespace zv
