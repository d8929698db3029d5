/*
 * Turns record buffers into byte streams and back. ReadRecord and WriteRecord call themselves for
 * subrecords and must keep to the same order of parts, with a list for each subtable field and the
 * contents of handles at the end. Values stay in the buffer in big-endian order, so they are
 * written as they lie and are turned when a little-endian stream is read. The marker at the start
 * tells which order that is. A fault is kept in the reader, which ends reading at all depths.
 */
#include "data/records/record_stream.h"

#include <algorithm>
#include <cstring>

#include "platform/base/numbers.h"

namespace zv {
namespace {

constexpr int16_t kUnreadablePicture = -30000;  // offsets below it
constexpr size_t kPictureHead = 10;             // five numbers

constexpr int32_t kHeadSize = sizeof(RecordHead), kEntrySize = sizeof(RecordFieldEntry);

bool IsFieldType(uint8_t type) { return FieldDataSize(type) > 0 || IsHandleField(type); }

bool LiesInData(const FieldSlot& slot, const std::vector<char>& data) {
  const int32_t size = FieldDataSize(slot.type), room = static_cast<int32_t>(data.size());
  if (size == 0) return true;
  if (slot.offset < 0 || slot.offset >= room) return false;
  if (slot.type != kAlphaField) return slot.offset + size <= room;
  // The first byte of an alpha is its length. In 10 bytes of data, one at offset 6 may have the
  // length 3, as 6 + 1 + 3 = 10, but not 4. The cast keeps lengths over 127 from turning negative
  // where char is signed.
  return slot.offset + 1 + static_cast<uint8_t>(data[slot.offset]) <= room;
}

template <class T>
void ReverseAt(char* bytes) {
  // Copied in and out because an offset in the data needn't be aligned for the number.
  T number;
  std::memcpy(&number, bytes, sizeof number);
  number = ReverseBytes(number);
  std::memcpy(bytes, &number, sizeof number);
}

// Reals and 8-byte integers have the same order everywhere.
void ReverseValue(const FieldSlot& slot, std::vector<char>& data) {
  char* value = data.data() + slot.offset;
  switch (slot.type) {
    case kDateField:
      for (int i = 0; i < 3; ++i) ReverseAt<int16_t>(value + 2 * i);
      break;
    case kBooleanField:
    case kIntegerField: ReverseAt<int16_t>(value); break;
    case kLongintField:
    case kTimeField: ReverseAt<int32_t>(value); break;
    default: break;
  }
}

// Where a stream is read from, and the order of its numbers.
struct Source {
  ByteReader& reader;
  std::endian order;

