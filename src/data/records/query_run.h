// Queries that have been put together line by line, and where their result goes.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "data/records/table_state.h"
#include "net/link/query_lines.h"

namespace zv {

// A line about the field that has no value yet. Table 0 stands for `defaultTable`.
QueryCriterion CriterionOfField(const ZvFieldReference& field, int16_t defaultTable);
ZvFieldReference FieldOfCriterion(const QueryCriterion& criterion);

// The value as the user writes it, and back. What can't be read is empty, or 0. False: there is no
// searching for fields of this type, and the line has no value.
std::string GetQueryValueText(const QueryCriterion& criterion);
bool ParseQueryValue(PView text, uint8_t fieldType, QueryCriterion& criterion);

// A number for a numeric field: rounded as the field has it. One that the field has no room for is
// more or less than all that it holds, and compares so.
void SetQueryNumber(double number, uint8_t fieldType, QueryCriterion& criterion);

// Answers how many records were found. Where the process wants them counted only, its variable
// receives the number. Nothing: see FailQuery.
[[nodiscard]] std::optional<int32_t> RunQueryLines(int16_t table,
                                                   std::span<const QueryCriterion> criteria,
                                                   QueryRange range);
// Reports a query that failed or was stopped. Where its result was to go, there is nothing, or -1.
void FailQuery(int16_t error, int16_t table);
void EndFailedQuery(int16_t table);  // when that has been reported already
// Who takes the result of a query from there gets no records, and none from before.
void LeaveNothingIn(const QueryDestination& destination);

// What a query of the server found comes from there when the process's queryDestination is one of
// its own sets, or the number of records in a variable. 0 or an error.
[[nodiscard]] int16_t TakeQueryResult(int32_t found);

// Changes the process's queryDestination. False: the server refused, which has been reported.
[[nodiscard]] bool SetQueryDestination(QueryDestination destination);
// Queries leave what they find in the selection again. Their limit stays.
void ResetQueryDestination();

}  // namespace zv
