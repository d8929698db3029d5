// Archives of whole folders, as their reader and their writer know them.
//
//   header     in compressed blocks: tag, version, the layers of the contents, the files
//   contents   through those layers: for each file a tag and its data, and the same for its
//              resources if it has any
#pragma once

#include <memory>
#include <vector>

#include "toolbox/core/stream.h"

namespace zv {

constexpr OSType kFolderArchiveTag = "VFFS"_4, kForkTag = "File"_4;
constexpr int32_t kFolderArchiveVersion = 2;
constexpr int32_t kCopyBytes = 32768;

// What lies between the contents and the files of the archive, from the top down.
struct FolderArchiveLayers {
  static constexpr int32_t kLargest = 4096;

  bool compressed = false;
  int32_t groupSize = 0;  // blocks that share a parity block; 0: none
  int32_t step = 0;       // between neighbours; 0: they stay together

  bool AreSound() const {
    return groupSize >= 0 && groupSize <= kLargest && step >= 0 && step <= kLargest;
  }
};

class LayerStack {
 public:
  LayerStack(VStream& bottom, const FolderArchiveLayers& layers);
  ~LayerStack();  // top first
  VStream& Top() const { return fLayers.empty() ? fBottom : *fLayers.back(); }

 private:
  VStream& fBottom;
  std::vector<std::unique_ptr<VStream>> fLayers;
};

}  // namespace zv
