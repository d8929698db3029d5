#include "forms/runtime/entry/original_values.h"

#include "data/records/field_conversion.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

std::string_view BytesOf(Handle handle) {
  return handle ? std::string_view(*handle, static_cast<size_t>(GetHandleSize(handle)))
                : std::string_view();
}

// To the letter.
bool IsSame(const TypedValue& a, const TypedValue& b) {
  if (a.type != b.type) return false;
  switch (a.type) {
    case kZvAlpha: return PView(a.alpha) == PView(b.alpha);
    case kZvText: return BytesOf(a.text.characters) == BytesOf(b.text.characters);
    case kZvPicture:
    case kZvBlob: return BytesOf(a.bytes.data) == BytesOf(b.bytes.data);
    case kZvReal: return a.real == b.real;
    default: return HaveSameValue(a, b);
  }
}

}  // namespace

void OriginalValues::Begin(const RecordBuffer* buffer) {
  fAllChanges = buffer ? CountFieldChanges(*buffer) : 0;
  fCounts.clear();
  fValues.clear();
  if (!buffer) return;
  for (const FieldSlot& slot : buffer->slots) fCounts.push_back(slot.changeCount);
}

void OriginalValues::Keep(TableDefinition table, RecordBuffer& buffer, int16_t field) {
  const auto slot = static_cast<size_t>(field - 1);
  const uint16_t count = slot < buffer.slots.size() ? buffer.slots[slot].changeCount : uint16_t{0};
  if (count != CountBefore(slot) || fValues.contains(field)) return;
  TypedValue value;
  GetRecordFieldValue(table, &buffer, field, value);
  fValues[field] = OwnedValue::CopyOf(value);
}

bool OriginalValues::HasChanged(TableDefinition table, RecordBuffer& buffer) const {
  uint32_t changes = CountFieldChanges(buffer) - fAllChanges;
  for (size_t slot = 0; slot < buffer.slots.size() && changes != 0; ++slot) {
    const uint16_t count = buffer.slots[slot].changeCount, before = CountBefore(slot);
    if (count == before) continue;
    const auto field = static_cast<int16_t>(slot + 1);
    const auto kept = fValues.find(field);
    TypedValue value;
    GetRecordFieldValue(table, &buffer, field, value);
    if (kept == fValues.end() || !IsSame(value, kept->second)) return true;
    changes -= static_cast<uint32_t>(count - before);
  }
  return changes != 0;  // of subrecords
}

}  // namespace zv
