/*
 * Keeps sets of records as bits, one for each record number of a table, and makes, combines,
 * counts and selects them. The name decides where a set lives: local ones lie in the client's
 * RecordState, the others on the server, which is asked by requests. While a transaction is open,
 * a set can have a second part for the records created in it, and OpenParts tells the loops which
 * parts to go through. A set that couldn't be made is dropped and noted as unmade, so that using
 * it later leaves nothing selected.
 */
#include "data/records/named_sets.h"

#include <algorithm>
#include <tuple>

#include "data/records/named_selections.h"
#include "data/records/record_buffer.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "net/link/process_status.h"
#include "net/link/request_link.h"
#include "resources/lang/vocabulary.h"
#include "toolbox/core/bits.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr size_t kNameWidth = 81;

struct CreateRequest {
  uint8_t name[kNameWidth] = {};
  uint8_t filler = 0;
  be32 table, record, option;

  CreateRequest(PView ofName, int16_t ofTable, int32_t inRecord = 0, int32_t withOption = 0)
      : table(ofTable), record(inRecord), option(withOption) {
    PBuffer(name).Assign(ofName);
  }
};
// 81 bytes of name, one of filler and three times four make 94. The request goes out as it lies in
// memory, so no padding may come between them.
static_assert(sizeof(CreateRequest) == 94);

// Names of sets and of selections whose making has failed. UseNamedSet and FindRecordInSet look
// here to tell a failed set from an unknown one.
PerRequest<std::vector<std::string>> gUnmade;

int16_t Unmade(PView name, int16_t error) {
  DropUnmadeSet(name);
  return error;
}

// Errors of the language travel below -30000.
int16_t LanguageError(int16_t requestError) {
  constexpr int16_t kLanguageErrors = -30000;
  // -30005 becomes 5, while -1 stays as it is, and so does -30000 itself. After this a negative
  // error means that the request failed, and a positive one comes from the language.
  return requestError < kLanguageErrors ? static_cast<int16_t>(kLanguageErrors - requestError)
                                        : requestError;
}

ServerReply AskAboutSet(RequestCode request, PView name) {
  ByteWriter body;
  body.PStringSlot(name, kNameWidth);
  return sendxrequest(request, body.View());
}

int16_t MakeOnServer(RequestCode request, std::string_view body, PView name) {
  const int16_t error = LanguageError(sendxrequest(request, body).Error());
  // Only a failed request drops the set here. MadeOfOthers does so for errors of the language,
  // too.
  return error < 0 ? Unmade(name, error) : error;
}

// Of other sets, which may not be there, or belong to two tables.
int16_t MadeOfOthers(PView name, int16_t error) { return error != 0 ? Unmade(name, error) : error; }

// A set has two parts while a transaction is open: the records, and those created in it.
enum Part { kRecords, kTransactionRecords };

bool IsInTransaction() { return gRecordHost.Current().inTransaction; }
std::span<const Part> OpenParts() {
  static constexpr Part kParts[] = {kRecords, kTransactionRecords};
  // The order of kParts is that of the enumerators, whose values also serve as indexes: CopySet
  // and KeepSelected rely on that. Outside a transaction only kRecords is left.
  return std::span(kParts).first(IsInTransaction() ? 2 : 1);
}
int16_t SignedTable(int16_t table, Part part) {
  // Requests tell the parts apart by the sign: for table 5 the transaction part is asked for as
  // -5.
  return static_cast<int16_t>(part == kRecords ? table : -table);
}
int32_t RecordsOf(int16_t table, Part part) { return GetRecordBitLimit(SignedTable(table, part)); }

// Sets with local names.
std::vector<NamedSet>& SetsOf(Part part) {
  RecordState& records = gRecordHost.Current();
  return part == kRecords ? records.sets : records.transactionSets;
}

