/*
 * Turns the structure's resources into tables and fields, and tables back into bytes. Schema::Read
 * takes the structure entry by entry, has ReadTable decode each definition, and has ReadSubtables
 * gather what subtable fields point to in fSubtables, by resource id. The lookups then walk these
 * two stores: Subtable leads from a field to its records' definition, and Field, ForEachField and
 * FindLostPlace go down through it. Pointers they hand out point into the Schema and last until it
 * is read anew or destroyed.
 */
#include "server/schema.h"

#include <algorithm>

#include "platform/base/bytes.h"

namespace zv::server {
namespace {

constexpr size_t kNameWidth = 32;
constexpr int16_t kUsualDisplay = 0x4000;

// A subtable field has no attributes or relation of its own in the record: these two bytes hold
// the id of its definition, high byte first, so 1 and 44 give 300. Its invisible bit lies in the
// high byte of relatedDepth instead. Index, choices and the rest keep their defaults. WriteField
// must pack the same way.
FieldDefinition ReadField(const FieldRecord& record) {
  FieldDefinition field;
  field.name = ByteReader(record.name.bytes, sizeof record.name).PString();
  field.type = FieldType(record.type);
  if (field.type == kSubtableField) {
    field.subtable = int16_t(record.attributes << 8 | record.relationFlags);
    field.attributes = uint8_t(record.relatedDepth >> 8 & kFieldInvisible);
    return field;
  }
  field.alphaLength = record.length;
  field.relatedTable = record.related.table;
  field.relatedField = record.related.field;
  // The stored depth is clamped because the path has four places: a negative one reads nothing, a
  // larger one stops at the fourth.
  for (int i = 0; i < std::clamp<int>(record.relatedDepth, 0, 4); ++i)
    field.relatedPath.push_back(record.relatedPath[i]);
  field.index = record.index;
  field.choices = record.choiceList;
  field.attributes = record.attributes;
  field.relation = record.relationFlags;
  return field;
}

// The record starts zeroed, so what a subtable field returns without setting is stored as 0. The
// caller passes the offset, since it depends on the fields before this one.
FieldRecord WriteField(const FieldDefinition& field, int dataOffset) {
  FieldRecord record{};
  record.name = field.name;
  record.type = field.type;
  record.offset = int16_t(dataOffset);
  if (field.type == kSubtableField) {
    record.attributes = uint8_t(field.subtable >> 8);
    record.relationFlags = uint8_t(field.subtable);
    record.relatedDepth = int16_t((field.attributes & kFieldInvisible) << 8);
    return record;
  }
  record.length = field.alphaLength;
  record.related.table = field.relatedTable;
  record.related.field = field.relatedField;
  record.relatedDepth = int16_t(field.relatedPath.size());
  for (size_t i = 0; i < std::min<size_t>(field.relatedPath.size(), 4); ++i)
    record.relatedPath[i] = field.relatedPath[i];
  record.index = field.index;
  record.choiceList = field.choices;
  record.attributes = field.attributes;
  record.relationFlags = field.relation;
  record.display = kUsualDisplay;
  return record;
}

// Alpha and handle fields count whatever their data size is; another type must take up room in the
// record.
bool IsFieldType(uint8_t type) {
  return type == kAlphaField || IsHandleField(type) || FieldDataSize(type) > 0;
}

}  // namespace

std::optional<TableDefinition> ReadTable(std::string_view bytes) {
  ByteReader reader(bytes);
  const auto header = reader.Get<TableRecord>();
  // The count is checked against the limit and the bytes that are left before a field is read, so
  // the loop below can rely on it.
  if (header.fieldCount < 0 || header.fieldCount > kMaxRecordFields ||
      !reader.Expect(header.fieldCount, sizeof(FieldRecord)))
    return {};
  TableDefinition table;
  table.forms = header.formList;
  table.number = header.number;
  table.box = {header.box.top, header.box.left, header.box.bottom, header.box.right};
  for (int i = 0; i < header.fieldCount; ++i) {
    const auto record = reader.Get<FieldRecord>();
    // One unknown type refuses the whole table. Leaving the field out would shift those behind it,
    // and records know their fields by place.
    if (!IsFieldType(record.type)) return {};
    table.fields.push_back(ReadField(record));
  }
  return table;
}

// The fields are written first, into a writer of their own, because the header that precedes them
// needs their totals. Each field's offset is the sum of the sizes before it: sizes 4, 0 and 2 give
// offsets 0, 4 and 4, and a dataSize of 6.
std::string WriteTable(const TableDefinition& table) {
  TableRecord header{};
  ByteWriter fields;
  int dataSize = 0;
  for (const FieldDefinition& field : table.fields) {
    fields.Put(WriteField(field, dataSize));
    dataSize += FieldDataSize(field.type);
    header.hasHandles |= IsHandleField(field.type);
    header.hasSubtables |= field.type == kSubtableField;
  }
  header.fieldCount = int16_t(table.fields.size());
  header.formList = table.forms;
  header.number = table.number;
  header.box = Rect{table.box[0], table.box[1], table.box[2], table.box[3]};
  header.dataSize = int16_t(dataSize);
  ByteWriter bytes;
  bytes.Put(header);
  bytes.Bytes(fields.View());
  return std::string(bytes.View());
}

// Both stores are emptied first, so a failure leaves a partly filled schema. Whoever wants to keep
// the known one must read into another object, as Server::ReadSchema does.
bool Schema::Read(const ResourceReader& read) {
  fTables.clear();
  fSubtables.clear();
  const std::string structure = read(kStructureType, 0), names = read(kTableNamesType, 0);
  ByteReader entries(structure), nameReader(names);
  const auto prefs = entries.Get<StructurePrefs>();
  fDesignGroup = int16_t(prefs.designGroup);
  const int count = prefs.tableCount;
  if (count < 0 || count > kMaxTables || !entries.Expect(count, sizeof(zv::TableEntry)))
    return false;
  // Names come from a second resource, in slots of fixed width and in the order of the entries, so
  // one slot must be taken for each table.
  for (int table = 1; table <= count; ++table) {
    const auto entry = entries.Get<zv::TableEntry>();
    const int16_t definition = entry.definition;
    auto fields = ReadTable(read(kTableType, definition));
    if (!fields || !ReadSubtables(*fields, 1, read)) return false;
    fTables.push_back(
        {std::string(nameReader.PStringSlot(kNameWidth)), definition, {}, std::move(*fields)});
    std::copy(std::begin(entry.accessGroups), std::end(entry.accessGroups),
              fTables.back().accessGroups.begin());
  }
  return true;
}

// Goes down depth first and stops at the first field that fails. The depth limit also ends
// definitions that contain themselves. Fields that share a definition share its entry in
// fSubtables.
bool Schema::ReadSubtables(const TableDefinition& table, int depth, const ResourceReader& read) {
  return std::all_of(table.fields.begin(), table.fields.end(), [&](const FieldDefinition& field) {
    if (field.type != kSubtableField) return true;
    const std::string bytes = read(kTableType, field.subtable);
    // Designers may write the field first and its records' definition afterwards.
    auto subtable = bytes.empty() ? TableDefinition() : ReadTable(bytes);
    if (!subtable || depth >= kMaxSubtableDepth || !ReadSubtables(*subtable, depth + 1, read))
      return false;
    fSubtables[field.subtable] = std::move(*subtable);
    return true;
  });
}

// The type is checked as well as the id, since other fields carry 0 there, which proves nothing.
// The result is also null when the definition hasn't been read.
const TableDefinition* Schema::Subtable(const FieldDefinition& field) const {
  const auto found = fSubtables.find(field.subtable);
  return field.type == kSubtableField && found != fSubtables.end() ? &found->second : nullptr;
}

// Each number counts from 1 within the definition reached so far: {3, 2} is the second field in
// the subtable of the third. Going on behind a field without a subtable gives null, as an empty
// path does.
const FieldDefinition* Schema::Field(int table, const FieldPath& path) const {
  const TableDefinition* definition = HasTable(table) ? &Table(table).fields : nullptr;
  const FieldDefinition* field = nullptr;
  for (const int16_t number : path) {
    if (!definition || number < 1 || size_t(number) > definition->fields.size()) return nullptr;
    field = &definition->fields[size_t(number) - 1];
    definition = Subtable(*field);
  }
  return field;
}

// One path serves the whole walk and changes after each visit, so a visitor that keeps it must
// copy it. Where the second of three fields is a subtable with one field, the visits get {1}, {2},
// {2, 1} and {3}.
void Schema::ForEachField(
    const std::function<void(int, const FieldPath&, const FieldDefinition&)>& visit) const {
  FieldPath path;
  const std::function<void(int, const TableDefinition&)> walk = [&](int table,
                                                                    const TableDefinition& fields) {
    path.push_back(0);
    for (const FieldDefinition& field : fields.fields) {
      ++path.back();
      visit(table, path, field);
      if (const TableDefinition* subtable = Subtable(field)) walk(table, *subtable);
    }
    path.pop_back();
  };
  for (int table = 1; table <= TableCount(); ++table) walk(table, Table(table).fields);
}

// A table is known by its number and its definition's id together. If either no longer fits, the
// table itself is lost, whatever its fields look like.
std::string Schema::FindLostPlace(const Schema& after, int table) const {
  const SchemaTable& entry = Table(table);
  if (!after.HasTable(table) || after.Table(table).definition != entry.definition)
    return entry.name;
  const std::string field = FindLostPlace(entry.fields, after, after.Table(table).fields);
  return field.empty() ? field : entry.name + "." + field;
}

// Compares place by place. If Name, Since becomes Since alone, Name is lost, because its place now
// has the name of another present field. Title, Since, City loses nothing: Title is new there and
// counts as a rename, and City stands behind. A subtable field must stay one, and its own fields
// are compared likewise.
std::string Schema::FindLostPlace(const TableDefinition& now, const Schema& after,
                                  const TableDefinition& then) const {
  for (size_t place = 0; place < now.fields.size(); ++place) {
    const FieldDefinition& field = now.fields[place];
    if (place >= then.fields.size()) return field.name;
    const FieldDefinition& successor = then.fields[place];
    // One that has got its neighbour's name has got its place, too.
    const bool hasMoved = successor.name != field.name &&
                          std::any_of(now.fields.begin(), now.fields.end(), [&](const auto& other) {
                            return other.name == successor.name;
                          });
    if (hasMoved) return field.name;
    const TableDefinition* subtable = Subtable(field);
    if (!subtable) continue;
    const TableDefinition* next = after.Subtable(successor);
    if (!next) return field.name;
    const std::string lost = FindLostPlace(*subtable, after, *next);
    if (!lost.empty()) return field.name + "." + lost;
  }
  return {};
}

}  // namespace zv::server
