#include "server/index_building.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "platform/base/clock.h"
#include "server/server.h"

namespace zv::server {
namespace {

bool IsUnique(const FieldDefinition& field) { return (field.attributes & kFieldUnique) != 0; }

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

// --- Its turns ---

void IndexBuilder::RunAtStart() {
  DropUnwanted();
  BuildWanted();
}

void IndexBuilder::Run(Session& session) {
  constexpr auto kPatience = std::chrono::seconds(1);
  DropUnwanted();
  fIsAskedAgain = true;
  if (fTask) return;
  fTask = std::make_unique<Task>([this] { Work(); });
  fServer.loop.Soon([this] { Continue(); });
  fWaiting = session.Process();
  session.Pause(kPatience);
  if (!fTask && fProblem) std::rethrow_exception(fProblem);
}

void IndexBuilder::Work() {
  fProblem = nullptr;
  try {
    while (std::exchange(fIsAskedAgain, false)) BuildWanted();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "an index stays unfinished: %s\n", error.what());
    fProblem = std::current_exception();
    fServer.Recover();
  }
}

void IndexBuilder::Continue() {
  fResumed = std::chrono::steady_clock::now();
  fTask->Resume();
  if (!fTask->HasEnded()) return;
  fTask.reset();
  if (Session* session = fServer.FindSession(fWaiting)) session->Wake();
}

void IndexBuilder::Breathe() {
  constexpr auto kTimeSlice = std::chrono::milliseconds(5);
  if (!fTask || std::chrono::steady_clock::now() - fResumed < kTimeSlice) return;
  fServer.loop.Soon([this] { Continue(); });
  fTask->Wait();
}

// --- Its work ---

// Whoever searches after a change of the structure must not find old keys.
void IndexBuilder::DropUnwanted() {
  Indexes& indexes = fServer.records.GetIndexes();
  for (const Indexes::Index& index : std::vector(indexes.All())) {
    const FieldDefinition* field = fServer.schema.Field(index.table, index.path);
    const bool isWanted = field && WantsIndex(*field) && field->type == index.type &&
                          IsUnique(*field) == index.isUnique;
    // One that was being built when the server stopped is begun anew.
    if (isWanted && (index.isComplete || fTask)) continue;
    Change change(fServer.store);
    indexes.Drop(index.reference);
    change.Commit();
  }
}

void IndexBuilder::BuildWanted() {
  struct Wanted {
    int table;
    FieldPath path;
    int16_t reference;
    FieldType type;
    bool isUnique;
  };
  std::vector<Wanted> wanted;
  fServer.schema.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
    if (WantsIndex(field))
      wanted.push_back({table, path, field.index, field.type, IsUnique(field)});
  });
  for (const Wanted& field : wanted) {
    const Indexes::Index* index = fServer.records.GetIndexes().Find(field.table, field.path);
    const int16_t reference =
        index ? index->reference : Build(field.table, field.path, field.type, field.isUnique);
    // Clients don't search texts by an index: it only keeps them unique.
    if (reference == kNoIndex || reference == field.reference || field.type == kTextField) continue;
    ChangeField(fServer, field.table, field.path, [&](FieldDefinition& definition) {
      definition.index = reference;
      definition.attributes |= kFieldIndexed;
    });
  }
}

// Complete when the call returns. Until then changes of records enter their keys themselves.
int16_t IndexBuilder::Build(int table, const FieldPath& path, FieldType type, bool isUnique) {
  const size_t atOnce = fTask ? 500 : 100'000;
  Indexes& indexes = fServer.records.GetIndexes();
  Change start(fServer.store);
  const int16_t reference = indexes.Add(table, path, type, isUnique);
  start.Commit();

  const std::vector<int32_t> records = fServer.records.All(table);
  if (!fTask && records.size() > atOnce)
    std::fprintf(stderr, "%s: an index of %zu records is built, which may take a minute\n",
                 fServer.schema.Table(table).name.c_str(), records.size());
  for (size_t done = 0; done < records.size(); done += atOnce) {
    const Indexes::Index* index = indexes.Find(reference);
    if (!index) return kNoIndex;  // dropped meanwhile
    Change change(fServer.store);
    for (size_t i = done; i < std::min(done + atOnce, records.size()); ++i)
      if (fServer.records.Exists(table, records[i]))
        indexes.AddKeys(*index, records[i], fServer.records.Load(table, records[i]));
    change.Commit();
    Breathe();
  }
  Change end(fServer.store);
  indexes.SetComplete(reference);
  end.Commit();
  return reference;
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
  server.indexBuilder.Run(session);
}

}  // namespace zv::server
