// Texts of the program and of its plug-ins, which lie in numbered lists.
#pragma once

#include <cstdint>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Item of a 'STR#' list of the current resource file or an older one, from 1; empty when missing.
PStr<255> GetIndexedString(int16_t list, int16_t item);

// Name of a plug-in's theme, from its own resource file or else from all open ones.
PStr<80> GetIndexedStringFromFile(int16_t resourceFile, int16_t list, int16_t item);

}  // namespace zv
