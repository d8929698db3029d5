/*
 * Puts selections aside on the server under names and fetches them again, and turns lists of
 * record numbers into selections or sets. The server keeps the records and the position; gStored
 * adds whether the selection had failed and which order it was in. StoreSelection writes such an
 * entry, and SelectNamedRecords uses it when the selection comes back. A name whose selection
 * couldn't be made is cleared and noted as unmade.
 */
#include "data/records/named_selections.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "data/records/current_record.h"
#include "data/records/named_sets.h"
#include "data/records/record_errors.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/records/selection_order.h"
#include "net/link/language_host.h"
#include "net/link/request_link.h"
#include "platform/files/file_types.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

struct SelectionName {
  be16 table;
  PStr<80> name;
  uint8_t filler = 0;
  be32 position;

  SelectionName(PView ofName, int16_t ofTable, int32_t atPosition = 0)
      : table(ofTable), name(ofName), position(atPosition) {}
};
// Two bytes of table, 81 of name with its length, one of filler and four of position make 88. They
// are sent as they lie in memory, so no padding may come between them.
static_assert(sizeof(SelectionName) == 88);

// What the server doesn't know of those that it keeps, by the keys of their names.
struct Stored {
  int32_t sort = 0;  // 0: it was in no order
  bool hasFailed = false;
};
PerRequest<std::map<std::string, Stored>> gStored;

int16_t StoreSelection(RequestCode request, PView name, int16_t table) {
  const TableState* state = StateOfTable(table);
  // The old entry goes first, as emplace wouldn't replace it. A selection that has neither an
  // order nor a failure gets no entry.
  gStored->erase(TextKey(name));
  if (state && (IsSelectionSorted(*state) || state->hasFailed))
    gStored->emplace(TextKey(name), Stored{IsSelectionSorted(*state) ? LastOrderOf(table).sort : 0,
                                           state->hasFailed});
  const SelectionName body(name, table, state ? state->position : 0);
  const int16_t error = sendxrequest(request, BytesOf(body)).Error();
  if (error == 0) return 0;
  DropUnmadeSelection(name);
  FailRecord(kSelectionNotMade, error, table);
  return error;
}

// One counter serves NewSelectionName and SaveSelectionAsTemporary, so their names can't meet:
// after "1zzsel" from one, the other makes "2zzsel".
int32_t gLastTemporary = 0;

std::string TemporaryName(int32_t number) { return std::to_string(number) + "zzsel"; }

}  // namespace

int16_t CopyNamedSelection(PView name, int16_t table) {
  return StoreSelection(req_copyselet, name, table);
}

int16_t CutNamedSelection(PView name, int16_t table) {
  const int16_t error = StoreSelection(req_moveselect, name, table);
  RefreshTableCounts(table);
  return error;
}

void DropUnmadeSelection(PView name) {
  std::ignore = ClearNamedSelection(name);  // there may be none
  // Has to come last, since ClearNamedSelection forgets the name as unmade.
  NoteUnmade(name);
}

int16_t ClearNamedSelection(PView name) {
  ForgetUnmade(name);
  gStored->erase(TextKey(name));
  const SelectionName body(name, 0);
  return DatabaseErrorValue() = sendxrequest(req_killselect, BytesOf(body)).Error();
}

int16_t SelectNamedRecords(PView name) {
  const SelectionName body(name, 0);
  const ServerReply reply = sendxrequest(req_useselect, BytesOf(body));
  ByteReader reader = reply.Reader();
  const int16_t table = reader.S16();
  const int32_t position = reader.S32();
  // The server's error counts first, then a reply that was too short, whose table would mean
  // nothing, and only then -1, which stands for an unknown name.
  const int16_t error = reply.Error() != 0 ? reply.Error()
                        : !reader.Ok()     ? kNoReplyError
                        : table == -1      ? kErrNotFound
                                           : int16_t{0};
  if (error != 0) {
    FailRecord(kNamedSelectionNotUsed, error, 0);
    return -1;
  }

  RefreshTableCounts(table);
  TableState* state = StateOfTable(table);
  if (!state) return table;
  state->position = position;
  const auto found = gStored->find(TextKey(name));
  if (found == gStored->end()) return table;
  const Stored stored = found->second;
  if (stored.hasFailed && state->selectionCount == 0) NoteFailedSelection(*state);
  SelectionOrder& last = LastOrderOf(table);
  // Holds only while the table's last order is still the one from then: stored under sort 4, the
  // selection counts as sorted again if last.sort is 4, but not if it is 5 by now.
  if (stored.sort != 0 && stored.sort == last.sort) last.selection = state->otherSelections;
  return table;
}

