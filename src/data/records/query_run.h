// Queries that have been put together line by line, and where their result goes.
#pragma once

#include <span>

#include "net/link/query_lines.h"

namespace zv {

struct QueryCriterion {
  QueryLine line;
  QueryLinePath path;
};

// Answers how many records were found. Where the process wants them counted only, its variable
// receives the number.
int32_t RunQueryLines(int16_t table, std::span<const QueryCriterion> criteria, QueryRange range);

// Tells the server after a change of the process's queryDestination.
void SendQueryDestination();

}  // namespace zv
