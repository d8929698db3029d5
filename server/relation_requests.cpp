// Selections of related records, and which relations are followed by themselves.

#include "server/logins.h"
#include "server/relations.h"
#include "server/requests.h"

namespace zv::server {
namespace {

// The selection that comes out tells what stands in the fields of both.
bool MayRelate(const Session& session, int first, int second) {
  return MayAccess(session, first, RecordAccess::kLoad) &&
         MayAccess(session, second, RecordAccess::kLoad);
}

// The records that belong to the related table's selection by one field.
Result SelectRelated(Call& call) {
  call.body.Skip(2);
  const int16_t field = call.body.S16(), table = call.body.S16();
  // The client names a field of the table itself, so the path has one element; fields of subtables
  // can't be asked for here.
  const auto relation = RelationOf(call.server.schema, table, {field});
  if (!relation) return kOutOfRange;
  if (!MayRelate(call.session, table, relation->relatedTable)) return kNotAllowed;
  const std::vector<int32_t> given = call.session.work.tables[relation->relatedTable].selection;
  RecordSet found;
  // The search fills a list of its own, and the selection is replaced only when the work was
  // finished. One that was broken off leaves the old selection as it was and still answers kDone.
  const bool isDone = WorkBeforeClient(call, int32_t(given.size()), [&](Progress& progress) {
    SessionRecords records(call.session);
    FieldSource source(records, progress, relation->relatedTable, relation->relatedTable,
                       relation->relatedField);
    std::vector<Value> values;
    // A selection may name records that are gone. ValueFor gives the empty value for a missing
    // record, and that would find records whose field is empty. It also needs a definition, hence
    // the first test.
    for (const int32_t record : given)
      if (source.Definition() && records.Exists(relation->relatedTable, record))
        values.push_back(source.ValueFor(record));
    found = RecordsWithValues(records, table, relation->field, values, progress);
  });
  if (isDone) call.session.work.tables[table].Select(std::move(found));
  return kDone;
}

// Selects in the second table what belongs to the first one's selection. Unknown tables are
// refused before the rights are looked at, and unrelated ones after that, so that only somebody
// with rights to both learns whether they are related.
Result Join(Call& call) {
  const int16_t first = call.body.S16(), second = call.body.S16();
  const Schema& schema = call.server.schema;
  if (!schema.HasTable(first) || !schema.HasTable(second)) return kOutOfRange;
  if (!MayRelate(call.session, first, second)) return kNotAllowed;
  if (!AreRelated(schema, first, second)) return kOutOfRange;
  const std::vector<int32_t> given = call.session.work.tables[first].selection;
  RecordSet found;
  const bool isDone = WorkBeforeClient(call, int32_t(given.size()), [&](Progress& progress) {
    SessionRecords records(call.session);
    found = RelatedRecords(records, first, given, second, Direction::kToOne, progress);
  });
  if (!isDone) return kDone;
  TableWork& work = call.session.work.tables[second];
  work.Select(std::move(found));
  ByteWriter block(call.session.Order());
  // The count is taken from the selection, as found has been moved from.
  block.U32(uint32_t(work.selection.size()));
  block.U32(uint32_t(call.server.records.Slots(second)));
  block.U32(uint32_t(work.stamp));
  call.session.Send(block.View());
  return kDone;
}

// Two switches for all relations, or the settings of one field or of a table's fields.
Result SetAutomaticRelations(Call& call) {
  constexpr size_t kSwitchesAlone = 2;
  RelationSwitches& switches = call.session.work.relations;
  if (call.body.Left() == kSwitchesAlone) {
    switches.areAllManyToOneAutomatic = call.body.U8() != 0;
    switches.areAllOneToManyAutomatic = call.body.U8() != 0;
    return kDone;
  }
  const int16_t manyToOne = call.body.S16(), oneToMany = call.body.S16();
  const int16_t table = call.body.S16(), field = call.body.S16();
  FieldPath wanted = {field};
  // The path is the field, then a count and so many further numbers: 3, 1, 2 gives {3, 2}. The
  // loop also ends with the body, so a large count can't keep it going.
  for (int depth = call.body.S16(); depth > 0 && call.body.Left() >= 2; --depth)
    wanted.push_back(call.body.S16());
  // The shortest body in the table below covers only the two switches, so the longer form has to
  // be tested here, before any setting changes.
  if (!call.body.Ok()) return kMalformed;
  call.server.schema.ForEachField([&](int owner, const FieldPath& path, const FieldDefinition&) {
    // Field 0 stands for all the fields of the table, whatever their path.
    if (owner != table || (field != 0 && path != wanted)) return;
    RelationSwitches::Pair& own = switches.fields[{owner, path}];
    if (manyToOne != RelationSwitches::kUnchanged) own.manyToOne = uint8_t(manyToOne);
    if (oneToMany != RelationSwitches::kUnchanged) own.oneToMany = uint8_t(oneToMany);
  });
  return kDone;
}

// Which tables the client's relations leave alone. It says so again with every record that it
// loads.
Result Accept(Call&) { return kDone; }

// The shortest bodies are in bytes: 6 are the two skipped ones and two numbers, 4 are two table
// numbers, 2 are the two switches alone.
constexpr Request kRequests[] = {
    {req_selret, Right::kObject, 6, SelectRelated},
    {req_join, Right::kObject, 4, Join},
    {req_autolien, Right::kLogin, 2, SetAutomaticRelations},
    {req_sendpeutloadrec, Right::kLogin, sizeof(TableSet), Accept},
};

}  // namespace

std::span<const Request> RelationRequests() { return kRequests; }

}  // namespace zv::server
