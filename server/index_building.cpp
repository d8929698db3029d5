#include "server/index_building.h"

#include <algorithm>
#include <cstdio>
#include <exception>

#include "platform/base/clock.h"

namespace zv::server {
namespace {

// A client that leaves in the middle doesn't leave half an index behind.
class Finisher {
 public:
  Finisher(Server& server, const Session* session)
      : fServer(server), fSession(session), fExceptions(std::uncaught_exceptions()) {}
  ~Finisher() {
    if (fSession && std::uncaught_exceptions() > fExceptions)
      fServer.loop.Soon([&server = fServer] { FinishIndexes(server); });
  }

 private:
  static void FinishIndexes(Server& server) {
    try {
      MatchIndexes(server, nullptr);
    } catch (const std::exception& error) {
      std::fprintf(stderr, "an index stays unfinished until the next start: %s\n", error.what());
    }
  }

  Server& fServer;
  const Session* fSession;
  const int fExceptions;
};

// Complete when the call returns. Until then changes of records enter their keys themselves.
int16_t BuildIndex(Server& server, Session* session, int table, const FieldPath& path,
                   FieldType type, bool isUnique) {
  constexpr size_t kRecordsAtOnce = 500;
  Indexes& indexes = server.records.GetIndexes();
  Change start(server.store);
  const int16_t reference = indexes.Add(table, path, type, isUnique);
  start.Commit();

  const Finisher finisher(server, session);

  const std::vector<int32_t> records = server.records.All(table);
  for (size_t done = 0; done < records.size(); done += kRecordsAtOnce) {
    const Indexes::Index* index = indexes.Find(reference);
    if (!index) return kNoIndex;  // dropped meanwhile
    Change change(server.store);
    for (size_t i = done; i < std::min(done + kRecordsAtOnce, records.size()); ++i)
      if (server.records.Exists(table, records[i]))
        indexes.AddKeys(*index, records[i], server.records.Load(table, records[i]));
    change.Commit();
    if (session) session->Breathe();
  }
  Change end(server.store);
  indexes.SetComplete(reference);
  end.Commit();
  return reference;
}

// Writes a changed field into its definition, and tells every client.
void ChangeField(Server& server, int table, const FieldPath& path,
                 const std::function<void(FieldDefinition&)>& change) {
  const int16_t id = DefinitionOf(server.schema, table, path);
  const auto resource = server.resources.Get(kStructureFile, kTableType, id);
  auto definition = resource ? ReadTable(resource->data) : std::nullopt;
  if (!definition || size_t(path.back()) > definition->fields.size()) return;
  change(definition->fields[size_t(path.back()) - 1]);
  uint32_t now;
  GetDateTime(&now);
  Change write(server.store);
  server.resources.Put(kStructureFile, kTableType, id, WriteTable(*definition), now);
  write.Commit();
  server.ReadSchema();
  server.NotifyClients({kTableType, id, kStructureFile, ResourceNotice::kChanged}, nullptr);
}

}  // namespace

bool WantsIndex(const FieldDefinition& field) {
  if (field.type == kTextField) return field.attributes & kFieldUnique;
  return IsIndexableType(field.type) && field.attributes & (kFieldIndexed | kFieldUnique);
}

int16_t DefinitionOf(const Schema& schema, int table, const FieldPath& path) {
  if (!schema.HasTable(table)) return 0;
  if (path.size() < 2) return schema.Table(table).definition;
  const FieldDefinition* parent = schema.Field(table, FieldPath(path.begin(), path.end() - 1));
  return parent ? parent->subtable : int16_t(0);
}

void MatchIndexes(Server& server, Session* session) {
  struct Wanted {
    int table;
    FieldPath path;
    int16_t reference;
    FieldType type;
    bool isUnique;
  };
  std::vector<Wanted> wanted;
  server.schema.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
    if (WantsIndex(field))
      wanted.push_back(
          {table, path, field.index, field.type, (field.attributes & kFieldUnique) != 0});
  });

  Indexes& indexes = server.records.GetIndexes();
  for (const Indexes::Index& index : std::vector(indexes.All())) {
    const bool isWanted = std::any_of(wanted.begin(), wanted.end(), [&](const Wanted& field) {
      return field.table == index.table && field.path == index.path && field.type == index.type &&
             field.isUnique == index.isUnique;
    });
    // One that was being built when the server stopped is begun anew.
    if (isWanted && (index.isComplete || session)) continue;
    Change change(server.store);
    indexes.Drop(index.reference);
    change.Commit();
  }
  for (const Wanted& field : wanted) {
    const Indexes::Index* index = indexes.Find(field.table, field.path);
    const int16_t reference =
        index ? index->reference
              : BuildIndex(server, session, field.table, field.path, field.type, field.isUnique);
    // Clients don't search texts by an index: it only keeps them unique.
    if (reference == field.reference || field.type == kTextField) continue;
    ChangeField(server, field.table, field.path, [&](FieldDefinition& definition) {
      definition.index = reference;
      definition.attributes |= kFieldIndexed;
    });
  }
}

void SetIndexed(Server& server, Session& session, int table, const FieldPath& path,
                bool isIndexed) {
  ChangeField(server, table, path, [&](FieldDefinition& definition) {
    if (isIndexed) {
      definition.attributes |= kFieldIndexed;
    } else {
      definition.attributes = uint8_t(definition.attributes & ~(kFieldIndexed | kFieldUnique));
      definition.index = kNoIndex;
    }
  });
  MatchIndexes(server, &session);
}

}  // namespace zv::server