// The pointer leads into the vector, so inserting or deleting a set in that part makes it stale.
// Callers copy the set before they store, or look it up again by name.
NamedSet* FindNamedSet(PView name, Part part = kRecords) {
  std::vector<NamedSet>& sets = SetsOf(part);
  const auto found = std::ranges::find_if(
      sets, [&](const NamedSet& set) { return AreTextsEqual(PView(set.name), name); });
  return found == sets.end() ? nullptr : &*found;
}

void InsertNamedSet(NamedSet set, Part part) {
  std::vector<NamedSet>& sets = SetsOf(part);
  sets.insert(sets.begin(), std::move(set));
}

void DeleteNamedSet(PView name, Part part) {
  std::vector<NamedSet>& sets = SetsOf(part);
  if (const NamedSet* set = FindNamedSet(name, part)) sets.erase(sets.begin() + (set - &sets[0]));
}

NamedSet MakeSet(PView name, int16_t table, Part part, int32_t currentRecord) {
  NamedSet set{name, table, currentRecord, RecordsOf(table, part), {}};
  ResizeRecordBits(set.bits, set.bitCount);
  return set;
}

void GrowSet(NamedSet& set, Part part) {
  const int32_t count = RecordsOf(set.table, part);
  // Sets never shrink here: one for 100 records gets 20 clear bits when the table has 120 by now,
  // but a longer one stays as long as it is.
  if (set.bitCount >= count) return;
  ResizeRecordBits(set.bits, count);
  set.bitCount = count;
}

// As sets travel.
std::string Travelling(const NamedSet& set, Part part) {
  // 100 bits need 13 bytes, the last of them half used. With 96 bytes before and two behind, that
  // makes 111. If the vector is shorter than it should be, zeros fill the gap.
  const size_t size = (static_cast<size_t>(set.bitCount) + 7) / 8;
  ByteWriter body;
  body.U32(0);
  body.U32(static_cast<uint32_t>(set.currentRecord));
  body.U16(static_cast<uint16_t>(SignedTable(set.table, part)));
  body.U32(static_cast<uint32_t>(set.bitCount));
  body.PStringSlot(set.name.View(), kNameWidth + 1);
  body.Bytes(set.bits.data(), std::min(size, set.bits.size()));
  body.Zeros(size - std::min(size, set.bits.size()) + 2);
  return std::string(body.View());
}

// Nothing: it contradicts itself.
std::optional<NamedSet> ReadSet(ByteReader reader) {
  NamedSet set;
  reader.Skip(4);
  set.currentRecord = reader.S32();
  set.table = reader.S16();
  set.bitCount = reader.S32();
  set.name = reader.PStringSlot(kNameWidth + 1);
  // Counted in 64 bits, since adding 7 to a count near the top of 32 bits would overflow. A
  // negative count, or one that needs more bytes than have come, is refused before any bits are
  // copied.
  const int64_t size = (int64_t{set.bitCount} + 7) / 8;
  if (set.bitCount < 0 || !reader.Expect(size)) return {};
  const std::string_view bits = reader.Bytes(static_cast<size_t>(size));
  set.bits.assign(bits.begin(), bits.end());
  ResizeRecordBits(set.bits, set.bitCount);
  return set;
}

// Of a set that the server has. It tells the parts apart by the sign of the name's length.
int16_t FetchPart(PView name, Part part, NamedSet& set) {
  ByteWriter body;
  body.PStringSlot(name, kNameWidth);
  std::string asked(body.View());
  // For "abc" the length byte 3 goes out as -3, which is the byte 0xFD.
  if (part == kTransactionRecords) asked[0] = static_cast<char>(-asked[0]);
  const ServerReply reply = sendxrequest(req_ens_getset, asked);
  if (reply.Error() != 0) return LanguageError(reply.Error());
  std::optional<NamedSet> read = reply.HasBody() ? ReadSet(reply.Reader()) : std::nullopt;
  if (!read) return kNoReplyError;
  set = *std::move(read);
  // The transaction part travels with its table negated, as Travelling writes it, so the same step
  // turns -5 into 5 again.
  set.table = SignedTable(set.table, part);
  return 0;
}

