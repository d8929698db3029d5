// Names that a message lists: "Companies, People".
#pragma once

#include <string>

#include "toolbox/core/pstring.h"

namespace zv {

inline void AddName(std::string& names, PView name) {
  if (!names.empty()) names += ", ";
  names += name;
}

}  // namespace zv
