// Designers ask for indexes, and give them up.

#include "server/index_building.h"
#include "server/requests.h"
#include "server/server.h"

namespace zv::server {
namespace {

constexpr int16_t kFirstEncodedField = -11;  // and down: -field - 10

// Field numbers from -11 down are decoded first: -11 means field 1, -14 field 4. The path has one
// element, so fields of subtables can't be named here.
Result CreateIndex(Call& call) {
  const int16_t table = call.body.S16(), given = call.body.S16();
  const auto field = int16_t(given <= kFirstEncodedField ? -given - 10 : given);
  if (!call.server.schema.Field(table, {field})) return kOutOfRange;
  SetIndexed(call.server, call.session, table, {field}, true);
  return kDone;
}

// Here the number is an index's reference, not a field; encoded ones are turned back the same way.
Result DropIndex(Call& call) {
  const int16_t given = call.body.S16();
  const Indexes::Index* index = call.server.records.GetIndexes().Find(
      given <= kFirstEncodedField ? int16_t(-given - 10) : given);
  if (!index) return kOutOfRange;
  const int table = index->table;
  // Table and path are copied, because the index lies in a list that is read anew while the
  // request is carried out.
  SetIndexed(call.server, call.session, table, FieldPath(index->path), false);
  return kDone;
}

// The field may lie in a subtable: its place is told level by level.
Result DropFieldIndex(Call& call) {
  // After two unused bytes come the first field, the table and the number of further levels: 4, 2,
  // 1, 3 means path {4, 3} in table 2. A count that is too high ends with the body.
  call.body.Skip(2);
  FieldPath path = {call.body.S16()};
  const int16_t table = call.body.S16();
  for (int levels = call.body.S16(); levels > 0 && call.body.Left() >= 2; --levels)
    path.push_back(call.body.S16());
  if (!call.server.schema.Field(table, path)) return kOutOfRange;
  SetIndexed(call.server, call.session, table, path, false);
  return kDone;
}

constexpr Request kRequests[] = {
    {req_dropindex, Right::kDesign, 2, DropIndex},
    {req_creindex, Right::kDesign, 4, CreateIndex},
    {req_curremoveindex, Right::kDesign, 8, DropFieldIndex},
};

}  // namespace

std::span<const Request> IndexRequests() { return kRequests; }

}  // namespace zv::server