// 0: there is none.
int16_t FindTableOfSet(PView name, int16_t& table) {
  const ServerReply reply = AskAboutSet(req_ens_findfile, name);
  ByteReader reader = reply.Reader();
  table = reader.S16();
  return LanguageError(reply.ErrorOf(reader));
}

// Where its name says.
int16_t StoreSet(NamedSet set, Part part) {
  if (!IsLocalSetName(set.name))
    return MakeOnServer(req_ens_sendset, Travelling(set, part), set.name);
  // Replaces this part alone. Who wants the other part of an older set gone has to call
  // DeleteParts before.
  DeleteNamedSet(set.name, part);
  InsertNamedSet(std::move(set), part);
  return 0;
}

void DeleteParts(PView name) {
  for (const Part part : OpenParts()) DeleteNamedSet(name, part);
}

// Unless one is given: the current one, or the one whose turn it is in the selection.
int16_t FindRecordInUse(int16_t table, int32_t& record) {
  // Callers have to tell three results apart: a record, an error, or 0 with a record that is still
  // negative. The last means that there is no record to work on, which is no failure.
  const TableState* state = StateOfTable(table);
  if (record >= 0 || !state) return 0;
  if (state->record == kNoRecord && !HasRecordInTurn(*state)) return 0;
  const auto found =
      state->record == kNoRecord ? GetSelectedRecordNumber(state->position, table) : state->record;
  record = found.value_or(kNoRecord);
  return found ? int16_t{0} : GetLastRequestError();
}

void CopyBits(std::string_view from, NamedSet& set) {
  std::copy_n(from.begin(), std::min(from.size(), set.bits.size()), set.bits.begin());
}

bool ContainsBit(const NamedSet* set, int32_t bit) {
  // Bits count upwards in each byte: record 10 is bit 2 of byte 1. A missing set, or a number
  // beyond its end, counts as not contained.
  return set && bit >= 0 && bit < set->bitCount && (set->bits[bit / 8] >> bit % 8 & 1);
}

bool ContainsRecord(PView name, int32_t record) {
  return record < kFirstTransactionRecord
             ? ContainsBit(FindNamedSet(name), record)
             : IsInTransaction() && ContainsBit(FindNamedSet(name, kTransactionRecords),
                                                record - kFirstTransactionRecord);
}

void CombineBits(SetOperation operation, RecordBits& first, const RecordBits& second) {
  switch (operation) {
    case SetOperation::kIntersection: return AndBytes(first, second);
    case SetOperation::kUnion: return OrBytes(first, second);
    case SetOperation::kDifference: return AndNotBytes(first, second);
  }
}

// A copy of one part, as long as the table; empty when there is no such part.
NamedSet PartOfSet(PView name, int16_t table, Part part) {
  const NamedSet* found = FindNamedSet(name, part);
  NamedSet set = found ? *found : MakeSet(name, table, part, 0);
  GrowSet(set, part);
  return set;
}

VUserSet::Bits BitsOfSet(const NamedSet& set) {
  VUserSet::Bits bits{set.bits, 0};
  bits.SetBitCount(set.bitCount);
  return bits;
}

// As the server wants them: as long as the table, and clear where the set says nothing.
RecordBits BitsForSelection(VUserSet::Bits bits, int32_t count) {
  // For a table of 200 records, a set of 300 bits is cut to 200, and one of 100 gets clear bits up
  // to 200.
  bits.SetBitCount(std::min(bits.bitCount, count));
  ResizeRecordBits(bits.bytes, count);
  return std::move(bits.bytes);
}

}  // namespace

void NoteUnmade(PView name) {
  if (!IsUnmade(name)) gUnmade->emplace_back(name);
}

void ForgetUnmade(PView name) {
  std::erase_if(*gUnmade, [name](const std::string& one) { return AreTextsEqual(one, name); });
}

