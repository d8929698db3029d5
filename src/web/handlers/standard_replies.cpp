/*
 * Sends short pages kept as resources and finds the one that fits a handler's result. The same
 * number names the resource and selects the HTTP status in StatusOf.
 */
#include "web/handlers/standard_replies.h"

#include <algorithm>
#include <iterator>

#include "platform/files/file_types.h"
#include "platform/files/resources.h"
#include "web/server/web_process.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

int32_t StatusOf(int16_t reply) {
  switch (reply) {
    case kNotFoundReply: return 404;
    case kForbiddenReply: return 403;
    case 55: return 502;
    case kTooManySessionsReply:
    case kBusyReply: return 503;
    case kNoMemoryReply:
    case kRequestFailedReply:
    case kSessionRefusedReply:
    case kErrorReply:
    case 53: return 500;
    // Pages that aren't listed, such as kPageOutdatedReply, go out as ordinary successful replies.
    default: return 200;
  }
}

}  // namespace

int32_t WebSendStandardReply(int16_t reply, std::string_view next) {
  VWebContext* context = CurrentWebContext();
  if (!context || gWebProcess->replySent) return 0;
  const Handle page = GetResource("Html"_4, reply);
  std::string text =
      page ? std::string(*page, static_cast<size_t>(GetHandleSize(page))) : std::string();
  // Only the first "^" becomes the link. If the resource is missing, the text is empty and the
  // status goes out with an empty body.
  if (const size_t link = text.find('^'); link != text.npos) text.replace(link, 1, next);
  context->reply.SetStatus(StatusOf(reply));
  const std::string body = WebConvertBuffer(text, WebEscaping::kNone);
  return SendPage({.contentType = kHtmlType, .caching = WebCaching::kUntold, .body = body});
}

int16_t StandardReplyOf(int32_t result) {
  constexpr int32_t kFirstNetworkError = -10051, kLastNetworkError = -10001;
  // Both ends belong to the range: -10001 and -10051 give 0, while -10052 goes on to the switch.
  if (result >= kFirstNetworkError && result <= kLastNetworkError) return 0;
  switch (result) {
    case 0:
    case kErrNoSuchFolder:
    case kErrNotFound:
    case kErrNoSuchVolume: return kNotFoundReply;
    case kErrNoMemory: return kNoMemoryReply;
    case -10: return kBusyReply;
    case -3: return kRequestFailedReply;
    default: return kErrorReply;
  }
}

}  // namespace zv
