// The dialog in which the user changes how characters travel to documents and serial ports, or from
// there.
#pragma once

#include <cstdint>

#include "lang/interp/process/character_maps.h"

namespace zv {

// Which texts the dialog shows.
enum class MapUse : uint8_t { kExport, kImport, kWebOutput, kWebInput };

// False: cancelled, and the map is as before.
bool RunAsciiMapDialog(MapUse use, CharacterMap& map);

}  // namespace zv
