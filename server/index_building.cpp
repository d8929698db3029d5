/*
 * Compares the stored indexes with the fields of the schema, voids or drops those that no longer
 * fit, and builds the missing ones. At start this runs straight through. Later a Task does it in
 * slices: it queues its own continuation on the loop and gives up control, so that others are
 * served in between. Old keys can be voided while a build is suspended; fBuilding is cleared then,
 * which tells that build to give up. The reference of a finished index goes into the field's
 * definition.
 */
#include "server/index_building.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "platform/base/clock.h"
#include "server/server.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

bool IsUnique(const FieldDefinition& field) { return (field.attributes & kFieldUnique) != 0; }

// Writes a changed field into its definition, and tells every client.
void ChangeField(Server& server, int table, const FieldPath& path,
                 const std::function<void(FieldDefinition&)>& change) {
  const int16_t id = DefinitionOf(server.schema, table, path);
  const auto resource = server.resources.Get(kStructureFile, kTableType, id);
  auto definition = resource ? ReadTable(resource->data) : std::nullopt;
  // Fields count from 1: number 3 lies at fields[2]. A negative number turns into a huge size_t
  // and is refused here as well.
  if (!definition || size_t(path.back()) > definition->fields.size()) return;
  change(definition->fields[size_t(path.back()) - 1]);
  uint32_t now;
  GetDateTime(&now);
  Change write(server.store);
  server.resources.Put(kStructureFile, kTableType, id, WriteTable(*definition), now);
  write.Commit();
  // The builder decides by the schema, not by the resource, so the schema has to be read again
  // before anyone acts on the change.
  server.ReadSchema();
  server.NotifyClients({kTableType, id, kStructureFile, ResourceNotice::kChanged}, nullptr);
}

}  // namespace

bool WantsIndex(const FieldDefinition& field) {
  // For texts kFieldIndexed alone isn't enough; an index is kept for them just when they must be
  // unique.
  if (field.type == kTextField) return field.attributes & kFieldUnique;
  return IsIndexableType(field.type) && field.attributes & (kFieldIndexed | kFieldUnique);
}

int16_t DefinitionOf(const Schema& schema, int table, const FieldPath& path) {
  if (!schema.HasTable(table)) return 0;
  if (path.size() < 2) return schema.Table(table).definition;
  // The last number counts within a subtable, so its parent is looked up: for {4, 2} the result is
  // the subtable of field 4.
  const FieldDefinition* parent = schema.Field(table, FieldPath(path.begin(), path.end() - 1));
  return parent ? parent->subtable : int16_t(0);
}

// --- Its turns ---

void IndexBuilder::RunAtStart() {
  VoidOldKeys();
  BuildWanted();
}

void IndexBuilder::Run(Session& session) {
  constexpr auto kPatience = std::chrono::seconds(1);
  VoidOldKeys();
  // Set before the look at fTask: a task that is under way finds it after its present round and
  // goes round once more, and this session needn't wait.
  fIsAskedAgain = true;
  if (fTask) return;
  fTask = std::make_unique<Task>([this] { Work(); });
  fServer.loop.Soon([this] { Continue(); });
  fWaiting = session.Process();
  session.Pause(kPatience);
  // Continue clears fTask before it wakes the session. If the task is still there after the pause,
  // the session goes on without learning of a later problem.
  if (!fTask && fProblem) std::rethrow_exception(fProblem);
}

void IndexBuilder::Work() {
  fProblem = nullptr;
  try {
    // The flag is cleared before the round, not after it; a request that arrives during the round
    // would be lost otherwise.
    while (std::exchange(fIsAskedAgain, false)) {
      VoidOldKeys();
      BuildWanted();
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "an index stays unfinished: %s\n", error.what());
    fProblem = std::current_exception();
    fServer.Recover();
  }
}

void IndexBuilder::Continue() {
  // Breathe measures the time slice from here, so this has to be set before the task goes on.
  fResumed = std::chrono::steady_clock::now();
  fTask->Resume();
  if (!fTask->HasEnded()) return;
  fTask.reset();
  if (Session* session = fServer.FindSession(fWaiting)) session->Wake();
}

void IndexBuilder::Breathe() {
  constexpr auto kTimeSlice = std::chrono::milliseconds(5);
  if (!fTask || std::chrono::steady_clock::now() - fResumed < kTimeSlice) return;
  // Queued before the wait, because the task can't do anything once it has given up control, and
  // nobody else would resume it.
  fServer.loop.Soon([this] { Continue(); });
  fTask->Wait();
}

