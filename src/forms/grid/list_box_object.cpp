#include "forms/grid/list_box_object.h"

#include "data/assets/dialog_styles.h"
#include "forms/model/layout/text_styles.h"

namespace zv {
namespace {

void UseStyle(GridFont& font) {
  const TextLook look =
      LookWithStyle({.font = font.font, .size = font.size, .face = font.face}, font.styleSheet);
  font.font = look.font;
  font.size = look.size;
  font.face = look.face;
}

void UseStyles(ListBoxSettings& settings) {
  UseStyle(settings.font);
  for (GridColumn& column : settings.columns) {
    UseStyle(column.font);
    UseStyle(column.header.font);
  }
}

}  // namespace

std::unique_ptr<LayoutObject> VLayoutGrid::Clone() const {
  return std::make_unique<VLayoutGrid>(*this);
}

std::vector<PView> VLayoutGrid::GetPartNames() const {
  std::vector<PView> names{name};
  for (const GridColumn& column : settings.columns) {
    names.push_back(column.name);
    names.push_back(column.header.name);
  }
  return names;
}

std::vector<int16_t> VLayoutGrid::GetMethods() const {
  std::vector<int16_t> ids{objectMethod};
  for (const GridColumn& column : settings.columns) ids.push_back(column.objectMethod);
  return ids;
}

void VLayoutGrid::SetMethods(const std::vector<int16_t>& ids) {
  objectMethod = ids.front();
  for (size_t n = 0; n < settings.columns.size(); ++n)
    settings.columns[n].objectMethod = ids.at(n + 1);
}

template <class Object, class Chunk>
void VLayoutGrid::Fields(Object& grid, Chunk& chunk) {
  chunk.Bounds(grid.bounds);
  chunk.Text(grid.name);
  chunk.ShortLook(grid.look);
  chunk.Word(grid.lookVariant);
  chunk.Byte(grid.resizeFlags);
  chunk.Byte(grid.layer);
  ScopedVariableFields(grid.variable, chunk);
  chunk.Byte(grid.drag.draggable);
  chunk.Byte(grid.drag.droppable);
  chunk.LaterByte(grid.rowCondition);
  if (!chunk.More()) return;
  chunk.EventMask(grid.eventMask);
  chunk.Word(grid.objectMethod);
  chunk.LaterByte(grid.isHidden);
  if (chunk.More()) chunk.Long(grid.script);
}

void VLayoutGrid::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState&) {
  FieldSource fields(chunk);
  Fields(*this, fields);
  fReader = std::make_shared<GridChunkReader>(settings);
}

void VLayoutGrid::ReadFurtherChunk(int32_t id, ByteReader& chunk) {
  fReader->Read(id, chunk);
  if (fReader->IsDone()) fReader.reset();
}

void VLayoutGrid::WriteObjectChunks(ObjectStreamWriter& stream) const {
  stream.Chunk("GDTL"_4, [this](FieldSink& chunk) { Fields(*this, chunk); });
  WriteGridChunks(settings, stream);
}

std::unique_ptr<FormObjectRecord> VLayoutGrid::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<ListBoxRecord>();
  FillHead(*record, form);
  record->variable = variable.name;
  record->scope = variable.scope;
  record->objectMethod = objectMethod;
  record->eventMask = eventMask;
  record->script = script;
  record->drag = drag;
  *record->settings = settings;
  if (FollowsStyles(form.isProgramForm)) UseStyles(*record->settings);
  return record;
}

}  // namespace zv