  bool IsReversed() const { return order != std::endian::big; }
};

bool ReadEntries(Source source, int16_t count, RecordBuffer& buffer, std::vector<bool>& hasHandle) {
  if (count < 0 || count > kMaxRecordFields || !source.reader.Expect(count, kEntrySize))
    return false;
  buffer.slots.resize(static_cast<size_t>(count));
  for (FieldSlot& slot : buffer.slots) {
    slot.type = source.reader.U8();
    // The flags are kept beside the slots, since the handles themselves come at the very end of
    // the record.
    hasHandle.push_back(source.reader.U8() == 1);
    slot.offset = source.reader.S16();
    slot.isUnreadable = slot.type == kPictureField && slot.offset < kUnreadablePicture;
  }
  return true;
}

bool ReadData(Source source, int16_t size, RecordBuffer& buffer) {
  if (!source.reader.Expect(size)) return false;
  const std::string_view data = source.reader.Bytes(static_cast<size_t>(size));
  buffer.data.assign(data.begin(), data.end());
  for (const FieldSlot& slot : buffer.slots) {
    // This check has to come first: ReverseValue writes at the offset without looking.
    if (!IsFieldType(slot.type) || !LiesInData(slot, buffer.data)) return false;
    if (source.IsReversed()) ReverseValue(slot, buffer.data);
  }
  return true;
}

std::unique_ptr<RecordBuffer> ReadRecord(Source source, TableDefinition definition, int depth);

bool ReadSubrecords(Source source, TableDefinition definition, RecordBuffer& buffer, int depth) {
  for (size_t i = 0; i < buffer.slots.size(); ++i) {
    if (buffer.slots[i].type != kSubtableField) continue;
    const TableDefinition subtable = definition.Subtable(static_cast<int16_t>(i + 1));
    auto subrecords = std::make_unique<Subrecords>();
    // Null ends the list but also stands for a fault, so the reader is asked afterwards. Each
    // subtable field has a list of its own, in the order of the fields.
    while (std::unique_ptr<RecordBuffer> subrecord = ReadRecord(source, subtable, depth + 1)) {
      subrecords->selection.push_back(subrecord.get());
      subrecords->all.push_back(std::move(subrecord));
    }
    if (!source.reader.Ok()) return false;
    buffer.slots[i].subrecords = std::move(subrecords);
  }
  return true;
}

bool ReadHandle(Source source, FieldSlot& slot) {
  const int32_t length = source.reader.S32();
  if (!source.reader.Expect(length)) return false;
  const std::string_view bytes = source.reader.Bytes(static_cast<size_t>(length));
  slot.value.reset(NewHandleOf(bytes.data(), bytes.size()));
  if (!slot.value) {
    source.reader.Fail(kMemoryFull);
  } else if (source.IsReversed() && slot.type == kPictureField && bytes.size() >= kPictureHead) {
    // Just the head of a picture is turned; what follows it stays in the order it came in.
    for (size_t at = 0; at < kPictureHead; at += 2) ReverseAt<int16_t>(*slot.value + at);
  }
  return slot.value != nullptr;
}

bool ReadHandles(Source source, RecordBuffer& buffer, const std::vector<bool>& hasHandle) {
  for (size_t i = 0; i < buffer.slots.size(); ++i) {
    const bool isHere = hasHandle[i] && IsHandleField(buffer.slots[i].type);
    if (isHere && !ReadHandle(source, buffer.slots[i])) return false;
  }
  return true;
}

// Null: the list of subrecords ends here, or the reader has a fault.
std::unique_ptr<RecordBuffer> ReadRecord(Source source, TableDefinition definition, int depth) {
  ByteReader& reader = source.reader;
  // A signed comparison: the value that ends a list lies below the marker. This return sets no
  // fault for it, unlike the one at the end, so ReadSubrecords can tell them apart.
  if (reader.S16() < RecordHead::kMarker || !reader.Ok()) return nullptr;
  const int16_t dataSize = reader.S16(), fieldCount = reader.S16();
  const bool hasHandles = reader.U8() != 0, hasSubtables = reader.U8() != 0;

  auto buffer = std::make_unique<RecordBuffer>();
  buffer->serial = NextRecordBufferSerial();
  std::vector<bool> hasHandle;
  // The parts are read in the order they have in the stream, and the first fault ends it. The
  // depth is checked first, so that nesting in the data can't drive the recursion on without
  // limit.
  const bool isSound = depth <= kMaxSubtableDepth &&
                       ReadEntries(source, fieldCount, *buffer, hasHandle) &&
                       ReadData(source, dataSize, *buffer) &&
                       (!hasSubtables || ReadSubrecords(source, definition, *buffer, depth)) &&
                       (!hasHandles || ReadHandles(source, *buffer, hasHandle));
  if (isSound) return buffer;
  reader.Fail(kDamagedRecordError);
  return nullptr;
}

// The length byte and the text, rounded up to an even size: 3 characters take 4 bytes, 4 take 6.
// WriteValue adds the filling byte by the same rule.
int32_t SizeOfAlpha(const RecordBuffer& buffer, const FieldSlot& slot) {
  return (1 + static_cast<int32_t>(AlphaOfSlot(buffer, slot).size()) + 1) & ~1;
}

// The places of the values when they are packed without gaps, and their size together.
struct PackedData {
  std::vector<int32_t> offsets;
  int32_t size = 0;
};

PackedData Pack(const RecordBuffer& buffer) {
  PackedData packed;
  for (const FieldSlot& slot : buffer.slots) {
    const int32_t size =
        slot.type == kAlphaField ? SizeOfAlpha(buffer, slot) : FieldDataSize(slot.type);
    // An unreadable picture is told by its offset alone, so that has to survive the packing.
    const int32_t withoutData = slot.isUnreadable ? slot.offset : 0;
    packed.offsets.push_back(size > 0 ? packed.size : withoutData);
    packed.size += size;
  }
  return packed;
}

void WriteValue(const RecordBuffer& buffer, const FieldSlot& slot, ByteWriter& writer) {
  const auto size = static_cast<size_t>(FieldDataSize(slot.type));
  if (slot.type == kAlphaField) {
    const PView text = AlphaOfSlot(buffer, slot);
    writer.PString(text);
    if (text.size() % 2 == 0) writer.U8(0);
  } else if (slot.type == kSubtableField) {
    writer.Zeros(size);
  } else if (size > 0) {
    writer.Bytes(buffer.data.data() + slot.offset, size);
  }
}

int16_t WriteRecord(TableDefinition definition, RecordBuffer& buffer, ByteWriter& writer);

int16_t WriteSubrecords(TableDefinition definition, RecordBuffer& buffer, ByteWriter& writer) {
  for (size_t i = 0; i < buffer.slots.size(); ++i) {
    if (buffer.slots[i].type != kSubtableField) continue;
    const TableDefinition subtable = definition.Subtable(static_cast<int16_t>(i + 1));
    if (const Subrecords* subrecords = buffer.slots[i].subrecords.get()) {
      for (const auto& subrecord : subrecords->all) {
        if (const int16_t error = WriteRecord(subtable, *subrecord, writer)) return error;
      }
    }
    // Also for a field without subrecords, because the reader looks for the end of a list for each
    // subtable field.
    writer.U16(RecordHead::kEndOfList);
  }
  return 0;
}

template <class Test>
bool AnySlot(const RecordBuffer& buffer, const Test& test) {
  return std::any_of(buffer.slots.begin(), buffer.slots.end(), test);
}
// The flag in the entry and the loop that writes the handles share this test; if they differed,
// the reader would take other bytes for a length.
bool HoldsHandle(const FieldSlot& slot) { return IsHandleField(slot.type) && slot.value; }
bool HoldsSubtable(const FieldSlot& slot) { return slot.type == kSubtableField; }

int16_t WriteRecord(TableDefinition definition, RecordBuffer& buffer, ByteWriter& writer) {
  SyncSubtablesWithDefinition(definition, buffer);
  const PackedData packed = Pack(buffer);
  // Size and offsets travel in 16 bits and are read as signed numbers, hence the limit. A refused
  // subrecord leaves the bytes before it in the writer.
  if (packed.size > INT16_MAX || buffer.slots.size() > kMaxRecordFields) return kDamagedRecordError;

  writer.U16(RecordHead::kMarker);
  writer.U16(static_cast<uint16_t>(packed.size));
  writer.U16(static_cast<uint16_t>(buffer.slots.size()));
  writer.U8(AnySlot(buffer, HoldsHandle));
  writer.U8(AnySlot(buffer, HoldsSubtable));
  for (size_t i = 0; i < buffer.slots.size(); ++i) {
    writer.U8(buffer.slots[i].type);
    writer.U8(HoldsHandle(buffer.slots[i]));
    writer.U16(static_cast<uint16_t>(packed.offsets[i]));
  }
  for (const FieldSlot& slot : buffer.slots) WriteValue(buffer, slot, writer);
  if (const int16_t error = WriteSubrecords(definition, buffer, writer)) return error;
  for (const FieldSlot& slot : buffer.slots) {
    if (!HoldsHandle(slot)) continue;
    const auto size = static_cast<uint32_t>(GetHandleSize(slot.value.get()));
    writer.U32(size);
    writer.Bytes(*slot.value, size);
  }
  return 0;
}

}  // namespace

RecordReading ReadRecordStream(TableDefinition definition, ByteReader& reader) {
  RecordReading reading;
  const size_t start = reader.Position();
  const int16_t marker = reader.S16();
  reader.Seek(start);
  // A second reader takes the rest in the other order, and `reader` is then moved on by what that
  // has used. A fault is told in `error`, not in `reader`.
  if (marker == RecordHead::kMarkerOfOtherOrder) {
    ByteReader reversed(reader.Rest(), std::endian::little);
    reading.buffer = ReadRecord({reversed, std::endian::little}, definition, 0);
    reading.error = static_cast<int16_t>(reversed.Error());
    reader.Seek(start + reversed.Position());
  } else {
    reading.buffer = ReadRecord({reader, std::endian::big}, definition, 0);
    reading.error = static_cast<int16_t>(reader.Error());
  }
  // An end of list in place of a record sets no fault in the reader, so it becomes an error here.
  if (!reading.buffer && reading.error != kMemoryFull) reading.error = kDamagedRecordError;
  return reading;
}

int16_t WriteRecordStream(TableDefinition definition, RecordBuffer& buffer, ByteWriter& writer) {
  return WriteRecord(definition, buffer, writer);
}

// Compared as they would travel, so gaps and other offsets in the data make no difference. A
// record too large to travel equals none, not even itself.
bool HaveSameValues(TableDefinition definition, RecordBuffer& a, RecordBuffer& b) {
  ByteWriter first, second;
  return WriteRecordStream(definition, a, first) == 0 &&
         WriteRecordStream(definition, b, second) == 0 && first.View() == second.View();
}

// Has to agree with what WriteRecord puts out. One alpha field of 3 characters: 8 for the head, 4
// for the entry, 4 for the data, 16 together.
int32_t ComputeRecordStreamSize(TableDefinition definition, RecordBuffer& buffer) {
  SyncSubtablesWithDefinition(definition, buffer);
  int32_t size = kHeadSize + Pack(buffer).size;
  for (size_t i = 0; i < buffer.slots.size(); ++i) {
    const FieldSlot& slot = buffer.slots[i];
    size += kEntrySize;
    if (HoldsHandle(slot)) size += int32_t{sizeof(int32_t)} + GetHandleSize(slot.value.get());
    if (!HoldsSubtable(slot)) continue;
    size += int32_t{sizeof(RecordHead::kEndOfList)};
    if (!slot.subrecords) continue;
    const TableDefinition subtable = definition.Subtable(static_cast<int16_t>(i + 1));
    for (const auto& subrecord : slot.subrecords->all) {
      size += ComputeRecordStreamSize(subtable, *subrecord);
    }
  }
  return size;
}

void SyncSubtablesWithDefinition(TableDefinition definition, RecordBuffer& buffer) {
  if (!definition) return;
  for (int16_t i = 1; i <= std::ssize(buffer.slots); ++i) {
    const bool isSubtable = HoldsSubtable(buffer.slots[i - 1]);
    // The field is gone from the definition: its slot stays, so the numbers of the others don't
    // shift, but its subrecords are dropped.
    if (!definition.HasField(i)) {
      if (isSubtable) buffer.slots[i - 1].subrecords.reset();
    } else if (isSubtable != definition.Field(i).IsSubtable()) {
      SlotOfField(definition, buffer, i);
    }
  }
  // The number of slots is read anew in each step, so the loop ends as soon as SlotOfField has
  // added enough. Missing fields behind the last subtable get none here.
  for (int16_t i = definition.FieldCount(); i > std::ssize(buffer.slots); --i) {
    if (definition.Field(i).IsSubtable()) SlotOfField(definition, buffer, i);
  }
}

}  // namespace zv
