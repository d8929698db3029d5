// One request from its first line to its reply.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// Whether the reply may need the language of the database, and so a process that has a connection
// to the server. Files that are sent as they are don't.
bool MayNeedLanguage(std::string_view head);

// Of the visitor that the running process has. Afterwards the connection is closed, and nothing of
// the request is left in gWebProcess.
void ServeVisitor();
// The same with a reply that says that there is no server.
void RefuseVisitor();

}  // namespace zv
