// Searching and sorting, and what is computed over a selection.

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "server/logins.h"
#include "server/query.h"
#include "server/requests.h"
#include "server/values.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

// Puts what a search found where the user wants it.
void Deliver(Session& session, int table, RecordSet found) {
  // Only the first kind touches the selection of the table. The other two store the result under a
  // name and leave the selection as it was.
  const SearchDestination& destination = session.work.destination;
  const std::string& name = destination.name;
  NamedSet set;
  switch (destination.kind) {
    case SearchDestination::kSelection: session.work.tables[table].Select(std::move(found)); break;
    case SearchDestination::kSet:
      set = {name, int16_t(table), -1, {}, {}};
      set.Fill(session.Process(), found);
      session.NamedWorkFor(name).sets.Put(std::move(set));
      break;
    case SearchDestination::kNamedSelection:
      session.NamedWorkFor(name).selections.Put(
          {name, int16_t(table), 0, std::move(found), session.Process()});
      break;
    // With any other kind the result is dropped.
    default: break;
  }
}

// Who may not read a table doesn't learn by searching or sorting what stands in it, either.
bool MayCompare(const Session& session, const QueryBlock& query) {
  // Each line is checked, not only the table of the query, since a line may ask about a related
  // table.
  return std::ranges::all_of(query.lines, [&](const QueryLine& line) {
    return MayAccess(session, line.table, RecordAccess::kLoad);
  });
}

// Else a line would find nobody, and "except" would leave everybody.
bool IsWithinReach(const Schema& schema, const QueryBlock& query) {
  return std::ranges::all_of(query.lines, [&](const QueryLine& line) {
    return AreRelated(schema, query.table, line.table);
  });
}

// Only one record can tell the place of another one: other keys are passed over. False: none is
// left.
bool KeepKeysWithinReach(const Schema& schema, QueryBlock& keys) {
  // A key of the table itself stays, and so does one of a table to which a way leads.
  const size_t passedOver = std::erase_if(keys.lines, [&](const QueryLine& key) {
    return key.table != keys.table && FindWay(schema, keys.table, key.table).empty();
  });
  // A block that came without keys is accepted: the sort then leaves the order as it is. Only
  // losing the last key is an error.
  return passedOver == 0 || !keys.lines.empty();
}

// Everything that can be refused with a result is refused before WorkBeforeClient, which uses up
// the reply. What was found is told afterwards in a block of its own.
Result Search(Call& call, bool isInSelection) {
  QueryBlock query;
  const Result result = ReadQueryBlock(call.server.schema, call.body, call.session.Order(), query);
  if (result != kDone) return result;
  // The records that belong to an open one: its form shows none.
  const bool mayCompare = MayCompare(call.session, query);
  // An internal query goes on without the right to read, but skips the search and so ends with an
  // empty selection.
  if (!mayCompare && !query.isInternal) return kNotAllowed;
  if (!IsWithinReach(call.server.schema, query)) return kOutOfRange;
  Session& session = call.session;
  // A copy, because other sessions run during the search and the selection is replaced at its end.
  const std::vector<int32_t> within = session.work.tables[query.table].selection;
  const int32_t limit = query.isInternal ? 0 : session.work.searchLimit;
  // The most records that the search may have to look at; the client gets it as the maximum of the
  // progress.
  const size_t maximum =
      isInSelection ? within.size() : size_t(call.server.records.Count(query.table));

  RecordSet found;
  const bool isDone = WorkBeforeClient(call, int32_t(maximum), [&](Progress& progress) {
    SessionRecords records(session);
    if (mayCompare)
      found = FindRecords(records, query, isInSelection ? &within : nullptr, limit, progress);
  });
  // Taken before the result is moved away. After a stop it is 0, and the selection stays as it
  // was.
  const size_t count = isDone ? found.size() : 0;
  TableWork& work = session.work.tables[query.table];
  // An internal search goes to the selection, whatever destination the user has set.
  if (isDone && query.isInternal)
    work.Select(std::move(found));
  else if (isDone)
    Deliver(session, query.table, std::move(found));
  ByteWriter block(session.Order());
  block.U32(uint32_t(count));
  // This need not be the number found: when 5 records went into a set and 12 are selected, the
  // client gets 5 and 12.
  block.U32(uint32_t(work.selection.size()));
  block.U32(0);  // the current position
  block.U32(uint32_t(work.stamp));
  session.Send(block.View());
  return kDone;
}

