/*
 * Holds a record in memory as slots, one for each field, and reads, changes, copies and loads it.
 * Numbers, dates and short texts lie in one block of data at the offset of their slot; longer
 * values have handles of their own, and subtables lists of further buffers. A buffer may start as
 * a placeholder, which the first access to a field fills unless the prefetcher can serve it.
 * Changes first put the stored values aside, then write the slot and raise its count, from which
 * the stamps are made that show others a change.
 */
#include "data/records/record_buffer.h"

#include <algorithm>
#include <cstring>
#include <tuple>
#include <unordered_map>

#include "data/records/current_record.h"
#include "data/records/data_host.h"
#include "data/records/field_conversion.h"
#include "data/records/form_settings.h"
#include "data/records/record_errors.h"
#include "data/records/record_request.h"
#include "data/records/record_stream.h"
#include "data/structure/tables.h"
#include "net/link/request_link.h"
#include "platform/base/numbers.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr OSErr kUnreadablePictureError = -4000;

// Of the value that the field has now; kZvUndefined when there is no such field.
uint8_t TypeOfField(TableDefinition definition, const RecordBuffer* buffer, int16_t field) {
  // The definition decides when there is one. Without it the slot tells its own type. Fields count
  // from 1 and slots from 0.
  if (definition.HasField(field)) return definition.Field(field).type;
  const bool hasSlot = !definition && buffer && field > 0 && field <= std::ssize(buffer->slots);
  return hasSlot ? buffer->slots[field - 1].type : uint8_t{kZvUndefined};
}

int16_t TableOf(TableDefinition definition) {
  return definition ? int16_t{definition->number} : int16_t{0};
}

// Values in the data of the record

template <class Stored>
Stored& DataOf(const RecordBuffer& buffer, const FieldSlot& slot) {
  // The reference points into buffer.data and is lost when GiveRoom makes that longer. It may be
  // written through, although the buffer is const here.
  return *reinterpret_cast<Stored*>(const_cast<char*>(buffer.data.data()) + slot.offset);
}

// Texts, pictures, blobs and subtables are lent, not copied: the value points to what the slot
// owns, and is good only until the field is written, retyped or its record replaced. An alpha is
// copied into the value.
void ReadSlot(RecordBuffer& buffer, FieldSlot& slot, TypedValue& value) {
  MakeEmptyFieldValue(slot.type, value);
  const Handle handle = slot.value.get();
  switch (slot.type) {
    case kAlphaField:
      PBuffer(value.alpha).Assign(AlphaOfSlot(buffer, slot).substr(0, kMaxAlphaLength));
      break;
    case kRealField: value.real = x80tod(&DataOf<be80>(buffer, slot)); break;
    case kTextField:
      if (!handle) break;
      // The length has 16 bits, so of a longer text only the first 32767 characters are shown.
      value.text = {static_cast<int16_t>(std::min(GetHandleSize(handle), Size{INT16_MAX})), handle};
      break;
    case kPictureField:
    case kBlobField:
      if (slot.isUnreadable) LastError = kUnreadablePictureError;
      if (handle) value.bytes = {GetHandleSize(handle), handle};
      break;
    case kDateField: {
      const auto& date = DataOf<be16[3]>(buffer, slot);
      value.date = {date[0], date[1], date[2]};
      break;
    }
    case kBooleanField: value.boolean = DataOf<be16>(buffer, slot) != 0; break;
    case kIntegerField: value.integer = DataOf<be16>(buffer, slot); break;
    case kLongintField:
    case kTimeField: value.longint = DataOf<be32>(buffer, slot); break;
    case kInteger64Field: value.integer64 = DataOf<be64>(buffer, slot); break;
    case kSubtableField: value.subtable = slot.subrecords.get(); break;
    default: break;
  }
}

