/*
 * Parses a record's stream into views of its fields, converts their values between field types and
 * writes streams again. A stream holds a head, one entry per field, the data of fixed size and
 * Alphas, the subrecords, and at last the long values; reading and writing must agree on this
 * order. ReadRecord walks through the whole stream, while ReadField goes straight to one field
 * where it can. ChangeRecord joins both directions: it views the old stream, copies or converts
 * field by field into a RecordWriter, and takes the finished bytes. The views own nothing, so the
 * bytes under them have to outlive them.
 */
#include "server/record_stream.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <optional>
#include <span>
#include <string_view>

#include "platform/base/numbers.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"

namespace zv::server {
namespace {

// The reader is a copy, so seeking doesn't move the caller's. Long values and subtables have their
// contents behind the data and come out empty here. A failure clears isSound, and a later success
// doesn't set it again.
std::string_view ValueInData(ByteReader data, const RecordFieldEntry& entry, bool& isSound) {
  if (IsHandleField(entry.type) || entry.type == kSubtableField) return {};
  data.Seek(size_t(uint16_t(entry.offset)));
  const std::string_view value =
      entry.type == kAlphaField ? data.PString() : data.Bytes(size_t(FieldDataSize(entry.type)));
  isSound = isSound && data.Ok();
  return value;
}

// What is in front of the subrecords and long values.
struct Beginning {
  RecordHead head;
  std::span<const RecordFieldEntry> entries;
  ByteReader data{std::string_view()};
};

// The count is checked before the entries are viewed in place. The stream then stands behind the
// data, where subrecords or long values begin. Success says nothing yet about whether the data was
// complete: ReadRecordAt asks stream.Ok() for that.
bool ReadBeginning(ByteReader& stream, Beginning& beginning) {
  const auto head = beginning.head = stream.Get<RecordHead>();
  if (head.marker <= 0 || head.dataSize < 0 || head.fieldCount < 0 ||
      head.fieldCount > kMaxRecordFields ||
      !stream.Expect(head.fieldCount, sizeof(RecordFieldEntry)))
    return false;
  const auto count = size_t(head.fieldCount);
  const std::string_view entries = stream.Bytes(count * sizeof(RecordFieldEntry));
  beginning.entries = {reinterpret_cast<const RecordFieldEntry*>(entries.data()), count};
  beginning.data = ByteReader(stream.Bytes(size_t(head.dataSize)));
  return true;
}

bool IsLongValue(const RecordFieldEntry& entry) {
  return IsHandleField(entry.type) && entry.hasHandle == 1;
}

bool ReadRecordAt(ByteReader& stream, RecordView& record, int depth);

// Up to the marker that ends the list.
bool ReadSubrecords(ByteReader& stream, std::vector<RecordView>& records, int depth) {
  for (;;) {
    // The marker is also the first number of a subrecord's head. It is read to see whether the
    // list goes on, and then given back, because ReadBeginning reads it again.
    const size_t start = stream.Position();
    const int16_t marker = stream.S16();
    if (!stream.Ok()) return false;
    if (marker <= 0) return true;
    stream.Seek(start);
    if (!ReadRecordAt(stream, records.emplace_back(), depth + 1)) return false;
  }
}

// Goes over the entries three times, because the contents lie in three areas: data, subrecords,
// long values. Each area has its parts in the order of the fields, so no pass may be swapped or
// left out. After a failure the record may be partly filled.
bool ReadRecordAt(ByteReader& stream, RecordView& record, int depth) {
  Beginning beginning;
  if (depth > kMaxSubtableDepth || !ReadBeginning(stream, beginning)) return false;
  const auto& [header, entries, data] = beginning;
  const size_t count = entries.size();

  bool isSound = stream.Ok();
  record.fields.resize(count);
  for (size_t i = 0; i < count && isSound; ++i) {
    record.fields[i].type = entries[i].type;
    record.fields[i].value = ValueInData(data, entries[i], isSound);
  }
  for (size_t i = 0; i < count && isSound && header.hasSubtables; ++i) {
    if (entries[i].type != kSubtableField) continue;
    const ByteReader before = stream;
    isSound = ReadSubrecords(stream, record.fields[i].subrecords, depth);
    // The value leaves out the marker that ends the list, two bytes, since
    // RecordWriter::AddSubtable appends one of its own.
    const size_t size = stream.Position() - before.Position();
    if (isSound) record.fields[i].value = ByteReader(before).Bytes(size - sizeof(be16));
  }
  for (size_t i = 0; i < count && isSound && header.hasHandles; ++i) {
    // An empty long value has no size in the stream, either; reading one for it would shift those
    // that follow.
    if (!IsLongValue(entries[i])) continue;
    const int32_t size = stream.S32();
    if (size < 0) return false;
    record.fields[i].value = stream.Bytes(size_t(size));
    isSound = stream.Ok();
  }
  return isSound;
}

struct ParsedNumber {
  double number;  // at the beginning of the text; 0: there is none
  bool isWhole;   // nothing else stands there
};

ParsedNumber ParseNumber(std::string_view text) {
  // str2dec needs a text that ends in a zero byte, which a view doesn't promise.
  const std::string trimmed(TrimBlanks(text));
  int16_t index = 0;
  decimal number;
  bool isWhole = false;
  str2dec(trimmed.c_str(), &index, &number, &isWhole);
  return {dec2num(&number), isWhole};
}

// False: the field would hold nothing of it, or a part. Long whole numbers travel as texts, and
// lines of files may end in a return.
bool CanBecome(const Value& value, FieldType type) {
  // Nothing and empty texts fit everywhere, as they clear the field. Otherwise a text must be a
  // number as a whole to enter a numeric field, and dates and bytes go into fields of their own
  // kind.
  const bool isText = value.kind == Value::kText;
  if (value.kind == Value::kNothing || (isText && value.text.empty())) return true;
  switch (type) {
    case kAlphaField:
    case kTextField: return isText || value.IsNumber();
    case kDateField: return value.kind == Value::kDate;
    case kPictureField:
    case kBlobField: return value.kind == Value::kBytes;
    default: return isText ? ParseNumber(value.text).isWhole : value.IsNumber();
  }
}

// Reals would lose the last digits of long ones.
std::optional<int64_t> WholeNumberIn(std::string_view text) {
  // The whole text has to be used up: \" 12 \" gives 12, but \"12.5\", an empty text and numbers
  // beyond 64 bits give nothing, and the caller then goes through reals.
  text = TrimBlanks(text);
  int64_t number = 0;
  const char* const end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number);
  return read.ec == std::errc() && read.ptr == end ? std::optional(number) : std::nullopt;
}

// Those of cards and accounts have 16 digits and more.
std::string NumberText(double real) {
  // Whole numbers are printed as integers, because %.15g would turn 1234567890123456 into
  // 1.23456789012346e+15. The limit keeps the cast defined; infinities and NaN fail the test and
  // go to snprintf.
  if (std::abs(real) < 0x1p63 && real == std::trunc(real)) return std::to_string(int64_t(real));
  char text[32];
  std::snprintf(text, sizeof text, "%.15g", real);
  return text;
}

int64_t RoundToInteger(double real) {
  constexpr double kLimit = 0x1p63;
  if (std::isnan(real)) return 0;
  // llround has no defined result beyond 64 bits, so such numbers stop at the nearest limit.
  // Within it, halves go away from zero: 2.5 becomes 3 and -2.5 becomes -3.
  if (std::abs(real) >= kLimit) return real < 0 ? INT64_MIN : INT64_MAX;
  return std::llround(real);
}

// Unsigned bytes then compare as the numbers do.
std::string OrderedBits(uint64_t bits) {
  const beu64 key(bits);
  return {key.b.begin(), key.b.end()};
}

// Flipping this bit puts negative integers before the others in unsigned order: -1 becomes
// 0x7FFF…FF, 0 becomes 0x8000…00.
constexpr uint64_t kSign = uint64_t(1) << 63;

// A value that was stored before its field got another type, as clients read it, too.
Value ReadRetyped(const RecordView::Field& field, FieldType type) {
  constexpr int32_t kShortestTime = 1;  // hours without a leading zero
  // Dates and times are treated before ConvertValue, which would make an empty text of a date, a
  // plain number of a time, and an empty date of a text.
  const Value value = ReadValue(field.type, field.value);
  const bool wantsText = type == kAlphaField || type == kTextField;
  PStr<kMaxAlphaLength> text;
  if (wantsText && field.type == kDateField) {
    const Date date = DateOf(value);
    FormatDate({date.day, date.month, date.year}, text, kNumericDate);
    return TextValue(std::string(text.View()));
  }
  if (wantsText && field.type == kTimeField) {
    FormatTime(int32_t(value.integer), text, kShortestTime);
    return TextValue(std::string(text.View()));
  }
  if (value.kind == Value::kText && type == kDateField) {
    const DateRecord date = ParseDate(value.text);
    return DateValue({date.day, date.month, date.year});
  }
  if (int32_t seconds = 0; value.kind == Value::kText && type == kTimeField)
    return IntegerValue(ParseTime(value.text, seconds) ? seconds : 0);
  const Value converted = ConvertValue(value, type);
  // A stored number that is too large for the new type reads as 0 rather than losing its high
  // bits: 40000 from a Longint in a field that is now an Integer gives 0.
  return FitsField(converted, type) ? converted : IntegerValue(0);
}

Value ValueOf(const RecordView::Field& field, FieldType type) {
  return field.type == type ? ReadValue(type, field.value) : ReadRetyped(field, type);
}

}  // namespace