bool IsUnmade(PView name) {
  return std::ranges::any_of(*gUnmade,
                             [name](const std::string& one) { return AreTextsEqual(one, name); });
}

void DropUnmadeSet(PView name) {
  std::ignore = ClearNamedSet(name);  // there may be none
  // Has to come second, since ClearNamedSet forgets the name as unmade.
  NoteUnmade(name);
}

bool IsLocalSetName(PView name) {
  const PStr<255> marker = GetIndexedString(kLocalMarkerText);
  // Any name starts with an empty text, so without the test for an empty marker all sets would
  // count as local.
  return AreTextsEqual(name, "UserSet") || (!marker.IsEmpty() && name.starts_with(marker.View()));
}

int16_t CreateSetFromSelection(PView name, int16_t table, int32_t position) {
  // A failed selection must not pass for an empty one, or a set without records would be made of
  // it.
  if (HasFailedSelection(table)) return Unmade(name, kNotSelectedError);
  if (!IsLocalSetName(name)) {
    const CreateRequest body(name, table, position);
    return MakeOnServer(req_ens_createset, BytesOf(body), name);
  }
  DeleteParts(name);
  // The size of the table decides how many bits MakeSet provides, so it has to be up to date
  // before the loop.
  if (const int16_t error = RefreshRecordsInTable(table)) return Unmade(name, error);
  const std::optional<int32_t> currentRecord = GetSelectedRecordNumber(position, table);
  if (!currentRecord) return Unmade(name, GetLastRequestError());
  for (const Part part : OpenParts()) {
    const be16 body(SignedTable(table, part));
    const ServerReply reply = sendxrequest(req_seltosheet, BytesOf(body));
    // If the second part fails, Unmade also removes the first, which has been stored by then.
    if (reply.Error() != 0) return Unmade(name, reply.Error());
    if (!reply.HasBody()) continue;
    NamedSet set = MakeSet(name, table, part, *currentRecord);
    CopyBits(reply.Bytes(), set);
    StoreSet(std::move(set), part);
  }
  return 0;
}

int16_t CreateEmptySet(PView name, int16_t table) {
  if (!IsLocalSetName(name)) {
    const CreateRequest body(name, table);
    return MakeOnServer(req_ens_createemptyset, BytesOf(body), name);
  }
  DeleteParts(name);
  if (const int16_t error = RefreshRecordsInTable(table)) return Unmade(name, error);
  for (const Part part : OpenParts()) StoreSet(MakeSet(name, table, part, 0), part);
  return 0;
}

int16_t CopySet(PView source, PView destination) {
  // There are three ways: the server copies alone if both names are its own, a set of the server
  // is fetched for a local name, and a local set is stored wherever the destination's name says.
  const bool isLocal = IsLocalSetName(source);
  if (!isLocal && !IsLocalSetName(destination)) {
    ByteWriter body;
    body.PString(PStr<80>(source).View());
    body.PString(PStr<80>(destination).View());
    return MadeOfOthers(destination, MakeOnServer(req_ens_copy, body.View(), destination));
  }
  if (!isLocal) {
    std::vector<NamedSet> copies;
    for (const Part part : OpenParts()) {
      // All parts are fetched before the old destination is deleted, so that halves of an old and
      // a new set don't end up under one name. If one can't be had, Unmade removes the
      // destination.
      if (const int16_t error = FetchPart(source, part, copies.emplace_back()))
        return Unmade(destination, error);
      copies.back().name = destination;
    }
    DeleteParts(destination);
    for (const Part part : OpenParts()) StoreSet(std::move(copies[part]), part);
    return 0;
  }
  if (!FindNamedSet(source)) return Unmade(destination, kNoSuchSetError);
  int16_t error = 0;
  for (const Part part : OpenParts()) {
    const NamedSet* found = FindNamedSet(source, part);
    if (!found) {
      // Otherwise records created in the transaction that the destination had before would mix
      // with the copied ones.
      if (IsLocalSetName(destination)) DeleteNamedSet(destination, part);
      continue;
    }
    // Copied first, because storing under a local name changes the vector that `found` points
    // into, and with equal names deletes that very set.
    NamedSet copy = *found;
    copy.name = destination;
    if (const int16_t storing = StoreSet(std::move(copy), part); error == 0) error = storing;
  }
  return error;
}