// In the data there is room for what was there, and neighbours behind it.
void StoreAlpha(RecordBuffer& buffer, FieldSlot& slot, PView newText) {
  const PStr<kMaxAlphaLength> text = newText;
  // The length byte comes along: "abc" takes 4 bytes.
  const auto size = static_cast<size_t>(text.Length()) + 1;
  // The text fits in place only if it is no longer than the one that lies there. After "Wagon"
  // comes "Car", written over it; the length byte now says 3, so "Train" gets a handle. From then
  // on the slot keeps to handles, because AlphaOfSlot looks there first. Without memory the old
  // text stays.
  if (!slot.value && text.bytes[0] <= DataOf<uint8_t>(buffer, slot)) {
    std::memcpy(&DataOf<uint8_t>(buffer, slot), text.bytes, size);
  } else if (OwnedHandle value(NewHandleOf(text.bytes, size)); value) {
    slot.value = std::move(value);
  }
}

// Without memory the old value stays, and LastError tells.
void StoreHandle(FieldSlot& slot, Handle source, Size size) {
  // A missing source or a size of 0 empties the field, and no more is taken than the source has.
  size = source ? std::min(size, GetHandleSize(source)) : 0;
  OwnedHandle copy = size > 0 ? NewHandleErr(size) : nullptr;
  if (size > 0 && !copy) return;
  // The copy is complete before the old handle goes, as the source may be that very handle, lent
  // by ReadSlot.
  if (copy) std::memcpy(*copy, *source, static_cast<size_t>(size));
  slot.value = std::move(copy);
  slot.isUnreadable = false;
}

// The value must already have the type of the slot, since nothing is converted here. Subtables
// aren't written this way.
void WriteSlot(RecordBuffer& buffer, FieldSlot& slot, const TypedValue& value) {
  switch (slot.type) {
    case kAlphaField: StoreAlpha(buffer, slot, PView(value.alpha)); break;
    case kRealField: dtox80(&value.real, &DataOf<be80>(buffer, slot)); break;
    case kTextField: StoreHandle(slot, value.text.characters, value.text.length); break;
    case kPictureField:
    case kBlobField: StoreHandle(slot, value.bytes.data, value.bytes.size); break;
    case kDateField: {
      auto& date = DataOf<be16[3]>(buffer, slot);
      date[0] = value.date.day;
      date[1] = value.date.month;
      date[2] = value.date.year;
      break;
    }
    case kBooleanField: DataOf<be16>(buffer, slot) = value.boolean != 0; break;
    case kIntegerField: DataOf<be16>(buffer, slot) = value.integer; break;
    case kLongintField:
    case kTimeField: DataOf<be32>(buffer, slot) = value.longint; break;
    case kInteger64Field: DataOf<be64>(buffer, slot) = value.integer64; break;
    default: break;
  }
}

// Slots of fields that the structure has got since the record was read

void GiveRoom(RecordBuffer& buffer, FieldSlot& slot) {
  // Room is added at the end, so the offsets of other slots stay right. What a retyped slot had
  // before stays unused in the data.
  slot.offset = static_cast<int32_t>(buffer.data.size());
  buffer.data.resize(buffer.data.size() + static_cast<size_t>(FieldDataSize(slot.type)));
}

void ExtendSlots(TableDefinition definition, RecordBuffer& buffer, int16_t count) {
  while (std::ssize(buffer.slots) < count) {
    // The right side is evaluated before the slot is added: with 3 slots there, the type is that
    // of field 4.
    buffer.slots.emplace_back().type =
        TypeOfField(definition, nullptr, static_cast<int16_t>(buffer.slots.size() + 1));
    GiveRoom(buffer, buffer.slots.back());
  }
}

// The slot becomes empty, of the type that the field has now.
void RetypeSlot(RecordBuffer& buffer, FieldSlot& slot, uint8_t type) {
  // The count of changes outlives the old value. Starting again from 0, the field could show a
  // stamp that somebody has already seen for other contents.
  const uint16_t changeCount = slot.changeCount;
  slot = {};
  slot.type = type;
  slot.changeCount = changeCount;
  GiveRoom(buffer, slot);
}

// Records that have not come yet

