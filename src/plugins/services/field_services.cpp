/*
 * Lets plug-ins read and write fields of a table's current record, read its subrecords, and
 * exchange whole records as packed streams. Data travels through a HostCallBlock: a value read
 * from a record becomes a TypedValue and goes into the place its type has in the block; one to be
 * stored comes back out as an OwnedValue. Handles of fields are lent, while packed streams and the
 * texts and pictures read from them are copies that the plug-in is given. Failures are told in the
 * block's error, though a call with nothing to work on may just return.
 */
#include "plugins/services/services.h"

#include <algorithm>
#include <cstring>

#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/records/record_stream.h"
#include "data/structure/tables.h"
#include "lang/interp/values/field_value.h"
#include "lang/values/given_value.h"
#include "plugins/plugin_call.h"
#include "plugins/services/table_service.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// --- Values in a block: each type has its place ---

constexpr size_t kNameBytes = 81;
// A 64-bit integer takes the last eight bytes of the text. It goes in and out by memcpy, as that
// place need not be aligned for it.
constexpr size_t kInteger64Place = sizeof(HostCallBlock::text) - sizeof(int64_t);

Handle ValueHandle(const Call& call) { return AtAddress<char*>(call.valueHandle); }

// The length has only 16 bits: 32767 bytes are told as 32767, but 32768 and more as -1, which
// CopyOfGivenHandle takes to mean the whole handle.
void PutHandle(Call& call, Handle data, int32_t length) {
  constexpr int16_t kWholeHandle = -1;
  call.valueHandle = reinterpret_cast<intptr_t>(data);
  call.valueLength = length > INT16_MAX ? kWholeHandle : static_cast<int16_t>(length);
}

int32_t SizeOf(Handle data) { return data ? GetHandleSize(data) : 0; }

// A null handle is told with length 0. WriteField asks later whether a handle is on loan, and does
// not dispose of one that is.
void LendHandle(Call& call, Handle data) {
  PutHandle(call, data, SizeOf(data));
  LendToPlugin(data);
}

// What the value owns is lent.
void PutValue(const TypedValue& value, Call& call) {
  switch (value.type) {
    case kZvAlpha: PBuffer(call.name, kNameBytes).Assign(PView(value.alpha)); break;
    case kZvReal: call.real = value.real; break;
    case kZvText:
    case kZvPicture:
    case kZvBlob: LendHandle(call, HandleOfValue(value)); break;
    case kZvDate:
      call.dateDay = value.date.day;
      call.dateMonth = value.date.month;
      call.dateYear = value.date.year;
      break;
    case kZvBoolean: call.shortArg3 = value.boolean; break;
    case kZvInteger: call.shortArg3 = value.integer; break;
    case kZvLongint:
    case kZvTime: call.long5 = value.longint; break;
    case kZvInteger64:
      std::memcpy(call.text + kInteger64Place, &value.integer64, sizeof value.integer64);
      break;
  }
}

// A copy of the data, which may lie in the record already. Texts have a length; pictures and BLOBs
// are whole handles unless they are empty.
OwnedHandle CopyOfGivenHandle(Call& call, bool isText) {
  const Handle data = ValueHandle(call);
  // No handle, or a length of 0, means an empty value and is no error, so this is tested before
  // the handle's validity.
  if (!data || call.valueLength == 0) return nullptr;
  if (!IsHandleValid(data)) {
    call.error = kZvNoHandle;
    return nullptr;
  }
  const int32_t size = GetHandleSize(data);
  // Only a text with a positive length is cut: of a 50-byte handle, length 10 copies 10 bytes, 80
  // copies the 50 there are, and -1 copies them all. For pictures and BLOBs any length but 0 means
  // the whole handle.
  const bool isCut = isText && call.valueLength > 0;
  OwnedHandle copy(NewHandleOf(
      *data, static_cast<size_t>(isCut ? std::min<int32_t>(call.valueLength, size) : size)));
  if (!copy) call.error = kZvNoMemory;
  return copy;
}

