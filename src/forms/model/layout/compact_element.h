// Objects as older versions stored them: one element for each, without names, looks and flags.
#pragma once

#include <memory>

#include "forms/model/layout/layout_object.h"

namespace zv {

// What follows the code of an element. Null: there is no such kind, so a list of elements ends. The
// members of a group are a list of their own behind it.
std::unique_ptr<LayoutObject> ReadCompactElement(uint8_t kind, ByteReader& bytes);

}  // namespace zv
