// Finding methods, plug-ins, their commands and forms, by name or by number. Numbers count from 1;
// 0 means none.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

enum class MethodsFound : bool { kVisible, kAll };  // modules can hide theirs
int16_t FindProjectMethodByName(PView name, MethodsFound which);
int16_t FindProjectMethodIndexById(int16_t codeId);
// After the list of methods was loaded or changed.
void BuildMethodNameIndex();
void ReleaseMethodNameIndex();

// Methods of the program's own dialogs.
class ApplicationMethods {
 public:
  ApplicationMethods();  // from the program's resources
  // Its tokens, loaded at the first call and kept by this list. Null: there is no such method.
  Handle FindApplicationMethod(PView name, int16_t* codeId = nullptr);

 private:
  struct Method {
    PStr<31> name;
    int16_t codeId;
    OwnedHandle code;
  };
  std::vector<Method> fMethods;  // by name
};

}  // namespace zv