Result SearchTable(Call& call) { return Search(call, false); }
Result SearchSelection(Call& call) { return Search(call, true); }

// Like Search, it refuses before the exchange begins, but it sends no block after it.
Result Sort(Call& call) {
  QueryBlock keys;
  const Result result = ReadQueryBlock(call.server.schema, call.body, call.session.Order(), keys);
  if (result != kDone) return result;
  if (!MayCompare(call.session, keys)) return kNotAllowed;
  if (!KeepKeysWithinReach(call.server.schema, keys)) return kOutOfRange;
  const std::vector<int32_t> given = SessionRecords(call.session).Selected(keys.table);
  // A rough measure of the memory for the keys, taken before any is built: 1000 records with 2
  // keys count as 2000 values. Long texts aren't counted with their length.
  if (given.size() * keys.lines.size() * sizeof(Value) > call.server.options.mostBytesAtOnce)
    return kTooLarge;
  std::vector<int32_t> sorted;
  const bool isDone = WorkBeforeClient(call, int32_t(given.size()), [&](Progress& progress) {
    SessionRecords records(call.session);
    sorted = SortRecords(records, keys, given, progress);
  });
  // After a stop the old selection stays, in its old order.
  if (isDone) call.session.work.tables[keys.table].Select(std::move(sorted));
  return kDone;
}

Result SetSearchLimit(Call& call) {
  // Stored as it comes; a search takes only a number above 0 as a limit.
  call.session.work.searchLimit = call.body.S32();
  return kDone;
}

Result SetSearchDestination(Call& call) {
  SearchDestination destination;
  // The fields follow each other without gaps: 2 + 2 + 4 + 82 = 90 bytes.
  destination.kind = call.body.S16();
  const bool hasLimit = call.body.S16() != 0;
  const int32_t limit = call.body.S32();
  destination.name = call.body.PStringSlot(82);
  // Checked before anything is stored, so that a request that is too short leaves the former
  // destination and limit in force.
  if (!call.body.Ok()) return kMalformed;
  call.session.work.destination = std::move(destination);
  // The number is read even if it doesn't count, because the name stands behind it.
  call.session.work.searchLimit = hasLimit ? limit : 0;
  return kDone;
}

