// One copy of each picture of the library for all forms that show it.
#pragma once

#include <cstdint>

#include "platform/base/memory.h"
#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Never changes: when the picture of the library does, the next user gets a new one, and nobody
// loses his.
class CachedPicture final : public IRefCountable {
 public:
  CachedPicture(int16_t id, OwnedHandle picture);

  Handle GetHandle() const { return fPicture.get(); }

 private:
  ~CachedPicture() override;

  const int16_t fID;
  const OwnedHandle fPicture;
};

// By its number or, when the library has none of that, by its name. A number below 0 is a picture
// of the program. Null: there is none.
Counted<const CachedPicture> GetCachedLibraryPicture(int16_t id, PView name);

}  // namespace zv
