// The code of methods as it is stored, loaded and edited.
#pragma once

#include <cstdint>
#include <memory>

#include "lang/tokens/code_bytes.h"
#include "toolbox/core/object.h"

namespace zv {

class PreparedMethod;

// Shared by all that run it: nobody changes code that has been loaded to run.
struct MethodCode : VObject, IRefCountable, StoredCode {
  int16_t id = 0;                            // of the resource 'CCZv'; 0: none
  std::shared_ptr<PreparedMethod> prepared;  // made by the interpreter at the first run
};

// Error 0 without code: there is none under this id, such as 0.
struct LoadedMethod {
  Counted<MethodCode> code;
  OSErr error = 0;               // -5: the id is no longer used
  bool isLockedByOther = false;  // who asked to edit it may only read it
};
enum class LoadMethodTo : bool { kRun, kEdit };
// While a dialog of the program is open, from the resources of the program.
LoadedMethod LoadMethodCode(int16_t id, LoadMethodTo purpose = LoadMethodTo::kRun);

// Gives the code an id when it has none. 0 or an error; then what was stored before is still there.
OSErr SaveMethodCode(MethodCode& code);

}  // namespace zv