int16_t ClearNamedSet(PView name) {
  ForgetUnmade(name);
  if (!IsLocalSetName(name)) return LanguageError(AskAboutSet(req_ens_deleteset, name).Error());
  DeleteParts(name);
  return 0;
}

int16_t AddToNamedSet(PView name, int16_t table, bool add) {
  const TableState* state = StateOfTable(table);
  int32_t record = state ? state->record : kNoRecord;
  if (!IsLocalSetName(name)) {
    const CreateRequest body(name, table, record, add);
    return MakeOnServer(req_ens_addtoset, BytesOf(body), name);
  }
  if (!FindNamedSet(name)) return kNoSuchSetError;
  if (FindNamedSet(name)->table != table) return 0;
  if (const int16_t error = FindRecordInUse(table, record); error != 0 || record < 0) return error;

  const Part part = record < kFirstTransactionRecord ? kRecords : kTransactionRecords;
  const int32_t bit = part == kRecords ? record : record - kFirstTransactionRecord;
  // A record that was just created may lie beyond the limit known so far, so the counts are asked
  // for again. If it is still outside after GrowSet, the set stays as it is.
  if (bit >= RecordsOf(table, part)) RefreshTableCounts(table);
  if (!FindNamedSet(name, part)) StoreSet(MakeSet(name, table, part, 0), part);
  NamedSet& set = *FindNamedSet(name, part);
  GrowSet(set, part);
  if (bit >= set.bitCount) return 0;
  // To take out record 10, byte 1 is combined with ~(1 << 2), which leaves the seven neighbours
  // alone.
  if (add)
    SetForwardBit(set.bits, static_cast<uint32_t>(bit));
  else
    set.bits[bit / 8] &= static_cast<uint8_t>(~(1 << bit % 8));
  return 0;
}

std::optional<int32_t> CountRecordsInSet(PView name) {
  if (!IsLocalSetName(name)) {
    const ServerReply reply = AskAboutSet(req_ens_cardinal, name);
    const int16_t error = LanguageError(reply.Error());
    // Only a failed request gives nothing. For an error of the language the count is 0, as for a
    // local set that isn't there.
    if (error < 0) return {};
    return error == 0 ? reply.Reader().S32() : 0;
  }
  const NamedSet* set = FindNamedSet(name);
  if (!set) return 0;
  if (RefreshRecordsInTable(set->table) != 0) return {};
  int32_t count = 0;
  for (const Part part : OpenParts()) {
    if ((set = FindNamedSet(name, part)))
      count += CountBits(set->bits, std::min(set->bitCount, RecordsOf(set->table, part)));
  }
  return count;
}

int16_t FindRecordInSet(PView name, int32_t record, bool& isThere) {
  isThere = false;
  const NamedSet* local = IsLocalSetName(name) ? FindNamedSet(name) : nullptr;
  if (IsLocalSetName(name) && !local) return IsUnmade(name) ? kNotSelectedError : kNoSuchSetError;
  int16_t table = local ? local->table : int16_t{0};
  const int16_t error = local ? int16_t{0} : FindTableOfSet(name, table);
  // The note counts only where the server has answered and named no table. A request that failed
  // keeps its own error.
  if (error >= 0 && table == 0 && IsUnmade(name)) return kNotSelectedError;
  if (error != 0 || table == 0) return error;
  if (const int16_t unknown = FindRecordInUse(table, record); unknown != 0 || record < 0)
    return unknown;
  if (local) {
    isThere = ContainsRecord(name, record);
    return 0;
  }
  ByteWriter body;
  body.U32(static_cast<uint32_t>(record));
  body.PStringSlot(name, kNameWidth);
  const ServerReply reply = sendxrequest(req_ens_isdedans, body.View());
  ByteReader reader = reply.Reader();
  isThere = reader.S16() != 0;
  return LanguageError(reply.ErrorOf(reader));
}

