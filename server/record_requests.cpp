// Records one by one: loading, locking, saving and deleting them, and a list's rows at once.

#include <algorithm>
#include <map>

#include "server/logins.h"
#include "server/relations.h"
#include "server/requests.h"
#include "server/values.h"

namespace zv::server {
namespace {

// Answers client requests about single records, a record with all that is related to it, locks,
// sequence numbers, counts and the rows of a list. A handler reads its arguments from call.body in
// the order sent, works through SessionRecords or the server's locks and records, and returns a
// Result, with any data in call.reply. What outlasts a request is kept per table in session.work:
// the selection, its stamp and the reserved sequence number. The table at the end ties request
// numbers to handlers.
constexpr int32_t kNewRecord = -3;
constexpr size_t kLongestRecord = 64 << 20;
constexpr int32_t kMostRowsAtOnce = 10'000;

// A negated table is one whose records are only looked at.
struct Key {
  int table;
  int32_t record;
  bool isReadOnly;
};

Key ReadKey(Call& call) {
  // The record number comes before the table, and separate statements fix that order. A table of
  // -5 gives table 5 with isReadOnly set.
  const int32_t record = call.body.S32();
  const int16_t table = call.body.S16();
  return {std::abs(table), record, table < 0};
}

// False: the client has the record without its lock. Who may not read it, and is only led there by
// a relation, keeps nobody else from it.
bool TakeLock(Session& session, int table, int32_t record, bool isReadOnly) {
  if (isReadOnly || session.work.tables[table].loadsWithoutLock) return false;
  if (!MayAccess(session, table, RecordAccess::kLoad)) return false;
  // A new record counts as locked without Locks being asked.
  return IsNewRecord(record) || session.GetServer().locks.Take(session.Process(), table, record);
}

Result LoadRecord(Call& call) {
  const Key key = ReadKey(call);
  if (!MayAccess(call.session, key.table, RecordAccess::kLoad)) return kNotAllowed;
  const std::string stream = SessionRecords(call.session).Load(key.table, key.record);
  // Leaving before TakeLock means that a missing record leaves no lock behind.
  if (stream.empty()) return kNoSuchRecord;
  // The flag is inverted: 0 says that the client holds the lock, 1 that it has the record without
  // it.
  call.reply.U16(!TakeLock(call.session, key.table, key.record, key.isReadOnly));
  call.reply.Bytes(InOrder(stream, call.session.Order()));
  return kDone;
}

// Selects the records that belong to a loaded one by automatic relations, and to those in turn.
class RelatedLoader {
 public:
  // Tables not to load start out as visited, so they are neither selected nor followed. The
  // entries are written in the session's byte order from the start and need no InOrder later.
  RelatedLoader(Session& session, bool manyToOne, bool oneToMany, const TableSet& tablesNotToLoad)
      : fSession(session),
        fRecords(session),
        fProgress(session),
        fSchema(session.GetServer().schema),
        fFollowsManyToOne(manyToOne),
        fFollowsOneToMany(oneToMany),
        fVisited(tablesNotToLoad),
        fEntries(session.Order()) {}

  // Relations to one record are followed first and recursively, then the lists of this record are
  // made. The snapshot lies between marking this table and following its relations, so
  // FollowToMany can tell lists made by related records from tables that were visited earlier. The
  // recursion ends because each step adds a table to fVisited, which only grows.
  void Follow(int table, const RecordView& record) {
    fVisited.Add(int16_t(table));
    const TableSet before = fVisited;
    if (fFollowsManyToOne) FollowToOne(table, record);
    if (fFollowsOneToMany) FollowToMany(table, record, before);
  }

  const ByteWriter& Entries() const { return fEntries; }

