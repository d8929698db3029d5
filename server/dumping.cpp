#include <tuple>
#include <utility>

#include "platform/files/res_file.h"
#include "server/building.h"
#include "server/database_text.h"
#include "server/records.h"
#include "server/resources.h"

namespace zv::server {
namespace {

std::string Quoted(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : FromDatabaseText(text)) quoted += c == '"' ? "\"\"" : std::string(1, c);
  return quoted + '"';
}

// "2024-02-29" or "13:05:00".
std::string ThreeNumbers(int a, char separator, int b, int c) {
  const auto twoDigits = [](int number) {
    return (number < 10 ? "0" : "") + std::to_string(number);
  };
  return twoDigits(a) + separator + twoDigits(b) + separator + twoDigits(c);
}

std::string HexText(std::string_view bytes) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  for (const char c : bytes) {
    const auto byte = static_cast<unsigned char>(c);
    text += kDigits[byte >> 4];
    text += kDigits[byte & 15];
  }
  return text;
}

std::string StoredText(const StoredRow::Value& value) {
  if (const auto* number = std::get_if<int64_t>(&value)) return std::to_string(*number);
  const auto* bytes = std::get_if<std::string>(&value);
  return bytes ? "x" + HexText(*bytes) : "null";
}

// The properties of a field, in the words that make it.
std::string FieldWords(const FieldDefinition& field) {
  std::string words;
  if (field.type == kAlphaField) words += " " + std::to_string(field.alphaLength);
  if (field.type == kSubtableField) return words;
  if (field.attributes & kFieldUnique)
    words += " unique";
  else if (field.attributes & kFieldIndexed && field.relatedTable == 0)
    words += " indexed";
  if (field.attributes & kFieldMandatory) words += " mandatory";
  if (field.attributes & kFieldInvisible) words += " invisible";
  if (field.relatedTable != 0)
    words += " -> " + std::to_string(field.relatedTable) + "." + std::to_string(field.relatedField);
  if (field.relation & kRelationAutoManyToOne) words += " auto-one";
  if (field.relation & kRelationAutoOneToMany) words += " auto-many";
  if (field.relation & kRelationFillsNewRecords) words += " copy";
  return words;
}

std::string RecordText(const RecordView& record);

std::string ValueText(const RecordView::Field& field) {
  const Value value = ReadValue(field.type, field.value);
  switch (field.type) {
    case kAlphaField:
    case kTextField: return Quoted(value.text);
    case kRealField: return ConvertValue(value, kTextField).text;
    case kDateField: {
      const Date date = DateOf(value);
      return ThreeNumbers(date.year, '-', date.month, date.day);
    }
    case kBooleanField: return value.integer ? "yes" : "no";
    case kTimeField: {
      const auto seconds = int(value.integer);
      return ThreeNumbers(seconds / 3600, ':', seconds / 60 % 60, seconds % 60);
    }
    case kPictureField:
    case kBlobField: return std::to_string(field.value.size()) + " bytes";
    case kSubtableField: {
      std::string text = "{";
      for (const RecordView& subrecord : field.subrecords) text += " " + RecordText(subrecord);
      return text + " }";
    }
    default: return std::to_string(value.integer);
  }
}

std::string RecordText(const RecordView& record) {
  std::string text;
  for (const RecordView::Field& field : record.fields)
    text += (text.empty() ? "" : ", ") + ValueText(field);
  return "(" + text + ")";
}

// Whoever only looks at a copy doesn't take it into use.
struct CopyKeeper {
  ~CopyKeeper() {
    if (isCopy) std::ignore = Store::MarkAsCopy(path);
  }
  const std::string path;
  const bool isCopy;
};

}  // namespace

std::string DumpDatabase(const std::string& path) {
  const CopyKeeper keeper{path, Store::IsCopy(path)};
  Store store(path, Store::kOpen);
  DatabaseResources resources(store);
  Schema schema;
  if (!schema.Read([&](ResType type, int16_t id) {
        const auto resource = resources.Get(kStructureFile, type, id);
        return resource ? resource->data : std::string();
      }))
    throw StorageError(path + ": the structure is damaged");
  Records records(store, schema);
  std::string text = "database " + Quoted(store.Meta("name")) + "\n";
  for (int table = 1; table <= schema.TableCount(); ++table) {
    const SchemaTable& entry = schema.Table(table);
    text += "table " + std::to_string(table) + " " + Quoted(entry.name) + "\n";
    for (size_t i = 0; i < entry.fields.fields.size(); ++i) {
      const FieldDefinition& field = entry.fields.fields[i];
      text += "  field " + std::to_string(i + 1) + " " + Quoted(field.name) + " " +
              NameOfType(field.type) + FieldWords(field) + "\n";
    }
    for (const int32_t record : records.All(table))
      text += std::to_string(record) + " " +
              RecordText(LoadedRecord(records.Load(table, record)).view) + "\n";
  }
  return text;
}

std::string DumpStoredRows(const std::string& path) {
  const CopyKeeper keeper{path, Store::IsCopy(path)};
  Store store(path, Store::kOpen);
  std::string text = "database " + Quoted(store.Meta("name")) + "\n";
  store.ForEachStoredRow([&](const StoredRow& row) {
    text += "stored " + row.table;
    for (const StoredRow::Value& value : row.values) text += " " + StoredText(value);
    text += '\n';
  });
  return text;
}

std::string DumpResources(const std::string& path) {
  const CopyKeeper keeper{path, Store::IsCopy(path)};
  Store store(path, Store::kOpen);
  DatabaseResources resources(store);
  ResFile file;
  for (const DatabaseResources::TypeEntry& type : resources.Map(kStructureFile)) {
    const auto count = static_cast<int>(type.ids.size());
    for (StoredResource& resource : resources.GetFirst(kStructureFile, type.type, count))
      file.resources.push_back({.type = type.type,
                                .id = resource.id,
                                .name = resource.name,
                                .data = std::move(resource.data)});
  }
  std::string bytes;
  if (WriteResFile(file, bytes) != 0) throw StorageError(path + ": too large for a resource file");
  return bytes;
}

}  // namespace zv::server