int16_t CombineSets(SetOperation operation, PView first, PView second, PView result) {
  // As soon as one of the names is local, the work is done here, and then both sources have to be
  // local. The result may still go to the server, through StoreSet.
  if (!IsLocalSetName(first) && !IsLocalSetName(second) && !IsLocalSetName(result)) {
    ByteWriter body(ServerByteOrder());
    body.U16(static_cast<uint16_t>(operation));
    for (const PView name : {first, second, result}) body.PString(PStr<80>(name).View());
    return MadeOfOthers(result, MakeOnServer(req_ens_melange, body.View(), result));
  }
  const NamedSet* firstSet = FindNamedSet(first);
  const NamedSet* secondSet = FindNamedSet(second);
  if (!firstSet || !secondSet) return Unmade(result, kNoSuchSetError);
  const int16_t table = firstSet->table;
  if (secondSet->table != table) return Unmade(result, kSetsOfTwoTablesError);

  int16_t error = RefreshRecordsInTable(table);
  if (error != 0) return Unmade(result, error);
  for (const Part part : OpenParts()) {
    // PartOfSet gives copies, so the result may bear the name of one of its sources. Both are
    // brought up to the table's present size, even where a source has no such part.
    NamedSet combined = PartOfSet(first, table, part);
    CombineBits(operation, combined.bits, PartOfSet(second, table, part).bits);
    // If {3, 5} with 5 as its current record is intersected with {3}, record 5 is gone, and 0
    // takes its place. While a transaction is open this test is left out, but the transaction part
    // gets 0 in any case.
    const bool isCurrentLost =
        !IsInTransaction() && !ContainsBit(&combined, combined.currentRecord);
    if (part == kTransactionRecords || combined.currentRecord < 0 || isCurrentLost)
      combined.currentRecord = 0;
    combined.name = result;
    if (const int16_t storing = StoreSet(std::move(combined), part); error == 0) error = storing;
  }
  return error;
}

UsedSet UseNamedSet(PView name) {
  if (!IsLocalSetName(name)) {
    const ServerReply reply = AskAboutSet(req_ens_useset, name);
    ByteReader reader = reply.Reader();
    const int16_t table = reader.S16();
    const int32_t position = reader.S32();
    const int16_t error = LanguageError(reply.ErrorOf(reader));
    if (error == 0) return {0, table, position};
    int16_t refused = 0;
    // Whoever goes on after a failure must not work with an older selection. If the server still
    // knows the set's table, that one is emptied. If the set is unmade, or the lookup fails as
    // well, nobody can tell which table was meant, so none keeps its selection.
    if (IsUnmade(name) || (error < 0 && FindTableOfSet(name, refused) != 0))
      SelectNoneAnywhere();
    else if (refused != 0)
      SelectNothing(refused);
    return {error, refused, 0};
  }
  const NamedSet* set = FindNamedSet(name);
  if (!set && IsUnmade(name)) SelectNoneAnywhere();
  if (!set) return {kNoSuchSetError, 0, 0};
  const int16_t table = set->table;
  const int32_t currentRecord = set->currentRecord;
  RefreshTableCounts(table);
  int16_t error = 0;
  if ((set = FindNamedSet(name)))
    error = SendRecordBitsAsSelection(BitsForSelection(BitsOfSet(*set), RecordsOf(table, kRecords)),
                                      table, BitsOrigin::kNamedSet);
  if (error == 0 && IsInTransaction() && (set = FindNamedSet(name, kTransactionRecords)))
    error = SendTransactionBitsAsSelection(
        BitsForSelection(BitsOfSet(*set), RecordsOf(table, kTransactionRecords)), table);
  if (error != 0) return {error, table, 0};

  UsedSet used{0, table, 0};
  // The set knows the number of its current record, but the table needs the place in the
  // selection. If there was no such record, or the server can't tell, the position is 0.
  if (currentRecord != kNoRecord) {
    ByteWriter body;
    body.U16(static_cast<uint16_t>(table));
    body.U32(static_cast<uint32_t>(currentRecord));
    const ServerReply reply = sendxrequest(req_getnumficinsel, body.View());
    if (reply.Error() == 0) used.position = reply.Reader().S32();
  }
  if (TableState* state = StateOfTable(table)) state->position = used.position;
  return used;
}