void NotePrefetched(TableDefinition definition, int16_t field) {
  if (RecordPrefetcher* prefetcher = TableOf(definition) > 0 ? gDataHost.Prefetcher() : nullptr) {
    prefetcher->AddField(definition->number, field);
  }
}

RecordPrefetcher* PrefetcherOf(TableDefinition definition, const RecordBuffer& buffer) {
  const bool mayHaveIt = buffer.content == RecordBuffer::kPrefetched && TableOf(definition) > 0;
  // Null means that the buffer itself has to be used, loaded first if need be.
  return mayHaveIt ? gDataHost.Prefetcher() : nullptr;
}

void EnsureLoaded(TableDefinition definition, RecordBuffer& buffer) {
  // Loading replaces the whole buffer, so slots must be looked up after this, not before.
  if (buffer.content != RecordBuffer::kLoaded)
    std::ignore = LoadStubRecordBuffer(definition, buffer);  // its fields stay empty
}

// Null: there is no memory.
std::unique_ptr<Subrecords> CopySubrecords(TableDefinition subtable, const Subrecords& source) {
  auto copy = std::make_unique<Subrecords>();
  // Leads from each original to its copy, so that the selection and the current one point into the
  // new list instead of the old. Null leads to null, which covers a list without a current one.
  std::unordered_map<const RecordBuffer*, RecordBuffer*> copies{{nullptr, nullptr}};
  for (const auto& subrecord : source.all) {
    copy->all.push_back(CopyRecordBuffer(subtable, *subrecord));
    if (!copy->all.back()) return nullptr;
    copies[subrecord.get()] = copy->all.back().get();
  }
  for (const RecordBuffer* selected : source.selection) copy->selection.push_back(copies[selected]);
  copy->current = copies[source.current];
  return copy;
}

bool CopySlot(TableDefinition subtable, const FieldSlot& source, FieldSlot& copy, CopyDepth depth) {
  copy.type = source.type;
  // The same offset holds in the copy because CopyRecordBuffer takes the whole block of data over.
  copy.offset = source.offset;
  copy.isUnreadable = source.isUnreadable;
  // With kValues only what lies in the data and alphas with a handle are taken; texts, pictures
  // and blobs need more depth, and subrecords need kAll.
  const bool takesValue =
      source.value && (source.type == kAlphaField || depth != CopyDepth::kValues);
  const bool takesSubrecords = source.subrecords && depth == CopyDepth::kAll;
  if (takesValue) copy.value = CopyHandleErr(source.value.get());
  if (takesSubrecords) copy.subrecords = CopySubrecords(subtable, *source.subrecords);
  // Fails only where something was to be taken and couldn't be. A slot that had nothing is a
  // success.
  return (copy.value || !takesValue) && (copy.subrecords || !takesSubrecords);
}

void RaiseSubrecordCounts(TableDefinition definition, int16_t field) {
  TableFormSettings* settings = GetTableStructureRecord(definition);
  if (!settings || field > std::ssize(settings->fields)) return;
  ++settings->Field(field).listChangeCount;
  ++settings->Field(field).currentChangeCount;
}

// The record that contains the subrecords has changed with them.
void NoteSubrecordsChanged(TableDefinition definition, RecordBuffer& buffer, int16_t field) {
  buffer.changed.set(static_cast<size_t>(field));
  buffer.unsaved.set(static_cast<size_t>(field));
  RaiseSubrecordCounts(definition, field);
}

}  // namespace

uint32_t NextRecordBufferSerial() {
  // The first one given is 1, which leaves 0 for SerialOfStoredValues to say that there are no old
  // values.
  static uint32_t serial = 0;
  return ++serial;
}