int16_t UseNamedSelection(PView name) {
  const int16_t table = SelectNamedRecords(name);
  if (TableState* state = StateOfTable(table)) MoveToPosition(*state, state->position);
  return table;
}

std::string NewSelectionName() { return TemporaryName(++gLastTemporary); }

int32_t SaveSelectionAsTemporary(int16_t table) {
  const int32_t number = ++gLastTemporary;
  std::ignore = CutNamedSelection(TemporaryName(number), table);  // coming back fails, too
  return number;
}

void RestoreTemporarySelection(int32_t number, int16_t table) {
  // A selection that couldn't be put aside gives -1 here, which is no table. So nothing is
  // selected then, instead of whatever was selected in the meantime.
  if (UseNamedSelection(TemporaryName(number)) != table) SelectNothing(table);
}

std::optional<std::vector<int32_t>> GetSelectionRecordNumbers(int16_t table, PView name) {
  const SelectionName body(name, table);
  const ServerReply reply = sendxrequest(req_SelToRecNums, BytesOf(body));
  if (reply.Error() != 0) return {};
  // The reply is a bare row of numbers with four bytes each, so 12 bytes give three records.
  std::vector<int32_t> records(reply.Bytes().size() / sizeof(int32_t));
  ByteReader reader = reply.Reader(ServerByteOrder());
  for (int32_t& record : records) record = reader.S32();
  if (name.empty()) FollowDeletions(table, static_cast<int32_t>(records.size()));
  return records;
}

void RemoveFromSelection(int16_t table, std::span<const int32_t> records) {
  std::optional<std::vector<int32_t>> rest = GetSelectionRecordNumbers(table, {});
  int16_t error = GetLastRequestError();
  if (rest) {
    std::erase_if(*rest, [&](int32_t record) { return std::ranges::count(records, record) > 0; });
    error = RecordNumbersToSelectionOrSet(table, {}, RecordNumberTarget::kSelection, *rest);
  }
  if (error != 0) FailSelection(error, table);
}

int16_t RecordNumbersToSelectionOrSet(int16_t table, PView name, RecordNumberTarget target,
                                      std::span<const int32_t> records) {
  const bool isSelection = target == RecordNumberTarget::kSelection;
  if (!isSelection && IsLocalSetName(name)) return MakeLocalSet(name, table, records);
  if (!isSelection) gStored->erase(TextKey(name));
  ByteWriter body(ServerByteOrder());
  body.PStringSlot(name, 82);
  body.U16(0);
  body.U16(static_cast<uint16_t>(table));
  body.U16(static_cast<uint16_t>(target));
  body.U32(static_cast<uint32_t>(records.size()));
  for (const int32_t record : records) body.U32(static_cast<uint32_t>(record));
  const int16_t error = sendxrequest(req_RecNumsToSelOrSet, body.View()).Error();
  if (isSelection) {
    error == 0 ? RefreshTableCounts(table) : SelectNothing(table);
    // The record in hand may not belong to the new selection, so it is unloaded whether the
    // request worked or not, and the position starts at 0.
    UnloadCurrentRecord(table);
    if (TableState* state = StateOfTable(table)) state->position = 0;
  } else if (error != 0) {
    target == RecordNumberTarget::kSet ? DropUnmadeSet(name) : DropUnmadeSelection(name);
  }
  // Set last, since dropping a named selection writes DatabaseErrorValue itself and would hide the
  // error of this request.
  return DatabaseErrorValue() = error;
}

}  // namespace zv