// A bad handle or a lack of memory shows only in call.error, while the value comes back empty. The
// caller must look there before it stores the result, or it would wipe the field.
OwnedValue TakeValue(Call& call, uint8_t fieldType) {
  OwnedValue value;
  value.type = GetValueTypeOfField(fieldType);
  switch (fieldType) {
    case kAlphaField:
      // 81 bytes are the length byte and 80 characters; a greater length byte must not lead past
      // them.
      PBuffer(value.alpha).Assign(PView(call.name).substr(0, kNameBytes - 1));
      break;
    case kRealField: value.real = call.real; break;
    case kTextField: {
      OwnedHandle text = CopyOfGivenHandle(call, true);
      // The size is read before release() empties the owner. Only the told length is capped; the
      // copied handle keeps its size.
      value.text.length = static_cast<int16_t>(std::min(SizeOf(text.get()), kMaxTextLength));
      value.text.characters = text.release();
      break;
    }
    case kPictureField:
    case kBlobField: {
      OwnedHandle data = CopyOfGivenHandle(call, false);
      value.bytes = {SizeOf(data.get()), data.get()};
      data.release();
      break;
    }
    case kDateField: value.date = {call.dateDay, call.dateMonth, call.dateYear}; break;
    // Only the low byte counts: 0x0001 is true, 0x0100 is false.
    case kBooleanField: value.boolean = (call.shortArg3 & 0xFF) != 0; break;
    case kIntegerField: value.integer = call.shortArg3; break;
    case kLongintField:
    case kTimeField: value.longint = static_cast<int32_t>(call.long5); break;
    case kInteger64Field:
      std::memcpy(&value.integer64, call.text + kInteger64Place, sizeof value.integer64);
      break;
    default: MakeUndefined(value); break;
  }
  return value;
}

// --- Fields of the current record ---

// None: there is no such field, or no record, which is the error of the call.
RecordField FieldOfCurrentRecord(Call& call) {
  // Table 0 is not looked up as a shown number and gets no buffer, so such a call ends at best
  // with kZvNoRecordLoaded.
  const bool isShown = call.shortArg1 != 0 && WantsShownStructure(call);
  const TableDefinition definition =
      isShown ? GetTable(TableOfShown(call.shortArg1)) : DefinitionOfCall(call);
  const int16_t field = isShown ? FieldOfShown(definition, call.shortArg2) : call.shortArg2;
  RecordBuffer* buffer = call.shortArg1 == 0 ? nullptr : GetCurrentRecordBuffer(definition);
  // The first thing that is lacking decides the error: the table, then the field, then the record.
  if (!definition)
    call.error = kZvNoSuchTable;
  else if (!definition.HasField(field))
    call.error = kZvNoSuchField;
  else if (!buffer)
    call.error = kZvNoRecordLoaded;
  return call.error == 0 ? RecordField{definition, buffer, field} : RecordField();
}

// The type in long1 tells the plug-in which place of the block PutValue has filled.
void ReadField(Call& call, int16_t) {
  const RecordField field = FieldOfCurrentRecord(call);
  if (!field) return;
  call.long1 = field.definition.Field(field.field).type;
  TypedValue value;
  GetRecordFieldValue(field.definition, field.buffer, field.field, value);
  PutValue(value, call);
}

Handle HandleOfField(const RecordField& field) {
  TypedValue value;
  GetRecordFieldValue(field.definition, field.buffer, field.field, value);
  return HandleOfValue(value);
}

// The plug-in may give back the record's own handle, whose bytes it has changed.
void WriteField(Call& call, int16_t) {
  const RecordField field = FieldOfCurrentRecord(call);
  if (!field) return;
  const FieldRecord& record = field.definition.Field(field.field);
  const uint8_t type = record.type;
  call.long1 = type;
  if (type == kSubtableField) return;
  // Lowering the length byte is enough to cut the text: a field of 20 characters that is given 35
  // takes the first 20.
  if (type == kAlphaField)
    call.name[0] = static_cast<uint8_t>(std::min<int32_t>(call.name[0], record.length));

  // This must be found out before the value is stored, since storing may put another handle into
  // the field.
  const Handle given = IsHandleField(type) ? ValueHandle(call) : nullptr;
  const bool isOfRecord = given && given == HandleOfField(field);
  const OwnedValue value = TakeValue(call, type);
  // Up to here the record is unchanged, and the given handle still belongs to the plug-in.
  if (call.error != 0) return;
  StoreValueInField(field.definition, field.buffer, field.field, value);
  if (!IsHandleField(type)) return;
  // The record took a copy, so a handle that the plug-in made itself is used up and goes here. One
  // that is the record's own or on loan has another owner and must stay.
  if (!isOfRecord && IsHandleValid(given) && !IsLentToPlugin(given)) DisposeHandle(given);
  // Looked up again, as the plug-in has to go on with the handle that the field has now, not with
  // the one it gave.
  const Handle stored = HandleOfField(field);
  LendHandle(call, stored);
}

