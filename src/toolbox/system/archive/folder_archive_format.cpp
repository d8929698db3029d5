/*
 * Builds the chosen layers from the bottom up, each on the top so far, with compression nearest to
 * the caller.
 */
#include "toolbox/system/archive/folder_archive_format.h"

#include "toolbox/system/archive/compress_stream.h"
#include "toolbox/system/archive/interlace_stream.h"
#include "toolbox/system/archive/redundancy_stream.h"

namespace zv {

LayerStack::LayerStack(VStream& bottom, const FolderArchiveLayers& layers) : fBottom(bottom) {
  if (layers.step) fLayers.push_back(std::make_unique<VInterlacingStream>(&Top(), layers.step));
  if (layers.groupSize)
    fLayers.push_back(std::make_unique<VRedundancyStream>(&Top(), layers.groupSize));
  if (layers.compressed) fLayers.push_back(std::make_unique<VCompressStream>(&Top()));
}

// A layer may still write its last unit while it is destroyed, so those below must outlive it.
LayerStack::~LayerStack() {
  while (!fLayers.empty()) fLayers.pop_back();
}

}  // namespace zv