// The record whose key comes first, and for texts the key as it stands there. A text may be a
// pattern, but who has just this one comes before all others that match. Who may not read the table
// learns only what a refused record would tell him as well: that another one has a unique value.
Result FindKey(Call& call) {
  constexpr size_t kValueSize = 84;
  const uint8_t type = call.body.U8();
  call.body.Skip(1);
  // The slot is taken whole, else the index and the table behind it would be read from the wrong
  // place. With the type and its filler the request has 1 + 1 + 84 + 2 + 2 = 90 bytes.
  ByteReader bytes = call.body.Block(kValueSize);
  const int16_t reference = call.body.S16();
  const int table = std::abs(call.body.S16());
  if (call.body.Left() > 0) bytes = call.body;  // a text that had no room there, whole
  const Indexes::Index* index = call.server.records.GetIndexes().Find(reference);
  // The client names both the index and its table, and they have to agree.
  if (!index || index->table != table) return kOutOfRange;
  const bool mayRead = MayAccess(call.session, index->table, RecordAccess::kLoad);
  if (!mayRead && !index->isUnique) return kNotAllowed;
  const bool isText = type == kAlphaField || type == kTextField;
  QueryLine line{index->table, index->path, kIsEqual, kFirstLine, {}};
  line.value =
      isText ? TextValue(std::string(bytes.PString()))
             : ReadValue(type, bytes.Bytes(size_t(FieldDataSize(type))), call.session.Order());
  SessionRecords records(call.session);
  Progress progress(call.session);
  // Run once or twice with the same line; only the meaning of the wildcard changes. Neither the
  // user's limit nor his selection confines it.
  const auto find = [&](Wildcards wildcards) {
    line.wildcards = wildcards;
    return FindRecords(records, {line.table, true, {line}}, nullptr, 0, progress);
  };
  // "M@" is looked for first as a text of two characters. Only if nobody has it is it taken as a
  // pattern, and that only for a text and for someone who may read the table.
  RecordSet found = find(Wildcards::kNone);
  if (found.empty() && isText && mayRead) found = find(Wildcards::kAsSet);
  // The line serves as the sort key as well. Its comparison is "equal", which isn't kSortDown, so
  // the lowest key comes first.
  const std::vector<int32_t> sorted =
      SortRecords(records, {line.table, true, {line}}, found, progress);
  const int32_t meant =
      RecordMeantBy({line.value}, records, line.table, line.field, sorted, progress);
  call.reply.U32(uint32_t(meant));
  // The number of the record is all that the reply has for other types, without the right to read,
  // or when nothing was found.
  if (!isText || !mayRead || sorted.empty()) return kDone;
  FieldSource source(records, progress, line.table, line.table, line.field);
  if (source.Definition()) call.reply.PString(source.ValueFor(meant).text);
  return kDone;
}

// All records whose field has one of the values of an array.
Result SearchValues(Call& call) {
  // The array follows a reference of one of two lengths, and nothing in the request is asked which
  // one it is.
  constexpr size_t kReferenceSize = 88, kShortReferenceSize = 16;
  ByteReader reference = call.body;
  reference.Skip(2);
  const int16_t field = reference.S16(), table = reference.S16();
  // The depth counts the fields behind the first one: with a depth of 1 the path has two fields.
  // The upper end is one lower than the greatest depth to leave room for the first.
  const int depth = std::clamp<int>(reference.S16(), 0, kMaxSubtableDepth - 1);
  FieldPath path = {field};
  for (int i = 0; i < depth; ++i) path.push_back(reference.S16());
  if (!call.server.schema.Field(table, path)) return kOutOfRange;
  if (!MayAccess(call.session, table, RecordAccess::kLoad)) return kNotAllowed;

  std::vector<Value> values;
  ByteReader array = call.body;
  array.Skip(kReferenceSize);
  if (!ReadArray(array, values)) {
    // The attempt with the long reference may have left some values behind, which must not be
    // searched for.
    values.clear();
    array = call.body;
    array.Skip(kShortReferenceSize);
    if (!ReadArray(array, values)) return kMalformed;
  }
  SessionRecords records(call.session);
  // Without the client as audience the progress is never stopped, so the result is complete.
  Progress progress(call.session);
  RecordSet found = RecordsWithValues(records, table, path, values, progress);
  const int32_t limit = call.session.work.searchLimit;
  // Cut before it is counted and delivered, so the reply tells what really arrives at the
  // destination.
  if (limit > 0 && found.size() > size_t(limit)) found.resize(size_t(limit));
  call.reply.U32(uint32_t(found.size()));
  Deliver(call.session, table, std::move(found));
  return kDone;
}