std::unique_ptr<RecordBuffer> NewRecordBuffer(TableDefinition definition) {
  TableState* state = StateOfTable(TableOf(definition));
  if (state && state->recordNumbersSent) {
    const be16 table(state->table);
    std::ignore = sendxrequest(req_cleardejanum, BytesOf(table));  // a number may stay unused
    state->recordNumbersSent = false;
  }
  auto buffer = std::make_unique<RecordBuffer>();
  buffer->serial = NextRecordBufferSerial();
  buffer->isNew = true;
  // Every field of a new record has to be stored, so all count as changed. For the forms only bit
  // 0 is set, which belongs to no field and marks the record as new until ClearNewRecordMarks.
  buffer->changed.set();
  buffer->unsaved.set();
  buffer->changedForForms.set(0);
  ExtendSlots(definition, *buffer, definition.FieldCount());
  return buffer;
}

std::unique_ptr<RecordBuffer> NewRecordStub(int32_t record) {
  auto buffer = std::make_unique<RecordBuffer>();
  buffer->serial = NextRecordBufferSerial();
  // Only the number is known yet. EnsureLoaded fetches the rest when a field is needed.
  buffer->content = RecordBuffer::kNotLoaded;
  buffer->record = record;
  return buffer;
}

uint8_t GetValueTypeOfField(uint8_t fieldType) {
  return fieldType == kPictureField ? uint8_t{kZvPicture} : fieldType;
}

PView AlphaOfSlot(const RecordBuffer& buffer, const FieldSlot& slot) {
  // A handle goes before the data, where an older and shorter text may still lie.
  if (!slot.value) return PView(&DataOf<unsigned char>(buffer, slot));
  return PView(HPtr<unsigned char>(slot.value.get()));
}

// The field must be 1 or more; missing slots up to it are added. If the type has changed, the old
// value is lost here, whereas GetRecordFieldValue converts it. The reference holds until slots are
// added or the buffer is replaced.
FieldSlot& SlotOfField(TableDefinition definition, RecordBuffer& buffer, int16_t field) {
  ExtendSlots(definition, buffer, field);
  FieldSlot& slot = buffer.slots[field - 1];
  const uint8_t type = TypeOfField(definition, &buffer, field);
  if (slot.type != type) RetypeSlot(buffer, slot, type);
  return slot;
}

// Tries the prefetched row first, then the buffer, which is loaded for it. Without a record, or
// for a field that it has no slot for, the value is empty but has the type of the field.
void GetRecordFieldValue(TableDefinition definition, RecordBuffer* buffer, int16_t field,
                         TypedValue& value) {
  if (buffer) {
    RecordPrefetcher* prefetcher = PrefetcherOf(definition, *buffer);
    // What was prefetched counts only if it has the type that the field has now; otherwise the
    // record is loaded and the value converted below.
    if (prefetcher && prefetcher->Read(definition->number, field, buffer->prefetchRow, value) &&
        value.type == GetValueTypeOfField(TypeOfField(definition, buffer, field))) {
      return;
    }
    EnsureLoaded(definition, *buffer);
    NotePrefetched(definition, field);
  }
  const uint8_t type = TypeOfField(definition, buffer, field);
  if (!buffer || field < 1 || field > std::ssize(buffer->slots)) {
    MakeEmptyFieldValue(type, value);
    return;
  }
  FieldSlot& slot = buffer->slots[field - 1];
  // The structure has changed since the record was read. For types other than text the slot stays
  // as it is, and each read converts the value again.
  if (slot.type != type) {
    TypedValue stored;
    ReadSlot(*buffer, slot, stored);
    ConvertFieldValue(stored, type, value);
    if (type != kTextField) return;
    // The characters need an owner: the field keeps them from now on.
    const PStr<kMaxAlphaLength> text = PView(value.alpha);
    // From here on the slot is a text field, so the next read needs no conversion. Nobody has
    // changed the record, so no change is marked.
    RetypeSlot(*buffer, slot, type);
    if (!text.IsEmpty()) slot.value.reset(NewHandleOf(text.View().data(), text.View().size()));
  }
  ReadSlot(*buffer, slot, value);
}

