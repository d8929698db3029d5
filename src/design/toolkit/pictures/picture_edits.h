// The picture library as designers change it. Each change is a step that can be taken back; the
// user is told why one fails.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "design/toolkit/iconeditor/picture_cells.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct NewLibraryPicture {
  PStr<31> name;
  int16_t id = 0;  // 0: the next one
  CellGrid grid;
  bool isDots = true;  // as PackGrid
};
// The number that a new one gets.
int16_t ProposePictureId();
bool IsPictureIdFree(int16_t id);

[[nodiscard]] bool AddPictureToLibrary(NewLibraryPicture& entry, std::string_view picture);
[[nodiscard]] bool StoreDrawnPicture(int16_t id, std::string_view picture, CellGrid grid);
[[nodiscard]] bool StorePictureGrid(int16_t id, CellGrid grid);  // and nothing else of it
[[nodiscard]] bool DeletePictureFromLibrary(int16_t id, PView name);

}  // namespace zv
