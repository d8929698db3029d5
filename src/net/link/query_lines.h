// Queries and sorts run in the server. A process gathers the lines of one for each table, then
// sends them together.
#pragma once

#include <cstdint>
#include <optional>

#include "net/protocol/query_records.h"

namespace zv {

void ClearQueryLines(int16_t table);
void AddQueryLine(int16_t table, QueryCriterion criterion);
// `fieldTable` 0: the table itself. No value: a line of a sort.
void AddQueryLine(int16_t table, int16_t fieldTable, int16_t field, QueryComparison comparison,
                  const TypedValue* value = nullptr, QueryConjunction conjunction = kFirstLine);

// Selects what the lines describe and answers how many records that were; 0 also when there are no
// lines, which are gone then. Nothing: GetLastRequestError, which may be kStoppedByUser; what was
// selected before still is. ProcessOK and the variable OK tell that, too.
enum class QueryRange { kWholeTable, kSelection };
[[nodiscard]] std::optional<int32_t> SendQuery(int16_t table, bool flag,
                                               QueryRange range = QueryRange::kWholeTable);
// Sorts the table's selection. 0 or an error, as above.
[[nodiscard]] int16_t SendSort(int16_t table);

}  // namespace zv
