/*
 * Finds the records of different tables that belong together by comparing the values of their
 * fields. The relations of the structure are chained into a way, and each step turns a set of
 * records into values and these into the records on the other side. Values meet by their keys,
 * after conversion to the type of the field that is searched; a complete index narrows the search,
 * and without one the whole table is read. A loop that Progress breaks off leaves a partial
 * result, so a caller has to know whether the work was finished before using it. FieldSource
 * prepares a way once and then follows it for one record after another.
 */
#include "server/relations.h"

#include <algorithm>
#include <set>

namespace zv::server {
namespace {

// The deepest way first, in field order; no table twice.
bool Extend(const Schema& schema, int from, int to, TableSet& visited, std::vector<Relation>& way) {
  // A table stays marked when its branch fails. What didn't lead to the goal from there once
  // needn't be tried again from another table, and circles of relations come to an end.
  visited.Add(int16_t(from));
  if (from == to) return true;
  const auto fieldCount = int16_t(schema.Table(from).fields.fields.size());
  for (int16_t field = 1; field <= fieldCount; ++field) {
    const auto relation = RelationOf(schema, from, {field});
    if (!relation || visited.Has(int16_t(relation->relatedTable))) continue;
    way.push_back(*relation);
    if (Extend(schema, relation->relatedTable, to, visited, way)) return true;
    way.pop_back();
  }
  return false;
}

std::vector<Value> ValuesOf(SessionRecords& records, int table, const FieldPath& field,
                            const std::vector<int32_t>& given, Progress& progress) {
  std::vector<Value> values;
  FieldReader reader(records.GetSchema(), table, field);
  for (const int32_t number : given) {
    const std::string_view record = records.View(table, number);
    if (record.empty()) continue;
    for (Value& value : reader.Read(record)) values.push_back(std::move(value));
    if (!progress.Advance()) break;
  }
  return values;
}

}  // namespace

// The related field is a number and the rest of its path: 2 with {3} gives {2, 3}. A relation
// counts only if that field exists, so callers may rely on both ends at this moment.
std::optional<Relation> RelationOf(const Schema& schema, int table, const FieldPath& field) {
  const FieldDefinition* definition = schema.Field(table, field);
  if (!definition || definition->type == kSubtableField ||
      !schema.HasTable(definition->relatedTable) || definition->relatedField < 1)
    return {};
  FieldPath related = {definition->relatedField};
  related.insert(related.end(), definition->relatedPath.begin(), definition->relatedPath.end());
  if (!schema.Field(definition->relatedTable, related)) return {};
  return Relation{table, field, definition->relatedTable, related};
}

// The way is also empty when both tables are the same, so callers compare them first where that
// case has to count as related.
std::vector<Relation> FindWay(const Schema& schema, int from, int to) {
  std::vector<Relation> way;
  TableSet visited{};
  if (!schema.HasTable(from) || !schema.HasTable(to) || !Extend(schema, from, to, visited, way))
    return {};
  return way;
}

bool AreRelated(const Schema& schema, int table, int other) {
  return table == other || !FindWay(schema, table, other).empty() ||
         !FindWay(schema, other, table).empty();
}

RecordSet RecordsWithValues(SessionRecords& records, int table, const FieldPath& field,
                            const std::vector<Value>& values, Progress& progress) {
  const FieldDefinition* definition = records.GetSchema().Field(table, field);
  if (!definition) return {};
  std::set<std::string> keys;
  for (const Value& value : values) keys.insert(ConvertValue(value, definition->type).Key());
  // Without values nothing is found; that isn't a search for records with an empty field.
  if (keys.empty()) return {};

  std::vector<int32_t> candidates;
  Indexes& indexes = records.GetIndexes();
  const Indexes::Index* index = indexes.Find(table, field);
  if (index && index->isComplete) {
    for (const std::string& key : keys)
      for (const int32_t record : indexes.Holders({index->reference, key}))
        candidates.push_back(record);
    // The index may not tell what the changed records hold now, so they join the candidates
    // whatever it says about them. The same record can come from several keys and from here, which
    // is why a set is made.
    for (const int32_t record : records.Changed(table)) candidates.push_back(record);
    candidates = MakeSet(std::move(candidates));
    // The holders count as they are only if the index is exact and the session's records can't
    // differ from it. Otherwise they are mere candidates, and each one is read and compared below.
    if (indexes.IsExact(*index) && !records.MayDifferFromIndexes()) return candidates;
  } else {
    candidates = records.All(table);
  }
  RecordSet found;
  FieldReader reader(records.GetSchema(), table, field);
  const auto isWanted = [&](const Value& value) { return keys.contains(value.Key()); };
  for (const int32_t number : candidates) {
    const std::string_view record = records.View(table, number);
    if (!record.empty() && std::ranges::any_of(reader.Read(record), isWanted))
      found.push_back(number);
    if (!progress.Advance()) break;
  }
  return found;
}

int32_t RecordMeantBy(const std::vector<Value>& values, SessionRecords& records, int table,
                      const FieldPath& field, const std::vector<int32_t>& found,
                      Progress& progress) {
  // With fewer than two there is nothing to choose, and no record has to be read.
  if (found.size() < 2) return found.empty() ? -1 : found.front();
  FieldReader reader(records.GetSchema(), table, field);
  const auto isMeant = [&](const Value& value) {
    return std::ranges::find(values, value.text, &Value::text) != values.end();
  };
  // If "Muller" is looked for, and record 4 has "muller" and record 9 "Muller" under the same key,
  // the answer is 9. If neither had just this text, it would be 4, the first.
  for (const int32_t number : found) {
    const std::string_view record = records.View(table, number);
    if (!record.empty() && std::ranges::any_of(reader.Read(record), isMeant)) return number;
    if (!progress.Advance()) break;
  }
  return found.front();
}

bool IsPointedTo(SessionRecords& records, int table, int32_t number, Progress& progress) {
  std::vector<Relation> relations;  // the structure may change meanwhile
  const Schema& schema = records.GetSchema();
  schema.ForEachField([&](int owner, const FieldPath& path, const FieldDefinition&) {
    const auto relation = RelationOf(schema, owner, path);
    if (relation && relation->relatedTable == table) relations.push_back(*relation);
  });
  // Stops at the first relation with a record that holds the number. Work that is broken off can
  // end in false as well, so false counts only after finished work.
  return std::ranges::any_of(relations, [&](const Relation& relation) {
    return !RecordsWithValues(records, relation.table, relation.field, {IntegerValue(number)},
                              progress)
                .empty();
  });
}

RecordSet RelatedRecords(SessionRecords& records, int from, const std::vector<int32_t>& given,
                         int to, Direction first, Progress& progress) {
  RecordSet set = MakeSet(given);
  if (from == to) return set;
  const Schema& schema = records.GetSchema();
  std::vector<Relation> towardsOne = FindWay(schema, from, to),
                        towardsMany = FindWay(schema, to, from);
  // A way towards one is taken whenever there is one, unless the caller prefers many and the other
  // way exists too.
  if (first == Direction::kToMany && !towardsMany.empty()) towardsOne.clear();
  if (!towardsOne.empty()) {
    for (const Relation& step : towardsOne)
      set = RecordsWithValues(records, step.relatedTable, step.relatedField,
                              ValuesOf(records, step.table, step.field, set, progress), progress);
    return set;
  }
  if (towardsMany.empty()) return {};
  // This way starts at `to`, but the given records are at its end. For 1 to 2 to 3 with records of
  // 3 given, the last relation comes first: it finds the records of 2 that point to them, then the
  // next one those of 1 that point to these.
  std::reverse(towardsMany.begin(), towardsMany.end());
  for (const Relation& step : towardsMany)
    set = RecordsWithValues(records, step.table, step.field,
                            ValuesOf(records, step.relatedTable, step.relatedField, set, progress),
                            progress);
  return set;
}

int32_t RelatedRecord(SessionRecords& records, const Relation& relation, const RecordView& record,
                      Progress& progress) {
  const std::vector<Value> values =
      ReadValues(record, records.GetSchema(), relation.table, relation.field);
  const RecordSet found =
      RecordsWithValues(records, relation.relatedTable, relation.relatedField, values, progress);
  return RecordMeantBy(values, records, relation.relatedTable, relation.relatedField, found,
                       progress);
}

// The reader is built with fTable, which therefore has to be declared before it. Without a way to
// another table the definition stays empty, and ValueFor mustn't be called.
FieldSource::FieldSource(SessionRecords& records, Progress& progress, int mainTable, int table,
                         const FieldPath& field)
    : fRecords(records),
      fProgress(progress),
      fMainTable(mainTable),
      fTable(table == 0 ? mainTable : table),
      fReader(records.GetSchema(), fTable, field) {
  if (fTable != fMainTable)
    for (const Relation& relation : FindWay(records.GetSchema(), fMainTable, fTable))
      fWay.push_back(MakeStep(relation));
  const FieldDefinition* definition = records.GetSchema().Field(fTable, field);
  if (definition && (fTable == fMainTable || !fWay.empty())) fDefinition = *definition;
}

FieldSource::Step FieldSource::MakeStep(const Relation& relation) {
  Step step{relation, {}};
  const int table = relation.relatedTable;
  const Indexes::Index* index = fRecords.GetIndexes().Find(table, relation.relatedField);
  // With a complete index, Follow searches for each record. Without one each search would read the
  // whole related table, so it is read once here and its values are kept.
  if (index && index->isComplete) return step;
  step.records.emplace();
  for (const int32_t number : fRecords.All(table)) {
    const LoadedRecord record(fRecords.Load(table, number));
    for (const Value& value :
         ReadValues(record.view, fRecords.GetSchema(), table, relation.relatedField))
      if (record.isThere) {
        // emplace keeps the entry that is there already, so of several records with one value the
        // first in the order of All counts.
        step.records->byKey.emplace(value.Key(), number);
        if (value.kind == Value::kText) step.records->byText.emplace(value.text, number);
      }
    if (!fProgress.Advance()) break;
  }
  return step;
}

int32_t FieldSource::Follow(const Step& step, const RecordView& record) {
  const Relation& relation = step.relation;
  if (!step.records) return RelatedRecord(fRecords, relation, record, fProgress);
  const Schema& schema = fRecords.GetSchema();
  const FieldDefinition* related = schema.Field(relation.relatedTable, relation.relatedField);
  if (!related) return -1;
  const auto& [byText, byKey] = *step.records;
  int32_t first = -1;
  // Just the same text wins at once; a record with only the same key is remembered and returned if
  // no later value does better. With "muller" in record 4 and "Muller" in 9, "Muller" gives 9 and
  // "MULLER" gives 4.
  for (const Value& given : ReadValues(record, schema, relation.table, relation.field)) {
    const Value value = ConvertValue(given, related->type);
    const auto meant = value.kind == Value::kText ? byText.find(value.text) : byText.end();
    if (meant != byText.end()) return meant->second;
    const auto found = first < 0 ? byKey.find(value.Key()) : byKey.end();
    if (found != byKey.end()) first = found->second;
  }
  return first;
}

// Without steps the main record is its own answer. The number that Follow gives is the record of
// the next step's table, and after the last step it is returned as it is, -1 included.
int32_t FieldSource::RecordFor(int32_t mainRecord) {
  int32_t number = mainRecord;
  for (const Step& step : fWay) {
    const LoadedRecord& record = fRecords.Look(step.relation.table, number);
    if (!record.isThere) return -1;
    number = Follow(step, record.view);
  }
  return number;
}

Value FieldSource::ValueFor(int32_t mainRecord) {
  const int32_t record = RecordFor(mainRecord);
  const std::span<Value> values = fReader.Read(fRecords.View(fTable, record));
  return values.empty() ? ConvertValue({}, fDefinition->type) : std::move(values.front());
}

}  // namespace zv::server