bool ReadRecord(ByteReader& stream, RecordView& record) { return ReadRecordAt(stream, record, 0); }

std::string Value::Key() const {
  switch (kind) {
    case kText: return TextKey(text);
    case kReal: {
      // Both zeros must share a key, so -0.0 becomes 0.0 first. Positive reals get the sign bit;
      // negative ones are inverted, as their bits grow with their distance from zero. So -2.0
      // gives 0x3FFF…, -1.0 gives 0x400F…, and 1.0 gives 0xBFF0…. The key doesn't tell the kind:
      // integer 1 and real 1.0 have different keys, so compare values of one kind.
      const auto bits = std::bit_cast<uint64_t>(real == 0 ? 0.0 : real);
      return OrderedBits(bits & kSign ? ~bits : bits | kSign);
    }
    case kInteger:
    case kDate: return OrderedBits(uint64_t(integer) ^ kSign);
    case kBytes:
    case kNothing: break;
  }
  return {};
}

// Undoes the flip in Key, so it takes the key of an integer, not that of a real or a text.
int64_t IntegerOfKey(std::string_view key) { return int64_t(ByteReader(key).U64() ^ kSign); }

std::string Value::SortKey() const {
  std::string key;
  // Texts without a sort key fall back to the key that queries use.
  return kind == kText && GetTextSortKey(text, key) ? key : Key();
}

