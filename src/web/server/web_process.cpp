/*
 * Sends replies to the visitor of the running process and closes his connection. SendPage,
 * SendRedirect and SendStatus complete a head and pass through SendReply; WriteReplyData takes a
 * method's pieces and sends them at once or gathers them until FinishReply. Both ways lead to
 * WebSendBytes, which uses the network or, for sessions, the relay. The state is in gWebProcess,
 * and BeginRequest has to clear it before the next reply.
 */
#include "web/server/web_process.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "lang/interp/process/task_user.h"
#include "net/components/stream_calls.h"
#include "net/link/link_host.h"
#include "net/link/server_connection.h"
#include "users/access/user_tables.h"
#include "web/server/web_hooks.h"
#include "web/server/web_server.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

constexpr int32_t kDay = 86400;
constexpr int32_t kPieceOfPriority = 16384;  // bytes that are sent before others have their turn

int32_t SendReply(VWebContext& context, std::string_view body) {
  std::string bytes = context.reply.Compose();
  context.log.status = context.reply.GetStatus();
  // Counts the body alone, without the head.
  context.log.bytes = static_cast<int64_t>(body.size());
  bytes += body;
  // Set before the sending, so that a reply that fails on its way still counts as given and no
  // second one is tried.
  gWebProcess->replySent = true;
  // The filter sees head and body together, and only what goes through a relay.
  if (gWebProcess->relay) FilterWebReply(bytes);
  return WebSendBytes(bytes);
}

// With passwords the server trusts a client on the line on which its user has logged in. Once that
// is cut, a new one leads to refusals only.
bool IsTrustedByServer(const ServerConnection& connection) {
  const auto tables = CurrentUserTables();
  const std::shared_ptr<ServerConnection>& shared = gLinkHost.Application().connection;
  // Lines are compared, not connections: a process may have a connection of its own as long as
  // both use the same line.
  return !tables || !tables->NeedsPasswords() || (shared && shared->Line() == connection.Line());
}

void BeginRawReply(VWebContext& context, std::string_view& bytes, bool inChunks) {
  RawReply& raw = context.raw;
  // Takes off the lines of a head with which the piece may begin; only the rest is body.
  bytes.remove_prefix(context.reply.Parse(bytes));
  if (inChunks) context.reply.SetChunked();
  raw.isChunked = context.reply.IsChunked() && !context.reply.FixChunkedForVersion();
  // Without chunks or a length the browser could not tell where the body ends. It is then
  // gathered, so that FinishReply can tell its length; otherwise the head goes out now.
  raw.isBuffered = !raw.isChunked && !context.reply.GetField("Content-Length");
  if (!raw.isBuffered) SendReply(context, {});
}

}  // namespace

bool IsSecureWebConnection() { return gWebProcess->visitor.isSecure; }

bool HasServer() {
  // A process that only sends files needs nothing of the server.
  if (!gWebProcess->mayUseLanguage) return true;
  const std::shared_ptr<ServerConnection>& connection = CurrentTaskUser()->link.connection;
  return connection && connection->Failure() == 0 && IsTrustedByServer(*connection);
}

int32_t WebSendBytes(std::string_view bytes) {
  WebProcessState& process = *gWebProcess;
  const WebVisitor& visitor = process.visitor;
  if (gWebServer.isStopping || bytes.empty()) return 0;
  if (process.relay) return process.sendResult = process.relay(bytes);
  // The visitor is a reference, so a connection that is closed during Yield ends the loop.
  while (visitor.connection != 0 && process.sendResult == 0) {
    const int32_t priority = std::max(gWebSettings.priority, 1);
    // With priority 2 a piece holds up to 32768 bytes, so 40000 bytes go out as 32768 and 7232,
    // with a turn for others in between.
    const std::string_view piece =
        bytes.substr(0, static_cast<size_t>(priority) * kPieceOfPriority);
    process.sendResult = SendToStream(visitor.connection, piece.data(),
                                      static_cast<int32_t>(piece.size()), visitor.component);
    bytes.remove_prefix(piece.size());
    if (bytes.empty()) break;
    gProcesses.Yield();
  }
  return process.sendResult;
}

