// What the documents hold in which users keep their queries.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/records/query_run.h"

namespace zv {

std::string PackQueryLines(std::span<const QueryCriterion> lines);
// Nothing: it is no such document, or a damaged one.
std::optional<std::vector<QueryCriterion>> UnpackQueryLines(std::string_view document);

}  // namespace zv
