// Texts of the program and of its plug-ins, which lie in numbered lists.
#pragma once

#include <cstdint>
#include <string>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/text_id.h"

namespace zv {

// In the current resource file or an older one; empty when missing.
PStr<255> GetIndexedString(TextId text);
std::string TextOf(TextId text);
inline PStr<255> GetIndexedString(int16_t list, int16_t item) {
  return GetIndexedString(TextId{list, item});
}

// Name of a plug-in's theme, from its own resource file or else from all open ones.
PStr<80> GetIndexedStringFromFile(int16_t resourceFile, int16_t list, int16_t item);

}  // namespace zv