 private:
  bool IsAutomatic(const Relation& relation, bool isManyToOne) const {
    const RelationSwitches& switches = fSession.work.relations;
    // The session's switch for all relations wins, then its setting for the field, then the flag
    // in the field's definition. The switch for all can only turn relations on; when it is off,
    // the other two decide.
    if (isManyToOne ? switches.areAllManyToOneAutomatic : switches.areAllOneToManyAutomatic)
      return true;
    const auto found = switches.fields.find({relation.table, relation.field});
    const RelationSwitches::Pair own =
        found == switches.fields.end() ? RelationSwitches::Pair() : found->second;
    const uint8_t setting = isManyToOne ? own.manyToOne : own.oneToMany;
    if (setting != RelationSwitches::kAsDefined) return setting == RelationSwitches::kAutomatic;
    const uint8_t flag = isManyToOne ? kRelationAutoManyToOne : kRelationAutoOneToMany;
    const FieldDefinition* field = fSchema.Field(relation.table, relation.field);
    return field && field->relation & flag;
  }

  std::vector<Relation> RelationsFrom(int table) const {
    std::vector<Relation> relations;
    fSchema.ForEachField([&](int owner, const FieldPath& path, const FieldDefinition&) {
      const auto relation = owner == table ? RelationOf(fSchema, owner, path) : std::nullopt;
      if (relation) relations.push_back(*relation);
    });
    return relations;
  }

  void FollowToOne(int table, const RecordView& record) {
    for (const Relation& relation : RelationsFrom(table)) {
      const int related = relation.relatedTable;
      // If several fields lead to the same table, only the first automatic one is followed.
      if (fVisited.Has(int16_t(related)) || !IsAutomatic(relation, true)) continue;
      fVisited.Add(int16_t(related));
      const int32_t number = RelatedRecord(fRecords, relation, record, fProgress);
      // Without a related record the table still gets an entry, with an empty selection that
      // replaces the session's former one.
      Select(related, number < 0 ? RecordSet() : RecordSet{number}, number);
      const LoadedRecord found(fRecords.Load(related, number));
      if (found.isThere) Follow(related, found.view);
    }
  }

  // What belongs to the record itself takes the place of what belongs to those that it leads to: an
  // invoice lists its own payments, not all of its customer. `before`: tables that were visited
  // before its relations.
  void FollowToMany(int table, const RecordView& record, const TableSet& before) {
    for (int other = 1; other <= fSchema.TableCount(); ++other) {
      const auto listed = fLists.find(other);
      // True for a list that was made while this record's relations to one were followed, so it
      // belongs to a related record and may be replaced.
      const bool isListedByOther = listed != fLists.end() && !before.Has(int16_t(other));
      if (fVisited.Has(int16_t(other)) && !isListedByOther) continue;
      const std::vector<Relation> relations = RelationsFrom(other);
      // The first automatic relation from the other table to this one decides; further ones are
      // ignored.
      const auto relation = std::find_if(relations.begin(), relations.end(), [&](const auto& r) {
        return r.relatedTable == table && IsAutomatic(r, false);
      });
      if (relation == relations.end()) continue;
      fVisited.Add(int16_t(other));
      // Finds the records whose relation field holds a value of this record's related field. They
      // are only listed: their own relations are not followed.
      RecordSet records =
          RecordsWithValues(fRecords, other, relation->field,
                            ReadValues(record, fSchema, table, relation->relatedField), fProgress);
      if (isListedByOther) {
        // The entry already written stays where it is and only its count changes, so a table never
        // has two entries. If the customer had 12 payments and the invoice has 2, the count goes
        // from 12 to 2 and the selection is replaced to match.
        fEntries.SetU32(listed->second + kCountAt, uint32_t(records.size()));
        fSession.work.tables[other].Select(std::move(records));
      } else {
        // The position must be noted before Select writes, as it is where the entry starts.
        fLists[other] = fEntries.Size();
        Select(other, std::move(records), -1);
      }
    }
  }

  // Of an entry: the table, its current record, whether that has no lock, how many are selected.
  static constexpr size_t kCountAt = 8;

  void Select(int table, RecordSet records, int32_t current) {
    fEntries.U16(uint16_t(table));
    fEntries.U32(uint32_t(current));
    // 1 only if there is a current record and its lock was not obtained. A list has -1 as its
    // current record, so it gets 0 and no lock is tried.
    fEntries.U16(current >= 0 && !TakeLock(fSession, table, current, false));
    // The size has to be written before the set is moved away in the next step.
    fEntries.U32(uint32_t(records.size()));
    fSession.work.tables[table].Select(std::move(records));
  }

