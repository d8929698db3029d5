#include "web/server/request_body.h"

#include <utility>

#include "toolbox/core/processes.h"
#include "web/server/web_process.h"
#include "web/server/web_settings.h"
#include "xml/http/message_reader.h"
#include "zvnet.h"

namespace zv {
namespace {

size_t gTaken = 0;  // by all bodies
PerProcess<BodyShare> gShare;

int32_t StatusOf(ReadOutcome outcome, bool isFull) {
  switch (outcome) {
    case ReadOutcome::kDone: return 0;
    case ReadOutcome::kTooLarge: return isFull ? 503 : 413;
    case ReadOutcome::kMalformed: return 400;
    default: return kZvNetConnectionLost;
  }
}

}  // namespace

bool BodyShare::Set(size_t bytes) {
  constexpr size_t kMostOfAll = size_t{512} << 20;
  gTaken += bytes - std::exchange(fBytes, bytes);
  return gTaken <= kMostOfAll;
}

size_t ExpectedBodyLength(const VWebContext& request) {
  const HttpBody body = BodyOfHttpRequest(request.Fields());
  const bool isTaken =
      body.kind == HttpBody::kCounted && body.length <= gWebSettings.maximumRequest;
  return isTaken ? static_cast<size_t>(body.length) : 0;
}

int32_t ReadRequestBody() {
  VWebContext& context = *CurrentWebContext();
  const HttpBody body = BodyOfHttpRequest(context.Fields());
  if (body.kind == HttpBody::kChunked) return 411;
  if (body.length > gWebSettings.maximumRequest) return 413;
  WebVisitor& visitor = gWebProcess->visitor;
  StreamSource source(visitor.connection, visitor.component);
  MessageReader reader(source, {.body = gWebSettings.maximumRequest}, std::move(visitor.surplus));
  bool isFull = false;
  const ReadOutcome outcome = reader.ReadBody(body, [&](std::string_view bytes) {
    isFull = !gShare->Set(context.body.size() + bytes.size());
    if (!isFull) context.body += bytes;
    return !isFull;
  });
  return StatusOf(outcome, isFull);
}

void ReleaseRequestBody() { gShare->Set(0); }

}  // namespace zv