void GetOldFieldValue(TableDefinition definition, RecordBuffer* buffer, int16_t field,
                      TypedValue& value) {
  // As long as nothing has been changed there are no old values, and the present ones are those
  // stored.
  RecordBuffer* old = buffer && buffer->oldValues ? buffer->oldValues.get() : buffer;
  GetRecordFieldValue(definition, old, field, value);
}

void SetRecordFieldValue(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                         const TypedValue& value) {
  BeginRecordChange(definition);
  const uint8_t type = TypeOfField(definition, &buffer, field);
  // A value of another type is ignored without an error: callers have to convert it before.
  if (type == kZvUndefined || type == kSubtableField || value.type != GetValueTypeOfField(type)) {
    return;
  }
  RecordPrefetcher* prefetcher = PrefetcherOf(definition, buffer);
  // When the prefetcher takes the value, the record stays unloaded, and nothing is marked in this
  // buffer.
  if (prefetcher && prefetcher->Write(definition->number, field, buffer.prefetchRow, value)) return;
  EnsureLoaded(definition, buffer);
  NotePrefetched(definition, field);

  // Done once, ahead of the first change; later ones leave the copy alone, so it keeps showing
  // what was stored. The record must be loaded by now, or the copy would be that of an empty
  // placeholder.
  if (!buffer.oldValues)
    buffer.oldValues = CopyRecordBuffer(definition, buffer, CopyDepth::kValues);
  FieldSlot& slot = SlotOfField(definition, buffer, field);
  WriteSlot(buffer, slot, value);
  ++slot.changeCount;
  MarkFieldChanged(buffer, field);
}

bool IsRecordBufferModified(const RecordBuffer& buffer) {
  const auto isModified = [](const auto& subrecord) { return IsRecordBufferModified(*subrecord); };
  // Bit 0 belongs to no field and is left out. Subrecords are searched as well, since a change in
  // one of them may not be marked in the record that holds them.
  for (size_t i = 0; i < buffer.slots.size(); ++i) {
    const Subrecords* subrecords = buffer.slots[i].subrecords.get();
    if (buffer.changed[i + 1]) return true;
    if (subrecords && std::any_of(subrecords->all.begin(), subrecords->all.end(), isModified)) {
      return true;
    }
  }
  return false;
}

uint32_t CountSlotChanges(const FieldSlot& slot) {
  // Deleting a stored subrecord has to raise the sum, too: two untouched ones count 2, and after
  // one of them is deleted 1 + 2 = 3.
  uint32_t count = slot.changeCount;
  if (!slot.subrecords) return count;
  // Those that were deleted count on, beside one for each that is there.
  for (const auto& one : slot.subrecords->all) count += 1 + CountFieldChanges(*one);
  for (const auto& one : slot.subrecords->deleted) count += 2 + CountFieldChanges(*one);
  return count;
}

uint32_t CountFieldChanges(const RecordBuffer& buffer) {
  uint32_t count = 0;
  for (const FieldSlot& slot : buffer.slots) count += CountSlotChanges(slot);
  return count;
}

uint32_t SerialOfStoredValues(const RecordBuffer* buffer) {
  return buffer && buffer->oldValues ? buffer->oldValues->serial : 0;
}

void MarkFieldChanged(RecordBuffer& buffer, int16_t field) {
  const auto bit = static_cast<size_t>(field);
  buffer.changed.set(bit);
  buffer.unsaved.set(bit);
  buffer.changedForForms.set(bit);
}

// Afterwards the record and its subrecords, at any depth, pass for new ones of which nothing has
// been stored.
void MarkAllFieldsChanged(RecordBuffer& buffer) {
  buffer.isNew = true;
  buffer.changed.set();
  buffer.unsaved.set();
  buffer.changedForForms.set();
  for (FieldSlot& slot : buffer.slots) {
    if (!slot.subrecords) continue;
    for (const auto& subrecord : slot.subrecords->all) MarkAllFieldsChanged(*subrecord);
  }
}

// The mask keeps bit 0 alone, so a new record stays marked as new while its fields no longer count
// as changed.
void ClearFormChangeBits(RecordBuffer& buffer) { buffer.changedForForms &= FieldBits(1); }

