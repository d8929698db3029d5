/*
 * Finds the first record whose field has a value: through the field's index, or by a search of the
 * field when it has none.
 */
#include "data/records/data_host.h"

#include "data/records/field_conversion.h"
#include "data/records/field_index.h"
#include "data/records/record_errors.h"
#include "data/records/related_records.h"
#include "data/records/relations.h"
#include "data/structure/tables.h"

namespace zv {

RelatedRecordChoice DataHost::FindFirst(int16_t table, int16_t field, int16_t choice,
                                        const TypedValue& value) {
  const TableDefinition definition = GetTable(table);
  if (!definition.HasField(field)) return {};
  const int16_t index = GetFieldIndexRef(definition, field);
  if (index <= 0) {
    // Without a result the search itself failed, which differs from kNoRecord.
    const std::optional<int32_t> record = FindRecordByValue(table, field, value);
    return {.record = record.value_or(kNoRecord), .hasFailed = !record};
  }
  // A value that doesn't convert to the field's type is looked up as it is.
  TypedValue key = ValueForField(value, definition.Field(field).type).value_or(value);
  const bool isTyped = choice != -1;  // and may be a pattern
  const std::optional<int32_t> record =
      FindRecordByKey(key, index, table, isTyped ? Wildcards::kAsSet : Wildcards::kNone);
  if (record) return {*record};
  FailRecord(kSelectionNotMade, GetLastRequestError(), table);
  return {.hasFailed = true};
}

}  // namespace zv
