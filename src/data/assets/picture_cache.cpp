/*
 * Finds a picture by number or name and shares one counted copy among its users. A map without
 * ownership remembers the newest copy for each number; a copy enters it when made and leaves it
 * when its last user goes.
 */
#include "data/assets/picture_cache.h"

#include <map>
#include <utility>

#include "data/assets/picture_library.h"
#include "platform/base/text_memory.h"
#include "platform/files/resources.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// Those that somebody uses.
std::map<int16_t, const CachedPicture*>& UsedPictures() {
  static std::map<int16_t, const CachedPicture*> pictures;
  return pictures;
}

Handle FindProgramPicture(int16_t id, PView name) {
  // Program pictures are asked for by the positive number: -5 looks for 'PICT' 5.
  const Handle picture = GetResource("PICT"_4, static_cast<int16_t>(-id));
  return picture || name.empty() ? picture : GetNamedResource("PICT"_4, PStr<255>(name));
}

Handle FindStoredPicture(int16_t& id, PView name) {
  if (id < 0) return FindProgramPicture(id, name);
  if (const Handle picture = id == 0 ? nullptr : GetLibraryPicture(id)) return picture;
  // The caller's id changes to the number found by name, so that the copy is filed under the
  // picture's real number.
  id = name.empty() ? kNoLibraryPicture : FindPictureListEntry(name);
  return id == kNoLibraryPicture ? nullptr : GetLibraryPicture(id);
}

}  // namespace

CachedPicture::CachedPicture(int16_t id, OwnedHandle picture)
    : fID(id), fPicture(std::move(picture)) {
  UsedPictures()[fID] = this;
}

CachedPicture::~CachedPicture() {
  const auto own = UsedPictures().find(fID);
  // A changed picture may have put a newer copy under this number, which must stay registered when
  // the older one goes.
  if (own != UsedPictures().end() && own->second == this) UsedPictures().erase(own);
}

Counted<const CachedPicture> GetCachedLibraryPicture(int16_t id, PView name) {
  const Handle stored = FindStoredPicture(id, name);
  if (!stored) return {};
  const auto used = UsedPictures().find(id);
  // The bytes are compared because the stored picture may have changed under the same number.
  if (used != UsedPictures().end() &&
      BytesOfHandle(used->second->GetHandle()) == BytesOfHandle(stored))
    return Counted<const CachedPicture>::Share(used->second);
  OwnedHandle copy = CopyHandleErr(stored);
  return Counted<const CachedPicture>(copy ? new CachedPicture(id, std::move(copy)) : nullptr);
}

}  // namespace zv
