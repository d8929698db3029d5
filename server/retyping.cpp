/*
 * Rewrites stored values in the types that their fields have now, where nothing is lost by it.
 * RetypeRecords picks the tables, passes over records that HasTypesOf finds in order, and stores
 * the streams that Retype builds for the others. Retype asks RetypedValue about single values, and
 * that converts there and back to see whether a value survives. One that doesn't keeps its old
 * type within the record, so a stored type may differ from the field's.
 */
#include "server/retyping.h"

#include <algorithm>
#include <set>

#include "server/data_values.h"

namespace zv::server {
namespace {

// Values other than bytes are compared by their sort keys, so they are the same when they sort the
// same.
bool IsSame(const Value& value, const Value& other) {
  return value.kind == Value::kBytes ? value.text == other.text
                                     : value.SortKey() == other.SortKey();
}

bool IsText(FieldType type) { return type == kAlphaField || type == kTextField; }
bool IsBytes(FieldType type) { return type == kPictureField || type == kBlobField; }

// Text becomes another type by being read, and another type becomes text by being written out.
// Between two texts, or where pictures or blobs take part, ConvertValue does it, and the outcome
// must fit the field.
std::optional<Value> Convert(const Value& value, FieldType from, FieldType to) {
  if (IsText(from) && !IsText(to) && !IsBytes(to)) return ReadDataValue(to, value.text);
  if (IsText(to) && !IsText(from) && !IsBytes(from)) return TextValue(WriteDataValue(from, value));
  const Value converted = ConvertValue(value, to);
  return FitsField(converted, to) ? std::optional(converted) : std::nullopt;
}

bool HasTypesOf(const TableDefinition& table, const RecordView& record, const Schema& schema) {
  // Only fields that both sides have are compared, so a record with fewer fields than its table
  // counts as right.
  for (size_t i = 0; i < std::min(record.fields.size(), table.fields.size()); ++i) {
    const FieldDefinition& field = table.fields[i];
    if (record.fields[i].type != field.type) return false;
    const TableDefinition* rows = schema.Subtable(field);
    // Goes down into the subrecords. `rows` may be null, so it is tested before this is called.
    const auto fits = [&](const RecordView& row) { return HasTypesOf(*rows, row, schema); };
    if (rows && !std::ranges::all_of(record.fields[i].subrecords, fits)) return false;
  }
  return true;
}

// Empty: it would be too large. `table`: as it is now.
std::string Retype(const RecordView& record, const TableDefinition& table, const Schema& schema) {
  RecordWriter retyped;
  for (size_t i = 0; i < record.fields.size(); ++i) {
    const RecordView::Field& stored = record.fields[i];
    // A field beyond the definition gets an empty one here, and `stays` below keeps its value
    // unchanged.
    const FieldDefinition field = i < table.fields.size() ? table.fields[i] : FieldDefinition();
    const auto type = FieldType(stored.type);
    if (const TableDefinition* rows = schema.Subtable(field); rows && type == kSubtableField) {
      std::string streams;
      for (const RecordView& row : stored.subrecords) {
        const std::string stream = Retype(row, *rows, schema);
        // One subrecord that is too large makes the whole record fail, so no half-converted record
        // is stored. A subtable without rows is no failure: `streams` is just empty then.
        if (stream.empty()) return {};
        streams += stream;
      }
      retyped.AddSubtable(streams);
      continue;
    }
    const bool stays = i >= table.fields.size() || type == field.type || type == kSubtableField;
    // The type to start from is the stored one, not that of the old definition: the value may have
    // kept it through an earlier change.
    const auto value =
        stays ? std::nullopt : RetypedValue(ReadValue(type, stored.value), {.type = type}, field);
    if (value && field.type == kSubtableField)
      retyped.AddSubtable({});
    else if (value)
      retyped.Add(field.type, ValueBytes(field.type, *value));
    else if (type == kSubtableField)
      retyped.AddSubtable(std::string(stored.value));
    else
      retyped.Add(type, stored.value);
  }
  return retyped.Finish();
}

}  // namespace

bool IsEmptyValue(const Value& value, FieldType type) {
  // What an empty Value becomes in this type counts as empty.
  return IsSame(value, ConvertValue({}, type));
}

std::optional<Value> RetypedValue(const Value& value, const FieldDefinition& before,
                                  const FieldDefinition& after) {
  // The way back is the test: if the text "007" is read as 7 and written as "7", the two differ
  // and the value isn't converted.
  const auto next = Convert(value, before.type, after.type),
             back = next ? Convert(*next, after.type, before.type) : std::nullopt;
  // A text of 12 doesn't go into an alpha field of 10: it is refused, not cut.
  const bool hasRoom =
      next && (after.type != kAlphaField || std::ssize(next->text) <= after.alphaLength);
  if (hasRoom && back && IsSame(*back, value)) return next;
  // An empty value loses nothing, so it becomes the empty value of the new type even when the way
  // back fails.
  return IsEmptyValue(value, before.type) ? std::optional(ConvertValue({}, after.type))
                                          : std::nullopt;
}

void RetypeRecords(Store& store, Records& records, const Schema& before, const Schema& after) {
  constexpr char kNote[] = "types of values";
  // Must be read before SetMeta writes the note, or it would always be false. Without the note,
  // tables are looked through even if no type has changed.
  const bool areOld = store.Meta(kNote).empty();  // older programs left values as they were
  store.SetMeta(kNote, "those of their fields");
  std::set<int> tables;
  before.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
    // Null if the field is gone from the new structure; then there is nothing to convert to.
    const FieldDefinition* next = after.Field(table, path);
    if (next && (areOld || next->type != field.type)) tables.insert(table);
  });
  for (const int table : tables) {
    const TableDefinition& fields = after.Table(table).fields;
    bool hasChanged = false;
    for (const int32_t record : records.All(table)) {
      const LoadedRecord loaded(records.Load(table, record));
      if (!loaded.isThere || HasTypesOf(fields, loaded.view, after)) continue;
      const std::string stream = Retype(loaded.view, fields, after);
      if (stream.empty()) continue;  // it stays as it is, as damaged ones do
      hasChanged = true;
      // Goes to the row directly and not through Records, so the table's indexes have to be
      // renewed below.
      store.Run("UPDATE rec SET data = ? WHERE id = ?", std::string_view(stream),
                RecordKey(table, record));
    }
    // The server makes their keys anew when it starts.
    Indexes& indexes = records.GetIndexes();
    // Walks a copy of the list, so that Renew is free to change the real one. By now all records
    // of the table are written.
    for (const Indexes::Index& index : std::vector(indexes.All()))
      if (hasChanged && index.table == table) indexes.Renew(index.reference, index.type);
  }
}

}  // namespace zv::server