void ClearNewRecordMarks(RecordBuffer& buffer) {
  buffer.isNew = false;
  buffer.changedForForms.reset(0);
}

uint32_t GetFieldChangeStamp(const RecordBuffer* buffer, int16_t field) {
  if (!buffer || buffer->content == RecordBuffer::kPrefetched) return 0;
  // It is to be read as soon as somebody looks at it, behind a record that relates to none, too.
  if (buffer->content == RecordBuffer::kNotLoaded) return ~static_cast<uint32_t>(buffer->record);
  const bool hasSlot = field > 0 && field <= std::ssize(buffer->slots);
  // The serial stands above the 16 bits of the count: serial 3 after 2 changes gives 3 * 65536 + 2
  // = 196610.
  return buffer->serial << 16 | (hasSlot ? buffer->slots[field - 1].changeCount : 0);
}

// The list is made when first asked for, so an answer other than null may still be empty. Null
// means that there is no record or the field isn't a subtable.
Subrecords* GetSubrecordOfField(TableDefinition definition, RecordBuffer* buffer, int16_t field) {
  if (!buffer || TypeOfField(definition, buffer, field) != kSubtableField) return nullptr;
  EnsureLoaded(definition, *buffer);
  FieldSlot& slot = SlotOfField(definition, *buffer, field);
  if (!slot.subrecords) slot.subrecords = std::make_unique<Subrecords>();
  return slot.subrecords.get();
}

bool HasCurrentSubrecord(const RecordBuffer& buffer) {
  return std::ranges::any_of(buffer.slots, [](const FieldSlot& slot) {
    return slot.subrecords && slot.subrecords->current;
  });
}

// Takes the subrecord over in any case; if the field isn't a subtable, it is gone when this
// returns null. The new one is selected and becomes the current one.
RecordBuffer* AppendSubrecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                              std::unique_ptr<RecordBuffer> subrecord) {
  Subrecords* subrecords = GetSubrecordOfField(definition, &buffer, field);
  if (!subrecords || !subrecord) return nullptr;
  BeginRecordChange(definition);
  RecordBuffer* appended = subrecord.get();
  subrecords->all.push_back(std::move(subrecord));
  subrecords->selection.push_back(appended);
  subrecords->current = appended;
  NoteSubrecordsChanged(definition, buffer, field);
  return appended;
}

void DeleteSubrecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                     bool clearSelection) {
  Subrecords* subrecords = GetSubrecordOfField(definition, &buffer, field);
  if (!subrecords || !subrecords->current) return;
  BeginRecordChange(definition);
  // Afterwards no subrecord is the current one, and the selection must not keep a pointer to it
  // either, as the buffer may be destroyed below.
  RecordBuffer* deleted = std::exchange(subrecords->current, nullptr);
  if (clearSelection) subrecords->selection.clear();
  std::erase(subrecords->selection, deleted);
  const auto found = std::find_if(subrecords->all.begin(), subrecords->all.end(),
                                  [&](const auto& one) { return one.get() == deleted; });
  if (found != subrecords->all.end()) {
    std::unique_ptr<RecordBuffer> taken = std::move(*found);
    subrecords->all.erase(found);
    // One that was never stored simply vanishes. The others are kept, so that the count of changes
    // still includes them.
    if (!taken->isNew) subrecords->deleted.push_back(std::move(taken));
  }
  NoteSubrecordsChanged(definition, buffer, field);
}

void ReplaceSubrecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                      std::unique_ptr<RecordBuffer> saved) {
  Subrecords* subrecords = GetSubrecordOfField(definition, &buffer, field);
  const RecordBuffer* edited = subrecords ? subrecords->current : nullptr;
  // Only a copy of the same subrecord may take its place, which the origin shows, as
  // CopyRecordBuffer passes it on. Anything else is dropped, and the list stays as it was.
  if (!saved || !edited || OriginOf(*edited) != OriginOf(*saved)) return;
  const auto found =
      std::ranges::find(subrecords->all, edited, &std::unique_ptr<RecordBuffer>::get);
  // A method may have saved the record with these changes.
  if (!HaveSameValues(definition.Subtable(field), **found, *saved)) BeginRecordChange(definition);
  // Selection and current one are turned to the new buffer first, because the assignment to *found
  // destroys the old one, to which they point.
  std::replace(subrecords->selection.begin(), subrecords->selection.end(), found->get(),
               saved.get());
  subrecords->current = saved.get();
  *found = std::move(saved);
  // Only the counts rise, so that lists are refreshed. Unlike NoteSubrecordsChanged, this doesn't
  // mark the field as changed.
  RaiseSubrecordCounts(definition, field);
}

std::unique_ptr<RecordBuffer> CopyRecordBuffer(TableDefinition definition,
                                               const RecordBuffer& buffer, CopyDepth depth) {
  auto copy = std::make_unique<RecordBuffer>();
  copy->content = buffer.content;
  copy->record = buffer.record;
  copy->prefetchRow = buffer.prefetchRow;
  copy->serial = NextRecordBufferSerial();
  // The serial is new, but the origin stays that of the first buffer, however often copies are
  // copied. ReplaceSubrecord relies on that.
  copy->origin = OriginOf(buffer);
  copy->isNew = buffer.isNew;
  copy->reservedNumber = buffer.reservedNumber;
  copy->changed = buffer.changed;
  copy->unsaved = buffer.unsaved;
  copy->changedForForms = buffer.changedForForms;
  copy->data = buffer.data;
  copy->slots.resize(buffer.slots.size());
  for (size_t i = 0; i < buffer.slots.size(); ++i) {
    const TableDefinition subtable = definition.Subtable(static_cast<int16_t>(i + 1));
    // When memory runs out the whole copy is given up, so nobody gets a record with some values
    // missing.
    if (!CopySlot(subtable, buffer.slots[i], copy->slots[i], depth)) return nullptr;
  }
  // A copy that serves as old values has none itself, which also ends the recursion after one
  // step.
  if (buffer.oldValues && depth != CopyDepth::kValues) {
    copy->oldValues = CopyRecordBuffer(definition, *buffer.oldValues, CopyDepth::kValues);
    // The same stored values: until the next save, others know the record by them.
    if (copy->oldValues) copy->oldValues->serial = buffer.oldValues->serial;
  }
  return copy;
}

bool LoadStubRecordBuffer(TableDefinition definition, RecordBuffer& buffer) {
  if (buffer.content == RecordBuffer::kLoaded) return true;
  // Whoever made the placeholder has its lock, or needs none.
  const int16_t table = TableOf(definition);
  const int32_t record = buffer.record;
  const RecordAddress address = AddressOf(record, static_cast<int16_t>(-table));
  const ServerReply reply = sendxrequest(req_accesfiche, BytesOf(address));
  FetchedRecord fetched = ReadFetchedRecord(reply, sizeof(int16_t), definition);
  const bool isRead = fetched.buffer != nullptr;
  const uint32_t serial = buffer.serial;  // it stays the same record
  // If the record can't be read, an empty one takes its place, so that callers find a slot for
  // each field in any case. Marks, old values and slots of the placeholder are all replaced.
  buffer = isRead ? std::move(*fetched.buffer) : std::move(*NewRecordBuffer(definition));
  buffer.serial = serial;
  // Without the lock, the empty record that stands in for the unread one isn't put among those
  // that RecordBatch stores together.
  if (TableState* state = StateOfTable(table); state && !isRead) state->withoutLock = true;
  // A record locked by somebody else isn't reported here; the caller learns of it only through the
  // answer false.
  if (!isRead && fetched.error != kRecordLockedError)
    FailRecord(kRecordNotRead, fetched.error, table, record);
  ResetSubtableCaches(definition);
  return isRead;
}

}  // namespace zv
