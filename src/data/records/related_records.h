// Loading a record together with those that relations lead to.
#pragma once

#include "data/records/current_record.h"
#include "platform/base/bytes.h"

namespace zv {

struct LoadContext {
  TableSet visited;  // tables that are left alone: read-only ones, and those on the way
  FollowRelations follow;
  bool isTop = true;  // no relation has been followed yet
};

void LoadRecordWithRelations(int32_t record, int16_t table, LoadContext& context);

// From the fields of a record, or one of them, and from its current subrecords.
void LoadManyToOne(TableDefinition definition, RecordBuffer* buffer, LoadContext& context,
                   int16_t onlyField = kAllFields);
// To the records that name the table's current one, by any of its fields or one of them.
void LoadOneToMany(int16_t table, LoadContext& context, int16_t onlyField = kAllFields);

// What the server loaded with a record: takes it over as the current records of the other tables,
// which are read when they are needed. False: the list is damaged, and nothing changed.
bool TakeRelatedRecords(ByteReader& list);

}  // namespace zv
