#pragma once

// Fields that point to fields of other tables, and the records that belong together by them.

#include <optional>
#include <unordered_map>

#include "server/field_reader.h"
#include "server/progress.h"
#include "server/session_records.h"

namespace zv::server {

// Many records of `table` have the value of one record of `relatedTable`.
struct Relation {
  int table;
  FieldPath field;
  int relatedTable;
  FieldPath relatedField;
};

// Empty for a field that points nowhere.
std::optional<Relation> RelationOf(const Schema& schema, int table, const FieldPath& field);

// The relations that lead from many to one, table by table; the first way in field order. Empty
// when there is none.
std::vector<Relation> FindWay(const Schema& schema, int from, int to);

// Whether such a way leads from one of the tables to the other. Two that only have relations to the
// same third one aren't related: there may be several of those, and each would mean other records.
bool AreRelated(const Schema& schema, int table, int other);

// The records of `table` that have one of the values in a field.
RecordSet RecordsWithValues(SessionRecords& records, int table, const FieldPath& field,
                            const std::vector<Value>& values, Progress& progress);

// Of records that have one of the values, the first with just such a text: keys that only case or
// accents tell apart are those of different records. Else the first one; -1: there is none.
int32_t RecordMeantBy(const std::vector<Value>& values, SessionRecords& records, int table,
                      const FieldPath& field, const std::vector<int32_t>& found,
                      Progress& progress);

// Whether records of other tables have the number in a field that points to the table.
bool IsPointedTo(SessionRecords& records, int table, int32_t number, Progress& progress);

// The records of `to` that belong to those of `from`, whichever table points to the other one.
// Where both do, `first` decides.
enum class Direction { kToOne, kToMany };
RecordSet RelatedRecords(SessionRecords& records, int from, const std::vector<int32_t>& given,
                         int to, Direction first, Progress& progress);

// The one record that a record points to; -1: none.
int32_t RelatedRecord(SessionRecords& records, const Relation& relation, const RecordView& record,
                      Progress& progress);

// A field as seen from a record that may have to look it up in a related one.
class FieldSource {
 public:
  FieldSource(SessionRecords& records, Progress& progress, int mainTable, int table,
              const FieldPath& field);

  // Empty when no way leads to the field.
  const std::optional<FieldDefinition>& Definition() const { return fDefinition; }
  int Table() const { return fTable; }
  // Its table's record; -1: none.
  int32_t RecordFor(int32_t mainRecord);
  // The empty value when there is no record. The first one of several subrecords counts.
  Value ValueFor(int32_t mainRecord);

 private:
  SessionRecords& fRecords;
  Progress& fProgress;
  const int fMainTable, fTable;
  FieldReader fReader;
  std::optional<FieldDefinition> fDefinition;  // a copy: the structure may change meanwhile
  // Related records that no index knows, by their values: see RecordMeantBy.
  struct RecordsByValue {
    std::unordered_map<std::string, int32_t> byText, byKey;
  };
  struct Step {
    Relation relation;
    std::optional<RecordsByValue> records;
  };
  Step MakeStep(const Relation& relation);
  int32_t Follow(const Step& step, const RecordView& record);

  std::vector<Step> fWay;
};

}  // namespace zv::server
