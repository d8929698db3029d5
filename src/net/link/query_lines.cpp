#include "net/link/query_lines.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/progress_request.h"
#include "net/link/request_link.h"
#include "resources/data/records.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/typed_value.h"

namespace zv {
namespace {

using PendingQuery = std::vector<QueryCriterion>;
PerRequest<std::map<int16_t, PendingQuery>> gQueries;  // by table

void PutValue(ByteWriter& block, const QueryLine& line) {
  ByteReader value(line.value, sizeof line.value);
  const size_t start = block.Size();
  switch (line.type) {
    case kZvDate:
      for (int i = 0; i < 3; ++i) block.U16(value.U16());
      break;
    case kZvBoolean:
    case kZvInteger: block.U16(value.U16()); break;
    case kZvLongint:
    case kZvTime: block.U32(value.U32()); break;
    case kZvInteger64: block.U64(value.U64()); break;
    default:  // texts and extended reals are the same everywhere
      block.Bytes(line.value, sizeof line.value);
      return;
  }
  block.Zeros(sizeof line.value - (block.Size() - start));
}

// In the server's byte order.
ByteWriter QueryBlock(int16_t table, const PendingQuery& query) {
  const bool hasPath =
      std::ranges::any_of(query, [](const auto& criterion) { return criterion.path.depth != 0; });
  const auto count = static_cast<int16_t>(query.size());
  ByteWriter block(ServerByteOrder());
  block.U16(static_cast<uint16_t>(hasPath ? -count : count));
  block.U16(static_cast<uint16_t>(table));
  for (const QueryCriterion& criterion : query) {
    const QueryLine& line = criterion.line;
    block.U16(static_cast<uint16_t>(line.field));
    block.U16(static_cast<uint16_t>(line.table));
    block.Bytes(&line.comparison, offsetof(QueryLine, value) - offsetof(QueryLine, comparison));
    PutValue(block, line);
    block.Bytes(&line.conjunction, sizeof line - offsetof(QueryLine, conjunction));
  }
  if (hasPath) {
    for (const QueryCriterion& criterion : query) {
      block.U16(static_cast<uint16_t>(criterion.path.depth));
      for (const be16 field : criterion.path.fields) block.U16(static_cast<uint16_t>(field));
    }
  }
  WriteLongTexts(query, block);
  return block;
}

void SetOK(bool isOK) {
  ProcessOK() = isOK;
  gLanguageHost.SetOKVariable();
}

}  // namespace

void ClearQueryLines(int16_t table) { gQueries->erase(table); }

void AddQueryLine(int16_t table, QueryCriterion criterion) {
  if (criterion.line.table == 0) criterion.line.table = table;
  (*gQueries)[table].push_back(std::move(criterion));
}

void AddQueryLine(int16_t table, int16_t fieldTable, int16_t field, QueryComparison comparison,
                  const TypedValue* value, QueryConjunction conjunction) {
  QueryCriterion criterion;
  criterion.line.field = field;
  criterion.line.table = fieldTable;
  criterion.line.comparison = comparison;
  criterion.line.conjunction = conjunction;
  criterion.line.type = kZvUndefined;
  if (value) criterion.SetValue(*value);
  AddQueryLine(table, std::move(criterion));
}

std::optional<int32_t> SendQuery(int16_t table, bool flag, QueryRange range) {
  ProcessOK() = 1;
  const auto found = gQueries->find(table);
  if (found == gQueries->end()) return 0;
  const ByteWriter block = QueryBlock(flag ? table : static_cast<int16_t>(-table), found->second);
  const RequestCode code = range == QueryRange::kSelection ? req_searchinsel : req_search;
  ProgressRequest request;
  const int16_t error = request.Run(code, block.View(), {.kind = kSearchWork});
  if (request.HasResult()) {
    const int32_t count = request.Result(1), position = request.Result(2);
    gLinkHost.TakeSelection(table, count, position, request.Result(3));
  }
  ClearQueryLines(table);
  SetOK(error == 0);
  return error == 0 ? std::optional(request.Result(0)) : std::nullopt;
}

int16_t SendSort(int16_t table) {
  const auto found = gQueries->find(table);
  int16_t error = 0;
  if (found != gQueries->end()) {
    const ByteWriter block = QueryBlock(table, found->second);
    error = ProgressRequest().Run(req_sort, block.View(),
                                  {.title = GetIndexedString(kSortingText), .kind = kSortWork});
    ClearQueryLines(table);
    gLinkHost.RefreshTableCounts(table);
  }
  SetOK(error == 0);
  return error;
}

}  // namespace zv
