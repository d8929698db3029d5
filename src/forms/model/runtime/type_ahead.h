// Finds an element by the first characters that are typed one after the other.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "lang/values/value_ops.h"
#include "toolbox/core/string.h"

namespace zv {

class VFormObject;

class TypeAhead {
 public:
  // After a pause the search begins anew. 0: no text begins with what was typed.
  int32_t FindElementByTypedPrefix(VFormObject& object, const TypedValue& value, char key);
  // The same among other rows. `getText` answers false for those that can't be chosen.
  int32_t FindRowByTypedPrefix(int32_t count,
                               const std::function<bool(int32_t row, VString& text)>& getText,
                               char key);

 private:
  std::string fTyped;
  uint32_t fLastKey = 0;
};

}  // namespace zv
