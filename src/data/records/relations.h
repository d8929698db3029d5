// Relations between tables: a field names a record of another table by one of that table's fields.
// For those that are followed by themselves see auto_relations.h.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "data/structure/table_definition.h"
#include "net/link/language_host.h"
#include "net/link/query_lines.h"
#include "toolbox/core/text_keys.h"
#include "toolbox/core/typed_value.h"

namespace zv {

bool IsIndexableField(TableDefinition definition, int16_t field);

// Selects the records that name one of the related table's selection by this field. False: nothing
// is selected, which has been reported.
[[nodiscard]] bool RelateSelection(int16_t table, int16_t field);
// The same for the records of the second table that are related to the first one's selection.
[[nodiscard]] bool JoinSelections(int16_t first, int16_t second);

// Whether a field of the table relates to the other one.
bool NamesRecordsOf(TableDefinition table, int16_t related);
// Whether one leads from one of the tables to the other: only then searches may name its fields.
bool AreRelated(int16_t table, int16_t other);

// A record by the value of an indexed field; -1: none has it. An alpha becomes the text that was
// found; it may be a pattern only where somebody searches. Nothing: nobody knows, see
// GetLastRequestError.
[[nodiscard]] std::optional<int32_t> FindRecordByKey(TypedValue& key, int16_t index, int16_t table,
                                                     Wildcards wildcards = Wildcards::kNone);
// Selects the records whose field has one of the values, and sorts the array. False: see FailQuery.
[[nodiscard]] bool QueryWithArray(const ZvFieldReference& field, TypedValue& values);

// Fills a new record with the values of related ones, where relations ask for it and nobody has set
// another.
void CopyRelatedFieldValues(int16_t table);

}  // namespace zv