// --- Subrecords ---

const Subrecords* SubrecordsOfCall(const Call& call, const TableState& state) {
  const TableDefinition definition = GetTable(state.table);
  const bool exists = state.isLoaded && definition.Subtable(call.shortArg2);
  return exists ? GetSubrecordOfField(definition, state.buffer.get(), call.shortArg2) : nullptr;
}

// 0 also answers for a record that is not loaded and for a field that is no subtable.
void CountSubrecords(Call& call, TableState& state) {
  const Subrecords* subrecords = SubrecordsOfCall(call, state);
  call.long1 = subrecords ? std::ssize(subrecords->selection) : 0;
}

void ReadSubfield(Call& call, TableState& state) {
  // long1 brings the field number and takes the type back, so it is read before it is overwritten
  // below.
  const auto field = static_cast<int16_t>(call.long1);
  const Subrecords* subrecords = SubrecordsOfCall(call, state);
  // Places count from 1, and lower ones read the first subrecord. With 3 subrecords, 0 and 1 both
  // read selection[0], while 4 leaves the type undefined.
  const intptr_t place = std::max<intptr_t>(call.long2, 1);
  const TableDefinition subtable = GetTable(state.table).Subtable(call.shortArg2);
  call.long1 = kZvUndefined;
  if (!subrecords || place > std::ssize(subrecords->selection) || !subtable.HasField(field)) return;
  TypedValue value;
  GetRecordFieldValue(subtable, subrecords->selection[place - 1], field, value);
  PutValue(value, call);
  call.long1 = subtable.Field(field).type;
}

// --- Packed records ---

void Pack(Call& call, TableState& state) {
  // A handle of 0 without an error means that no record was loaded or that LoadStubRecordBuffer
  // failed.
  call.handle = 0;
  if (!state.isLoaded || !state.buffer) return;
  const TableDefinition definition = GetTable(state.table);
  if (!LoadStubRecordBuffer(definition, *state.buffer)) return;
  ByteWriter packed;
  call.error = WriteRecordStream(definition, *state.buffer, packed);
  if (call.error != 0) return;
  call.handle = reinterpret_cast<intptr_t>(NewHandleOf(packed.Data(), packed.Size()));
  if (!call.handle) call.error = kZvNoMemory;
}

// The told length is kept between 0 and the size of the handle: 500 for a handle of 300 bytes
// reads 300, and -1 reads none.
RecordReading Unpack(TableDefinition definition, Handle packed, int32_t length) {
  ByteReader reader(*packed, static_cast<size_t>(std::clamp(length, 0, GetHandleSize(packed))));
  return ReadRecordStream(definition, reader);
}

void ReplaceRecord(Call& call, TableState& state) {
  const Handle packed = HandleOfCall(call);
  if (!IsHandleValid(packed)) return;
  const TableDefinition definition = GetTable(state.table);
  // Unpacked before the current record is touched, so a damaged stream changes nothing.
  RecordReading reading = Unpack(definition, packed, GetHandleSize(packed));
  if (!reading.buffer) {
    call.error = reading.error;
    return;
  }
  // With no current record the packed one becomes a new record. The steps below need a buffer in
  // the state to take isNew and the old values from.
  if (!state.isLoaded || !state.buffer) LoadRecord(kNewRecord, state.table);
  BeginRecordChange(state);
  MarkAllFieldsChanged(*reading.buffer);
  reading.buffer->isNew = state.buffer->isNew;
  // Old values that exist already are handed on, so they stay those from before the first change.
  // If A is replaced by B and then B by C, C takes A over from B, and B is dropped.
  std::unique_ptr<RecordBuffer> before = std::exchange(state.buffer, std::move(reading.buffer));
  state.buffer->oldValues = before->oldValues ? std::move(before->oldValues) : std::move(before);
  ++state.changeCount;
  ResetSubtableCaches(definition);
}

