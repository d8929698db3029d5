#include "forms/grid/list_box_object.h"

namespace zv {

void VLayoutGrid::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState&) {
  ReadBounds(chunk);
  name = chunk.PString();
  SetLook(chunk.S16());
  lookVariant = chunk.S16();
  resizeFlags = chunk.U8();
  layer = chunk.U8();
  variable = ReadScopedVariable(chunk);
  drag.draggable = chunk.U8() != 0;
  drag.droppable = chunk.U8() != 0;
  if (chunk.Left()) rowCondition = static_cast<RowCondition>(chunk.U8());
  if (!chunk.Left()) return;
  constexpr uint32_t kMaskSize = 8;
  if (chunk.U32() != kMaskSize) return chunk.Fail();
  const uint64_t low = chunk.U32();
  eventMask = low | uint64_t{chunk.U32()} << 32;
  objectMethod = chunk.S16();
  if (chunk.Left()) isHidden = chunk.U8() != 0;
  if (chunk.Left()) script = chunk.S32();
}

std::unique_ptr<FormObjectRecord> VLayoutGrid::MakeRecord() {
  auto record = std::make_unique<ListBoxRecord>();
  FillHead(*record);
  record->variable = variable.name;
  record->scope = variable.scope;
  record->objectMethod = objectMethod;
  record->eventMask = eventMask;
  record->script = script;
  record->drag = drag;
  *record->settings = std::move(settings);
  return record;
}

}  // namespace zv