void CloseWebConnection() {
  // Closing takes a while, in which the server may end, and would close it again.
  const WebVisitor visitor = std::exchange(gWebProcess->visitor, {});
  const StreamRest rest = visitor.hasSentAll ? StreamRest::kNothing : StreamRest::kMayCome;
  if (visitor.connection != 0) CloseStreamConnection(visitor.connection, visitor.component, rest);
}

int32_t SendPage(const WebPage& page) {
  VWebContext* context = CurrentWebContext();
  if (!context) return 0;
  VHTTPHeader& reply = context->reply;
  // The connection serves one request, so this field is replaced whatever a method has set. The
  // caching fields and the type below yield to the method's own.
  reply.SetField("Connection", "close", FieldUse::kReplace);
  if (page.caching == WebCaching::kForADay) {
    reply.SetLastModified(FieldUse::kKeep);
    reply.SetExpires(kDay, FieldUse::kKeep);
  } else if (page.caching == WebCaching::kNever) {
    reply.SetField("Pragma", "no-cache", FieldUse::kKeep);
    // A date that lies a day back makes the page expired on arrival.
    reply.SetExpires(-kDay, FieldUse::kKeep);
  }
  reply.SetContentLength(static_cast<int64_t>(page.body.size()));
  if (page.contentType == kHtmlType)
    reply.SetContentType(FieldUse::kKeep);
  else if (!page.contentType.empty())
    reply.SetField("Content-Type", page.contentType, FieldUse::kKeep);
  return SendReply(*context, page.body);
}

int32_t SendRedirect(std::string_view location) {
  VWebContext* context = CurrentWebContext();
  if (!context) return 0;
  context->reply.SetStatus(302);
  context->reply.SetField("Location", location, FieldUse::kReplace);
  return SendPage({.caching = WebCaching::kUntold});
}

int32_t SendStatus(int32_t status) {
  VWebContext* context = CurrentWebContext();
  if (!context) return 0;
  context->reply.SetStatus(status);
  return SendPage({.caching = WebCaching::kUntold});
}

int32_t WriteReplyData(std::string_view bytes, bool inChunks) {
  VWebContext* context = CurrentWebContext();
  if (!context) return 0;
  RawReply& raw = context->raw;
  gWebProcess->replySent = raw.hasBegun = true;
  if (bytes.empty()) return gWebProcess->sendResult;  // an empty page is an answer, too
  // The exchange lets only the first piece that has bytes be searched for a head.
  if (!std::exchange(raw.hasBytes, true)) BeginRawReply(*context, bytes, inChunks);
  if (raw.isBuffered) {
    raw.body += bytes;
    return 0;
  }
  // The first piece may have been a head alone. An empty chunk must not follow, since its size of
  // 0 would end the body.
  if (bytes.empty()) return gWebProcess->sendResult;
  if (!raw.isChunked) return WebSendBytes(bytes);
  char size[20];
  // The size is told in hexadecimal: 26 bytes begin with "1A".
  std::snprintf(size, sizeof size, "%zX\r\n", bytes.size());
  std::string chunk = size;
  chunk += bytes;
  chunk += "\r\n";
  return WebSendBytes(chunk);
}

void FinishReply() {
  VWebContext* context = CurrentWebContext();
  // The exchange makes a second call do nothing.
  if (!context || !std::exchange(context->raw.hasBegun, false)) return;
  RawReply& raw = context->raw;
  // A lost server counts before a method that was cut off.
  const int32_t problem = !HasServer() ? 503 : raw.isCutOff ? 500 : 0;
  if (raw.isChunked && problem == 0) WebSendBytes("0\r\n\r\n");  // else browsers miss the end
  if (!raw.isBuffered) return;
  // Nothing of a buffered reply has been sent yet, so its head can still be replaced by one that
  // tells the problem.
  if (problem != 0) {
    context->reply = {};
    SendStatus(problem);
    return;
  }
  context->reply.SetContentLength(static_cast<int64_t>(raw.body.size()));
  SendReply(*context, raw.body);
}

}  // namespace zv
