// Whole selections into arrays, and arrays into records.

#include <algorithm>

#include "server/relations.h"
#include "server/requests.h"
#include "server/values.h"

namespace zv::server {
namespace {

Result SendArrays(Call& call) {
  struct Entry {
    int16_t table, field;
    uint8_t arrayType;
    int16_t stringLength;
  };
  const int32_t first = call.body.S32(), last = call.body.S32();
  const int16_t table = call.body.S16(), count = call.body.S16();
  if (!call.body.Expect(count, 8)) return kMalformed;
  if (!call.server.schema.HasTable(table)) return kOutOfRange;
  std::vector<int32_t> selection = call.session.work.tables[table].selection;
  const auto size = int64_t(selection.size());
  const int64_t begin = std::clamp<int64_t>(first, 0, size);
  const int64_t end = std::clamp<int64_t>(int64_t(last) + 1, begin, size);
  selection = {selection.begin() + begin, selection.begin() + end};

  SessionRecords records(call.session);
  Progress progress(call.session);
  for (int i = 0; i < count; ++i) {
    const Entry entry{call.body.S16(), call.body.S16(), uint8_t(call.body.S16()), call.body.S16()};
    FieldSource source(records, progress, table, entry.table, {entry.field});
    if (!source.Definition()) return kOutOfRange;
    std::vector<Value> values;
    for (const int32_t record : selection) {
      values.push_back(source.ValueFor(record));
      progress.Advance();
    }
    const FieldType type = source.Definition()->type;
    WriteArray(call.reply, entry.arrayType == kByFieldType ? ArrayTypeOf(type) : entry.arrayType,
               entry.stringLength, values);
  }
  return kDone;
}

// The n-th element goes into the n-th record of the selection; records that are missing are made.
// All of it or, when a record can't be saved, nothing.
Result ReceiveArrays(Call& call) {
  const int16_t count = call.body.S16(), table = call.body.S16();
  const bool changesSelection = call.body.S16() != 0;
  if (!call.body.Expect(count, 4)) return kMalformed;
  if (!call.server.schema.HasTable(table)) return kOutOfRange;
  std::vector<std::pair<int16_t, int16_t>> fields;
  for (int i = 0; i < count; ++i) {
    const int16_t owner = call.body.S16();
    fields.push_back({owner, call.body.S16()});
  }
  std::map<int16_t, std::vector<Value>> columns;
  size_t rows = 0;
  for (const auto& [owner, field] : fields) {
    std::vector<Value> values;
    if (!ReadArray(call.body, values)) return kMalformed;
    if ((owner != table && owner != 0) || !call.server.schema.Field(table, {field}))
      return kOutOfRange;
    rows = std::max(rows, values.size());
    columns[field] = std::move(values);
  }

  TableWork& work = call.session.work.tables[table];
  std::vector<int32_t> selection = changesSelection ? work.selection : std::vector<int32_t>();
  const Transaction before = call.session.work.transaction;
  SessionRecords records(call.session);
  Change change(call.server.store);
  for (size_t row = 0; row < rows; ++row) {
    std::map<int16_t, Value> changes;
    for (const auto& [field, values] : columns)
      if (row < values.size()) changes[field] = values[row];
    int32_t record = row < selection.size() ? selection[row] : -1;
    const Result result = records.Save(
        table, record,
        ChangeRecord(call.server.schema.Table(table).fields, records.Load(table, record), changes));
    if (result != kDone) {
      call.session.work.transaction = before;
      call.server.Recover();
      return result;
    }
    if (row >= selection.size()) selection.push_back(record);
  }
  change.Commit();
  work.Select(std::move(selection));
  return kDone;
}

constexpr Request kRequests[] = {
    {req_selTOarray, 12, SendArrays},
    {req_arrayTOsel, 6, ReceiveArrays},
};

}  // namespace

std::span<const Request> ArrayRequests() { return kRequests; }

}  // namespace zv::server
