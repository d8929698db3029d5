#include "data/records/data_host.h"

#include "data/records/field_index.h"
#include "data/records/record_errors.h"
#include "data/records/relations.h"
#include "data/structure/tables.h"

namespace zv {

RelatedRecordChoice DataHost::FindFirst(int16_t table, int16_t field, int16_t choice,
                                        const TypedValue& value) {
  const int16_t index = GetFieldIndexRef(GetTable(table), field);
  if (index < 0) return {};
  TypedValue key = value;
  const bool isTyped = choice != -1;  // and may be a pattern
  const std::optional<int32_t> record =
      FindRecordByKey(key, index, table, isTyped ? Wildcards::kAsSet : Wildcards::kNone);
  if (record) return {*record};
  FailRecord(kSelectionNotMade, GetLastRequestError(), table);
  return {.hasFailed = true};
}

}  // namespace zv
