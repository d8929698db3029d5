// A list box as it is designed and stored.
#pragma once

#include "forms/grid/grid_chunks.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

class VLayoutGrid final : public LayoutObject {
 public:
  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return kListBoxObject; }
  std::vector<int16_t> GetMethods() const override;
  void SetMethods(const std::vector<int16_t>& ids) override;
  std::vector<PView> GetPartNames() const override;
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  bool NeedsFurtherChunk() const override { return fReader != nullptr; }
  void ReadFurtherChunk(int32_t id, ByteReader& chunk) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  VariableRef variable;  // its selection
  DragOptions drag;
  uint64_t eventMask = 0;
  int16_t objectMethod = 0;
  int32_t script = 0;
  ListBoxSettings settings;

 private:
  template <class Object, class Chunk>
  static void Fields(Object& grid, Chunk& chunk);

  std::shared_ptr<GridChunkReader> fReader;  // until all chunks are there
};

}  // namespace zv
