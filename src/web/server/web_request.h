// One request from its first line to its reply.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "web/server/web_context.h"

namespace zv {

// Whether the reply may need the language of the database, and so a process that has a connection
// to the server. Files that are sent as they are don't.
bool MayNeedLanguage(const VWebContext& request);

// Of the visitor that the running process has. Afterwards the connection is closed, and nothing of
// the request is left in gWebProcess.
void ServeVisitor();
// The same with a reply that says that there is no server.
void RefuseVisitor();

// For sessions, which answer requests that other processes have read.

// Nothing is left of the request before.
void BeginRequest(std::shared_ptr<VWebContext> context);
// "/ZvACTION/method/text" and the like, with what a form sent. As WebExecuteMethod.
int32_t CallMethod(std::string_view url);
// The reply to a handler's result: what methods have left to be sent, or one that says what is
// wrong.
void SendReplyOf(int32_t result);

}  // namespace zv
