// Whole selections into arrays, and arrays into records.

#include <algorithm>

#include "server/logins.h"
#include "server/relations.h"
#include "server/requests.h"
#include "server/values.h"

namespace zv::server {
namespace {

// Who reads a part keeps his places: a record that is gone has empty elements there, and they are
// named behind the arrays.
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
  // Also what the records relate to tells about them.
  if (!MayAccess(call.session, table, RecordAccess::kLoad)) return kNotAllowed;
  SessionRecords records(call.session);
  TableWork& work = call.session.work.tables[table];
  const auto size = int64_t(work.selection.size());
  const int64_t begin = std::clamp<int64_t>(first, 0, size);
  const int64_t end = std::clamp<int64_t>(int64_t(last) + 1, begin, size);
  std::vector<int32_t> selection(work.selection.begin() + begin, work.selection.begin() + end);
  const bool isWhole = first <= 0 && last >= size;
  if (isWhole) selection = records.Living(table, std::move(selection));

  Progress progress(call.session), rowAtOnce(call.session, Progress::kAlone);
  std::vector<FieldSource> sources;
  std::vector<Entry> entries;
  for (int i = 0; i < count; ++i) {
    const Entry entry{call.body.S16(), call.body.S16(), uint8_t(call.body.S16()), call.body.S16()};
    entries.push_back(entry);
    sources.emplace_back(records, rowAtOnce, table, entry.table, FieldPath{entry.field});
    if (!sources.back().Definition()) return kOutOfRange;
    if (!MayAccess(call.session, sources.back().Table(), RecordAccess::kLoad)) return kNotAllowed;
  }
  std::vector<std::vector<Value>> columns(sources.size());
  std::vector<size_t> gone;
  size_t bytes = 0;
  for (size_t row = 0; row < selection.size(); ++row) {
    if (!records.Exists(table, selection[row])) gone.push_back(row + 1);
    for (size_t i = 0; i < sources.size(); ++i) {
      columns[i].push_back(sources[i].ValueFor(selection[row]));
      bytes += sizeof(Value) + columns[i].back().text.size();
      if (bytes > call.server.options.mostBytesAtOnce) return kTooLarge;
    }
    progress.Advance();
  }
  for (size_t i = 0; i < sources.size(); ++i) {
    const uint8_t type = ArrayTypeFor(entries[i].arrayType, sources[i].Definition()->type);
    WriteArray(call.reply, type, entries[i].stringLength, columns[i]);
  }
  for (const size_t element : gone) call.reply.U32(uint32_t(element));
  if (call.reply.Size() > call.server.options.longestReply) return kTooLarge;
  // Not before: who gets no answer still has the places from before.
  if (isWhole)
    work.Keep(std::move(selection));
  else
    work.arrays.Read(size_t(begin), size_t(end));
  return kDone;
}

// The n-th element goes into the n-th record of the selection; records that are missing are made.
// All of it or, when a record can't be saved, nothing. Arrays that were read before others deleted
// some of the records would go into the wrong ones.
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
  if (changesSelection && !work.arrays.Fit(rows)) return kNoSuchRecord;
  SessionRecords records(call.session);
  Progress progress(call.session);
  const TableDefinition definition = call.server.schema.Table(table).fields;
  std::vector<SessionRecords::Written> written;
  for (size_t row = 0; row < rows; ++row) {
    std::map<int16_t, Value> changes;
    for (const auto& [field, values] : columns)
      if (row < values.size()) changes[field] = values[row];
    const int32_t record = row < selection.size() ? selection[row] : -1;
    const RecordAccess access = record < 0 ? RecordAccess::kCreate : RecordAccess::kModify;
    if (!MayAccess(call.session, table, access)) return kNotAllowed;
    written.push_back({record, records.Load(table, record)});
    const Result result = ChangeRecord(definition, changes, written.back().stream);
    if (result != kDone) return result;
    if (selection.empty()) progress.Advance();  // nobody can change what is only being made
  }
  const Result result = records.Save(table, written);
  if (result != kDone) return result;
  selection.resize(std::max(selection.size(), rows));
  for (size_t row = 0; row < rows; ++row) selection[row] = written[row].record;
  ArrayPlaces arrays = changesSelection ? work.arrays : ArrayPlaces();
  arrays.Read(0, rows);
  work.Select(std::move(selection));
  work.arrays = std::move(arrays);  // new records stand behind the others
  return kDone;
}

constexpr Request kRequests[] = {
    {req_selTOarray, Right::kObject, 12, SendArrays},
    {req_arrayTOsel, Right::kObject, 6, ReceiveArrays},
};

}  // namespace

std::span<const Request> ArrayRequests() { return kRequests; }

}  // namespace zv::server
