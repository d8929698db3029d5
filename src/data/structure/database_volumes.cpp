/*
 * Starts a flush for the volumes of two special folders and of the default directory; the set
 * keeps a volume they share from being flushed twice, and a place that can't be found is skipped.
 */
#include "data/structure/database_volumes.h"

#include <set>

#include "platform/files/volumes.h"
#include "shell/base/locations.h"
#include "toolbox/core/last_error.h"

namespace zv {

void FlushVolumesAsync() {
  std::set<int16_t> volumes;
  int16_t volume;
  int32_t node;
  for (const int32_t place : {kApplicationFolder, kClientLocalFolder}) {
    const std::unique_ptr<VFolder> folder = GetSpecialLocation(place, false);
    if (folder && folder->GetVolumeAndNodeID(&node, &volume, true) == 0) volumes.insert(volume);
  }
  if (HGetVol(&volume, &node) == 0) volumes.insert(volume);
  for (const int16_t each : volumes) FlushVolumeAsync(each);
}

}  // namespace zv
