// The names of objects in a designed form. Stored forms may repeat them; new ones are always free.
#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>

#include "forms/model/layout/form_layout.h"

namespace zv {

// What is behind the last letter gives way to the number, and the end of a long name.
PStr<31> AppendNumberToName(PView name, int32_t number);

// "Field 3", by the kind of the object, unless it has a name.
void AssignKindDefaultName(LayoutObject& object, NameCounters& counters);

// All names that a form has, to find free ones.
class ObjectNames {
 public:
  // `without`: an object whose names don't count; 0: all do.
  explicit ObjectNames(const FormLayout& form, ObjectKey without = 0);

  // The wanted name, or one with a number behind it. It is taken from then on.
  PStr<31> MakeUniqueObjectName(PView wanted);
  void GiveBack(PView name);  // its object gets another one

 private:
  std::unordered_set<std::string> fTaken;
  std::unordered_map<std::string, int32_t> fLastNumbers;  // tried behind each name
};

}  // namespace zv