Value TextValue(std::string text) { return {Value::kText, std::move(text)}; }
Value RealValue(double real) { return {Value::kReal, {}, real}; }
Value IntegerValue(int64_t integer) { return {Value::kInteger, {}, 0, integer}; }
// With the year on top, then month and day, the integers compare as the dates do. Month and day
// are made unsigned first; a negative one would otherwise spread its sign over the parts above it.
Value DateValue(Date date) {
  return {Value::kDate,
          {},
          0,
          int64_t(date.year) << 32 | uint32_t(uint16_t(date.month)) << 16 | uint16_t(date.day)};
}
Date DateOf(const Value& value) {
  if (value.kind != Value::kDate) return {};
  return {int16_t(value.integer), int16_t(value.integer >> 16), int16_t(value.integer >> 32)};
}

// The order matters for numbers alone; texts and bytes are taken as they are. An Alpha comes
// without its length byte here, as ValueInData has removed it.
Value ReadValue(uint8_t type, std::string_view bytes, std::endian order) {
  ByteReader reader(bytes, order);
  switch (type) {
    case kAlphaField:
    case kTextField: return TextValue(std::string(bytes));
    case kRealField: {
      const auto extended = reader.Get<be80>();
      return RealValue(x80tod(&extended));
    }
    case kDateField: {
      const int16_t day = reader.S16(), month = reader.S16(), year = reader.S16();
      return DateValue({day, month, year});
    }
    case kBooleanField: return IntegerValue(reader.S16() != 0);
    case kIntegerField: return IntegerValue(reader.S16());
    case kLongintField:
    case kTimeField: return IntegerValue(reader.S32());
    case kInteger64Field: return IntegerValue(reader.S64());
    case kPictureField:
    case kBlobField: return {Value::kBytes, std::string(bytes)};
    default: return {};
  }
}

// Looks at the integer alone, so the value has to go through ConvertValue first: a real of 1e12
// still has integer 0 and would pass.
bool FitsField(const Value& value, FieldType type) {
  const auto isWithin = [&](int64_t lowest, int64_t highest) {
    return value.integer >= lowest && value.integer <= highest;
  };
  switch (type) {
    case kIntegerField: return isWithin(INT16_MIN, INT16_MAX);
    case kLongintField:
    case kTimeField: return isWithin(INT32_MIN, INT32_MAX);
    default: return true;
  }
}

