#include "design/toolkit/pictures/picture_edits.h"

#include <algorithm>

#include "data/assets/picture_library.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/named_tables.h"
#include "net/link/keep_alive.h"
#include "net/protocol/resource_types.h"
#include "resources/design/toolkit.h"

namespace zv {
namespace {

constexpr ResType kPicture = "PICT"_4;

std::vector<int16_t> PictureIds() {
  const StPseudoResFile structure(StructurePseudoResFile());
  return GetPseudoResourceIDs(kPicture);
}

}  // namespace

int16_t ProposePictureId() {
  const StPseudoResFile structure(StructurePseudoResFile());
  return UniquePseudoResID(kPicture);
}

bool IsPictureIdFree(int16_t id) {
  PollServerNow();  // another designer may have taken it a moment ago
  const std::vector<int16_t> ids = PictureIds();
  return id > 0 && std::ranges::find(ids, id) == ids.end();
}

bool AddPictureToLibrary(NewLibraryPicture& entry, std::string_view picture) {
  if (entry.id == 0) entry.id = ProposePictureId();
  DesignChange change(kNewPictureStepText);
  OSErr error = change.Write(kPicture, entry.id, picture);
  if (error == 0)
    error = change.Write(kPictureSettingsType, entry.id, PackGrid(entry.grid, entry.isDots));
  if (error == 0)
    error =
        AddNamedEntry(change, kPictureTable, NewNamedEntry(kPictureTable, entry.name, entry.id));
  return change.Finish(error);
}

bool StoreDrawnPicture(int16_t id, std::string_view picture, CellGrid grid) {
  DesignChange change(kChangePictureStepText);
  OSErr error = change.Write(kPicture, id, picture);
  if (error == 0) error = change.Write(kPictureSettingsType, id, PackGrid(grid));
  return change.Finish(error);
}

bool StorePictureGrid(int16_t id, CellGrid grid) {
  DesignChange change(kChangePictureStepText);
  if (!change.Lock(kPicture, id)) return false;  // who draws in it stores its cells, too
  return change.Finish(change.Write(kPictureSettingsType, id, PackGrid(grid, IsPictureOfDots(id))));
}

bool DeletePictureFromLibrary(int16_t id, PView name) {
  DesignChange change(kDeletePictureStepText);
  if (GetLibraryPicture(id) && !change.Lock(kPicture, id)) return false;  // somebody draws in it
  OSErr error = RemoveNamedEntry(change, kPictureTable, {.id = id, .name = name, .bytes = {}});
  if (error == 0) error = change.Remove(kPicture, id);
  if (error == 0) error = change.Remove(kPictureSettingsType, id);
  return change.Finish(error);
}

}  // namespace zv