// --- Its work ---

// Whoever searches after a change of the structure, or of the order of texts, must not find old
// keys.
void IndexBuilder::VoidOldKeys() {
  Indexes& indexes = fServer.records.GetIndexes();
  const std::string order = TextKeysName();
  const bool isNewOrder = fServer.store.Meta("order") != order;
  Change change(fServer.store);
  // Goes through a copy, since the calls below make the list stale and the next All() refills it
  // in place.
  for (const Indexes::Index& index : std::vector(indexes.All())) {
    const FieldDefinition* field = fServer.schema.Field(index.table, index.path);
    const bool isWanted = field && WantsIndex(*field);
    const bool hasTexts = index.type == kAlphaField || index.type == kTextField;
    // One that was being built when the server stopped is begun anew.
    const bool isCutOff = !index.isComplete && !fTask;
    const bool isOld =
        !isWanted || field->type != index.type || (hasTexts && isNewOrder) || isCutOff;
    // Build compares fBuilding with its own reference after each batch. When they differ it stops,
    // and the round that Run has asked for begins the index again.
    if (isOld && index.reference == fBuilding) fBuilding = kNoIndex;
    if (!isWanted) {
      indexes.Drop(index.reference);
      continue;
    }
    if (isOld) indexes.Renew(index.reference, field->type);
    if (IsUnique(*field) != index.isUnique) indexes.SetUnique(index.reference, IsUnique(*field));
  }
  // Belongs to the same Change as the voided keys: the new order must not be noted while keys of
  // the old one are still there.
  if (isNewOrder) fServer.store.SetMeta("order", order);
  change.Commit();
}

void IndexBuilder::BuildWanted() {
  struct Wanted {
    int table;
    FieldPath path;
    int16_t reference;
    FieldType type;
    bool isUnique;
  };
  // Gathered first, because ChangeField reads the schema anew and a build may be suspended for a
  // while; neither may happen in the middle of a walk through the schema.
  std::vector<Wanted> wanted;
  fServer.schema.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
    if (WantsIndex(field))
      wanted.push_back({table, path, field.index, field.type, IsUnique(field)});
  });
  for (const Wanted& field : wanted) {
    const int16_t reference = Build(field.table, field.path, field.type, field.isUnique);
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
  // The size of a batch, each with its own Change. In a task 1200 records make three: 500, 500 and
  // 200, with a chance to breathe after each.
  const size_t atOnce = fTask ? 500 : 100'000;
  Indexes& indexes = fServer.records.GetIndexes();
  const Indexes::Index* known = indexes.Find(table, path);
  if (known && known->isComplete) return known->reference;
  Change start(fServer.store);
  const int16_t reference = known ? known->reference : indexes.Add(table, path, type, isUnique);
  start.Commit();

  fBuilding = reference;
  const std::vector<int32_t> records = fServer.records.All(table);
  if (!fTask && records.size() > atOnce)
    std::fprintf(stderr, "%s: an index of %zu records is built, which may take a minute\n",
                 fServer.schema.Table(table).name.c_str(), records.size());
  for (size_t done = 0; done < records.size(); done += atOnce) {
    // Looked up for every batch: while the task was suspended the list may have been read again,
    // and an older pointer would dangle. If the index was dropped meanwhile, the check of
    // fBuilding has already left the loop.
    const Indexes::Index& index = *indexes.Find(reference);
    Change change(fServer.store);
    // The list of records was taken before the first batch, so some may be gone by now. The others
    // are loaded as they are at this moment.
    for (size_t i = done; i < std::min(done + atOnce, records.size()); ++i)
      if (fServer.records.Exists(table, records[i]))
        indexes.AddKeys(index, records[i], fServer.records.Load(table, records[i]));
    change.Commit();
    Breathe();
    if (fBuilding != reference) return kNoIndex;  // what it has got meanwhile is void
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
      // A unique field keeps its reference. BuildWanted then finds the same one in the definition
      // and passes on, so it doesn't set kFieldIndexed again.
      definition.attributes = uint8_t(definition.attributes & ~kFieldIndexed);
      // Nobody searches or sorts by it any more, but it still keeps the values unique.
      if (!IsUnique(definition)) definition.index = kNoIndex;
    }
  });
  server.indexBuilder.Run(session);
}

}  // namespace zv::server
