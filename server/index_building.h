#pragma once

// Keeps the indexes in step with what the structure asks for.

#include <exception>
#include <memory>

#include "server/loop.h"
#include "server/schema.h"
#include "server/task.h"

namespace zv::server {

class Server;
class Session;

// Fields that are searched often, and those whose values must be unique.
bool WantsIndex(const FieldDefinition& field);

// Builds indexes for fields that want one, drops those of fields that don't any more, and writes
// the indexes' references into the definitions. One that has to be built again keeps its reference.
// All others are served meanwhile, also when the client that has asked for it leaves.
class IndexBuilder {
 public:
  explicit IndexBuilder(Server& server) : fServer(server) {}

  void RunAtStart();  // at once: nobody is there
  // The session waits a moment; after that the work goes on by itself.
  void Run(Session& session);

 private:
  void Work();
  void Continue();
  void Breathe();
  void VoidOldKeys();
  void BuildWanted();
  int16_t Build(int table, const FieldPath& path, FieldType type, bool isUnique);

  Server& fServer;
  std::unique_ptr<Task> fTask;  // null: it isn't running
  Loop::Time fResumed;
  bool fIsAskedAgain = false;
  int16_t fBuilding = kNoIndex;  // what it has built so far counts
  int16_t fWaiting = 0;          // a process
  std::exception_ptr fProblem;   // of the last run
};

// The resource that defines the fields in which a path ends.
int16_t DefinitionOf(const Schema& schema, int table, const FieldPath& path);

// Sets a field's attribute and lets the IndexBuilder do the rest.
void SetIndexed(Server& server, Session& session, int table, const FieldPath& path, bool isIndexed);

}  // namespace zv::server