int16_t GetNamedSet(PView name, NamedSet& set) {
  if (IsLocalSetName(name)) {
    const NamedSet* found = FindNamedSet(name);
    if (found) set = *found;
    return found ? int16_t{0} : kNoSuchSetError;
  }
  // Gives the kRecords part alone. Who needs those created in the transaction has to call
  // GetCreatedInSet as well.
  return FetchPart(name, kRecords, set);
}

int16_t GetCreatedInSet(PView name, NamedSet& created) {
  // Outside a transaction, and for a local set without that part, `created` stays as the caller
  // passed it, and that is no error.
  if (!IsInTransaction()) return 0;
  if (!IsLocalSetName(name)) return FetchPart(name, kTransactionRecords, created);
  if (const NamedSet* found = FindNamedSet(name, kTransactionRecords)) created = *found;
  return 0;
}

int16_t StoreNamedSet(NamedSet set) {
  // StoreSet replaces only one part, so the transaction part of an older set would survive under
  // this name.
  if (IsLocalSetName(set.name)) DeleteParts(set.name);
  return StoreSet(std::move(set), kRecords);
}

bool SendSetToServer(const VUserSet& userSet, PView name) {
  bool isStored = true;
  for (const Part part : OpenParts()) {
    const VUserSet::Bits& bits =
        part == kRecords ? userSet.Records() : userSet.TransactionRecords();
    NamedSet set{name, userSet.Table(), kNoRecord, bits.bitCount, bits.bytes};
    ResizeRecordBits(set.bits, set.bitCount);
    isStored &= StoreSet(std::move(set), part) == 0;
  }
  return isStored;
}

bool LoadNamedSetIntoUserSet(VUserSet& userSet, PView name) {
  NamedSet set, created;
  if (GetNamedSet(name, set) != 0 || set.table != userSet.Table()) return false;
  // Both parts are read before userSet is touched, so it is unchanged when false comes back.
  // Outside a transaction `created` is still empty, which clears that part.
  if (GetCreatedInSet(name, created) != 0) return false;
  userSet.SetRecords(BitsOfSet(set));
  userSet.SetTransactionRecords(BitsOfSet(created));
  return true;
}

bool SendUserSetAsSelection(VUserSet& userSet) {
  const int16_t table = userSet.Table();
  int16_t error = RefreshRecordsInTable(table);
  // Without an open transaction there are no created records to select, so any that are left in
  // the set are forgotten.
  if (!IsInTransaction()) userSet.SetTransactionRecords({});
  if (const int32_t count = RecordsOf(table, kRecords); error == 0 && count != 0)
    error = SendRecordBitsAsSelection(BitsForSelection(userSet.Records(), count), table);
  const int32_t created = IsInTransaction() ? RecordsOf(table, kTransactionRecords) : 0;
  if (error == 0 && created != 0)
    error = SendTransactionBitsAsSelection(BitsForSelection(userSet.TransactionRecords(), created),
                                           table);
  if (error != 0) FailSelection(error, table);
  return error == 0;
}