// The result has the kind of the target type, even for an empty value: 0, an empty text or a zero
// date. Ranges aren't checked here; that is left to FitsField.
Value ConvertValue(const Value& value, FieldType type) {
  switch (type) {
    case kAlphaField:
    case kTextField:
      if (value.kind == Value::kText) return value;
      if (value.kind == Value::kInteger) return TextValue(std::to_string(value.integer));
      return TextValue(value.kind == Value::kReal ? NumberText(value.real) : std::string());
    case kRealField:
      return RealValue(value.IsNumber() ? value.Number() : ParseNumber(value.text).number);
    case kDateField: return value.kind == Value::kDate ? value : DateValue({});
    case kBooleanField: return IntegerValue(ConvertValue(value, kRealField).real != 0);
    case kIntegerField:
    case kLongintField:
    case kTimeField:
    case kInteger64Field:
      if (value.kind == Value::kInteger) return value;
      // Tried before reals, which have 53 bits of precision: 9007199254740993 would come back as
      // 9007199254740992.
      if (const auto whole = WholeNumberIn(value.text)) return IntegerValue(*whole);
      return IntegerValue(RoundToInteger(ConvertValue(value, kRealField).real));
    case kPictureField:
    case kBlobField: return value.kind == Value::kBytes ? value : Value{Value::kBytes};
    case kSubtableField: break;
  }
  return {};
}

Value ReadField(std::string_view stream, int16_t field, FieldType type) {
  // Fields count from 1. Field 0 or a negative one wraps to a huge index and is treated like a
  // field that the record doesn't have.
  const size_t index = size_t(field) - 1;
  ByteReader reader(stream);
  Beginning beginning;
  const bool isThere = ReadBeginning(reader, beginning) && index < beginning.entries.size();
  if (!isThere) return ConvertValue({}, type);
  const auto& [head, entries, data] = beginning;
  const RecordFieldEntry& entry = entries[index];
  const bool isLong = head.hasHandles && IsLongValue(entry);
  // The long values begin behind the subrecords, whose length is known only after parsing them, so
  // the whole record is read. fields[index] exists even if that fails later, because ReadRecordAt
  // sizes the fields as soon as the beginning is read. The temporary record lives until ValueOf
  // has made its own value.
  if (isLong && head.hasSubtables)
    return ValueOf(LoadedRecord(std::string(stream)).view.fields[index], type);
  // Each long value in front is stepped over by its size. If fields 1 and 3 are long, reading
  // field 3 skips one. Other fields skip none.
  for (const RecordFieldEntry& other : entries.first(isLong ? index : 0))
    if (IsLongValue(other)) reader.Skip(reader.U32());
  bool isSound = true;
  const std::string_view value =
      isLong ? reader.Bytes(reader.U32()) : ValueInData(data, entry, isSound);
  return ValueOf({entry.type, value, {}}, type);
}

std::vector<Value> ReadValues(const RecordView& record, const Schema& schema, int table,
                              const FieldPath& path) {
  std::vector<Value> values;
  const FieldDefinition* definition = schema.Field(table, path);
  if (!definition) return values;
  const auto add = [&](const RecordView& owner) {
    const auto index = size_t(path.back()) - 1;
    // A field that is younger than the record is empty in it.
    values.push_back(index < owner.fields.size() ? ValueOf(owner.fields[index], definition->type)
                                                 : ConvertValue({}, definition->type));
  };
  if (path.size() == 1) {
    add(record);
    return values;
  }
  // Goes down one subtable level at a time. For the path 3, 2, the owners become the subrecords of
  // field 3, and field 2 of each is added, in stored order. The pointers stay valid because the
  // record isn't changed meanwhile. A subtable without records gives no values.
  std::vector<const RecordView*> owners = {&record};
  for (size_t level = 0; level + 1 < path.size(); ++level) {
    std::vector<const RecordView*> inner;
    for (const RecordView* outer : owners) {
      const auto field = size_t(path[level]) - 1;
      if (field >= outer->fields.size()) continue;
      for (const RecordView& subrecord : outer->fields[field].subrecords)
        inner.push_back(&subrecord);
    }
    owners = std::move(inner);
  }
  for (const RecordView* owner : owners) add(*owner);
  return values;
}

void RecordWriter::Add(uint8_t type, std::string_view value) {
  const bool isLong = IsHandleField(type);
  // The offset is taken before the value is appended. An empty long value has its entry but no
  // handle mark, which tells the readers that no size follows for it.
  fEntries.Put(RecordFieldEntry{type, isLong && !value.empty(), be16(int16_t(fData.Size()))});
  ++fCount;
  if (isLong) {
    if (value.empty()) return;
    fLongValues.U32(uint32_t(value.size()));
    fLongValues.Bytes(value);
  } else if (type == kAlphaField) {
    fData.PString(value);
    // Keeps the next field at an even offset: \"ab\" takes a length byte, two characters and one
    // zero.
    fData.Zeros(fData.Size() % 2);
  } else {
    fData.Bytes(value);
  }
}

