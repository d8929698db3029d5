#pragma once

// Keeps the indexes in step with what the structure asks for.

#include "server/server.h"

namespace zv::server {

// Fields that are searched often, and those whose values must be unique.
bool WantsIndex(const FieldDefinition& field);

// Builds indexes for fields that want one, drops those of fields that don't any more, and writes
// the indexes' references into the definitions. Lets others run meanwhile when it works for a
// session; none at the server's start.
void MatchIndexes(Server& server, Session* session);

// The resource that defines the fields in which a path ends.
int16_t DefinitionOf(const Schema& schema, int table, const FieldPath& path);

// Sets a field's attribute and lets MatchIndexes do the rest.
void SetIndexed(Server& server, Session& session, int table, const FieldPath& path, bool isIndexed);

}  // namespace zv::server
