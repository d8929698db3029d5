/*
 * Sends the server the requests that go from one table to another or look for a key, and brings
 * the selections of the process in line with the answers. RelateSelection and JoinSelections make
 * a selection from that of another table, QueryWithArray makes one from a list of values, and
 * FindRecordByKey finds a single record. If a request that selects fails, the table's selection is
 * marked through FailSelection or FailQuery. CopyRelatedFieldValues fills fields from the current
 * records of related tables.
 */
#include "data/records/relations.h"

#include <algorithm>
#include <tuple>

#include "data/records/current_record.h"
#include "data/records/field_conversion.h"
#include "data/records/field_path_block.h"
#include "data/records/form_settings.h"
#include "data/records/query_run.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/structure/relation_paths.h"
#include "data/structure/tables.h"
#include "lang/values/multi_sort.h"
#include "net/link/language_host.h"
#include "net/link/progress_request.h"
#include "net/link/request_link.h"
#include "platform/base/numbers.h"
#include "toolbox/core/handle_buffer.h"

namespace zv {
namespace {

// Every key takes up this many bytes: a longint has 4 and is followed by 80 zeros.
constexpr size_t kKeyWidth = 84;
// The field reference is filled up with zero words to this length before the values follow.
constexpr int32_t kFieldArgumentSize = 88;

// Sent byte for byte and big-endian, so nothing may come between the two numbers or after them.
struct JoinRequest {
  be16 first, second;
};
static_assert(sizeof(JoinRequest) == 4);

// Writes the key as its type demands and fills it up, so that what FindRecordByKey writes next has
// a fixed place. Text is cut to kMaxAlphaLength; types that aren't listed give zeros alone.
void PutKey(ByteWriter& body, const TypedValue& key) {
  const size_t start = body.Size();
  switch (key.type) {
    case kZvAlpha: body.PString(PView(key.alpha).substr(0, kMaxAlphaLength)); break;
    case kZvReal: {
      be80 extended;
      dtox80(&key.real, &extended);
      body.Bytes(&extended, sizeof extended);
      break;
    }
    case kZvDate:
      for (const int16_t part : {key.date.day, key.date.month, key.date.year}) {
        body.U16(static_cast<uint16_t>(part));
      }
      break;
    case kZvBoolean: body.U16(key.boolean); break;
    case kZvInteger: body.U16(static_cast<uint16_t>(key.integer)); break;
    case kZvLongint:
    case kZvTime: body.U32(static_cast<uint32_t>(key.longint)); break;
    case kZvInteger64: {
      const be64 number(key.integer64);  // the same in both byte orders, like reals
      body.Bytes(&number, sizeof number);
      break;
    }
    default: break;
  }
  body.Zeros(kKeyWidth - (body.Size() - start));
}

bool BuildArrayQuery(const ZvFieldReference& field, const TypedValue& values, HBuf& body) {
  if (HBufInit(body, ServerByteOrder() != std::endian::big) != 0) return false;
  HBufAppendWord(body, 0x0300);
  for (const int16_t number : {field.field, field.table, field.depth}) HBufAppendWord(body, number);
  for (const int16_t number : field.path) HBufAppendWord(body, number);
  while (HBufLength(body) < kFieldArgumentSize && body.error == 0) HBufAppendWord(body, 0);
  return HBufPutValue(body, values) == 0;
}

}  // namespace

bool IsIndexableField(TableDefinition definition, int16_t field) {
  return definition.HasField(field) && IsIndexableType(definition.Field(field).type);
}

bool RelateSelection(int16_t table, int16_t field) {
  const FieldPathBlock body({field, table, 0, {}});
  // What is made from a failed selection counts for nothing. The request is sent all the same, but
  // then the table is emptied and the answer is false.
  const bool isOfNone = HasFailedSelection(GetTable(table).Field(field).related.table);
  const int16_t error = ProgressRequest().Run(req_selret, BytesOf(body), {.kind = kRelateWork});
  error == 0 ? RefreshTableCounts(table) : FailSelection(error, table);
  if (isOfNone) SelectNothing(table);
  return error == 0 && !isOfNone;
}

bool JoinSelections(int16_t first, int16_t second) {
  const JoinRequest body{be16(first), be16(second)};
  const bool isOfNone = HasFailedSelection(first);
  ProgressRequest request;
  const int16_t error = request.Run(req_join, BytesOf(body), {.kind = kJoinWork});
  if (error != 0) {
    FailSelection(error, second);
    return false;
  }
  // Without a result, or without a state for the table, there are no counts to take over. The join
  // itself has succeeded.
  if (!request.HasResult() || !StateOfTable(second)) return true;
  SetRecordsInTable(second, std::min(request.Result(1), kFirstTransactionRecord));
  TakeSelectionCounts(second, request.Result(0), request.Result(2));
  // Has to come after the counts, which would otherwise replace the empty selection.
  if (isOfNone) SelectNothing(second);
  return !isOfNone;
}

// Looks at the table's own fields only, not at those within its subtables.
bool NamesRecordsOf(TableDefinition table, int16_t related) {
  for (int16_t i = 1; i <= table.FieldCount(); ++i)
    if (table.Field(i).HasRelation() && table.Field(i).related.table == related) return true;
  return false;
}

bool AreRelated(int16_t table, int16_t other) {
  return table == other || !FindRelationPath(table, other).empty() ||
         !FindRelationPath(other, table).empty();
}

// The key is changed as well: a text comes back as the found record has it. Nothing means that the
// request failed, kNoRecord that no record fits.
std::optional<int32_t> FindRecordByKey(TypedValue& key, int16_t index, int16_t table,
                                       Wildcards wildcards) {
  ByteWriter body(ServerByteOrder());
  body.U8(key.type);
  body.U8(key.flags);
  PutKey(body, key);
  body.U16(static_cast<uint16_t>(index));
  body.U16(static_cast<uint16_t>(-table));
  // A pattern may be longer than what it finds.
  if (key.type == kZvAlpha && std::ssize(PView(key.alpha)) > kMaxAlphaLength)
    body.PString(PView(key.alpha));
  const ServerReply reply = sendxrequest(req_findcle, body.View());
  ByteReader reader = reply.Reader();
  const int32_t record = reader.S32();
  if (const int16_t error = reply.ErrorOf(reader)) {
    // Kept for the caller, who gets only an empty answer from here.
    gProcessStatus->requestError = error;
    return {};
  }
  if (key.type == kZvAlpha && reader.Left() > 0) {
    const std::string_view found = reader.PString();
    // The server prefers who has just this text to others that it fits as a pattern.
    if (wildcards == Wildcards::kNone && !AreTextsEqual(found, PView(key.alpha))) return kNoRecord;
    // The caller's key stays as it was if the text couldn't be read whole.
    if (reader.Ok()) PBuffer(key.alpha).Assign(found.substr(0, kMaxAlphaLength));
  }
  return record;
}

bool QueryWithArray(const ZvFieldReference& field, TypedValue& values) {
  SortArrayValue(values, true);
  HBuf body;
  // Stands if the body can't be built, since nothing else sets it then. That case is reported
  // through FailQuery like a refused request.
  int16_t error = kMemoryFull;
  if (BuildArrayQuery(field, values, body)) {
    const std::string_view bytes(HBufLockedData(body), static_cast<size_t>(HBufLength(body)));
    const ServerReply reply = sendxrequest(req_QueryWithArray, bytes);
    ByteReader reader = reply.Reader();
    const int32_t found = reader.S32();
    error = reply.ErrorOf(reader);
    // An answer without an error can still fail while it is taken over.
    if (error == 0) error = TakeQueryResult(found);
  }
  if (error == 0)
    RefreshTableCounts(field.table);
  else
    FailQuery(error, field.table);
  TableState* state = StateOfTable(field.table);
  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  // A query with another destination leaves the current selection alone, so the position stays
  // too. After a failure it is reset as well.
  if (destination.kind == QueryDestination::kCurrentSelection && state) MoveToPosition(*state, 0);
  return error == 0;
}

void CopyRelatedFieldValues(int16_t table) {
  const TableDefinition definition = GetTable(table);
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    const FieldRecord& field = definition.Field(i);
    if (!field.RelatesToRecord() || !(field.relationFlags & kRelationFillsNewRecords)) continue;
    const TableDefinition source = GetTable(field.related.table);
    const int16_t sourceField = field.related.field;
    RecordBuffer* from = GetCurrentRecordBuffer(source);
    RecordBuffer* buffer = GetCurrentRecordBuffer(definition);
    if (!from || !buffer || !source.HasField(sourceField)) continue;
    // A field that has been set already keeps its value. Fields count from 1 and slots from 0, so
    // field 1 is in slot 0.
    if (buffer->slots[static_cast<size_t>(i - 1)].changeCount != 0) continue;
    TypedValue value;
    GetRecordFieldValue(source, from, sourceField, value);
    std::ignore = SetRelatedValue(definition, *buffer, i, value);
  }
}

}  // namespace zv
