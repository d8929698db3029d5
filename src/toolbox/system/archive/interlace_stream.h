// Archive layer that takes neighbouring bytes far apart, so that damage in one place harms many
// units above it a little instead of one a lot.
#pragma once

#include "toolbox/system/archive/archive_layer.h"

namespace zv {

class VInterlacingStream final : public ArchiveLayer {
 public:
  // Neighbouring slices of 2048 bytes lie `step` slices apart, from 1 on.
  VInterlacingStream(VStream* inner, int32_t step);

 private:
  int16_t WriteUnit(std::string_view bytes) override;
  int16_t ReadUnit(std::string& bytes) override;

  size_t fStep, fSlices;  // of a frame
  uint32_t fFrame = 0;
  std::string fStored;
};

}  // namespace zv