Result SelectFirstKeys(Call& call) {
  const int32_t count = call.body.S32();
  const int16_t signedTable = call.body.S16(), field = call.body.S16();
  // The sign of the table only gives the direction: negative means from the highest key down.
  const int table = std::abs(signedTable);
  if (!call.server.schema.Field(table, {field})) return kOutOfRange;
  if (!MayAccess(call.session, table, RecordAccess::kLoad)) return kNotAllowed;
  SessionRecords records(call.session);
  Progress progress(call.session);
  const uint8_t order = signedTable < 0 ? kSortDown : kSortUp;
  const QueryBlock keys{table, true, {{table, {field}, order, kFirstLine, {}}}};
  // All records of the table are given, so an index that knows the order can spare reading them.
  std::vector<int32_t> sorted = SortRecords(records, keys, records.All(table), progress);
  // A negative count selects nothing, and one beyond the table selects everything: 10 asked of 7
  // records gives 7.
  sorted.resize(std::min(sorted.size(), size_t(std::max(count, 0))));
  call.session.work.tables[table].Select(std::move(sorted));
  return kDone;
}

Result SendDistinctValues(Call& call) {
  const int16_t table = call.body.S16(), reference = call.body.S16();
  call.body.Skip(1);
  const uint8_t wanted = call.body.U8();
  const int16_t stringLength = call.body.S16();
  const Indexes::Index* index =
      reference > 0 ? call.server.records.GetIndexes().Find(reference) : nullptr;
  // Above 0 the number names an index, whose path may lead into a subtable. Otherwise it is a
  // field of the table with its sign turned: -4 means field 4.
  const FieldPath field = index ? index->path : FieldPath{int16_t(-reference)};
  if (index && index->table != table) return kOutOfRange;
  const FieldDefinition* definition = call.server.schema.Field(table, field);
  if (!definition) return kOutOfRange;
  const uint8_t arrayType = ArrayTypeFor(wanted, definition->type);
  if (!MayAccess(call.session, table, RecordAccess::kLoad)) return kNotAllowed;

  // Copied, since other sessions run between the records.
  const std::vector<int32_t> selection = call.session.work.tables[table].selection;
  // The order of this computer has the same key for "Straße" and "Strasse", which are two texts.
  const bool hasLengths = !HaveTextKeysBeginnings();
  // The map drops repeated values and puts the rest in the order of their keys at the same time.
  // The length is part of the key only where two different texts may share one.
  std::map<std::pair<std::string, size_t>, Value> distinct;
  const bool isDone = WorkBeforeClient(call, int32_t(selection.size()), [&](Progress& progress) {
    SessionRecords records(call.session);
    FieldReader reader(call.server.schema, table, field);
    for (const int32_t number : selection) {
      const std::string_view record = records.View(table, number);
      if (!record.empty())
        for (Value value : reader.Read(record)) {
          // Done before the key is made, else the traces of a calculation would make two values of
          // one.
          value.real = MeantNumber(value.real);
          // If the key is there already, the value that came first stays.
          distinct.emplace(std::pair(value.Key(), hasLengths ? value.text.size() : 0), value);
        }
      if (!progress.Advance()) break;
    }
  });
  std::vector<Value> values;
  for (auto& [key, value] : distinct) values.push_back(std::move(value));
  ByteWriter array(call.session.Order()), size(call.session.Order());
  if (isDone) WriteArray(array, arrayType, stringLength, values);
  // The size goes ahead of the array. After a stop it is UINT32_MAX, and no array follows.
  size.U32(isDone ? uint32_t(array.Size()) : UINT32_MAX);
  call.session.Send(size.View());
  if (isDone) call.session.Send(array.View());
  return kDone;
}

// The field's numbers over the selection. The client's record may not be saved yet: its value comes
// with the request. Sums have digits to spare, so that many amounts add up to the cent.
struct Statistics {
  // Without any value all of these stay 0, and so does each result.
  long double sum = 0, lowest = 0, highest = 0;
  int count = 0;

  void Add(long double value) {
    // The first value replaces the 0. Otherwise the lowest of 5 and 8 would come out as 0.
    lowest = count == 0 ? value : std::min(lowest, value);
    highest = count == 0 ? value : std::max(highest, value);
    sum += value;
    ++count;
  }
};

