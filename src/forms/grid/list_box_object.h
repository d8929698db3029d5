// A list box as it is designed and stored.
#pragma once

#include "forms/grid/grid_chunks.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

class VLayoutGrid final : public LayoutObject {
 public:
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  bool NeedsFurtherChunk() const override { return !fChunks.IsDone(); }
  void ReadFurtherChunk(int32_t id, ByteReader& chunk) override { fChunks.Read(id, chunk); }
  std::unique_ptr<FormObjectRecord> MakeRecord() override;

  VariableRef variable;  // its selection
  DragOptions drag;
  uint64_t eventMask = 0;
  int16_t objectMethod = 0;
  int32_t script = 0;
  ListBoxSettings settings;

 private:
  GridChunkReader fChunks{settings};
};

}  // namespace zv
