// Archive layer of compressed blocks with digests.
#pragma once

#include "toolbox/system/archive/archive_layer.h"

namespace zv {

class VCompressStream final : public ArchiveLayer {
 public:
  // Methods are stored with the blocks: those whose low byte is 1 are LZ3a, all others LZSS.
  explicit VCompressStream(VStream* inner, int32_t method = 0);
  ~VCompressStream() override { WriteLastUnit(); }

  // Leaves the stream below where this one's bytes end, to be called when all of them were read.
  int16_t ReadToEnd();

 private:
  int16_t WriteUnit(std::string_view bytes) override;
  int16_t ReadUnit(std::string& bytes) override;

  int32_t fMethod;
  std::string fStored;
};

}  // namespace zv
