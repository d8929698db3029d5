// Archive layer that survives damage: of each group of blocks, one may be lost.
#pragma once

#include "toolbox/system/archive/archive_layer.h"

namespace zv {

class VRedundancyStream final : public ArchiveLayer {
 public:
  // So many blocks of 2024 bytes share a parity block, at least one.
  VRedundancyStream(VStream* inner, int32_t groupSize);

 private:
  int16_t WriteUnit(std::string_view bytes) override;
  int16_t ReadUnit(std::string& bytes) override;

  size_t fBlocks;
  std::string fStored;
};

}  // namespace zv