// Null: the record is damaged, or the call has none, which is its error.
std::unique_ptr<RecordBuffer> PackedRecordOfCall(Call& call, TableDefinition definition) {
  const auto* descriptor = AtAddress<const ZvPackedRecord>(call.long1);
  const Handle packed = HandleOfCall(call);
  if (!descriptor || !IsHandleValid(packed)) {
    call.error = kDamagedRecordError;
    return nullptr;
  }
  RecordReading reading = Unpack(definition, packed, descriptor->length);
  if (!reading.buffer) call.error = reading.error;
  return std::move(reading.buffer);
}

void AnswerAsText(const TypedValue& value, Call& call) {
  PBuffer name(call.name, kNameBytes);
  switch (value.type) {
    case kZvAlpha: name.Assign(PView(value.alpha)); break;
    case kZvReal: FormatReal(value.real, name); break;
    case kZvDate: FormatDate(value.date, name, 4); break;
    case kZvBoolean: NumToPString(value.boolean, name); break;
    case kZvInteger: NumToPString(value.integer, name); break;
    case kZvLongint: NumToPString(value.longint, name); break;
    case kZvTime: FormatTime(value.time, name, 1); break;
    case kZvInteger64: name.Assign(std::to_string(value.integer64)); break;
    case kZvText:
    case kZvPicture: {
      const Handle data = value.type == kZvText ? value.text.characters : value.bytes.data;
      // The record that owns the data goes when ReadPackedField returns, so the plug-in gets a
      // copy, which release() leaves to it.
      OwnedHandle copy = CopyHandleErr(data);
      if (data && !copy) call.error = kZvNoMemory;
      const int32_t size = SizeOf(copy.get());
      PutHandle(call, copy.release(), size);
      break;
    }
  }
}

void ReadPackedField(Call& call, int16_t selector) {
  call.name[0] = 0;
  TableDefinition definition;
  // With kZvReadPacked the fields are read by the definition of a table. The other selector leaves
  // the definition empty, so the stream has to do alone.
  if (selector == kZvReadPacked) {
    const auto* descriptor = AtAddress<const ZvPackedRecord>(call.long1);
    TableState* state = descriptor ? StateOfTable(descriptor->table) : nullptr;
    if (!state) {
      call.error = kZvNoSuchTable;
      return;
    }
    definition = GetTable(state->table);
    // The table gives up its current record before the packed one is read, and does not get it
    // back if that one is damaged.
    UnloadCurrentRecord(state->table);
    state->record = kNewRecord;
  }
  const std::unique_ptr<RecordBuffer> record = PackedRecordOfCall(call, definition);
  if (!record) return;
  TypedValue value;
  GetRecordFieldValue(definition, record.get(), static_cast<int16_t>(call.long2), value);
  AnswerAsText(value, call);
}

void TellPackedType(Call& call, int16_t) {
  const std::unique_ptr<RecordBuffer> record = PackedRecordOfCall(call, {});
  if (!record) return;
  // Fields count from 1 but slots from 0. 0 and numbers past the last slot answer kZvUndefined,
  // which is no error.
  const bool exists = call.long2 >= 1 && call.long2 <= std::ssize(record->slots);
  call.long3 = exists ? record->slots[call.long2 - 1].type : uint8_t{kZvUndefined};
}

constexpr HostService kServices[] = {
    {kZvReadField, ReadField, true},  {kZvWriteField, WriteField, true},
    {kZvReadPacked, ReadPackedField}, {kZvReadPackedAlone, ReadPackedField},
    {kZvPackedType, TellPackedType},
};

constexpr TableService kTableServices[] = {
    {kZvCountSubrecords, CountSubrecords},
    {kZvReadSubfield, ReadSubfield},
    {kZvPackRecord, Pack},
    {kZvUnpackRecord, ReplaceRecord},
};

}  // namespace

void InstallFieldServices() {
  RegisterHostServices(kServices);
  RegisterTableServices(kTableServices);
}

}  // namespace zv
