// The pictures that a database keeps under numbers and names, for its forms, menus and methods.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct LibraryPicture {
  PStr<31> name;
  int16_t id = 0;
};
std::vector<LibraryPicture> ListLibraryPictures();

constexpr int16_t kNoLibraryPicture = -1;
// Upper and lower case are the same.
int16_t FindPictureListEntry(PView name);
// The structure's own; null: there is none.
Handle GetLibraryPicture(int16_t id);

// Both wait while another client changes the library, and answer 0 or an error.
[[nodiscard]] int16_t StoreLibraryPicture(const LibraryPicture& entry, std::string_view picture);
[[nodiscard]] int16_t RemoveLibraryPicture(int16_t id);
// Under a number that none has had. 0: it couldn't be stored.
[[nodiscard]] int16_t AddLibraryPicture(PView name, std::string_view picture);

}  // namespace zv