long double NumberOf(const Value& value) {
  // An integer doesn't pass through a double, which has no room for each one beyond 2^53.
  return value.kind == Value::kInteger ? static_cast<long double>(value.integer) : value.Number();
}

// The four requests differ only in what they take from the finished statistics. The fixed part has
// 2 + 2 + 10 + 4 = 18 bytes.
Result SendStatistics(Call& call, long double (*result)(const Statistics&)) {
  const int16_t field = call.body.S16(), table = call.body.S16();
  const auto extended = call.body.Get<be80>();
  const int32_t current = call.body.S32();
  if (!MayAccess(call.session, table, RecordAccess::kLoad)) return kNotAllowed;
  SessionRecords records(call.session);
  Progress progress(call.session);
  FieldSource source(records, progress, table, table, {field});
  if (!source.Definition()) return kOutOfRange;
  // Fields of 64-bit integers use the ten bytes of the extended number in their own way, both in
  // the request and in the reply.
  const bool areLong = source.Definition()->type == kInteger64Field;
  Statistics statistics;
  // Goes through a copy, because Advance lets other sessions run while the loop is under way.
  for (const int32_t record : std::vector(call.session.work.tables[table].selection)) {
    // The value from the request counts only if the record's number is in the selection, but then
    // even when the table has no such record yet.
    if (record == current)
      statistics.Add(areLong ? static_cast<long double>(int64::FromExtended(extended))
                             : x80tod(&extended));
    else if (records.Exists(table, record))
      statistics.Add(NumberOf(source.ValueFor(record)));
    progress.Advance();
  }
  const long double exact = result(statistics);
  const auto number = static_cast<double>(exact);
  be80 reply;
  dtox80(&number, &reply);
  // The average of 1 and 2 is 1.5 and goes out as a real number, even for an integer field. The
  // bound comes first because the conversion of 2^63 or more to int64_t is undefined.
  const bool isWhole = areLong && std::trunc(exact) == exact && std::abs(exact) < 0x1p63;
  call.reply.Put(isWhole ? int64::ToExtended(static_cast<int64_t>(exact)) : reply);
  return kDone;
}

Result SendSum(Call& call) {
  return SendStatistics(call, [](const Statistics& s) { return s.sum; });
}
Result SendAverage(Call& call) {
  // An empty selection has the average 0, and nothing is divided by zero.
  return SendStatistics(call, [](const Statistics& s) { return s.count ? s.sum / s.count : 0; });
}
Result SendMinimum(Call& call) {
  return SendStatistics(call, [](const Statistics& s) { return s.lowest; });
}
Result SendMaximum(Call& call) {
  return SendStatistics(call, [](const Statistics& s) { return s.highest; });
}

// The number in a row agrees with the fixed bytes that its function reads first: 4 for the count
// and table of a query block, 16 for the shorter reference of SearchValues.
constexpr Request kRequests[] = {
    {req_search, Right::kObject, 4, SearchTable},
    {req_sort, Right::kObject, 4, Sort},
    {req_findcle, Right::kObject, 90, FindKey},
    {req_searchinsel, Right::kObject, 4, SearchSelection},
    {req_sum, Right::kObject, 18, SendSum},
    {req_average, Right::kObject, 18, SendAverage},
    {req_min, Right::kObject, 18, SendMinimum},
    {req_max, Right::kObject, 18, SendMaximum},
    {req_scanindex, Right::kObject, 8, SelectFirstKeys},
    {req_SetSearchLimit, Right::kLogin, 4, SetSearchLimit},
    {req_SetSearchDest, Right::kLogin, 90, SetSearchDestination},
    {req_distinct, Right::kObject, 8, SendDistinctValues},
    {req_QueryWithArray, Right::kObject, 16, SearchValues},
};

}  // namespace

// The span points to a constant array that lasts as long as the program.
std::span<const Request> QueryRequests() { return kRequests; }

}  // namespace zv::server