  Session& fSession;
  SessionRecords fRecords;
  Progress fProgress;
  const Schema& fSchema;
  const bool fFollowsManyToOne, fFollowsOneToMany;
  TableSet fVisited;
  ByteWriter fEntries;
  std::map<int, size_t> fLists;  // the entries of tables that list what belongs to a record
};

Result LoadWithRelated(Call& call) {
  const Key key = ReadKey(call);
  const bool manyToOne = call.body.U8() != 0, oneToMany = call.body.U8() != 0;
  TableSet tablesNotToLoad;
  for (uint8_t& byte : tablesNotToLoad.bytes) byte = call.body.U8();
  // One test covers all the reads above, before any of the values is used.
  if (!call.body.Ok()) return kMalformed;
  if (!MayAccess(call.session, key.table, RecordAccess::kLoad)) return kNotAllowed;
  const LoadedRecord record(SessionRecords(call.session).Load(key.table, key.record));
  if (!record.isThere) return kNoSuchRecord;
  const bool isWithoutLock = !TakeLock(call.session, key.table, key.record, key.isReadOnly);
  RelatedLoader related(call.session, manyToOne, oneToMany, tablesNotToLoad);
  // Must be done before the reply is written, because the size of the entries is sent ahead of
  // them.
  related.Follow(key.table, record.view);
  call.reply.U16(isWithoutLock);
  call.reply.U32(uint32_t(related.Entries().Size()));
  // Only the record is converted; the entries are already in the session's order.
  call.reply.Bytes(InOrder(record.stream, call.session.Order()));
  call.reply.Bytes(related.Entries().View());
  return kDone;
}

Result ReleaseRecord(Call& call) {
  const Key key = ReadKey(call);
  Locks& locks = call.server.locks;
  // A negative number means a pushed lock, coded as -(number + 1): -1 stands for record 0 and -8
  // for record 7. Plain negation could not tell record 0 apart.
  if (key.record < 0)
    locks.ReleasePushed(call.session.Process(), key.table, -(key.record + 1));
  else
    locks.Release(call.session.Process(), key.table, key.record);
  return kDone;
}

Result PushRecord(Call& call) {
  const Key key = ReadKey(call);
  call.server.locks.Push(call.session.Process(), key.table, key.record);
  return kDone;
}

Result PullRecord(Call& call) {
  const Key key = ReadKey(call);
  call.server.locks.Pull(call.session.Process(), key.table, key.record);
  return kDone;
}

Result ReleaseOthers(Call& call) {
  const Key key = ReadKey(call);
  call.server.locks.ReleaseOthers(call.session.Process(), key.table, key.record);
  return kDone;
}

Result WhoHoldsRecord(Call& call) {
  const Key key = ReadKey(call);
  const bool isThere = SessionRecords(call.session).Exists(key.table, key.record);
  // For a record that doesn't exist, -1 goes out as 65535.
  call.reply.U16(uint16_t(isThere ? call.server.locks.Holder(key.table, key.record) : -1));
  return kDone;
}

Result SaveRecord(Call& call) {
  Key key = ReadKey(call);
  if (!call.server.schema.HasTable(key.table)) return kOutOfRange;
  // Of the negative numbers only kNewRecord is accepted; it asks for a record to be created and so
  // needs another right than a change.
  if (key.record < 0 && key.record != kNewRecord) return kNoSuchRecord;
  const RecordAccess access = key.record < 0 ? RecordAccess::kCreate : RecordAccess::kModify;
  if (!MayAccess(call.session, key.table, access)) return kNotAllowed;
  // Tested before the rest of the body is copied and converted.
  if (call.body.Left() > kLongestRecord) return kTooLarge;
  // Records are handed on for saving in big-endian order, whatever the client uses. A stream that
  // InOrder gave back unconverted still has to get past ReadRecord.
  std::string stream = InOrder(std::string(call.body.Rest()), std::endian::big);
  ByteReader reader(stream);
  RecordView record;
  if (!ReadRecord(reader, record)) return kMalformed;
  // Cuts off whatever the client sent behind the record, so that it isn't saved with it.
  stream.resize(reader.Position());
  // Noted before Save, since key.record may no longer be negative afterwards.
  const bool isNew = key.record < 0;
  const Result result = SessionRecords(call.session).Save(key.table, key.record, std::move(stream));
  if (result != kDone) return result;
  // It stays the client's current record until it is released.
  if (isNew) TakeLock(call.session, key.table, key.record, false);
  call.reply.U32(uint32_t(key.record));
  return kDone;
}

Result DeleteRecord(Call& call) {
  const Key key = ReadKey(call);
  SessionRecords records(call.session);
  if (!MayAccess(call.session, key.table, RecordAccess::kDelete)) return kNotAllowed;
  if (!records.Exists(key.table, key.record)) return kNoSuchRecord;
  // Delete is given a single record, so anything in the set it returns means that this one was not
  // deleted.
  if (!records.Delete(key.table, {key.record}).empty()) return kRecordInUse;
  TableWork& work = call.session.work.tables[key.table];
  // The stamp moves on only if the record was in the session's selection and the selection has
  // really changed.
  if (std::erase(work.selection, key.record) > 0) ++work.stamp;
  return kDone;
}

// The client counts on by one. A negated table asks for the last number instead.
Result GetSequence(Call& call) {
  const int16_t table = call.body.S16();
  if (!call.server.schema.HasTable(std::abs(table))) return kOutOfRange;
  Records& records = call.server.records;
  if (table < 0) {
    call.reply.U32(uint32_t(records.Sequence(-table)));
  } else {
    // One less than the reserved number, because the client adds one: if 42 is reserved, 41 is
    // sent.
    call.reply.U32(uint32_t(SessionRecords(call.session).ReserveSequence(table) - 1));
    records.KeepSequence(table);
  }
  return kDone;
}

// A new record that isn't made after all. The next one gets its number, unless others point to it:
// a person who was added to a new firm must not turn up in another. With a plain table the record
// keeps it, and waits to be saved while others are made.
Result ReturnSequence(Call& call) {
  const int16_t given = call.body.S16();
  const int table = std::abs(given);
  if (!call.server.schema.HasTable(table)) return kOutOfRange;
  // A reference into the session's work, so setting it to 0 gives up the reservation itself.
  int32_t& reserved = call.session.work.tables[table].reservedSequence;
  // A plain table only ends the reservation; the next test then returns without touching the
  // server's sequence.
  if (given > 0) reserved = 0;
  if (reserved == 0) return kDone;
  SessionRecords records(call.session);
  Progress progress(call.session);
  const bool isUsed = IsPointedTo(records, table, reserved, progress);
  // The reservation ends if other records point to the number or the server takes it back. If
  // neither is so, the session keeps the number reserved.
  if (isUsed || call.server.records.ReturnSequence(table, reserved)) reserved = 0;
  return kDone;
}

Result CountRecords(Call& call) {
  const int16_t table = call.body.S16();
  if (!call.server.schema.HasTable(table)) return kOutOfRange;
  // In an open transaction the records are counted as the session sees them; otherwise the
  // server's own count will do and no set has to be built.
  const bool isAlone = !call.session.work.transaction.isOpen;
  call.reply.U32(uint32_t(isAlone ? size_t(call.server.records.Count(table))
                                  : SessionRecords(call.session).All(table).size()));
  return kDone;
}

// For each row the numbers of the records that it shows, and the fields' values.
Result SendRows(Call& call) {
  const int16_t fieldCount = call.body.S16(), table = call.body.S16();
  const int32_t first = call.body.S32(), rows = call.body.S32();
  // Each field takes four bytes, two for its table and two for its number, so the list is checked
  // before the loop reads it.
  if (!call.body.Expect(fieldCount, 4)) return kMalformed;
  if (!call.server.schema.HasTable(table)) return kOutOfRange;
  // Also what the rows relate to tells about them.
  if (!MayAccess(call.session, table, RecordAccess::kLoad)) return kNotAllowed;
  // A copy, so the row numbers checked below stay valid for the whole reply.
  const std::vector<int32_t> selection = call.session.work.tables[table].selection;
  // The sum is made in 64 bits: 2,147,483,000 + 10,000 would overflow 32. No rows at all are
  // allowed, even right behind the last one.
  if (first < 0 || rows < 0 || rows > kMostRowsAtOnce ||
      int64_t(first) + rows > int64_t(selection.size()))
    return kOutOfRange;

  SessionRecords records(call.session);
  Progress progress(call.session), rowAtOnce(call.session, Progress::kAlone);
  std::vector<FieldSource> sources;
  std::vector<size_t> tables;  // the first source of each further table
  for (int i = 0; i < fieldCount; ++i) {
    const int16_t owner = call.body.S16(), field = call.body.S16();
    sources.emplace_back(records, rowAtOnce, table, owner, FieldPath{field});
    // The right is checked for each table that a field comes from, not only for the table whose
    // rows are shown.
    if (!MayAccess(call.session, sources.back().Table(), RecordAccess::kLoad)) return kNotAllowed;
    const auto& definition = sources.back().Definition();
    if (!definition || definition->type == kSubtableField) return kOutOfRange;
    // The cell types go out once, ahead of all rows, in the order of the fields.
    call.reply.U8(CellTypeOf(definition->type));
    // Each further table is noted once, by its first source. With table 3 and fields from tables
    // 3, 5, 5 and 7, `tables` becomes {1, 3}. Each row then has its own record number, one number
    // each for tables 5 and 7, and four cells.
    const bool isKnown = owner == table || std::any_of(tables.begin(), tables.end(), [&](size_t t) {
                           return sources[t].Table() == owner;
                         });
    if (!isKnown) tables.push_back(size_t(i));
  }
  for (int32_t row = first; row < first + rows; ++row) {
    const int32_t record = selection[size_t(row)];
    // A selected record that no longer exists is sent as -1, but its row keeps the same number of
    // parts, so the rows behind it can still be read.
    call.reply.U32(uint32_t(records.Exists(table, record) ? record : -1));
    for (const size_t source : tables) call.reply.U32(uint32_t(sources[source].RecordFor(record)));
    for (FieldSource& source : sources) {
      WriteCell(call.reply, source.Definition()->type, source.ValueFor(record));
      // Tested after each cell, so a reply that grows too long ends within a row instead of being
      // built to its end.
      if (call.reply.Size() > call.server.options.longestReply) return kTooLarge;
    }
    progress.Advance();
  }
  call.reply.U16(0);  // no other selection has changed
  return kDone;
}

// LoadRecord serves two request numbers. Each handler listed with kObject also calls MayAccess
// itself for the table it works on, so the right given here doesn't replace that check.
constexpr Request kRequests[] = {
    {req_accesfiche, Right::kObject, 6, LoadRecord},
    {req_accesfiche_select, Right::kObject, 6, LoadRecord},
    {req_saverec, Right::kObject, 6, SaveRecord},
    {req_supfich, Right::kObject, 6, DeleteRecord},
    {req_liberefiche, Right::kLogin, 6, ReleaseRecord},
    {req_nbrecords, Right::kLogin, 2, CountRecords},
    {req_autosequence, Right::kLogin, 2, GetSequence},
    {req_loadrec, Right::kObject, 40, LoadWithRelated},
    {req_wholockedrec, Right::kLogin, 6, WhoHoldsRecord},
    {req_cleardejanum, Right::kLogin, 2, ReturnSequence},
    {req_changesurpousse, Right::kLogin, 6, PushRecord},
    {req_changesurpull, Right::kLogin, 6, PullRecord},
    {req_UnlockRecords, Right::kLogin, 6, ReleaseOthers},
    {req_getcacheddisplay_new, Right::kObject, 12, SendRows},
};

}  // namespace

// The span points to a constant array that lives as long as the program, so callers may keep it.
std::span<const Request> RecordRequests() { return kRequests; }

}  // namespace zv::server
