// Properties of objects that name something the whole database shares: styles and help tips.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "forms/model/layout/object_properties.h"

namespace zv {

// Their values are names, as texts; an empty one: none.
std::span<const ObjectProperty> AssetProperties();
// All that there are now, in the order of menus. Nothing: it is another property.
std::vector<std::string> ListAssetNames(int16_t property);

}  // namespace zv