int16_t KeepSelected(VUserSet& userSet) {
  // Works on copies, so that userSet stays whole if the server refuses one of the parts.
  VUserSet::Bits kept[] = {userSet.Records(), userSet.TransactionRecords()};
  int32_t count = 0;
  for (const Part part : OpenParts()) {
    const be16 body(SignedTable(userSet.Table(), part));
    const ServerReply reply = sendxrequest(req_seltosheet, BytesOf(body));
    if (reply.Error() != 0) return reply.Error();
    const std::string_view selected = reply.Bytes();
    VUserSet::Bits& bits = kept[part];
    // What the server hasn't sent isn't selected: a reply of 2 bytes cuts a set of 4 bytes to 16
    // bits.
    if (std::ssize(selected) < std::ssize(bits.bytes))
      bits.SetBitCount(static_cast<int32_t>(selected.size() * 8));
    AndBytes(bits.bytes, {reinterpret_cast<const uint8_t*>(selected.data()), selected.size()});
    count += CountBits(bits.bytes, bits.bitCount);
  }
  // Combining can only take records away, so an equal count proves that the set is still the same.
  if (count == userSet.Count()) return 0;  // lists needn't draw again
  userSet.SetRecords(std::move(kept[kRecords]));
  userSet.SetTransactionRecords(std::move(kept[kTransactionRecords]));
  return 0;
}

void StoreLockedSet(int16_t table, std::span<const int32_t> records) {
  std::ignore = ClearNamedSet(kLockedSet);  // there may be none
  const int16_t error = records.empty() ? StoreSet({kLockedSet, table, kNoRecord, 0, {}}, kRecords)
                                        : RecordNumbersToSelectionOrSet(
                                              table, kLockedSet, RecordNumberTarget::kSet, records);
  if (error != 0) FailRecord(kSetNotMade, error, table);
}

int16_t MakeLocalSet(PView name, int16_t table, std::span<const int32_t> records) {
  if (name.empty()) return 0;
  DeleteParts(name);
  if (const int16_t error = RefreshRecordsInTable(table)) return Unmade(name, error);
  for (const Part part : OpenParts()) {
    // Numbers are counted from the start of their part: kFirstTransactionRecord + 2 is bit 2 of
    // the second one, and is left out when no transaction is open. Numbers beyond the table's end
    // are skipped without an error.
    const int32_t first = part == kRecords ? 0 : kFirstTransactionRecord;
    NamedSet set = MakeSet(name, table, part, kNoRecord);
    for (const int32_t record : records)
      if (record >= first && record - first < set.bitCount)
        SetForwardBit(set.bits, static_cast<uint32_t>(record - first));
    StoreSet(std::move(set), part);
  }
  return 0;
}

// The numbers of created records hold only within the transaction. So the records of each local
// set that has such ones are also put into a named selection on the server, from which
// TakeLastingNumbers reads the numbers that they have by then.
FollowedSets::FollowedSets() {
  for (const NamedSet& set : gRecordHost.Current().transactionSets) {
    std::vector<int32_t> created;
    for (int32_t bit = 0; (bit = FindNextSetBit(set.bits, bit, set.bitCount)) >= 0; ++bit)
      created.push_back(kFirstTransactionRecord + bit);
    if (created.empty()) continue;
    fSets.push_back({set.name, set.table, NewSelectionName()});
    std::ignore = RecordNumbersToSelectionOrSet(set.table, fSets.back().selection,
                                                RecordNumberTarget::kNamedSelection, created);
  }
}

FollowedSets::~FollowedSets() {
  for (const Followed& one : fSets) std::ignore = ClearNamedSelection(one.selection);
}

void FollowedSets::TakeLastingNumbers() {
  for (const Followed& one : fSets) {
    const auto records = GetSelectionRecordNumbers(one.table, one.selection);
    // A selection that couldn't be made, or a set that has been deleted meanwhile, is passed over.
    NamedSet* set = records ? FindNamedSet(one.set) : nullptr;
    if (!set) continue;
    std::ignore = RefreshRecordsInTable(one.table);  // what is new there then stays out
    GrowSet(*set, kRecords);
    for (const int32_t record : *records)
      if (record >= 0 && record < set->bitCount)
        SetForwardBit(set->bits, static_cast<uint32_t>(record));
  }
}

}  // namespace zv
