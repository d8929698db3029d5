#pragma once

// The stored form of a record, as clients send it, and its values.

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/bytes.h"
#include "server/result.h"
#include "server/schema.h"

namespace zv::server {

// Looks into the bytes that it was read from.
struct RecordView {
  struct Field {
    uint8_t type = 0;
    // Alpha: its characters; long values: all bytes; subtables: their records' streams, one after
    // the other; others: as stored.
    std::string_view value;
    std::vector<RecordView> subrecords;
  };
  std::vector<Field> fields;
};

// False when anything lies outside the stream or the record isn't whole. The reader stands behind
// the record afterwards.
[[nodiscard]] bool ReadRecord(ByteReader& stream, RecordView& record);
[[nodiscard]] inline bool ReadRecord(std::string_view stream, RecordView& record) {
  ByteReader reader(stream);
  return ReadRecord(reader, record);
}

// A record together with the bytes that it looks into.
class LoadedRecord {
 public:
  explicit LoadedRecord(std::string bytes)
      : stream(std::move(bytes)), isThere(!stream.empty() && ReadRecord(stream, view)) {}
  LoadedRecord(const LoadedRecord&) = delete;
  LoadedRecord& operator=(const LoadedRecord&) = delete;

  const std::string stream;
  RecordView view;
  const bool isThere;
};

// A field's value in a form that compares.
struct Value {
  enum Kind : uint8_t { kNothing, kText, kReal, kInteger, kDate, kBytes };
  Kind kind = kNothing;
  std::string text;  // also the bytes of pictures and BLOBs
  double real = 0;
  int64_t integer = 0;

  bool IsNumber() const { return kind == kReal || kind == kInteger; }
  double Number() const { return kind == kReal ? real : double(integer); }

  // Equal values have the same key, and keys compare byte by byte as queries compare values.
  std::string Key() const;
  // Likewise as sorted lists show them: there, texts also differ by accents and case.
  std::string SortKey() const;
};

struct Date {
  int16_t day, month, year;
};

int64_t IntegerOfKey(std::string_view key);

Value TextValue(std::string text);
Value RealValue(double real);
Value IntegerValue(int64_t integer);
Value DateValue(Date date);
Date DateOf(const Value& value);  // zeros when it is none

// The value that a field's bytes hold, of the kind that the type has.
Value ReadValue(uint8_t type, std::string_view bytes, std::endian order = std::endian::big);
// What it becomes in a field of another type.
Value ConvertValue(const Value& value, FieldType type);
// Whether a value of the type's kind is within its range.
bool FitsField(const Value& value, FieldType type);

// The value of one field of the table itself, without reading the others.
Value ReadField(std::string_view stream, int16_t field, FieldType type);
// All values at the end of a path: several when it leads through subtables.
std::vector<Value> ReadValues(const RecordView& record, const Schema& schema, int table,
                              const FieldPath& path);

// Writes a record of fields in order; subtables and long values included.
class RecordWriter {
 public:
  void Add(uint8_t type, std::string_view value);  // as in RecordView::Field
  void AddSubtable(std::string streams);           // records one after the other
  std::string Finish() const;                      // empty: it is too large

 private:
  ByteWriter fEntries, fData, fSubrecords, fLongValues;
  int fCount = 0;
  bool fHasSubtables = false;
};

// The record with its numbers in the given order, which is usually theirs already. Nothing changes
// when it is no record.
std::string InOrder(std::string stream, std::endian order);

// A value in the form that its type has in a record.
std::string ValueBytes(FieldType type, const Value& value);

// Changes some fields; the others stay as they are stored, of whatever type they are now. An empty
// stream becomes a new record. Texts are cut as the client cuts them; a number that doesn't fit
// into its field is kUnfitValue, and a record that nobody could read again kTooLarge.
Result ChangeRecord(const TableDefinition& table, const std::map<int16_t, Value>& changes,
                    std::string& stream);

}  // namespace zv::server
