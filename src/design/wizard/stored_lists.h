// What recipes, text styles and buttons have in common: above 0 their numbers are those of the
// program's resources, else the opposite ones of the structure's.
#pragma once

#include <vector>

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Null: there is none. It stays its owner's.
Handle GetStoredList(ResType type, int16_t number);

PStr<31> NameOfResource(Handle resource);
struct NamedResource {
  PStr<31> name;
  int16_t id = 0;
};
// Those of the program, by their numbers.
std::vector<NamedResource> ListNamedResources(ResType type);

}  // namespace zv
