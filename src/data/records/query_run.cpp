#include "data/records/query_run.h"

#include "data/records/hooks.h"
#include "net/link/hooks.h"
#include "net/link/request_link.h"

namespace zv {
namespace {

struct DestinationRecord {
  be16 kind;
  be16 hasLimit;
  be32 limit;
  PStr<81> name;
  PStr<31> variable;
  be32 element, secondElement;
  uint8_t scope, filler;

  static constexpr int32_t kTemplate = 113;
};
static_assert(sizeof(DestinationRecord) == 132);

}  // namespace

int32_t RunQueryLines(int16_t table, std::span<const QueryCriterion> criteria, QueryRange range) {
  ClearQueryLines(table);
  for (const QueryCriterion& criterion : criteria)
    AddQueryLine(table, criterion.line, criterion.path);
  const int32_t count = SendQuery(table, true, range);

  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  if (destination.kind == QueryDestination::kVariable) {
    OwnedValue found;
    found.type = kZvLongint;
    found.longint = count;
    gLanguageHost.SetVariable(destination.variable, std::move(found));
  }
  return count;
}

void SendQueryDestination() {
  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  DestinationRecord record{};
  record.kind = destination.kind;
  record.hasLimit = destination.limit > 0;
  record.limit = destination.limit;
  record.name = destination.name;
  if (destination.kind == QueryDestination::kVariable) {
    record.variable = destination.variable.name;
    record.element = destination.variable.element;
    record.secondElement = destination.variable.secondElement;
    record.scope = destination.variable.scope;
  }
  sendxrequest(req_SetSearchDest, BytesOf(record), DestinationRecord::kTemplate);
}

}  // namespace zv
