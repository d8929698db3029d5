#include "web/handlers/session_urls.h"

#include "web/handlers/method_urls.h"
#include "web/handlers/standard_replies.h"
#include "web/pages/web_session.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

constexpr std::string_view kMark = "/##", kMethodPrefix = "/ZvMETHOD/";

// "/a/##12.3/b" is "/a/b" of the session 12, from its third page.
struct SessionAddress {
  std::string key, rest;
  int32_t stamp = 0;
};
SessionAddress ReadSessionAddress(const std::string& path) {
  const size_t mark = path.find(kMark), end = std::min(path.find('/', mark + 1), path.size());
  const std::string marker = path.substr(mark + kMark.size(), end - mark - kMark.size());
  const size_t point = std::min(marker.find('.'), marker.size());
  SessionAddress address{marker.substr(0, point), path.substr(0, mark) + path.substr(end)};
  size_t digits = std::min(point + 1, marker.size());
  address.stamp = ParseDecimalRun(marker, digits).value_or(0);
  return address;
}

// What a method has left is sent as that of every other request.
int32_t SendAnswer(SessionRequest& request) {
  if (!request.page.empty())
    return SendPage({.contentType = kHtmlType,
                     .caching = WebCaching::kNever,
                     .body = WebConvertBuffer(request.page, WebEscaping::kNone)});
  PendingReply& pending = gWebProcess->pending;
  pending = std::move(request.pending);
  if (!pending.hasText && pending.file.empty() && pending.location.empty()) pending.location = "/";
  return 0;
}

}  // namespace

bool HasSessionKey(std::string_view path) { return path.find(kMark) != path.npos; }

int32_t WebBeginSession() {
  if (!AuthenticateForMethod()) return 0;
  const std::shared_ptr<WebSession> session = StartWebSession();
  if (!session) return WebSendStandardReply(kTooManySessionsReply);
  const std::string& target = CurrentWebContext()->RawTarget();
  return SendRedirect("/%23%23" + session->key + ".0" + target);
}

int32_t WebDispatchContextURL() {
  const VWebContext& context = *CurrentWebContext();
  SessionAddress address = ReadSessionAddress(context.Path());
  const std::shared_ptr<WebSession> session = FindWebSession(address.key);
  // A button that was pressed twice must not reach the page that follows.
  if (!session || !session->WaitForTurn()) return WebSendStandardReply(kSessionRefusedReply);
  const auto request = std::make_shared<SessionRequest>();
  request->head = gWebProcess->visitor.head;
  request->address = std::move(address.rest);
  if (context.Method() == HttpMethod::kPost) {
    if (address.stamp != session->stamp) return WebSendStandardReply(kPageOutdatedReply);
    request->kind = SessionRequest::kPost;
    WebParseMultipartFormData(context.body, context.MultipartBoundary(),
                              [&](const PostedPart& part) { request->posted.push_back(part); });
  } else if (EqualIgnoringCase(request->address.substr(0, kMethodPrefix.size()), kMethodPrefix)) {
    request->kind = SessionRequest::kRunMethod;
  }
  if (!session->Ask(request)) return WebSendStandardReply(kSessionRefusedReply);
  return SendAnswer(*request);
}

}  // namespace zv
