/*
 * Keeps pictures as 'PICT' resources of the structure, with a separate list that gives each number
 * its name. Readers select the structure's resources and unpack the list afresh each time. Writers
 * go through ChangeLibrary, which unpacks the list, lets the caller's function edit it and packs
 * it again. Adding stores the picture before its entry, and removing takes the entry before the
 * picture, so that the list doesn't name a picture that isn't there.
 */
#include "data/assets/picture_library.h"

#include <algorithm>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/pseudores/stored_table.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/files/file_types.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr ResType kPictures = "PICT"_4;
constexpr int16_t kListID = 128;
constexpr size_t kNameWidth = 32;

// A count comes first, then 34 bytes for each picture: a name slot of 32 and an id of 2. A count
// of 0 or less gives an empty list.
std::vector<LibraryPicture> ReadList(std::string_view list) {
  std::vector<LibraryPicture> pictures;
  ByteReader bytes(list);
  for (int16_t left = bytes.S16(); left > 0; --left) {
    const PStr<31> name = bytes.PStringSlot(kNameWidth);
    const int16_t id = bytes.S16();
    // The count may promise more than the bytes hold; the whole entries read so far are kept.
    if (!bytes.Ok()) break;
    pictures.push_back({name, id});
  }
  return pictures;
}

std::string WrittenList(const std::vector<LibraryPicture>& pictures) {
  ByteWriter bytes;
  bytes.U16(static_cast<uint16_t>(pictures.size()));
  for (const LibraryPicture& picture : pictures) {
    bytes.PStringSlot(picture.name.View(), kNameWidth);
    bytes.U16(static_cast<uint16_t>(picture.id));
  }
  return std::string(bytes.View());
}

// `change` gets the list, and answers whether that is to be written.
template <class Change>
int16_t ChangeLibrary(Change change) {
  return ChangeStoredTable(kPicturesType, kListID, [&](std::string& stored) -> OSErr {
    std::vector<LibraryPicture> pictures = ReadList(stored);
    // A function that answers false leaves the stored list as it was. When no particular error is
    // known, the library counts as read-only.
    if (!change(pictures)) return PseudoResError() ? PseudoResError() : kErrReadOnly;
    stored = WrittenList(pictures);
    return 0;
  });
}

}  // namespace

std::vector<LibraryPicture> ListLibraryPictures() {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle list = GetPseudoResource(kPicturesType, kListID);
  return list ? ReadList({*list, static_cast<size_t>(GetHandleSize(list))})
              : std::vector<LibraryPicture>();
}

int16_t FindPictureListEntry(PView name) {
  const std::vector<LibraryPicture> pictures = ListLibraryPictures();
  const auto found = std::ranges::find_if(pictures, [&](const LibraryPicture& picture) {
    return AreTextsEqual(picture.name.View(), name);  // "@anna" names no Susanna
  });
  return found == pictures.end() ? kNoLibraryPicture : found->id;
}

Handle GetLibraryPicture(int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  return GetPseudoResource(kPictures, id);
}

int16_t StoreLibraryPicture(const LibraryPicture& entry, std::string_view picture) {
  return ChangeLibrary([&](std::vector<LibraryPicture>& pictures) {
    if (!PutPseudoResource(picture, kPictures, entry.id)) return false;
    const auto there = std::ranges::find(pictures, entry.id, &LibraryPicture::id);
    // A known number gets the new name in its old place, so the order of the list stays; an
    // unknown one goes to the end.
    there == pictures.end() ? pictures.push_back(entry) : void(*there = entry);
    return true;
  });
}

int16_t AddLibraryPicture(PView name, std::string_view picture) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const LibraryPicture entry{name, UniquePseudoResID(kPictures)};
  return StoreLibraryPicture(entry, picture) == 0 ? entry.id : int16_t{0};
}

// The name goes first: none may lead to a picture that is gone.
int16_t RemoveLibraryPicture(int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  // Held until the function returns, so it covers both the list and the resources.
  const EditLock lock(kPictures, id);
  int16_t error = lock.Refusal(kErrBusy);  // somebody draws in it
  if (error != 0) return error;
  error = ChangeLibrary([id](std::vector<LibraryPicture>& pictures) {
    std::erase_if(pictures, [id](const LibraryPicture& entry) { return entry.id == id; });
    return true;
  });
  if (error != 0) return error;
  for (const ResType type : {kPictures, kPictureSettingsType})
    if (GetPseudoResource(type, id) && !RemovePseudoResourceById(type, id)) return PseudoResError();
  return 0;
}

}  // namespace zv
