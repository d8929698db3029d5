// Finds an element by the first characters that are typed one after the other.
#pragma once

#include <cstdint>
#include <string>

#include "lang/values/value_ops.h"

namespace zv {

class VFormObject;

class TypeAhead {
 public:
  // After a pause the search begins anew. 0: no text comes at or behind what was typed.
  int32_t FindElementByTypedPrefix(VFormObject& object, const TypedValue& value, char key);

 private:
  std::string fTyped;
  uint32_t fLastKey = 0;
};

}  // namespace zv
