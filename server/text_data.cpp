/*
 * Turns the lines of a data file into records of one table. The file's column names are matched to
 * field numbers first; then the texts of each line become values, the values one stream, and the
 * stream a record once no unique value repeats. Lines before a faulty one already have their
 * records when TextFault is thrown, so only the Change around the call can take them back.
 */
#include "server/text_data.h"

#include <algorithm>

#include "server/data_values.h"
#include "server/named_lists.h"

namespace zv::server {
namespace {

Value ParseValue(const FieldDefinition& field, const std::string& text, const std::string& place) {
  constexpr int kMostCharacters = 32000;  // of a text: clients would cut a longer one
  constexpr size_t kMostShown = 80;
  const std::string type = NameOfType(field.type);
  // Only a text that isn't empty is refused here; an empty one goes on to ReadDataValue.
  if (!text.empty() && (field.type == kBlobField || field.type == kSubtableField))
    throw TextFault(place + ": a " + type + " can't stand in a data file");
  // Quotes at most the first 80 bytes, so that a long text doesn't swamp the message.
  const std::string problem = place + ": \"" + FromDatabaseText(text.substr(0, kMostShown)) +
                              "\" is no " + type + " for \"" + FromDatabaseText(field.name) + "\"";
  const auto value = ReadDataValue(field.type, text);
  if (!value) throw TextFault(problem + (field.type == kBooleanField ? ": write yes or no" : ""));
  // The length is taken from the converted value and may reach the limit: with an alphaLength of
  // 20, 20 characters pass and 21 are refused.
  const int room = field.type == kAlphaField ? field.alphaLength : kMostCharacters;
  if (std::ssize(value->text) > room)
    throw TextFault(problem + ": it has room for " + std::to_string(room) + " characters");
  return *value;
}

// By its name in the library, which lists the pictures with their numbers. As a value it has
// three more numbers behind it.
std::string PictureNamed(DatabaseResources& resources, const std::string& name,
                         const std::string& place) {
  constexpr size_t kPictureTrailer = 6;
  if (name.empty()) return {};
  for (const NamedEntry& entry : ReadEntries(resources, kPictureList)) {
    // A listed name without its picture doesn't end the search: a later entry of the same name may
    // have one.
    const auto picture =
        entry.name == name ? resources.Get(kStructureFile, "PICT"_4, entry.id) : std::nullopt;
    if (picture) return picture->data + std::string(kPictureTrailer, '\0');
  }
  throw TextFault(place + ": the library has no picture \"" + FromDatabaseText(name) + "\"");
}

}  // namespace

void AddRecords(Records& records, DatabaseResources& resources, const Schema& schema,
                const DatabaseText::Data& data) {
  const TableDefinition& table = schema.Table(data.table).fields;
  DataFile file(data.path);
  // For each column the number of its field, counted from 1. In a table with the fields Name and
  // City, a file with the columns City and Name gives 2, 1, and the first text of each line goes
  // to field 2.
  std::vector<int16_t> fields;
  for (const std::string& name : file.Names()) {
    const auto field = std::find_if(table.fields.begin(), table.fields.end(),
                                    [&](const auto& candidate) { return candidate.name == name; });
    if (field == table.fields.end())
      throw TextFault(data.path + ": the table has no field \"" + name + "\"");
    const auto number = int16_t(field - table.fields.begin() + 1);
    if (std::ranges::find(fields, number) != fields.end())
      throw TextFault(data.path + ": \"" + FromDatabaseText(name) + "\" stands there twice");
    fields.push_back(number);
  }
  for (std::vector<std::string> row = file.Next(); !row.empty(); row = file.Next()) {
    const std::string place = file.Place();
    std::map<int16_t, Value> values;
    for (size_t i = 0; i < fields.size(); ++i) {
      // The loop counts columns, so row must hold at least as many texts as the file has names.
      const FieldDefinition& field = table.fields[size_t(fields[i]) - 1];
      values[fields[i]] = field.type == kPictureField
                              ? Value{Value::kBytes, PictureNamed(resources, row[i], place)}
                              : ParseValue(field, row[i], place);
    }
    std::string stream;
    if (ChangeRecord(table, values, stream) != kDone)
      throw TextFault(place + ": a value is too large");
    if (records.IsDuplicate(data.table, -1, stream))
      throw TextFault(place + ": another record has the value of a unique field");
    records.Create(data.table, stream);
  }
  records.StartSequence(data.table);
}

}  // namespace zv::server