void RecordWriter::AddSubtable(std::string streams) {
  // The eight zero bytes only hold the field's place in the data; the records go into a part of
  // their own. The streams must come without an end marker, since it is added here, even to an
  // empty list.
  Add(kSubtableField, std::string(8, '\0'));
  fHasSubtables = true;
  fSubrecords.Bytes(streams);
  fSubrecords.U16(0);
}

std::string RecordWriter::Finish() const {
  // Offsets and the size have 16 bits in the stream. Offsets that grew beyond them while fields
  // were added are never given out, since this refuses the whole record.
  if (fData.Size() > INT16_MAX) return {};
  ByteWriter stream;
  stream.Put(RecordHead{be16(1), be16(int16_t(fData.Size())), be16(int16_t(fCount)),
                        fLongValues.Size() > 0, fHasSubtables});
  for (const ByteWriter* part : {&fEntries, &fData, &fSubrecords, &fLongValues})
    stream.Bytes(part->View());
  return std::string(stream.View());
}

// The counterpart of ReadValue. The value must have the type's kind already, and the casts drop
// high bits silently, so FitsField comes first. The length byte of an Alpha is left to
// RecordWriter::Add.
std::string ValueBytes(FieldType type, const Value& value) {
  ByteWriter bytes;
  switch (type) {
    case kAlphaField:
    case kTextField:
    case kPictureField:
    case kBlobField: return value.text;
    case kRealField: {
      be80 extended;
      dtox80(&value.real, &extended);
      bytes.Put(extended);
      break;
    }
    case kDateField: {
      const Date date = DateOf(value);
      for (const int16_t part : {date.day, date.month, date.year}) bytes.U16(uint16_t(part));
      break;
    }
    case kBooleanField:
    case kIntegerField: bytes.U16(uint16_t(value.integer)); break;
    case kLongintField:
    case kTimeField: bytes.U32(uint32_t(value.integer)); break;
    case kInteger64Field: bytes.U64(uint64_t(value.integer)); break;
    case kSubtableField: break;
  }
  return std::string(bytes.View());
}

Result ChangeRecord(const TableDefinition& table, const std::map<int16_t, Value>& changes,
                    std::string& stream) {
  // Holds a copy of the old bytes, so its views remain valid until the new stream replaces them.
  // Changes are keyed by field numbers from 1; those without a field in the table have no effect.
  const LoadedRecord before(stream);
  RecordWriter record;
  for (size_t i = 0; i < table.fields.size(); ++i) {
    const FieldDefinition& field = table.fields[i];
    const auto change = changes.find(int16_t(i + 1));
    const bool isStored = i < before.view.fields.size();
    // A subtable keeps its stored records; a change given for it is ignored.
    if (field.type == kSubtableField) {
      const bool hasRecords = isStored && before.view.fields[i].type == kSubtableField;
      record.AddSubtable(
          std::string(hasRecords ? before.view.fields[i].value : std::string_view()));
    } else if (change == changes.end() && isStored &&
               before.view.fields[i].type != kSubtableField) {
      record.Add(before.view.fields[i].type, before.view.fields[i].value);
    } else {
      // Reached by changed fields, by those younger than the record, and by former subtables.
      // Without a change they get the empty value of their type.
      const Value given = change == changes.end() ? Value() : change->second;
      const Value value = ConvertValue(given, field.type);
      // What was given is tested for its kind, what became of it for its range: 40000 converts
      // well but doesn't fit an Integer. The stream is still untouched on this return.
      if (!CanBecome(given, field.type) || !FitsField(value, field.type)) return kUnfitValue;
      std::string bytes = ValueBytes(field.type, value);
      // Cutting comes after the tests, so a long text is shortened and not refused: 25 bytes in a
      // field of 20 leave 20. A negative length counts as 0.
      if (field.type == kAlphaField)
        bytes.resize(std::min(
            {bytes.size(), size_t(std::max<int>(field.alphaLength, 0)), size_t(kMaxAlphaLength)}));
      record.Add(field.type, bytes);
    }
  }
  // When the record is too large, the caller's stream is empty afterwards.
  stream = record.Finish();
  return stream.empty() ? kTooLarge : kDone;
}

}  // namespace zv::server
